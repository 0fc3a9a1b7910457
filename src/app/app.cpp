#include "app/app.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <optional>
#include <utility>

#include "app/frame_pace.h"
#include "app/game_switches.h"
#include "app/long_frames.h"
#include "features/shop/item_pictures.h"
#include "platform/base/image.h"
#include "platform/base/log.h"
#include "platform/base/random.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/canvas_view.h"
#include "platform/canvas/space_view.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/driver_cache.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/native.h"
#include "platform/device/one_run.h"
#include "platform/device/system_info.h"
#include "platform/device/touch_script.h"
#include "platform/device/window.h"
#include "platform/render/frame_renderer.h"
#include "platform/render/mipmaps.h"
#include "platform/render/program_cache.h"
#include "platform/render/redraw_rules.h"
#include "platform/render/screen_image.h"
#include "platform/sound/sound_system.h"
#include "platform/space/model_library.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/quality_profile.h"
#include "scenes/boot_loader.h"
#include "scenes/scene_recipes.h"

#ifdef __GLIBC__
#include <malloc.h>
#endif

namespace {

// An open room and missing data share a code, so only the message tells them apart. Bad switches,
// touch scripts and scene names give 2.
constexpr int ALREADY_OPEN = 1, NO_DATA = 1, BAD_SWITCH = 2;
constexpr int HEADLESS_FPS = 60, TRIAL_FPS = 30;
constexpr int FREE_FPS = 240;  // where only the display holds frames apart: not all are shown
constexpr double UNSEEN_STEP_S = 0.1;  // clocks and music go on; no frame counts more
constexpr std::uint64_t UNSEEN_FRAMES = 60;
constexpr double CALM_S = 3.0, AFTER_OPENING_S = 10.0, TIDIED_EVERY_S = 300.0, SWEPT_EVERY_S = 5.0,
                 OVERDUE_S = 5.0;

// Hands the exit code back, so that run_app() can report and leave in one statement.
int refuse(const std::string& reason, int exit_code = BAD_SWITCH) {
    std::fprintf(stderr, "mossglade: %s\n", reason.c_str());
    return exit_code;
}

// With a start time the clock is started twice: the first start sets the zone, which
// zone_minutes_at() needs to turn the local time into Unix time. At an offset of 120 minutes, 7200
// seconds are taken off, so 8:00 in the room is 6:00 UTC.
void start_clock(const Arguments& switches, int fixed_fps) {
    Clock::Setup setup;
    setup.by_frames = fixed_fps > 0;
    setup.set_zone = switches.zone_minutes.has_value();
    setup.zone_minutes = switches.zone_minutes.value_or(0);
    Clock::start(setup);
    if (switches.start_time) {
        setup.set_start = true;
        // The zone's offset may depend on the date.
        setup.start_unix =
            *switches.start_time - 60.0 * Clock::zone_minutes_at(*switches.start_time);
        Clock::start(setup);
    }
}

Vec2 size_of(const Arguments::Size& size) {
    return {static_cast<float>(size.width), static_cast<float>(size.height)};
}

// A size from the switches wins over the project's setting, and 1280 by 720 stands in for a
// setting that is no number.
Vec2 first_window_size(const Arguments& switches) {
    if (switches.window)
        return size_of(*switches.window);
    const Json& size = project_setting("display/window");
    return {size[0].to_float(1280.0f), size[1].to_float(720.0f)};
}

// A window of a player's own, on a desktop.
bool is_a_players(const Arguments& switches) {
    // Any switch that asks for a size or shape rules this out, because open_screen() fits such a
    // window to the screen and would override what was asked for.
    return !switches.offscreen && !switches.window && !switches.has("--portrait") &&
           !switches.has("--tablet") && !system_info().mobile();
}

SoundOptions sound_options(const Arguments& switches) {
    SoundOptions options;
    // Any one of the three is enough to pace the sound by frames.
    if (switches.headless || switches.offscreen || switches.fixed_fps > 0)
        options.pace = SoundOptions::Pace::FRAMES;
    options.wav_file = switches.sound_to;
    options.log_file = switches.sound_log;
    return options;
}

// The window, or without one what stands in for it.
bool open_screen(Window& window, Device& stand_in) {
    // Both window and stand_in belong to the caller and must outlive their use as the device,
    // since only a pointer is handed over. The device is set in either branch before the shared
    // steps at the end, which go through device(). False means that the window did not open; the
    // reason is then in the log.
    const Arguments& switches = arguments();
    if (switches.headless) {
        Screen screen;
        screen.window = first_window_size(switches);
        screen.visible = false;
        stand_in.set_screen(screen);
        use_device(&stand_in);
    } else {
        window.pretend_scale(static_cast<float>(switches.scale), switches.text_scale);
        if (is_a_players(switches))
            window.fit_screen();
        const std::string problem = window.open(project_setting("app/name").to_text(),
                                                first_window_size(switches), switches.offscreen);
        if (!problem.empty()) {
            log_error(problem);
            return false;
        }
        if (!switches.offscreen && !system_info().mobile())
            window.set_icon(load_image(data_path("ui/icon.png")));
        (void)DriverCache::fill();
        // This and the two steps after it come only once the window is open, because its buffer is
        // handed on here.
        use_device(&window);
        use_screen_buffer(window.buffer());
        ProgramCache::open(user_path("cache/programs"), project_setting("app/version").to_text());
    }
    if (switches.content)
        device().set_content_size(size_of(*switches.content));
    CameraRig::preview_screen();
    device().set_frame_cap(static_cast<int>(project_setting("display/fps").to_int(60)));
    return true;
}

// After the system took the GPU's memory away.
void begin_pictures_anew(SceneTree& tree) {
    // Whatever remembers a finished picture has to forget it here, or it would go on showing one
    // that is gone. A SpaceView has a world of its own, so that world forgets too before the view
    // is redrawn; a CanvasView only needs the redraw. The renderer itself is replaced by draw()
    // afterwards.
    SpaceWorld::main(tree).forget_drawn();
    tree.tell<ItemPictures>(ItemPictures::GROUP, [](ItemPictures& kept) { kept.forget(); });
    for (Node* node : tree.group(SPACE_VIEWS)) {
        if (auto* view = as<SpaceView>(node)) {
            view->own_world().forget_drawn();
            view->redraw();
        }
    }
    for (Node* node : tree.group(CANVAS_VIEWS))
        if (auto* view = as<CanvasView>(node))
            view->redraw();
}

// Saves every N-th picture of a run.
class FrameSaver {
public:
    FrameSaver(std::string folder, int every) : folder_(std::move(folder)), every_(every) {}

