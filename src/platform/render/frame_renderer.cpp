#include "platform/render/frame_renderer.h"

#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/folders.h"
#include "platform/device/processor_time.h"
#include "platform/render/gl.h"
#include "platform/render/mipmaps.h"
#include "platform/render/program_cache.h"
#include "platform/render/screen_image.h"
#include "platform/render/waiting_places.h"
#include "platform/tree/scene_tree.h"

namespace {

constexpr Color BEHIND_ALL = BLACK;
constexpr std::uint64_t TIDY_EVERY = 600;  // frames
constexpr double ANSWER_S = 0.5;           // after a touch nothing waits
constexpr std::int64_t LONG_US = 12'000;   // such a frame gets no further work,
constexpr int HELD_BACK = 4;               // or only every fourth when all are long
constexpr float COMPILING_S = 0.02f;       // no program is compiled in less
constexpr int STILL_EVERY = 6;             // frames
constexpr std::size_t MUCH = 8 << 20;      // the opening's page has more
constexpr double LATER_S = 10.0;           // after the opening, which takes much memory itself

// The same clock by which the air moves on, so that cloth and clouds ask for the same pictures.
double room_time_s() {
    return static_cast<double>(Clock::ticks_us()) * 1e-6;
}

}  // namespace

FrameRenderer::FrameRenderer() {
    use_picture_taker(this);
    if (arguments().has("--count-pictures") || arguments().has("--count-only"))
        space_renderer_.log = &log_.emplace();
    space_renderer_.only_counts = arguments().has("--count-only");
    if (const auto file = arguments().value("--note-first-uses"))
        canvas_renderer_.notes = space_renderer_.notes = &notes_.emplace(*file);
    if (arguments().has_beginning("--compare-pictures")) {
        both_ways_.emplace("room");
        space_views_.both_ways.emplace("view");
    }
}

void FrameRenderer::rehearse(const RenderQuality& quality, Vec2 pixels) {
    rehearsal_ =
        std::make_unique<Rehearsal>(quality, pixels, data_path("materials/first_uses.txt"));
}

void FrameRenderer::count_anew() {
    tally_ = {};
    if (log_)
        *log_ = {};
}

void FrameRenderer::print_logs() const {
    if (log_)
        log_->print();
    if (both_ways_)
        both_ways_->print();
    if (space_views_.both_ways)
        space_views_.both_ways->print();
}

int FrameRenderer::different() const {
    return both_ways_ ? both_ways_->different() + space_views_.both_ways->different() : 0;
}

void FrameRenderer::free_memory() {
    textures_.drop_unused();
    space_renderer_.free_memory();
    if (processor_draws())
        empty_waiting_places();
    glReleaseShaderCompiler();
}

bool FrameRenderer::draw(SceneTree& tree, Vec2 pixels, bool must) {
    if (std::exchange(much_left_, false) && processor_draws())
        empty_waiting_places();
    CanvasStage* stage = CanvasStage::of(tree.root());
    if (stage)
        stage->settle();
    if (!take_turn(tree, must))
        return false;
    if (may(Turn::VIEWS)) {
        while (canvas_views_.draw(tree, patient_) && has_time()) {
        }
        space_views_.draw(tree);
    }
    const ScenePicture::Output window{.framebuffer = screen_buffer(),
                                      .width = static_cast<int>(pixels.x),
                                      .height = static_cast<int>(pixels.y)};
    must |= renew_world(tree, window, must);
    std::uint64_t mark = 0;
    if (stage) {
        canvas_.begin(tree.content_size(), pixels);
        stage->draw(canvas_);
        mark = patient_ ? 0 : canvas_renderer_.mark(canvas_);
    }
    ++tally_.frames;
    much_left_ |= textures_.drop_unused() > MUCH;  // a page's pictures are large
    must |= mark != canvas_mark_ || pixels != shown_pixels_;
    canvas_mark_ = mark;
    shown_pixels_ = pixels;
    if (must) {
        ++tally_.shown;
        show(tree, stage != nullptr, window);
    }
    left_us_ = processor_us();
    return must;
}

// The room has come, but the opening still hides it: what both need is made ready in pieces, by
// turns, and never in a frame that has worked long already. A scripted run needs no patience.
// False: this frame is left to others.
bool FrameRenderer::take_turn(SceneTree& tree, bool must) {
    SpaceWorld& world = SpaceWorld::main(tree);
    patient_ = world.covered && !world.visuals().empty() && !Clock::by_frames();
    // Where every program must be compiled, others do that, or it waits until the opening no longer
    // moves.
    if (rehearsal_ && world.ready_slice_s >= COMPILING_S)
        rehearsal_->begin();
    const bool rehearses = rehearsal_ && rehearsal_->busy();
    const bool waits =
        rehearses || (ProgramCache::found_empty() && !(rehearsal_ && rehearsal_->done()) &&
                      world.ready_slice_s < COMPILING_S);
    // Then its bar creeps by less than a pixel in a frame, and whoever compiles is glad of the
    // time.
    const bool still = patient_ && rehearses && world.ready_slice_s >= COMPILING_S && !must &&
                       tree.since_input() > ANSWER_S;
    if (still && ++old_ % STILL_EVERY != 0) {
        world.getting_ready = true;
        return false;
    }
    const bool works = processor_us() - left_us_ > LONG_US && ++long_frames_ % HELD_BACK != 0;
    worked_long_ = patient_ && (waits || works);
    until_us_ =
        worked_long_ ? 0 : Clock::real_us() + static_cast<std::int64_t>(world.ready_slice_s * 1e6);
    turn_ = turn_ == Turn::VIEWS                                  ? Turn::WORLD
            : turn_ == Turn::WORLD && canvas_renderer_.left_out() ? Turn::SCREEN
                                                                  : Turn::VIEWS;
    return true;
}

