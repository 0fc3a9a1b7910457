/*
 * Checks which pixels are drawn again when boxes in the range -1 to 1 are added to an area. Each
 * round goes through begin, add and settle before the parts are looked at, while has and empty are
 * also asked between adds. The last test covers the step before, from a box in space to one on the
 * screen.
 */
#include "platform/render/redraw_area.h"

#include <algorithm>

#include <gtest/gtest.h>

namespace {

constexpr int WIDTH = 2532, HEIGHT = 700;  // more tiles across than a word has bits

Box around(float x, float y) {
    return {{x - 0.01f, y - 0.01f, 0}, {x + 0.01f, y + 0.01f, 0}};
}

// Turns -1 to 1 into pixels, with low counted from the bottom: x = 0 is column 1266. Parts are
// half open, so neighbours share no pixel.
bool draws(const RedrawArea& area, float x, float y) {
    const int left = static_cast<int>((x * 0.5f + 0.5f) * WIDTH),
              low = static_cast<int>((y * 0.5f + 0.5f) * HEIGHT);
    return std::ranges::any_of(area.parts(), [&](const RedrawArea::Part& p) {
        return p.left <= left && left < p.right && p.low <= low && low < p.high;
    });
}

}  // namespace

TEST(RedrawArea, DrawsWhatWasAddedAndLittleElse) {
    RedrawArea area;
    for (int i = 0; i < 40; ++i) {
        const float x = -0.95f + 0.045f * static_cast<float>(i);
        area.begin(WIDTH, HEIGHT);
        area.add(around(x, 0.9f));
        area.add(around(-x, -0.9f));
        area.settle();
        EXPECT_TRUE(draws(area, x, 0.9f)) << x;
        EXPECT_TRUE(draws(area, -x, -0.9f)) << x;
        // The limit is 35448 pixels, while each added box covers only about 25 by 7; the rest is
        // room for rounding up to tiles.
        EXPECT_LT(area.pixels(), WIDTH * HEIGHT / 50) << x;
    }
}

TEST(RedrawArea, TheOutdoorsAreDrawnOnlyInTheWindow) {
    RedrawArea area;
    area.begin(WIDTH, HEIGHT);
    const std::vector window{area.hole({{-0.2f, -0.2f, 0}, {0.2f, 0.2f, 0}})};
    area.add(around(0.6f, 0), window);
    EXPECT_TRUE(area.empty());
    // Cut by the window, this box keeps only x from -0.2 to 0 and y from 0 to 0.2.
    area.add(Box{{-1, 0, 0}, {0, 1, 0}}, window);
    area.settle();
    EXPECT_TRUE(draws(area, -0.1f, 0.1f));
    EXPECT_FALSE(draws(area, -0.3f, 0.1f));
}

TEST(RedrawArea, TellsWhetherSomethingChangedBehindAPane) {
    RedrawArea area;
    area.begin(WIDTH, HEIGHT);
    const Box pane{{0.2f, 0.2f, 0}, {0.6f, 0.6f, 0}};
    area.add(around(-0.5f, 0.4f));
    EXPECT_FALSE(area.has(pane));
    area.add(around(0.5f, 0.4f));
    EXPECT_TRUE(area.has(pane));
}

TEST(RedrawArea, APictureStraightBeforeTheEyeIsSeenAsFarAwayAsItHangs) {
    // The view is 90 degrees wide, so at distance 2 it reaches 2 to each side and an edge at 1
    // lands at 0.5.
    const Mat4 eye = Mat4::perspective(1.5707963f, 1.0f, 0.1f, 10.0f);
    const Box seen = seen_in(eye, {{-1, -1, -2}, {1, 1, -2}});
    EXPECT_NEAR(seen.min.x, -0.5f, 1e-5f);
    EXPECT_NEAR(seen.max.y, 0.5f, 1e-5f);
    EXPECT_TRUE(seen_in(eye, {{-1, -1, 2}, {1, 1, 2}}).empty()) << "behind it";
}
