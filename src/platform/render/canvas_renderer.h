#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/canvas/canvas.h"
#include "platform/render/gl.h"
#include "platform/render/program_source.h"
#include "platform/render/texture_store.h"

// Draws what a Canvas took down. One program serves boxes, text, icons and pictures, so a whole
// screen takes a few draw calls; materials on controls bring programs of their own.
class CanvasRenderer {
public:
    struct Target {
        GLuint framebuffer = 0;
        int width = 0, height = 0;
        bool window = true;  // a window counts rows from below, a texture from above
    };

    explicit CanvasRenderer(TextureStore& textures);

    void draw(const Canvas& canvas, const Target& target, double time_s);

    [[nodiscard]] int draw_calls() const { return draw_calls_; }  // of the last drawing

private:
    struct Program {
        GLuint gl = 0;
        ProgramSource source;
        GLint to_clip = -1, box = -1, half = -1, radius = -1, pixel = -1, rounded = -1;
        GLint picture_linear = -1, to_control = -1, control_size = -1, target_size = -1, time = -1;
        GLint screen_up = -1;
        std::vector<GLint> textures;  // in the order of the source's texture parameters
        GLuint block = GL_INVALID_INDEX;
    };
    struct Block {
        GlBuffer buffer;
        std::uint64_t revision = 0;
    };

    struct Group {
        GlTexture texture;
        GlFramebuffer framebuffer;
        int width = 0, height = 0;
    };
    Group& group(std::size_t depth, const Target& target);

    Program& program_for(const Material* material);
    std::unique_ptr<Program> build(const std::string& path);
    void upload_atlas();
    void copy_screen(const Target& target);
    void set_values(Program& program, const Material& material);

    TextureStore& textures_;
    GlVertexArray array_;
    GlBuffer vertices_, indices_;
    GlTexture atlas_;
    int atlas_layers_ = 0;
    GlTexture screen_;
    GlFramebuffer screen_buffer_;
    int screen_width_ = 0, screen_height_ = 0;
    std::unordered_map<std::string, std::unique_ptr<Program>> programs_;
    std::unordered_map<std::uint64_t, Block> blocks_;  // by material
    std::vector<Group> groups_;  // by depth
    int draw_calls_ = 0;
};
