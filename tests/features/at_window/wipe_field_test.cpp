/*
 * Steps a WipeField by hand, 0.05 s at a time, to check that a wiped stroke fogs over at its rim
 * before its middle, and that drips are limited in number and clear the glass below them.
 */
#include "features/at_window/wipe_field.h"

#include <algorithm>

#include <gtest/gtest.h>

TEST(WipeField, FogsOverAgainFromTheRims) {
    WipeField field;
    constexpr Vec2 MIDDLE{0.5f, 0.2f};
    const Vec2 rim = MIDDLE + Vec2{0.04f / 2.7f, 0.0f};
    field.wipe_line({0.5f, 0.3f}, MIDDLE, 0.06f);
    EXPECT_EQ(field.clear_at(MIDDLE), 1.0f);
    EXPECT_GT(field.clear_at(rim), 0.0f);
    EXPECT_EQ(field.clear_at({0.2f, 0.2f}), 0.0f);

    const auto pass = [&](float seconds) {
        for (float left = seconds; left > 0.0f; left -= 0.05f)
            field.step(0.05f);
    };
    pass(25.0f);
    EXPECT_EQ(field.clear_at(MIDDLE), 1.0f);
    EXPECT_LT(field.clear_at(rim), 0.5f);
    field.wipe(MIDDLE, 0.06f, 20.0f);
    EXPECT_EQ(field.clear_at(MIDDLE), 1.0f) << "a lighter touch shortens nothing";
    pass(44.0f);
    EXPECT_EQ(field.clear_at(MIDDLE), 0.0f);
}

TEST(WipeField, DripsLeaveATrailAndAreFew) {
    WipeField field;
    for (int i = 0; i < 6; ++i)
        EXPECT_EQ(field.add_drip({0.2f + 0.1f * static_cast<float>(i), 0.3f}), i < 4);
    // Copied before the steps, because the drip moves on; the last one accepted is i = 3, at x =
    // 0.5, as the fifth and sixth are refused.
    const Vec2 below = field.last_drip()->at - Vec2{0.0f, 0.02f};
    for (int i = 0; i < 60; ++i)
        field.step(0.05f);
    float trail = 0.0f;  // a drip wanders a little on its way
    for (const float aside : {-0.006f, -0.003f, 0.0f, 0.003f, 0.006f})
        trail = std::max(trail, field.clear_at(below + Vec2{aside, 0.0f}));
    EXPECT_GT(trail, 0.5f);
}
