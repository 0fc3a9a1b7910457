#pragma once

#include <optional>

#include "platform/canvas/canvas.h"
#include "platform/render/both_ways.h"
#include "platform/render/canvas_renderer.h"
#include "platform/render/canvas_views.h"
#include "platform/render/rehearsal.h"
#include "platform/render/space_renderer.h"
#include "platform/render/space_views.h"
#include "platform/render/texture_store.h"
#include "platform/space/picture_taker.h"

class SceneTree;

// Draws a frame of the whole tree into the window: the room, and the screen's layers over it.
class FrameRenderer final : public PictureTaker {
public:
    FrameRenderer();
    ~FrameRenderer() override { use_picture_taker(nullptr); }

    // False when the window shows all of it already, and nothing was drawn. `must`: what it shows
    // may be gone.
    bool draw(SceneTree& tree, Vec2 pixels, bool must = true);
    // What the run has cost so far.
    struct Tally {
        std::uint64_t frames = 0, shown = 0;
        double pictures = 0.0;  // whole ones that the pixels drawn of the world would make
    };
    [[nodiscard]] const Tally& tally() const { return tally_; }
    void count_anew();                    // what has been until now does not count
    void print_logs() const;              // those that a switch asked for
    [[nodiscard]] int different() const;  // pictures so far, with `--compare-pictures`

    // Has programs made beside the first frames. Call it before them.
    void rehearse(const RenderQuality& quality, Vec2 pixels);

    [[nodiscard]] bool makes_programs() const { return rehearsal_ && !rehearsal_->over(); }
    void free_memory();  // what the opening or a page has left
    [[nodiscard]] Image take(SceneTree& tree) override;
    [[nodiscard]] Image take_world(SceneTree& tree) override;
    [[nodiscard]] Facts facts(SceneTree& tree) const override;

private:
    enum class Turn { VIEWS, WORLD, SCREEN };  // who is made ready first

    bool take_turn(SceneTree& tree, bool must);
    [[nodiscard]] bool has_time() const;
    [[nodiscard]] bool may(Turn whose) const;
    bool renew_world(SceneTree& tree, const ScenePicture::Output& window, bool must);
    void show(SceneTree& tree, bool layers, const ScenePicture::Output& window);

    TextureStore textures_;
    CanvasRenderer canvas_renderer_{textures_};
    CanvasViews canvas_views_{textures_, canvas_renderer_};
    SpaceRenderer space_renderer_{textures_};
    SpaceViews space_views_{textures_, space_renderer_};
    Canvas canvas_;
    Tally tally_;
    std::unique_ptr<Rehearsal> rehearsal_;
    std::optional<RedrawLog> log_;
    std::optional<FirstUseNotes> notes_;
    std::uint64_t open_frames_ = 0;
    bool much_left_ = false;  // of the GPU's memory, with the last frame
    double open_since_s_ = 0.0;
    std::optional<BothWays> both_ways_;
    std::uint64_t canvas_mark_ = 0;
    Vec2 shown_pixels_;
    int old_ = 100;             // frames since the world was drawn, at first as if for long
    std::int64_t left_us_ = 0;  // when `draw` was left, in the processor's time
    bool worked_long_ = false;  // the game itself, before this picture
    int long_frames_ = 0;
    Turn turn_ = Turn::SCREEN;
    bool patient_ = false;       // the opening hides the room, which is made ready in pieces
    std::int64_t until_us_ = 0;  // for them, in this frame
};