    // An empty folder turns saving off and is tested first, so `every_` matters only with a folder
    // and must then be at least 1. With 10, frames 10, 20 and 30 are due.
    [[nodiscard]] bool due(std::uint64_t frame) const {
        return !folder_.empty() && frame % static_cast<std::uint64_t>(every_) == 0;
    }
    // Reads the screen as it stands, so it has to come after drawing and before the window
    // presents. The number is padded to six digits, as in frame_000042.png, so that names sort in
    // the order of frames. False if either the folder or the file could not be written.
    [[nodiscard]] bool save(std::uint64_t frame, Vec2 size) const {
        const Image image = read_screen(static_cast<int>(size.x), static_cast<int>(size.y));
        const std::string name = format("frame_%06llu.png", static_cast<unsigned long long>(frame));
        return Files().make_folder(folder_) && save_png(image, join_path(folder_, name));
    }

private:
    std::string folder_;
    int every_;
};

// The app from its first frame to its last.
class Running {
public:
    Running(Window& window, TouchScript& script, OneRun* run, int fixed_fps)
        : window_(window), script_(script), run_(run), fixed_fps_(fixed_fps) {
        // Made before any scene, because hear() looks for the stage under the root as soon as
        // there is input.
        tree_.root().make<CanvasStage>("CanvasStage");
        if (!switches_.headless)
            renderer_.emplace();
        window_.hear_pauses([this](Notice notice) { tell(notice); });
    }
    // The window outlives this object and its callback holds `this`, so the callback is taken away
    // before the members go.
    ~Running() { window_.hear_pauses({}); }
    Running(const Running&) = delete;
    Running& operator=(const Running&) = delete;

