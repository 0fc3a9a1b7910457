// Draws the speech bubble in each of its states, on screens from a small phone to a desktop, to be
// looked at:
//
//     build/debug/speech_page FOLDER [only names that contain this]

#include <algorithm>
#include <cstdio>
#include <functional>
#include <string>

#include "features/dialogue/dialogue_bubble.h"
#include "platform/base/image.h"
#include "platform/base/text.h"
#include "platform/device/system_info.h"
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

constexpr Vec2 HEAD{0.5f, 0.45f};  // its top, as shares of the screen
constexpr float HEAD_PT = 40.0f;

const Scene SCENES[] = {
    {"line", 4.5, [](DialogueBubble& b) { b.show_line({"你站了多久？"}); }},
    {"typing", 0.3, [](DialogueBubble& b) { b.show_line({"盖子外面每天晚上有人问，吃什么。"}); }},
    {"two_rows", 1.5, [](DialogueBubble& b) { b.show_line({"盖子外面每天晚上有人问，吃什么。"}); }},
    {"three_rows", 2.0,
     [](DialogueBubble& b) { b.show_line({"昨晚冰箱叫了四次，楼上有人找东西，找到了。"}); }},
    {"longest", 4.0,
     [](DialogueBubble& b) {
         b.show_line({"昨天那只勺子来过。……写“来过”。……又写“来过”。今天还来。"});
     }},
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
         b.anchor_provider = [] { return HeadPoint{{9000.0f, 500.0f}, false, false}; };
         b.show_line({"风没登记就进来了。", true, 3.0});
     }},
};

struct Place {
    const char* name;
    Vec2 points;
    float scale;
    float text = 1.0f;
    Screen::Edges unsafe = {};  // points, like the keyboard
    float keyboard = 0.0f;
};

constexpr float LARGEST_TEXT = 3.1f;

const Place PLACES[] = {
    {"phone", {390, 844}, 2.0f},
    {"lying", {844, 390}, 1.0f},
    {"tablet", {820, 1180}, 1.5f},
    {"small_large_text", {320, 568}, 2.0f, LARGEST_TEXT, {0, 20, 0, 0}, 253},
    {"notch_large_text", {375, 812}, 2.0f, LARGEST_TEXT, {0, 44, 0, 34}, 335},
    {"lying_large_text", {812, 375}, 1.0f, LARGEST_TEXT, {44, 0, 44, 21}, 209},
    {"small_lying_large_text", {568, 320}, 1.0f, LARGEST_TEXT, {0, 0, 0, 0}, 199},
    {"tablet_large_text", {768, 1024}, 1.0f, LARGEST_TEXT, {0, 20, 0, 20}, 313},
    {"desktop", {1280, 720}, 1.0f},
};

Screen screen_of(const Place& place, Screen screen) {
    const float scale = screen.scale = place.scale;
    screen.window = place.points * scale;
    screen.text_scale = place.text;
    screen.unsafe = {place.unsafe.left * scale, place.unsafe.top * scale,
                     place.unsafe.right * scale, place.unsafe.bottom * scale};
    screen.keyboard_height = place.keyboard * scale;
    return screen;
}

// What the system keeps for itself, and a crow's head where the camera mostly has it.
void draw_around(Canvas& on, const Place& place, Vec2 room) {
    const float unit = room.y / place.points.y;
    on.gradient(
        {{}, room},
        {{0.0f, Color::hex(0xa8703f)}, {0.3f, Color::hex(0xd79a5c)}, {1.0f, Color::hex(0xf4e4b8)}});
    on.circle(room * HEAD + Vec2{0.0f, HEAD_PT * unit}, HEAD_PT * unit, Color::hex(0x2a2a33));
}

void draw_system(Canvas& on, const Place& place, Vec2 room, bool typing) {
    const float unit = room.y / place.points.y;
    const Color taken = Color::hex(0xb02040, 0.45f);
    const Screen::Edges& edge = place.unsafe;
    on.rect({{}, {room.x, edge.top * unit}}, taken);
    on.rect({{}, {edge.left * unit, room.y}}, taken);
    on.rect({{room.x - edge.right * unit, 0.0f}, {edge.right * unit, room.y}}, taken);
    const float bottom = std::max(edge.bottom, typing ? place.keyboard : 0.0f) * unit;
    on.rect({{0.0f, room.y - bottom}, {room.x, bottom}}, taken);
}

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
    SystemInfo phone = system_info();
    phone.kind = SystemInfo::Kind::IOS;
    set_system_info(phone);
    for (const Place& place : PLACES) {
        for (const Scene& scene : SCENES) {
            const std::string name = format("%s_%s", place.name, scene.name);
            if (name.find(only) == std::string::npos)
                continue;
            const Screen screen = screen_of(place, window.screen());
            const Vec2 pixels = screen.window;
            window.set_window_size(pixels);
            Device device;
            device.set_screen(screen);
            use_device(&device);
            {
                SceneTree tree;
                tree.resize(pixels, pixels);
                auto& stage = tree.root().make<CanvasStage>("stage");
                const auto paint = [&tree](int layer, std::function<void(Canvas&, Vec2)> draw) {
                    auto& sheet = tree.root().make<CanvasLayer>("", layer).make<Control>("");
                    sheet.fill_parent();
                    sheet.set_pointer_mode(PointerMode::IGNORE);
                    sheet.on_draw = [&sheet, draw](Canvas& on) { draw(on, sheet.size()); };
                };
                paint(1, [&](Canvas& on, Vec2 room) { draw_around(on, place, room); });
                auto& bubble = tree.root().add(std::make_unique<DialogueBubble>());
                bubble.anchor_provider = [pixels] { return HeadPoint{pixels * HEAD, false, true}; };
                paint(200, [&](Canvas& on, Vec2 room) {
                    draw_system(on, place, room, device.typing());
                });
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
