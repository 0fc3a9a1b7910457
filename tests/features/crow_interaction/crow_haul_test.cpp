#include "features/crow_interaction/crow_haul.h"

#include <gtest/gtest.h>

#include "features/crow/crow_behavior.h"
#include "features/gameplay/gameplay.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/tree/scene_tree.h"
#include "room/placement.h"
#include "scenes/main_scene.h"

namespace {

class Haul : public testing::Test {
protected:
    Haul() : given(arguments()) {
        Arguments qa = given;
        qa.user = {"--qa", "--gameplay-qa"};
        set_arguments(qa);
        tree.root().make<CanvasStage>("CanvasStage");
        tree.resize({900, 1950}, {900, 1950});
        gameplay = tree.root().add(make_main_scene()).find<Gameplay>("Gameplay");
        run(1.0f);
        crow = gameplay->behavior;
        haul = gameplay->first_below<CrowHaul>();
        nest = gameplay->placement->thing("cushion_nest_01")->node.get();
        haul->finished.connect([this](const std::string&, bool moved) { ends.push_back(moved); });
    }
    ~Haul() override { set_arguments(given); }

    void run(float seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60.0f); ++frame)
            tree.frame(1.0 / 60);
    }

    const Arguments given;
    SceneTree tree;
    Gameplay* gameplay;
    CrowBehavior* crow;
    CrowHaul* haul;
    SpaceNode* nest;
    std::vector<bool> ends;
};

}  // namespace

TEST_F(Haul, DragsItsNestAndLeavesItWhereItMayStand) {
    const Vec3 before = nest->global_position();
    ASSERT_EQ(haul->go("cushion_nest_01", "中间偏右"), "");
    for (int i = 0; i < 120 && ends.empty(); ++i)
        run(1.0f);
    ASSERT_EQ(ends, std::vector{true}) << haul->last_reason();
    EXPECT_GT(distance(nest->global_position(), before), 0.1f);
    EXPECT_TRUE(crow->holder().empty());
    EXPECT_FALSE(crow->locomotion->held);
}

TEST_F(Haul, WhoeverNeedsTheCrowGetsIt) {
    const Vec3 before = nest->global_position();
    ASSERT_EQ(haul->go("cushion_nest_01", "中间偏右"), "");
    EXPECT_NE(haul->go("cushion_nest_01", "左边"), "") << "one after the other";
    run(20.0f);
    crow->claim("tea", 40, CrowClaims::Kind::STAGED, true);
    run(0.1f);
    EXPECT_FALSE(haul->active());
    EXPECT_EQ(crow->holder(), "tea");
    const PlacementEvaluation there =
        gameplay->placement->evaluate({.id = "cushion_nest_01",
                                       .surface_id = "desk",
                                       .uv = gameplay->placement->surface("desk")
                                                 ->frame(*gameplay->world)
                                                 .uv_of(nest->global_position())});
    EXPECT_TRUE(there.valid() || distance(nest->global_position(), before) < 0.001f);
}