    int play(const std::string& scene) {
        // The name is captured by reference; it belongs to the caller and lasts until play()
        // returns, so the scene may also be made in a later frame.
        tree_.change_scene([&scene] { return make_scene(scene); });
        while (!tree_.quitting())
            frame();
        print_tally();
        return tree_.exit_code();
    }

private:
    void tell(Notice notice);
    void frame();
    void hear();  // what the player and the system want
    void draw(bool looked_at);
    void free_memory();
    void tidy_memory(bool drawn);
    void print_tally() const;

    // Declared before counts_pictures_, sound_ and saver_, which are initialized from it.
    const Arguments& switches_ = arguments();
    Window& window_;
    TouchScript& script_;
    OneRun* run_;
    int fixed_fps_;
    const bool counts_pictures_ = switches_.has("--count-pictures") ||
                                  switches_.has("--count-only") ||
                                  switches_.has_beginning("--compare-pictures");
    SoundSystem sound_{sound_options(switches_)};
    SceneTree tree_;
    // Empty in a headless run, which is how frame() and print_tally() know that there is nothing
    // to draw or report. Declared after the tree, so it is destroyed before it.
    std::optional<FrameRenderer> renderer_;

    bool hushed_ = false;
    // The tree's time from which the next tidying and the next sweep may happen.
    double tidy_at_s_ = 0.0, sweep_at_s_ = 0.0;
    bool made_programs_ = false;  // beside the last frame
    const FrameSaver saver_{switches_.frames_to, switches_.every};
    FramePace pace_;
    LongFrames long_frames_;
    std::vector<InputEvent> input_;
    // Kept until the next hear(), because frame() looks here for a close request after the tree
    // has run.
    std::vector<Notice> notices_;
};

// Called by hear() and also directly by the window's pause callback. A resume while the system
// hushes the app leaves the sound asleep; hear() wakes it when the hush ends.
void Running::tell(Notice notice) {
    if (notice == Notice::paused)
        sound_.sleep();
    if (notice == Notice::resumed && !native().hushed())
        sound_.wake();
    tree_.notify(notice);
}

void Running::hear() {
    input_.clear();
    notices_.clear();
    if (!switches_.headless)
        window_.poll(input_, notices_);
    // Adds to the same lists after the window's own events, so scripted touches take the same path
    // as real ones, also in a headless run.
    script_.play(tree_.time(), device().screen().viewport(), input_, notices_);

    if (run_ && run_->called())
        window_.come_forward();

    // Comes before notices and input, so that both meet a tree of the current size.
    tree_.resize(device().screen().viewport(), device().screen().window);
    for (const Notice notice : notices_) {
        tell(notice);
        // Otherwise the whole pause would become the length of the next frame.
        if (notice == Notice::resumed)
            pace_.skip();
    }
    // The exchange stores the new state and compares it with the old one, so sound sleeps or wakes
    // only when the hush changes and not in each frame.
    if (const bool now = native().hushed(); std::exchange(hushed_, now) != now)
        now ? sound_.sleep() : sound_.wake();
    if (!input_.empty())  // a frame that nobody saw has placed nothing
        CanvasStage::of(tree_.root())->settle();
    for (InputEvent& event : input_) {
        // The tree marks the event as handled during dispatch, so `handled` can only be read
        // afterwards.
        tree_.dispatch(event);
        // Nothing in the app is left to go back to.
        if (event.key == Key::back && event.is_cancel() && !event.handled)
            window_.put_away();
    }
}

void Running::frame() {
    hear();
    const bool looked_at = window_.seen();
    // A real-time run that nobody sees waits here instead of spinning. A run at a fixed rate does
    // not wait, since its time does not follow the real clock.
    if (!looked_at && fixed_fps_ == 0)
        window_.wait_unseen(UNSEEN_STEP_S);
    const int cap = device().frame_cap() > 0 ? device().frame_cap() : FREE_FPS;
    // At a fixed rate each frame has the same length however long it really took; otherwise next()
    // sleeps until the frame is due and returns the real seconds passed. The clock is advanced
    // before the tree, so that nodes read the time of this frame.
    const double dt = fixed_fps_ > 0 ? 1.0 / fixed_fps_ : pace_.next(cap);
    Clock::advance(dt);
    long_frames_.begin();
    tree_.frame(dt);
    long_frames_.logic_done();
    sound_.update(dt);
    if (renderer_)
        draw(looked_at);

    // Everyone has had this frame to save what matters.
    const bool closed = std::ranges::find(notices_, Notice::close_request) != notices_.end();
    const bool over = switches_.quit_after_s > 0.0 && tree_.time() >= switches_.quit_after_s;
    // A tree that is quitting already is left alone, so that an exit code given earlier, such as
    // the 1 from draw(), is not followed by a second quit.
    if ((closed || over) && !tree_.quitting())
        tree_.quit();
}

void Running::draw(bool looked_at) {
    // Low memory and a lost picture are dealt with before the early return below, so also in
    // frames that are not drawn.
    if (window_.memory_short())
        free_memory();
    if (window_.picture_lost()) {
        begin_pictures_anew(tree_);
        renderer_.reset();
        renderer_.emplace();
    }
    // Nobody sees a frame of a scripted run that is not saved; a few keep it honest.
    const bool saved = saver_.due(tree_.frame_number());
    // Only an offscreen run at a fixed rate that counts no pictures leaves frames out. If it saves
    // every 25th, it draws 25, 50 and 75, and 60 as well for the regular check.
    const bool seen = !switches_.offscreen || fixed_fps_ == 0 || counts_pictures_ || saved ||
                      tree_.frame_number() % UNSEEN_FRAMES == 0;
    if (!seen || !looked_at)
        return;
    // What the window shows already costs nothing; a picture that is saved is drawn.
    const bool drawn =
        renderer_->draw(tree_, device().screen().window, window_.uncovered() || saved);
    // Saved before present(), while the picture is still in the buffer. A failure ends the run
    // with exit code 1, so that a script notices the gap.
    if (saved && !saver_.save(tree_.frame_number(), device().screen().window)) {
        log_error("A picture of the run could not be saved");
        tree_.quit(1);
    }
    // Without a new picture the window keeps the one it shows.
    if (drawn)
        window_.present();
    tidy_memory(drawn);
    if (counts_pictures_)
        long_frames_.drawn(tree_.frame_number());
    if (tree_.frame_number() == 1) {
        pace_.skip();  // setting up is no part of the show
        if (fixed_fps_ == 0)
            renderer_->rehearse(QualityProfile::first_quality(), device().screen().window);
    }
}

// The heap goes back to the system last, so that it includes what the models and the renderer have
// just let go. Needs a renderer, so it is called only from the drawing side.
void Running::free_memory() {
    models().give_back_pixels();
    renderer_->free_memory();
    native().give_back_memory();
}

// What the opening, a page or a photo took for a while; best in a frame without a picture, but a
// slow machine may have none.
void Running::tidy_memory(bool drawn) {
    // A frame without a picture may tidy as soon as the time has come, a drawn one only when that
    // is 5 seconds overdue. If tidying is due at 300, an undrawn frame does it just after 300 and
    // a drawn one after 305.
    const double now = tree_.time(), patience_s = drawn ? OVERDUE_S : 0.0;
    const bool calm = tree_.since_input() > CALM_S;
    if (calm && now > tidy_at_s_ + patience_s) {
        tidy_at_s_ = now + TIDIED_EVERY_S;
        free_memory();
    }
    const bool makes_programs = renderer_->makes_programs();
    // While the room is covered, each pass moves the tidying to a few seconds from now, so it
    // follows soon after the room is uncovered. If the next one was due at 400 and a page closes
    // at 150, it comes at about 160, or 153 where a processor draws. The start or end of making
    // programs does the same. While covered, the exchange is not reached, so such a change can
    // still count afterwards.
    if (SpaceWorld::main(tree_).covered ||
        makes_programs != std::exchange(made_programs_, makes_programs))
        tidy_at_s_ = now + (processor_draws() ? CALM_S : AFTER_OPENING_S);

    // Where a processor draws, each round of shadows leaves up to 20 MB of holes behind, and its
    // compiler 50 MB of code.
    if (processor_draws() && calm && now > sweep_at_s_ + patience_s) {
        // Runs on its own schedule, apart from the tidying above, and leaves the models' pixels
        // and the renderer alone.
        sweep_at_s_ = now + SWEPT_EVERY_S;
        native().give_back_memory();
        Native::give_back_code();
    }
}

void Running::print_tally() const {
    if (!renderer_)
        return;
    if (counts_pictures_) {
        const FrameRenderer::Tally& tally = renderer_->tally();
        // cpu_s is the processor time of the whole process since its start, not only that of
        // drawing.
        print_line(format("MOSSGLADE_PICTURES frames %llu shown %llu drawn %.1f cpu_s %.2f",
                          static_cast<unsigned long long>(tally.frames),
                          static_cast<unsigned long long>(tally.shown), tally.pictures,
                          static_cast<double>(std::clock()) / CLOCKS_PER_SEC));
    }
    renderer_->print_logs();
}

}  // namespace

