#pragma once

#include <unordered_map>

#include "platform/render/canvas_renderer.h"

class SceneTree;

// Keeps the textures of all CanvasViews up to date.
class CanvasViews {
public:
    CanvasViews(TextureStore& textures, CanvasRenderer& renderer)
        : textures_(textures), renderer_(renderer) {}
    ~CanvasViews();

    // Before the pictures that show them. `patient`: one in each frame, nobody sees them yet; true
    // when there was one.
    bool draw(const SceneTree& tree, bool patient = false);
    void paint(const Canvas& canvas, const TextureRef& texture, double time_s);

private:
    struct Layer {
        GlTexture texture;
        GlFramebuffer buffer;
    };
    struct View {
        std::weak_ptr<Texture> texture;
        Layer finished;
    };
    static Layer make_layer(GLenum format, int levels, const Texture& shape);
    View& view_of(const TextureRef& texture);
    void finish(const View& view, const Layer& drawn, int width, int height);

    TextureStore& textures_;
    CanvasRenderer& renderer_;
    Canvas canvas_;
    std::unordered_map<std::uint64_t, View> views_;
    GlVertexArray nothing_;
    GLuint program_ = 0;
};
