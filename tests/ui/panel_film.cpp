// Plays touches on the developer panel and saves what a developer sees:
//
//     panel_film FOLDER

#include <cstdio>
#include <string>

#include "platform/base/image.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "platform/canvas/slider.h"
#include "platform/device/touch_script.h"
#include "platform/device/window.h"
#include "platform/render/canvas_renderer.h"
#include "platform/render/screen_image.h"
#include "platform/tree/scene_tree.h"
#include "ui/dev_panel.h"
#include "ui/tokens.h"

namespace {

// The page is laid out for 390 by 844 points and drawn on 780 by 1688 pixels; the pictures are
// shrunk back to one pixel a point.
constexpr Vec2 POINTS{390, 844};
constexpr float SCALE = 2.0f;

// Opens the panel, throws the tabs, opens a page, throws that to its end and past it, presses a
// button on the way back and closes. The finger lands on buttons each time.
constexpr const char* VISIT = R"(
0.1  tap 50% 3%
0.5  drag 0.12 74% 11% 20% 11%
1.6  tap 30% 11%
2.0  drag 0.10 50% 45% 50% 18%
3.2  drag 0.10 50% 45% 50% 18%
4.2  drag 0.40 50% 20% 50% 45%
5.2  tap 25% 30%
5.5  tap 25% 33%
5.8  tap 50% 3%
)";

}  // namespace

int main(int count, char** words) {
    const std::string folder = count > 1 ? words[1] : ".";
    Window window;
    if (const std::string problem = window.open("panel", POINTS * SCALE, true); !problem.empty()) {
        std::fprintf(stderr, "%s\n", problem.c_str());
        return 1;
    }
    Device phone;
    Screen screen = window.screen();
    screen.scale = SCALE;
    phone.set_screen(screen);
    use_device(&phone);

    SceneTree tree;
    tree.resize(POINTS * SCALE, POINTS * SCALE);
    auto& stage = tree.root().make<CanvasStage>("stage");
    DevPanel& panel = *DevTools::attach(tree.root());
    // Shared by reference with the handlers below, so it counts the presses of main buttons and
    // page buttons together.
    int presses = 0;
    for (const char* title :
         {"看窗", "画面", "天气", "大雨", "闪电", "花色", "窗帘", "茶·季节", "布局预览：开"})
        DevTools::register_button(nullptr, title, [&] { ++presses; });
    for (const char* title : {"模型", "动作", "乌鸦日常", "上传", "台词", "拍摄", "跟随视角"}) {
        // The builder may run long after this loop, when the page is opened. Its button handlers
        // use presses alone, which lives as long as main; a reference to i would be dead by the
        // time of a press.
        DevTools::register_page(nullptr, title, [&](Column& page) {
            for (int i = 1; i <= 30; ++i) {
                auto& button = page.make<Button>("button", format("第 %d 个动作", i));
                button.set_align(Align::START);
                button.pressed.connect([&] { ++presses; });
            }
        });
    }

    TouchScript script;
    if (const std::string problem = script.read(VISIT); !problem.empty()) {
        std::fprintf(stderr, "%s\n", problem.c_str());
        return 1;
    }
    TextureStore textures;
    CanvasRenderer renderer(textures);
    Canvas canvas;
    std::vector<InputEvent> input;
    std::vector<Notice> notices;
    float deepest = 0.0f;
    bool opened = false;
    // Runs on the tree's own time in steps of a sixtieth of a second, so the speed of the machine
    // does not shift the touches. The extra half second shows what follows the last tap.
    for (int frame = 0; tree.time() < script.length_s() + 0.5; ++frame) {
        input.clear();
        // Touches go in before the frame is advanced, so that frame already answers them.
        script.play(tree.time(), tree.content_size(), input, notices);
        for (InputEvent& event : input)
            tree.dispatch(event);
        tree.frame(1.0 / 60);
        // Remembers that it was open at some time, since the script's last tap is there to close
        // it.
        opened |= panel.is_open();
        // Looked up anew in each frame and skipped while there is none. Overscroll past the end is
        // negative, so the smallest value is the furthest stretch: -35 is printed as 35.0.
        if (const auto* body = panel.find_below<TouchScroll>("Body"))
            deepest = std::min(deepest, body->overscroll());
        // Ten pictures a second, numbered by frame: 000, 006, 012. The tallies above come first so
        // that they also cover the frames that are not drawn.
        if (frame % 6 != 0)
            continue;
        canvas.begin(tree.content_size(), tree.window_pixels());
        stage.draw(canvas);
        clear_screen(Color::hex(0xb98a5c));
        const Vec2 pixels = tree.window_pixels();
        renderer.draw(canvas, {0, static_cast<int>(pixels.x), static_cast<int>(pixels.y), true},
                      tree.time());
        const Image image = read_screen(static_cast<int>(pixels.x), static_cast<int>(pixels.y));
        if (!save_png(image.resized(static_cast<int>(POINTS.x), static_cast<int>(POINTS.y)),
                      folder + format("/panel_%03d.png", frame)))
            return 1;
    }
    std::printf("opened %d, presses %d, stretched %.1f beyond its end, open at the end %d\n",
                opened, presses, -deepest, panel.is_open());
    return 0;
}
