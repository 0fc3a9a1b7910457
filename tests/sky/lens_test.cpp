/*
 * Tries the lens on a bare lighting rig and checks the values it leaves in the environment, then
 * the moods of the rig by themselves. Each `visit` builds a new tree, so only what the lens has
 * saved passes from one to the next.
 */
#include "sky/lens.h"

#include <gtest/gtest.h>

#include <cmath>

#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/tree/scene_tree.h"

namespace {

// A room with nothing in it but light, each time opened anew.
void visit(const std::function<void(Lens&, const Environment&)>& act) {
    SceneTree tree;
    auto& rig = tree.root().add(std::make_unique<LightingRig>());
    tree.root().add(std::make_unique<SkyClock>());
    auto& lens = tree.root().add(std::make_unique<Lens>(tree.root()));
    act(lens, rig.find<EnvironmentNode>("WorldEnvironment")->environment);
}

}  // namespace

TEST(Lens, ChangesThePictureAndRemembers) {
    // Without this the settings of an earlier run would be there at the first visit.
    Files().remove(user_path("mossglade_look.cfg"));
    const Lens::Dial &exposure = Lens::dial("exposure"), &fill = Lens::dial("fill");
    float usual = 0.0f;
    visit([&](Lens& lens, const Environment& now) {
        usual = now.exposure;
        EXPECT_FALSE(lens.on());
        lens.set(fill, 2.0f);
        EXPECT_FALSE(lens.on()) << "light is no look";
        lens.set(exposure, 1.0f);
        EXPECT_TRUE(lens.on());
        // The dial counts in doublings: 1 makes the exposure twice the usual.
        EXPECT_FLOAT_EQ(now.exposure, 2.0f * usual);
        lens.keep_preset();
        // The preset was kept before the reset, so the second visit can still bring back the
        // doubled exposure. `fill` belongs to another part and stays at 2.
        lens.reset(Lens::Part::LOOK);
        for (const Lens::Choice& choice : Lens::choices())
            lens.flip(choice);
        lens.put_on(false);
    });
    visit([&](Lens& lens, const Environment& now) {
        EXPECT_FALSE(lens.on()) << "after a restart";
        EXPECT_EQ(now.curve, Environment::Curve::AGX);
        EXPECT_TRUE(now.film_grain);
        EXPECT_EQ(lens.value(fill), 2.0f);
        lens.flip(Lens::choices().back());
        lens.apply_preset();
        EXPECT_TRUE(lens.on());
        EXPECT_FLOAT_EQ(now.exposure, 2.0f * usual);
        lens.put_on(false);
        EXPECT_FLOAT_EQ(now.exposure, usual) << "the room as it is painted";
    });
}

TEST(Lens, LooksAtAnyHourOfAnotherDay) {
    visit([](Lens& lens, const Environment&) {
        EXPECT_NE(lens.day_words().find("现在是真实时间"), std::string::npos);
        // The end of the day stops at its last minute and does not become 00:00.
        lens.show_hour(24.0);
        EXPECT_EQ(Lens::clock_words(lens.hour()), "23:59");
        lens.show_another_day();
        EXPECT_NE(lens.day_words().find("21点 "), std::string::npos) << lens.day_words();
        lens.show_now();
        EXPECT_FALSE(lens.previewing());
    });
}

TEST(ViewLighting, HasNamedMoodsAndFindsBackToItsFirst) {
    SceneTree tree;
    auto& rig = tree.root().add(std::make_unique<LightingRig>());
    const Environment& now = rig.find<EnvironmentNode>("WorldEnvironment")->environment;
    // A copy, while `now` is a reference that follows the rig.
    const Vec3 first = now.painted.sky;
    const float sun = rig.view->sun().energy;
    const auto become = [&](const char* mood) {
        rig.view->set_weather_mood(mood);
        // A second of frames, so that the change of mood has time to arrive.
        for (int i = 0; i < 60; ++i)
            tree.frame(1.0 / 60);
    };
    become("Night");
    EXPECT_LT(rig.view->sun().energy, 0.3f * sun);
    // Less red in proportion to blue, which holds however dark the sky has become.
    EXPECT_LT(now.painted.sky.x / now.painted.sky.z, first.x / first.z) << "bluer";
    become("Rain");
    EXPECT_FLOAT_EQ(rig.view->sun().energy, sun);
    EXPECT_EQ(now.painted.sky, first);
}
