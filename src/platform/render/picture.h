#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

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
        // To try programs with. Drivers finish them anew for sides that are no power of two.
        [[nodiscard]] Size small() const;
    };

    void begin(const Size& size);
    // Both as far as GL's scissors reach.
    void clear(Color background, bool transparent) const;
    static void cover();  // nothing is drawn there until it is cleared
    // What has been drawn so far, for materials that look through themselves. What nobody reads is
    // given back. `apart`: the far picture is missing, and `join_copy` puts it behind these parts
    // and all that changed far away.
    using Parts = std::span<const RedrawArea::Part>;
    void copy(Parts parts, bool depth, bool apart);
    void join_copy(Parts parts, ProgramStore& programs);
    void bind_copy() const;
    void try_copy(bool depth);  // ahead: for who only wants to draw with it
    void forget_copy();
    [[nodiscard]] bool has_copy(bool depth) const {
        return copy_.texture && (!depth || depth_copy_);
    }
    [[nodiscard]] const Size& size() const { return size_; }

    // These parts are done. Beside them the last picture stays.
    void keep(Parts parts);
    // What lies far behind all that is near may be a picture of its own: clouds drift on without
    // the room before them being drawn, and who moves in the room does without the sky. Then
    // `clear` the near one with nothing; they are joined at the end.
    void keep_far(Parts parts);
    void make_far(Color background);  // once: where it cannot be seen nothing of it is drawn
    void forget_far();
    void bind_near();  // for what falls before the finished picture

    struct Output {
        GLuint framebuffer = 0;
        int width = 0, height = 0;
        bool upside_down = false;  // it is a texture, which counts rows from above
        bool clear = false;        // what nothing covers can be seen through
    };
    // Blur, glow and colours, where any of them changed since it was last finished; then all of it
    // is put on the output.
    void finish(const Environment& look, ProgramStore& programs, const Output& output);
    // Ahead: one of its steps, with the programs that it takes. True after the last.
    bool prepare(const Environment& look, ProgramStore& programs, const Output& output);

    [[nodiscard]] int draw_calls() const { return draw_calls_; }  // of the last finish

private:
    struct Layer {
        GlTexture texture;
        GlFramebuffer framebuffer;
        int width = 0, height = 0;
    };
    void make_layer(Layer& layer, int width, int height, int levels = 1) const;
    void attach_drawn() const;
    void keep(Parts parts, Layer& in);
    void join(const Layer& near, const Layer& in, ProgramStore& programs) const;
    void bind_far(int unit) const;
    [[nodiscard]] Color stored(Color color) const;
    void fill(const Layer& layer);
    void find_hot(const Environment& look, ProgramStore& programs);
    void spread_glow(ProgramStore& programs);
    void smooth_edges(ProgramStore& programs);
    void mark_parts(int reach);
    void mark_glow(ProgramStore& programs);
    enum class Step { SMOOTH, SPREAD, MARK, GRADE, SHOW };  // in this order
    static Step after(Step step);
    void finish(Step step, const Environment& look, ProgramStore& programs, const Output& output);
    void show(ProgramStore& programs, const Output& output);
    void grade(const Environment& look, ProgramStore& programs, const Output& output);

    Size size_;
    // What is drawn on. Nobody needs it once a picture has kept its pixels, so those of one size
    // share it: it is by far the largest part of them.
    struct Samples {
        GlRenderbuffer color, depth;
    };
    static std::shared_ptr<Samples> samples_for(const Size& size, bool inside);

    GlFramebuffer scene_;
    std::shared_ptr<Samples> samples_;
    // In place of their colour where a phone's GPU keeps the samples inside and writes out only
    // pixels.
    Layer drawn_;
    Layer near_, far_;  // where nothing near hides the far one, the near one has alpha
    GlTexture nothing_far_;
    Layer copy_, near_copy_;
    Layer joined_, smooth_;  // the picture with soft edges, where samples give none
    GlTexture depth_copy_;
    Layer hot_;  // what glows, before it spreads
    struct Glow {
        Layer now, before, half_done;
    };
    std::array<Glow, 3> glow_;
    std::vector<RedrawArea::Part> fresh_;  // kept since it was last finished
    Layer tiles_;                          // a pixel for each small square that must be finished
    Layer finished_;                       // as the window shows it, which forgets it
    GlVertexArray nothing_;
    int draw_calls_ = 0;
    Step next_ = Step::SMOOTH;  // to prepare
};
