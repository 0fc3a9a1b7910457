#pragma once

#include <optional>
#include <unordered_map>

#include "platform/render/both_ways.h"
#include "platform/render/space_renderer.h"

class SceneTree;

// Keeps the pictures of all SpaceViews up to date.
class SpaceViews {
public:
    SpaceViews(TextureStore& textures, SpaceRenderer& renderer)
        : textures_(textures), renderer_(renderer) {}

    void draw(const SceneTree& tree);  // before the screen that shows them
    std::optional<BothWays> both_ways;

private:
    struct View {
        std::weak_ptr<Texture> texture;
        GlTexture gl;
        GlFramebuffer framebuffer;
    };
    View& view_of(const TextureRef& texture);

    TextureStore& textures_;
    SpaceRenderer& renderer_;
    std::unordered_map<std::uint64_t, View> views_;
};
