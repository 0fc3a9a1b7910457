#include "sky/lens.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "platform/tree/scene_tree.h"

TEST(Lens, ChangesThePictureAndRemembers) {
    const auto exposure =
        std::ranges::find(Lens::rows(), std::string_view("exposure"),
                          [](const auto& row) { return std::string_view(row.key); });
    ASSERT_NE(exposure, Lens::rows().end());
    const auto visit = [&](auto act) {
        SceneTree tree;
        auto& rig = tree.root().add(std::make_unique<LightingRig>());
        auto& clock = tree.root().add(std::make_unique<SkyClock>());
        auto& lens = tree.root().add(std::make_unique<Lens>(*rig.view, clock));
        const Environment& now = rig.find<EnvironmentNode>("WorldEnvironment")->environment;
        act(lens, now);
    };
    float usual = 0.0f;
    visit([&](Lens& lens, const Environment& now) {
        usual = now.exposure;
        lens.set(*exposure, 1.0f);
        EXPECT_FLOAT_EQ(now.exposure, 2.0f * usual);
        lens.save();
        for (const Lens::Choice& choice : Lens::choices())
            lens.flip(choice);
    });
    visit([&](Lens& lens, const Environment& now) {
        EXPECT_EQ(now.curve, Environment::Curve::AGX) << "after a restart";
        EXPECT_TRUE(now.film_grain);
        EXPECT_GT(now.exposure, 2.0f * usual) << "film wants more light";
        lens.reset();
        EXPECT_EQ(now.curve, Environment::Curve::PAINTED);
        EXPECT_FLOAT_EQ(now.exposure, usual);
    });
}
