/*
 * Draws scenes on a table of screens and saves each as a PNG. For every pair of screen and scene
 * it sets up a device and a tree, lays a painted room below and the system's areas above, lets the
 * scene play in fixed steps, and then draws one frame and reads it back. Sizes in the table are
 * points; on() turns them into the pixels that the device and window work with.
 */
#pragma once

#include <algorithm>
#include <cstdio>
#include <functional>
#include <span>
#include <string>

#include "platform/base/image.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/system_info.h"
#include "platform/device/window.h"
#include "platform/render/canvas_renderer.h"
#include "platform/render/screen_image.h"
#include "platform/tree/scene_tree.h"

// Pictures of what lies on the screen, on a small phone as on a desktop, with the system's largest
// text, a notch, a home bar and the keyboard. What the system keeps for itself is drawn red.

struct TriedScreen {
    const char* name;
    Vec2 points;
    float scale;
    float text = 1.0f;
    Screen::Edges unsafe = {};  // points, like the keyboard
    float keyboard = 0.0f;

    // What the table does not name is kept from the given screen. The notch at scale 2 becomes 750
    // by 1624 pixels, with 88 kept at the top and a keyboard of 670.
    [[nodiscard]] Screen on(Screen screen) const {
        screen.scale = scale;
        screen.window = points * scale;
        screen.text_scale = text;
        screen.unsafe = {unsafe.left * scale, unsafe.top * scale, unsafe.right * scale,
                         unsafe.bottom * scale};
        screen.keyboard_height = keyboard * scale;
        return screen;
    }
};

inline constexpr float LARGEST_TEXT = 3.1f;
// The names begin the file names, so two alike would overwrite each other's pictures. Entries that
// stop early have plain text size, no edges and no keyboard.
inline constexpr TriedScreen TRIED_SCREENS[] = {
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

inline constexpr Vec2 CROW_HEAD{0.5f, 0.45f};  // its top, as shares of the screen

// begin is called anew for every screen with a fresh tree, so it must not hold on to nodes of an
// earlier one.
struct ScreenScene {
    std::string name;
    double seconds;  // of play before the picture
    std::function<void(SceneTree&)> begin;
};

// The sheet ignores the pointer, so that touches reach the scene. What draw refers to must live as
// long as the tree, which keeps it.
inline void paint_layer(SceneTree& tree, int layer, std::function<void(Canvas&, Vec2 room)> draw) {
    auto& sheet =
        tree.root().make<CanvasLayer>("", layer, CanvasLayer::Unit::POINTS).make<Control>("");
    sheet.fill_parent();
    sheet.set_pointer_mode(PointerMode::IGNORE);
    sheet.on_draw = [&sheet, draw = std::move(draw)](Canvas& on) { draw(on, sheet.size()); };
}

inline void paint_room(Canvas& on, Vec2 room) {
    constexpr float HEAD = 40.0f;
    on.gradient(
        {{}, room},
        {{0.0f, Color::hex(0xa8703f)}, {0.3f, Color::hex(0xd79a5c)}, {1.0f, Color::hex(0xf4e4b8)}});
    // The centre lies one radius below CROW_HEAD, which puts the top of the circle on that point.
    on.circle(room * CROW_HEAD + Vec2{0.0f, HEAD}, HEAD, Color::hex(0x2a2a33));
}

inline void paint_system(Canvas& on, const TriedScreen& tried, Vec2 room, bool typing) {
    const Color taken = Color::hex(0xb02040, 0.45f);
    const Screen::Edges& edge = tried.unsafe;
    // The larger of the two, not the sum, as the keyboard covers the home bar: 335 points on the
    // notch while typing, else 34.
    const float bottom = std::max(edge.bottom, typing ? tried.keyboard : 0.0f);
    on.rect({{}, {room.x, edge.top}}, taken);
    on.rect({{}, {edge.left, room.y}}, taken);
    on.rect({{room.x - edge.right, 0.0f}, {edge.right, room.y}}, taken);
    on.rect({{0.0f, room.y - bottom}, {room.x, bottom}}, taken);
}

// A program's words: the folder for the pictures, and a part of the names of those wanted.
inline int draw_screens(int count, char** words, std::span<const ScreenScene> scenes) {
    // Without a second word only is empty, and find() meets an empty string in every name, so all
    // pictures are drawn.
    const std::string folder = count > 1 ? words[1] : ".", only = count > 2 ? words[2] : "";
    Window window;
    if (const std::string problem = window.open("screens", {390, 844}, true); !problem.empty()) {
        std::fprintf(stderr, "%s\n", problem.c_str());
        return 1;
    }
    SystemInfo phone = system_info();
    phone.kind = SystemInfo::Kind::IOS;  // a desktop has no notch
    set_system_info(phone);
    // Made after the window has opened, and gone before it, since locals are destroyed in reverse
    // order.
    TextureStore textures;
    CanvasRenderer renderer(textures);
    Canvas canvas;
    for (const TriedScreen& tried : TRIED_SCREENS) {
        for (const ScreenScene& scene : scenes) {
            const std::string name = std::string(tried.name) + "_" + scene.name;
            if (name.find(only) == std::string::npos)
                continue;
            Device device;
            device.set_screen(tried.on(window.screen()));
            const Vec2 pixels = device.screen().window;
            window.set_window_size(pixels);
            // In use before the tree is built, so that the nodes find this screen from the start.
            // The device is declared before the tree and so outlives it.
            use_device(&device);
            SceneTree tree;
            tree.resize(pixels, pixels);
            auto& stage = tree.root().make<CanvasStage>("stage");
            paint_layer(tree, 1, paint_room);
            paint_layer(tree, 1000, [&](Canvas& on, Vec2 room) {
                paint_system(on, tried, room, device.typing());
            });
            scene.begin(tree);
            // Steps of fixed length, not real time, keep a picture the same on a slow machine.
            // With 0 seconds no frame is run.
            for (double t = 0.0; t < scene.seconds; t += 1.0 / 60)
                tree.frame(1.0 / 60);
            canvas.begin(pixels, pixels);
            stage.draw(canvas);
            clear_screen(BLACK);
            const int width = static_cast<int>(pixels.x), height = static_cast<int>(pixels.y);
            renderer.draw(canvas, {0, width, height, true}, tree.time());
            const Image image = read_screen(width, height);
            if (image.empty() || !save_png(image, folder + "/" + name + ".png"))
                return 1;
            use_device(nullptr);
        }
    }
    return 0;
}
