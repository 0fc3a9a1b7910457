// Draws the stages into single pictures and one contact sheet. Look at them: a change that breaks a
// neighbour is seen there first.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

#include "gallery/stages.h"
#include "platform/canvas/text_image.h"
#include "platform/device/files.h"
#include "platform/device/window.h"
#include "platform/render/frame_renderer.h"

namespace {

constexpr int WIDTH = 640, HEIGHT = 400, LABEL = 44, COLUMNS = 4;

// Blends by the picture's alpha and leaves the target's own alpha alone: 55 over 255 at alpha 128
// gives 155. What hangs over the right or lower edge is cut off; x and y must not be negative.
void lay(Image& on, const Image& picture, int x, int y) {
    for (int row = 0; row < picture.height && y + row < on.height; ++row) {
        for (int column = 0; column < picture.width && x + column < on.width; ++column) {
            const std::uint8_t* from = picture.at(column, row);
            std::uint8_t* to = on.at(x + column, y + row);
            for (int c = 0; c < 3; ++c)
                to[c] = static_cast<std::uint8_t>(to[c] + (from[c] - to[c]) * from[3] / 255);
        }
    }
}

Image labelled(const Image& picture, const GalleryStage& stage) {
    Image sheet(WIDTH, HEIGHT + LABEL);
    std::ranges::fill(sheet.pixels, 255);
    lay(sheet, picture, 0, 0);
    TextPaint ink;
    ink.color = Color::hex(0x3A3230);
    const std::string words = std::string(stage.name) + ": " + stage.shows;
    lay(sheet, paint_text(TextLayout(words, Font::standard(), 17.0f, {}), 1.0f, ink).image, 8,
        HEIGHT + 8);
    return sheet;
}

// Each stage gets a tree of its own, so no node lives on into the next picture. The renderer is
// shared by them all.
Image draw(const GalleryStage& stage, FrameRenderer& renderer) {
    SceneTree tree;
    const Vec2 size{WIDTH, HEIGHT};
    tree.resize(size, size);
    stage.build(tree.root());
    for (int frame = 1; frame < stage.frames; ++frame) {
        tree.frame(1.0 / 30.0);
        // Draws small on odd frames among the last 60 only, to save work: of 120 frames, 61 to 119
        // give 30 draws, while 4 frames give two.
        if (frame + 60 > stage.frames && frame % 2)
            renderer.draw(tree, {16, 10});  // whatever settles over frames settles
    }
    return renderer.take(tree);
}

}  // namespace

int main(int count, char** words) {
    const std::string folder = count > 1 ? words[1] : "gallery";
    const char* only = count > 2 ? words[2] : "";
    Window window;
    const std::string problem = window.open("Gallery", {WIDTH, HEIGHT}, true);
    if (!problem.empty() || !Files().make_folder(folder)) {
        std::fprintf(stderr, "%s\n", problem.empty() ? "no folder" : problem.c_str());
        return 1;
    }
    FrameRenderer renderer;
    std::vector<Image> pictures;
    for (const GalleryStage& stage : gallery_stages()) {
        // A part of the name is enough: "room" draws room_golden and room_night.
        if (!std::strstr(stage.name, only))
            continue;
        pictures.push_back(labelled(draw(stage, renderer), stage));
        save_png(pictures.back(), join_path(folder, std::string(stage.name) + ".png"));
        std::printf("%s\n", stage.name);
    }
    // Rounded up, so that a last row only partly filled still has its place: 18 pictures need 5
    // rows.
    const int rows = (static_cast<int>(pictures.size()) + COLUMNS - 1) / COLUMNS;
    Image sheet(WIDTH * COLUMNS, (HEIGHT + LABEL) * rows);
    std::ranges::fill(sheet.pixels, 255);
    // Fills row by row: picture 5 goes to column 1 of row 1, at 640, 444.
    for (int i = 0; i < static_cast<int>(pictures.size()); ++i)
        lay(sheet, pictures[static_cast<std::size_t>(i)], i % COLUMNS * WIDTH,
            i / COLUMNS * (HEIGHT + LABEL));
    save_png(sheet, join_path(folder, "sheet.png"));
}
