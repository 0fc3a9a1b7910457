#pragma once

#include <array>

#include "platform/render/gl.h"
#include "platform/render/program_store.h"
#include "platform/render/redraw_area.h"
#include "platform/space/environment.h"

// Where the world is drawn before it becomes a picture on the screen, and how it becomes one.
class ScenePicture {
public:
    struct Size {
        int width = 0, height = 0, samples = 4;
        bool half_float = false;
        bool operator==(const Size&) const = default;
    };

    void begin(const Size& size);
    void clear(Color background, bool transparent);  // as far as GL's scissors reach
    // What has been drawn so far, for materials that look through themselves.
    void copy(const RedrawArea::Part& part, bool depth);
    void bind_copy() const;
    void forget_copy() { has_copy_ = false; }
    [[nodiscard]] bool has_copy(bool depth) const { return has_copy_ && (!depth || depth_copy_); }
    [[nodiscard]] const Size& size() const { return size_; }

    // This part is done. Beside it the last picture stays.
    void keep(const RedrawArea::Part& part);

    struct Output {
        GLuint framebuffer = 0;
        int width = 0, height = 0;
        bool upside_down = false;  // a texture counts rows from above
        bool clear = false;        // what nothing covers can be seen through
    };
    // `changed`: since it was last finished.
    void finish(const Environment& look, ProgramStore& programs, const Output& output,
                bool changed = true);

    [[nodiscard]] int draw_calls() const { return draw_calls_; }  // of the last finish
    [[nodiscard]] std::size_t bytes() const;

private:
    struct Layer {
        GlTexture texture;
        GlFramebuffer framebuffer;
        int width = 0, height = 0;
    };
    void make_layer(Layer& layer, int width, int height, int levels = 1) const;
    void attach_drawn() const;
    void fill(const Layer& layer);
    void make_glow(const Environment& look, ProgramStore& programs);

    Size size_;
    GlFramebuffer scene_;
    GlRenderbuffer color_, depth_;
    // In place of `color_` where a phone's GPU keeps the samples inside and writes out only pixels.
    Layer drawn_;
    Layer resolved_, copy_;
    Layer smooth_;  // the picture with soft edges, where samples give none
    GlTexture depth_copy_;
    bool has_copy_ = false;  // of the last picture
    std::array<std::array<Layer, 2>, 3> glow_;
    GlVertexArray nothing_;
    int draw_calls_ = 0;
};
