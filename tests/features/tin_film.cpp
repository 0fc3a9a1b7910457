// Photos in the tin as they fall in, are tapped and are dragged:
//
//     tin_film FOLDER [photos=12]

#include <cstdio>

#include "features/collection/tin_cards.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/window.h"
#include "platform/render/canvas_renderer.h"
#include "platform/render/screen_image.h"
#include "platform/tree/scene_tree.h"
#include "support/film.h"

namespace {

// Gives each number its own picture without reading a file. The hue is number * 37 % 100 in
// hundredths, so neighbours differ clearly: 0, 1, 2 and 3 give 0.00, 0.37, 0.74 and 0.11, and a
// hue comes back after 100 numbers.
TextureRef stand_in(int number) {
    Image image(64, 64);
    const Color sky = Color::hsv(static_cast<float>(number * 37 % 100) / 100, 0.45f, 0.85f);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x) {
            // % and / run from left to right, so the skyline adds 0 to 7 rows to 40 and the ground
            // begins between row 41 and row 48. number * 9 shifts its steps sideways.
            const Color color = y > 40 + (x + number * 9) % 23 / 3 ? Color::hex(0x54683f) : sky;
            std::uint8_t* pixel = image.at(x, y);
            pixel[0] = static_cast<std::uint8_t>(color.r * 255);
            pixel[1] = static_cast<std::uint8_t>(color.g * 255);
            pixel[2] = static_cast<std::uint8_t>(color.b * 255);
            pixel[3] = 255;
        }
    return std::make_shared<Texture>(std::move(image), TextureOptions{.repeat = false});
}

}  // namespace

int main(int count, char** given) {
    const FilmWords words(count, given);
    const int photos = static_cast<int>(words.number("photos", 12));
    const Vec2 pixels{390, 300};
    Window window;
    // The folder is checked first, so no window opens without one, and names[0] can be read
    // further down.
    if (words.names.empty() || !window.open("tin", pixels, true).empty())
        return 1;
    use_device(&window);
    SceneTree tree;
    tree.resize(pixels, pixels);
    auto& stage = tree.root().make<CanvasStage>("Stage");
    std::vector<TinCards::Photo> shown;
    // Keeps the last MOST numbers. Those before them reach TinCards as a bare count, which is 0
    // when photos lies between 0 and MOST.
    for (int i = std::max(0, photos - TinCards::MOST); i < photos; ++i)
        shown.push_back({std::to_string(i), stand_in(i)});
    tree.root()
        .make<CanvasLayer>("Page")
        .make<TinCards>("TinCards", shown, photos - static_cast<int>(shown.size()),
                        std::make_shared<TinCards::Lying>())
        .fill_parent();
    TextureStore textures;
    CanvasRenderer renderer(textures);
    Canvas canvas;
    for (int frame = 0; frame <= 270; ++frame) {
        const auto touch = [&](InputEvent::Kind kind, Vec2 at, Vec2 way, bool pressed) {
            InputEvent event;
            event.kind = kind;
            event.position = at;
            event.relative = way;
            // way is the movement of one frame and 60 frames make a second, so {-5, 0} becomes
            // -300 a second.
            event.velocity = way * 60;
            event.pressed = pressed;
            tree.dispatch(event);
        };
        // A tap of three frames, 0.05 seconds: frame 130 presses and frame 133 lets go.
        if (frame == 130 || frame == 133)
            touch(InputEvent::Kind::touch, {195, 160}, {}, frame == 130);
        if (frame == 200)
            touch(InputEvent::Kind::touch, {215, 190}, {}, true);
        // Takes x from 210 down to 120, where frame 220 lets go. The release repeats the last
        // movement, so the finger still has speed as it lifts.
        if (frame > 200 && frame < 220)
            touch(InputEvent::Kind::drag, {215.0f - (frame - 200) * 5, 190}, {-5, 0}, true);
        if (frame == 220)
            touch(InputEvent::Kind::touch, {120, 190}, {-5, 0}, false);
        tree.frame(1.0 / 60);
        // Saves frames 0, 15 and so on to 270, which makes 19 pictures over 4.5 seconds; the tree
        // moves on in the frames between as well.
        if (frame % 15 != 0)
            continue;
        canvas.begin(tree.content_size(), tree.window_pixels());
        stage.draw(canvas);
        clear_screen(Color::hex(0x3a3028));
        renderer.draw(canvas, {0, 390, 300, true}, tree.time());
        if (!save_png(read_screen(390, 300),
                      words.names[0] + format("/tin_%03d_%03d.png", photos, frame)))
            return 1;
    }
    // The window is a local that ends with main, so the pointer to it is withdrawn first.
    use_device(nullptr);
    return 0;
}
