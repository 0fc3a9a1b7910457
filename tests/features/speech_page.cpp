// Draws the speech bubble in each of its states, to be looked at:
//
//     build/debug/speech_page FOLDER [only names that contain this]

#include <cstdio>
#include <functional>
#include <string>

#include "features/dialogue/dialogue_bubble.h"
#include "platform/base/image.h"
#include "platform/base/text.h"
#include "platform/device/window.h"
#include "platform/render/canvas_renderer.h"
#include "platform/render/screen_image.h"
#include "platform/tree/scene_tree.h"

using dialogue::HeadPoint;
using dialogue::Step;

namespace {

struct Scene {
    const char* name;
    double seconds;  // of play before the picture
    std::function<void(DialogueBubble&)> begin;
};

Step question() {
    Step step;
    step.kind = Step::Kind::INPUT;
    step.placeholder = "叫它……";
    step.submit = "就叫这个";
    step.max_len = 8;
    return step;
}

const Scene SCENES[] = {
    {"line", 4.5, [](DialogueBubble& b) { b.show_line({"你站了多久？"}); }},
    {"typing", 0.3, [](DialogueBubble& b) { b.show_line({"盖子外面每天晚上有人问，吃什么。"}); }},
    {"two_rows", 1.5, [](DialogueBubble& b) { b.show_line({"盖子外面每天晚上有人问，吃什么。"}); }},
    {"three_rows", 2.0,
     [](DialogueBubble& b) { b.show_line({"昨晚冰箱叫了四次，楼上有人找东西，找到了。"}); }},
    {"big", 1.0,
     [](DialogueBubble& b) {
         b.show_line({"嘎！！", false, 0.0, true, "shout"});
     }},
    {"replies", 1.5,
     [](DialogueBubble& b) {
         b.show_line({"阿文，来干什么。"});
         b.show_choice({{"a", "路过。"}, {"b", "累了。"}, {"c", "听见有人汪。"}}, false);
     }},
    {"said", 1.2,
     [](DialogueBubble& b) {
         b.show_line({"阿文，来干什么。"});
         b.show_choice({{"a", "路过。"}, {"b", "累了。"}, {"c", "听见有人汪。"}}, false);
         b.option_chosen.connect([&b](const std::string&) { b.show_line({"……写“听错”。"}); });
         b.find_below<Button>("Option_c")->press();
     }},
    {"flying", 0.3,
     [](DialogueBubble& b) {
         b.show_line({"阿文，来干什么。"});
         b.show_choice({{"a", "路过。"}, {"b", "累了。"}, {"c", "听见有人汪。"}}, false);
         b.find_below<Button>("Option_a")->press();
     }},
    {"write", 1.0,
     [](DialogueBubble& b) {
         b.show_line({"现在有两个，会弄混。"});
         b.show_input(question());
     }},
    {"error", 1.0,
     [](DialogueBubble& b) {
         b.show_line({"现在有两个，会弄混。"});
         b.show_input(question());
         b.show_input_error("还空着。");
     }},
    {"mutter", 1.0,
     [](DialogueBubble& b) {
         b.show_line({"土豆\n窗户湿了。你没有。", true, 3.0});
     }},
    {"thought", 1.0,
     [](DialogueBubble& b) {
         b.show_line({"“你好”……用过的。", true, 3.0, false, "think"});
     }},
    {"away", 1.0,
     [](DialogueBubble& b) {
         b.anchor_provider = [] { return HeadPoint{{900.0f, 500.0f}, false, false}; };
         b.show_line({"风没登记就进来了。", true, 3.0});
     }},
};

}  // namespace

int main(int count, char** words) {
    const std::string folder = count > 1 ? words[1] : ".", only = count > 2 ? words[2] : "";
    Window window;
    if (const std::string problem = window.open("speech", {390, 844}, true); !problem.empty()) {
        std::fprintf(stderr, "%s\n", problem.c_str());
        return 1;
    }
    TextureStore textures;
    CanvasRenderer renderer(textures);
    Canvas canvas;
    for (const Vec2 points : {Vec2{390, 844}, Vec2{844, 390}, Vec2{820, 1180}}) {
        for (const Scene& scene : SCENES) {
            const std::string name = format("%s_%.0fx%.0f", scene.name, points.x, points.y);
            if (name.find(only) == std::string::npos)
                continue;
            constexpr float SCALE = 2.0f;
            const Vec2 pixels = points * SCALE;
            window.set_window_size(pixels);
            Device device;
            Screen screen = window.screen();
            screen.window = pixels;
            screen.scale = SCALE;
            device.set_screen(screen);
            use_device(&device);
            {
                SceneTree tree;
                tree.resize(pixels, pixels);
                auto& stage = tree.root().make<CanvasStage>("stage");
                auto& room = tree.root().make<CanvasLayer>("room", 1).make<Control>("wall");
                room.fill_parent();
                room.on_draw = [&room](Canvas& on) {
                    on.gradient({{}, room.size()}, {{0.0f, Color::hex(0xa8703f)},
                                                    {0.3f, Color::hex(0xd79a5c)},
                                                    {1.0f, Color::hex(0xf4e4b8)}});
                };
                auto& bubble = tree.root().add(std::make_unique<DialogueBubble>());
                bubble.anchor_provider = [pixels] {
                    return HeadPoint{pixels * Vec2{0.5f, 0.45f}, false, true};
                };
                tree.frame(1.0 / 60);
                scene.begin(bubble);
                for (double t = 0.0; t < scene.seconds; t += 1.0 / 60)
                    tree.frame(1.0 / 60);
                canvas.begin(pixels, pixels);
                stage.draw(canvas);
                clear_screen(BLACK);
                renderer.draw(
                    canvas, {0, static_cast<int>(pixels.x), static_cast<int>(pixels.y), true}, 0.0);
                const Image image =
                    read_screen(static_cast<int>(pixels.x), static_cast<int>(pixels.y));
                if (image.empty() || !save_png(image, folder + "/" + name + ".png"))
                    return 1;
            }
            use_device(nullptr);
        }
    }
    return 0;
}
