/*
 * Presses a lone cup in the middle of a small screen for a second, expecting one tap and drinking
 * until release, and no tap from a corner.
 */
#include "features/tea/tea_play.h"

#include <gtest/gtest.h>

#include "platform/tree/scene_tree.h"

TEST(TeaPlay, ACupAloneIsTouchedAndDrunkFrom) {
    SceneTree tree;
    tree.resize({400, 400}, {400, 400});
    auto& play = tree.root().make<TeaPlay>("Play");
    int taps = 0;
    play.signals().tap.connect([&](float) { ++taps; });
    play.press({200, 200});
    for (int frame = 0; frame < 60; ++frame)
        tree.frame(1.0 / 60.0);
    EXPECT_EQ(taps, 1);
    EXPECT_TRUE(play.drinking());
    play.release();
    EXPECT_FALSE(play.drinking());
    play.press({5, 5});
    EXPECT_EQ(taps, 1) << "beside the cup";
}