bool FrameRenderer::has_time() const {
    return Clock::real_us() < until_us_;
}

bool FrameRenderer::may(Turn whose) const {
    return !patient_ || (!worked_long_ && (turn_ == whose || (turn_ < whose && has_time())));
}

// Draws what has changed in the room, or makes it ready while the opening hides it. True when the
// window has to show it.
bool FrameRenderer::renew_world(SceneTree& tree, const ScenePicture::Output& window, bool must) {
    SpaceWorld& world = SpaceWorld::main(tree);
    if (notes_)
        canvas_renderer_.notes_at_once = space_renderer_.notes_at_once =
            world.covered || ++open_frames_ < TIDY_EVERY;
    if (world.covered) {
        space_renderer_.tries_hidden = !(rehearsal_ && rehearsal_->done());
        // A scripted run must not depend on how fast the machine is.
        world.getting_ready = !may(Turn::WORLD);
        if (!world.getting_ready && !world.visuals().empty())
            do
                world.getting_ready = !space_renderer_.prepare(world, window, until_us_);
            while (world.getting_ready && world.camera() && Clock::by_frames());
        open_since_s_ = tree.time();
        return true;
    }
    if (!world.camera())
        return true;
    if (!must && ++old_ < world.every)
        return false;
    old_ = 0;
    if (rehearsal_ && tree.time() > open_since_s_ + LATER_S)
        rehearsal_->go_on();
    const bool answers = tree.since_input() < ANSWER_S;
    world.point_px = answers ? 0.0f : window.height / tree.content_size().y;
    const bool changed = both_ways_ && both_ways_->begun(space_renderer_, world, tree.time())
                             ? both_ways_->renew(space_renderer_, world, window, room_time_s())
                             : space_renderer_.renew(world, window, room_time_s());
    tally_.pictures += static_cast<double>(world.counts.redrawn);
    return changed;
}

// The room, and the screen's layers over it.
void FrameRenderer::show(SceneTree& tree, bool layers, const ScenePicture::Output& window) {
    SpaceWorld& world = SpaceWorld::main(tree);
    if (patient_)
        canvas_renderer_.patience = {.until_us = until_us_,
                                     .own_turn = !worked_long_ && turn_ == Turn::SCREEN};
    const auto show_world = [&](GLuint framebuffer, int wide, int high) {
        if (!world.covered && world.camera())
            space_renderer_.show(world,
                                 {.framebuffer = framebuffer, .width = wide, .height = high});
        else
            clear_picture(framebuffer, BEHIND_ALL);
    };
    const CanvasRenderer::Target screen{window.framebuffer, window.width, window.height};
    const bool draws = layers && !space_renderer_.only_counts;
    // A phone's GPU has the window's picture in small pieces, one after the other: from its first
    // pixel to the last nobody may leave it.
    if (draws)
        canvas_renderer_.prepare(canvas_, screen, tree.time(), show_world);
    show_world(window.framebuffer, window.width, window.height);
    if (draws)
        canvas_renderer_.draw(canvas_, screen, tree.time());
    canvas_renderer_.patience.reset();
}

Image FrameRenderer::take(SceneTree& tree) {
    const Vec2 pixels = tree.window_pixels();
    draw(tree, pixels);
    return read_screen(static_cast<int>(pixels.x), static_cast<int>(pixels.y));
}

Image FrameRenderer::take_world(SceneTree& tree) {
    const Vec2 pixels = tree.window_pixels();
    const int width = static_cast<int>(pixels.x), height = static_cast<int>(pixels.y);
    space_renderer_.draw(SpaceWorld::main(tree),
                         {.framebuffer = screen_buffer(), .width = width, .height = height},
                         room_time_s());
    shown_pixels_ = {};  // the window has to be drawn again
    return read_screen(width, height);
}

PictureTaker::Facts FrameRenderer::facts(SceneTree& tree) const {
    const auto name = [](GLenum what) {
        const auto* text = reinterpret_cast<const char*>(glGetString(what));
        return std::string(text ? text : "");
    };
    const RenderCounts& room = SpaceWorld::main(tree).counts;
    return {.renderer = name(GL_VERSION),
            .driver = name(GL_RENDERER),
            .draw_calls = room.draw_calls + canvas_renderer_.draw_calls(),
            .triangles = room.triangles,
            .gpu_bytes = space_renderer_.gpu_bytes()};
}
