// Plays touches on the sheet, before a picture of the room, and saves what the player sees and
// where the fingers are:
//
//     sheet_film FOLDER ROOM.png TOUCHES.txt [every=2 scale=1 page=kit wide=1]
//
// It also tells the longest frame that it took to work out, and when.

#include <array>
#include <cstdio>

#include "features/gameplay/gameplay.h"
#include "features/gameplay/pages.h"
#include "features/ui/world_ui.h"
#include "kit_page.h"
#include "platform/base/image.h"
#include "platform/base/text.h"
#include "platform/canvas/picture_box.h"
#include "platform/device/clock.h"
#include "platform/device/files.h"
#include "platform/device/touch_script.h"
#include "platform/device/window.h"
#include "platform/render/canvas_renderer.h"
#include "platform/render/screen_image.h"
#include "platform/tree/scene_tree.h"
#include "support/film.h"
#include "support/test_disk.h"

namespace {

// Shows the fingers as their events come by.
class Fingerprints final : public CanvasLayer {
public:
    Fingerprints() : CanvasLayer(1000, Unit::POINTS) {}

protected:
    void entered() override {
        CanvasLayer::entered();
        // Asks for the raw events, because the marks below take no touches themselves.
        hear_input();
        auto& marks = make<Control>("Marks");
        marks.fill_parent();
        // The marks cover the whole layer, so a touch has to pass through them to reach the sheet.
        marks.set_pointer_mode(PointerMode::IGNORE);
        marks.on_draw = [this](Canvas& canvas) {
            for (const auto& [finger, at] : down_)
                canvas.circle(at, 12, Color::hex(0x3aa0ff, 0.6f));
        };
    }
    void input(InputEvent& event) override {
        const auto pointer = pointer_of(event);
        if (!pointer)
            return;
        // The point is kept in the layer's own units, in which the circles are drawn. A lift is
        // written here too and then erased, so a finger that lifts is gone from the picture of
        // that same frame.
        down_[pointer->finger] = from_screen(pointer->point);
        if (pointer->phase == Pointer::Phase::LIFT || pointer->phase == Pointer::Phase::CANCEL)
            down_.erase(pointer->finger);
    }

private:
    std::map<int, Vec2> down_;
};

}  // namespace

int main(int count, char** given) {
    const FilmWords words(count, given);
    std::string touches;
    TouchScript script;
    // The order matters: the count of names guards names[2], and the script is read only once its
    // text has been loaded. A non-empty answer from the script is a complaint about that text.
    if (words.names.size() < 3 || !Files().read(words.names[2], touches) ||
        !script.read(touches).empty()) {
        std::fprintf(stderr, "usage: sheet_film FOLDER ROOM.png TOUCHES.txt\n");
        return 1;
    }
    const float scale = words.number("scale", 1.0f);
    const Vec2 upright{390, 844};
    // The size is in pixels: scale=2 gives a window of 780 x 1688, and with wide=1 one of 1688 x
    // 780.
    const Vec2 pixels =
        (words.number("wide", 0.0f) > 0.0f ? Vec2{upright.y, upright.x} : upright) * scale;
    Window window;
    window.pretend_scale(scale);
    if (const std::string problem = window.open("sheet", pixels, true); !problem.empty()) {
        std::fprintf(stderr, "%s\n", problem.c_str());
        return 1;
    }
    use_device(&window);

    SceneTree tree;
    tree.resize(pixels, pixels);
    auto& stage = tree.root().make<CanvasStage>("Stage");
    const auto room = std::make_shared<Texture>(load_image(words.names[1]));
    tree.root()
        .make<CanvasLayer>("Room")
        .make<PictureBox>("Room", Graphic(room), PictureBox::Fill::COVER)
        .fill_parent();
    TestDisk disk;
    auto profile = std::make_unique<GameSession>();
    // The time and the zone are fixed and the files lie on a test disk, so the pages show the same
    // on whatever day the film is made.
    profile->initialize(
        "profile.json", "", [] { return 1.8e9; }, [] { return GameClock::Zone{480, ""}; },
        Files(disk));
    Gameplay gameplay;
    // The tree owns the session from here on; gameplay keeps just a pointer to it.
    gameplay.session = &tree.root().add(std::move(profile));
    gameplay.world = &tree.root();
    auto& ui = tree.root().add(std::make_unique<WorldUi>(gameplay));
    offer_pages(ui);
    ui.offer(std::array{PageRow{"kit", make_page<KitPage>}});
    tree.root().add(std::make_unique<Fingerprints>());

    TextureStore textures;
    CanvasRenderer renderer(textures);
    Canvas canvas;
    std::vector<InputEvent> input;
    std::vector<Notice> notices;
    const auto page = words.options.find("page");
    const int every = static_cast<int>(words.number("every", 2.0f));
    double longest_ms = 0.0, longest_at = 0.0;
    // Runs for half a second after the script ends, so that what the last touch set going can be
    // seen: a script of 2 s gives about 150 frames.
    for (int frame = 0; tree.time() < script.length_s() + 0.5; ++frame) {
        // Real time serves for the measuring alone. The tree goes by its own time, so a slow
        // machine makes the same film.
        const std::int64_t began = Clock::real_us();
        // The interface has had ten frames by now. The opening falls inside the measured part, so
        // a page that is slow to build shows up as the longest frame.
        if (frame == 10 && page != words.options.end())
            ui.open_panel(page->second);
        input.clear();
        // Touches are handed out before the frame is worked out, so that frame already answers
        // them.
        script.play(tree.time(), tree.content_size(), input, notices);
        tree.resize(window.screen().window, window.screen().window);
        for (InputEvent& event : input)
            tree.dispatch(event);
        // A fixed step, however long the work takes.
        tree.frame(1.0 / 60);
        canvas.begin(tree.content_size(), tree.window_pixels());
        stage.draw(canvas);
        // Measured up to here: input, the frame and filling the canvas. Rendering, reading back
        // and writing the PNG come later and are not counted.
        const double took_ms = static_cast<double>(Clock::real_us() - began) / 1000.0;
        // Frames 0 to 5 are left out, since a start does work that does not come again.
        if (frame > 5 && took_ms > longest_ms)
            longest_ms = took_ms, longest_at = tree.time();
        // With every=2 the frames 0, 2 and 4 are saved, 30 pictures for each second. The files
        // keep the frame's number, so their names have gaps.
        if (frame % every != 0)
            continue;
        clear_screen(BLACK);
        const Vec2 size = tree.window_pixels();
        const int width = static_cast<int>(size.x), height = static_cast<int>(size.y);
        renderer.draw(canvas, {0, width, height, true}, tree.time());
        if (!save_png(read_screen(width, height),
                      words.names[0] + format("/sheet_%04d.png", frame)))
            return 1;
    }
    std::printf("the longest frame took %.1f ms, at %.2f s\n", longest_ms, longest_at);
    // The window is a local of main, so the device is withdrawn before the window goes.
    use_device(nullptr);
    return 0;
}