int run_app(const std::vector<std::string>& words) {
#ifdef __GLIBC__
    // Large blocks go back to the system at once. By itself the heap soon keeps them all: looking
    // through the shop, whose models come and go, took some 60 MB more.
    Native::give_pages_from(Native::LARGE_BLOCK);
    // Setting this by hand also stops glibc from raising its thresholds by itself.
    mallopt(M_TRIM_THRESHOLD, Native::LARGE_BLOCK);
#endif
    // Looked for in the raw words before they are parsed, so that help appears even beside a
    // mistyped switch.
    if (std::ranges::find(words, "--help") != words.end()) {
        std::printf("./run [switches]; docs/running.md tells more.\n\n%s\n%s",
                    switches_help().c_str(), game_switches_help().c_str());
        return 0;
    }
    Arguments read;
    if (const std::string problem = read_arguments(words, read); !problem.empty())
        return refuse(problem);
    if (const std::string problem = unknown_switch(read);
        !problem.empty() && !system_info().mobile())  // phones' tools add words of their own
        return refuse(problem);
    // From here on arguments() answers for the whole program, so this stands before the redraw
    // rules are checked and before the clock, the window and Running.
    set_arguments(read);
    const Arguments& switches = arguments();
    if (const std::string problem = RedrawRules::problem(); !problem.empty())
        return refuse(problem);

    if (data_folder().empty()) {
        if (system_info().mobile())
            Window::tell("苔苔盒子",
                         "手机里放不下这间屋子了。腾出一百多兆的地方，再打开一次就好。");
        return refuse("its data was not found", NO_DATA);
    }

    // Read in full before the window opens, so that a mistake in the script ends the run at once.
    // It lives here because Running keeps only a reference to it.
    TouchScript script;
    if (!switches.touches.empty()) {
        std::string text;
        if (const FileResult result = Files().read(switches.touches, text); !result)
            return refuse(result.error);
        if (const std::string problem = script.read(text); !problem.empty())
            return refuse(switches.touches + ": " + problem);
    }

    const std::string scene = switches.value("--scene").value_or("scenes/boot");
    // Checked now, because play() makes the scene only after the window is open.
    if (!find_scene(scene))
        return refuse("there is no scene " + scene);

    // Phones start an app only once, and what tries or draws the room has a profile of its own.
    std::optional<OneRun> run;
    if (!system_info().mobile() && !switches.has("--qa") && !switches.has("--lookdev"))
        run.emplace(user_folder());
    if (run && !run->first() && !run->follow())
        return refuse("the room is already open, in another window", ALREADY_OPEN);

    // A software driver may take a second for a picture: what is tried must not depend on it.
    const bool tries =
        switches.offscreen &&
        (switches.has("--qa-checks") || switches.has("--gameplay-qa") || switches.has("--lookdev"));
    // The first that applies wins: a rate from the switches, then 60 for headless runs, then 30
    // for trials. 0 stands for real time, and frame() and draw() test for it.
    const int fixed_fps = switches.fixed_fps > 0 ? switches.fixed_fps
                          : switches.headless    ? HEADLESS_FPS
                          : tries                ? TRIAL_FPS
                                                 : 0;
    start_clock(switches, fixed_fps);
    Random::repeat(fixed_fps > 0 ? 1 : 0);

    if (!switches.headless) {
        DriverCache::open_with_room();
        BootLoader::read_ahead();
    }
    Window window;
    Device stand_in;
    if (!open_screen(window, stand_in))
        return 1;
    // Running is a temporary, so its tree, renderer and sound are gone by the end of this
    // statement, while the device and the models are still there for their destructors.
    const int exit_code = Running(window, script, run ? &*run : nullptr, fixed_fps).play(scene);
    // The device points at a local of this function, so it is cleared before window and stand_in
    // go.
    use_device(nullptr);
    models().stop();
    return exit_code;
}
