/*
 * Checks the dark that falls on the room, the crow's tears and the shadow beneath it. CrowStage
 * supplies the tree, the crow and its animator; the fixture adds the lights that DarkRoom changes.
 * The effects move on as frames pass, so most checks follow a run(), and what must happen at once
 * is checked without one.
 */
#include <gmock/gmock.h>

#include "../crow_anim/crow_stage.h"
#include "features/crow_anim/crow_contact_shadow.h"
#include "features/crow_anim/tear_drip.h"
#include "features/talk_scenes/dark_room.h"

// DarkRoom is handed neither of the lights and has to find them in the tree, so they must stand
// there before enter().
class MoodFx : public CrowStage {
protected:
    MoodFx() {
        auto& rig = tree.root().make<SpaceNode>("LightingRig");
        air = &rig.make<EnvironmentNode>("WorldEnvironment");
        sun = &rig.make<SunLight>("WindowLight");
    }
    EnvironmentNode* air;
    SunLight* sun;
};

TEST_F(MoodFx, TheRoomGoesDarkAndGivesBackWhatOthersChanged) {
    auto& dark = tree.root().make<DarkRoom>("SceneDarkRoom");
    std::string told;
    dark.entered_dark.connect([&] { told += "dark "; });
    dark.exited.connect([&] { told += "light "; });
    dark.enter(0.5f);
    run(0.6f);
    EXPECT_NEAR(air->environment.ambient_energy, 0.12f, 1e-3f);
    EXPECT_NEAR(sun->energy, 0.15f, 1e-3f);
    // Another's change counts as the new full light: dimmed to 0.15 of it, 2.0 shows as 0.3, and
    // exit() leads back to 2.0 and not to the value before enter().
    sun->energy = 2.0f;  // the hour turns meanwhile
    run(0.1f);
    EXPECT_NEAR(sun->energy, 0.3f, 1e-3f);
    dark.exit(0.5f);
    run(0.6f);
    EXPECT_NEAR(sun->energy, 2.0f, 1e-3f);
    EXPECT_EQ(told, "dark light ");
    EXPECT_EQ(tree.root().find("SceneDarkRoom"), nullptr);

    auto& second = tree.root().make<DarkRoom>("SceneDarkRoom");
    second.enter(1.0f);
    run(0.5f);
    // No frame runs after this, so leaving the tree has to give the light back by itself.
    tree.root().take(second);
    EXPECT_NEAR(air->environment.ambient_energy, 1.0f, 1e-3f) << "taken away in the middle";
    EXPECT_NEAR(sun->energy, 2.0f, 1e-3f);
}

TEST_F(MoodFx, TearsFallWhileItCriesAndDryAfterwards) {
    run(0.1f);
    auto& tears = *crow->find<TearDrip>("TearDrip");
    int stopped = 0, most = 0;
    tears.stopped.connect([&] { ++stopped; });
    animator->play("cry_quiet_in");
    for (int second = 0; second < 12; ++second) {
        run(1.0f);
        most = std::max(most, static_cast<int>(tears.children().size()));
    }
    EXPECT_GE(most, 2);
    EXPECT_LE(most, 15);
    EXPECT_TRUE(tears.is_crying());
    // The strength falls to 0 without a frame, but stopped comes later, between 1.5 and 5.5
    // seconds.
    animator->play("idle_still");
    EXPECT_EQ(tears.strength(), 0.0f);
    run(1.5f);
    EXPECT_EQ(stopped, 0) << "the marks are still wet";
    run(4.0f);
    EXPECT_EQ(stopped, 1);
    EXPECT_TRUE(tears.children().empty());

    animator->set_eye_expression("shut");
    tears.set_strength(1.0f);
    run(4.0f);
    EXPECT_TRUE(tears.children().empty()) << "shut eyes hold them back";
}

TEST_F(MoodFx, TheShadowGrowsWithTheCrow) {
    CrowContactShadow* shadow = CrowContactShadow::make(tree.root());
    ASSERT_NE(shadow, nullptr);
    run(0.1f);
    const auto* dark = shadow->find<SpaceNode>("Dark");
    // The shadow hangs under the root and not under the crow, so it has to follow the anchor and
    // vanish with the crow by its own doing.
    anchor->set_position({1.0f, 0.0f, 0.5f});
    crow->set_visible(false);
    run(0.1f);
    EXPECT_NEAR(dark->global_position().x, 1.0f, 1e-4f);
    EXPECT_FALSE(dark->visible());
}
