#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/canvas/canvas.h"
#include "platform/render/canvas_program.h"
#include "platform/render/first_use.h"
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
    // Before the target is begun, so that nobody has to leave it again: paints what needs a picture
    // of its own, groups and frost. `behind` draws what will lie under the canvas. Without this
    // `draw` does so itself, and looks at what the target holds.
    using Behind = std::function<void(GLuint framebuffer, int width, int height)>;
    void prepare(const Canvas& canvas, const Target& target, double time_s, const Behind& behind);
    // While something hides most of it, programs and pictures that are new are made ready only
    // before that time, and the first one in any case when it is this screen's turn. What wants
    // more is left out.
    struct Patience {
        std::int64_t until_us = 0;
        bool own_turn = false;
    };
    std::optional<Patience> patience;
    // For developers: hears what is drawn with what.
    FirstUseNotes* notes = nullptr;
    bool notes_at_once = false;

    // Stays the same as long as this canvas would be drawn alike.
    [[nodiscard]] std::uint64_t mark(const Canvas& canvas);

    // Of the last drawing.
    [[nodiscard]] bool left_out() const { return left_out_; }  // something had to wait
    [[nodiscard]] int draw_calls() const { return draw_calls_; }

private:
    struct Block {
        GlBuffer buffer;
        std::uint64_t revision = 0;
    };

    struct Picture {
        GlTexture texture;
        GlFramebuffer framebuffer;
        int width = 0, height = 0;
    };
    static void make_picture(Picture& picture, int width, int height, int levels, GLint filter);
    CanvasProgram& program_for(const Material* material);
    [[nodiscard]] bool must_wait(const Canvas::Batch& batch);
    void upload_atlas();
    void note_use(const CanvasProgram& program, const Canvas::Batch& batch);
    void begin(const Target& target) const;
    static void end();
    void use(const CanvasProgram& program, const Canvas& canvas, const Target& target);
    // All of these batches; what was painted apart is laid where it belongs.
    void draw(std::size_t first, std::size_t last, const Canvas& canvas, const Target& target);
    void draw(std::size_t index, const Canvas& canvas, const Target& target,
              const CanvasProgram*& used);

    void paint_apart(const Canvas& canvas, const Target& target, const Behind& behind);
    void paint_frost(std::size_t first, const Canvas& canvas, const Target& target);
    void paint_groups(const Canvas& canvas, const Target& target);
    void show_behind(std::size_t last, const Canvas& canvas, const Target& target,
                     const Behind& behind);
    void set_values(CanvasProgram& program, const Material& material);

    TextureStore& textures_;
    GlVertexArray array_;
    GlBuffer vertices_, indices_;
    GlTexture atlas_;
    int atlas_layers_ = 0;
    // Several pieces share one, where they lie apart.
    struct Shared {
        Picture picture;
        std::vector<Rect> places;  // taken in this drawing
        bool begun = false;        // there is something of it in them
        [[nodiscard]] bool free(const Rect& place) const;
    };
    std::vector<std::unique_ptr<Shared>> frost_, groups_;
    struct Apart {
        const Shared* in = nullptr;
        Rect place;             // on the canvas
        std::size_t first = 0;  // batch of a group, after the one that opens it
        bool waits = false;     // it is left out
    };
    std::vector<Apart> apart_;          // by batch
    std::vector<std::size_t> waiting_;  // closed groups that are still to be painted
    Picture behind_;                    // what lies there, small
    std::size_t shown_behind_ = 0;      // batches
    bool prepared_ = false;
    double time_s_ = 0.0;
    std::uint64_t marks_ = 0;
    std::unordered_map<std::string, std::unique_ptr<CanvasProgram>> programs_;
    std::unordered_map<std::uint64_t, Block> blocks_;  // by material
    int draw_calls_ = 0;
    bool one_is_free_ = false, left_out_ = false;  // in this drawing
};
