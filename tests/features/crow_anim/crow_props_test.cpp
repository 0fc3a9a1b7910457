#include "crow_stage.h"

#include <array>

#include "features/crow_anim/crow_tears.h"
#include "features/crow_anim/crow_zzz.h"

// Three signs, each larger, then a longer pause; those in the air stay there.
TEST_F(CrowStage, SnoresInThreesWhileItSleeps) {
    run(0.1f);
    auto& zzz = *crow->find<CrowZzz>("CrowZzz");
    std::vector<float> times;
    double now = 0.0;
    zzz.child_added.connect([&](Node&) { times.push_back(static_cast<float>(now)); });
    animator->play("sleeping");
    for (int frame = 0; frame < 9 * 60; ++frame) {
        tree.frame(1.0 / 60.0);
        now += 1.0 / 60.0;
    }
    ASSERT_GE(times.size(), 5u);
    EXPECT_NEAR(times[0], 0.4f, 0.1f);
    for (const int next : {1, 2, 4})
        EXPECT_NEAR(times[next] - times[next - 1], 1.2f, 0.2f) << next;
    EXPECT_NEAR(times[3] - times[2], 2.6f, 0.2f);

    animator->play("idle_still");
    run(0.1f);
    const std::size_t made = times.size();
    ASSERT_FALSE(zzz.children().empty());
    const auto* last = as<SpaceNode>(zzz.children().back().get());
    const float height = last->global_position().y;
    anchor->set_position({3.0f, 0.0f, 0.0f});
    run(0.5f);
    EXPECT_GT(last->global_position().y, height);
    EXPECT_LT(last->global_position().x, 1.0f) << "it stays where the crow was";
    run(5.0f);
    EXPECT_TRUE(zzz.children().empty());
    EXPECT_EQ(times.size(), made);
}

TEST_F(CrowStage, TearsKeepToTheCheekAndToTheirOwnClip) {
    const auto shown = [&] {
        std::vector<const MeshNode*> drops;
        for (Node* tears : crow->find_all_below("CrowTears"))
            for (const auto& drop : tears->children())
                if (drop->visible())
                    drops.push_back(as<MeshNode>(drop.get()));
        return drops;
    };
    EXPECT_TRUE(shown().empty());
    animator->play("cry_quiet");
    std::size_t seen = 0;
    for (int frame = 0; frame < 6 * 60; ++frame) {
        tree.frame(1.0 / 60.0);
        for (const MeshNode* drop : shown()) {
            const Vec3 from_eyes = bone("head").inverse() * drop->global_position();
            ++seen;
            EXPECT_LT(std::abs(from_eyes.y), 0.12f);
            EXPECT_GT(from_eyes.z, 0.0f) << "on its face";
            EXPECT_LT(from_eyes.length(), 0.16f);
        }
    }
    EXPECT_GT(seen, 200u);
    animator->play("idle_still");
    run(0.1f);
    EXPECT_TRUE(shown().empty());
}
