/*
 * Has the crow drag its nest over the desk and checks where both are left. go answers at once,
 * with an empty string when it accepts and a reason when it refuses; the end comes frames later
 * through finished. The tests therefore start a haul, let time pass and then look at the nest, the
 * crow's holder and its locomotion. The last test asks HaulPlan alone, without moving anything.
 */
#include "features/crow_interaction/crow_haul.h"

#include <gtest/gtest.h>

#include "features/crow/crow_behavior.h"
#include "features/crow_interaction/haul_plan.h"
#include "room/placement.h"
#include "support/played_room.h"

namespace {

class Haul : public testing::Test, protected PlayedRoom {
protected:
    Haul() {
        run(1.0);
        // Each end is kept, so comparing the list with a single true proves that the haul ended
        // once and moved the nest.
        haul->finished.connect([this](const std::string&, bool moved) { ends.push_back(moved); });
    }

    CrowBehavior* crow = gameplay->behavior;
    CrowHaul* haul = gameplay->first_below<CrowHaul>();
    SpaceNode* nest = gameplay->placement->thing("cushion_nest_01")->node.get();
    std::vector<bool> ends;
};

}  // namespace

TEST_F(Haul, DragsItsNestIntoTheSunAndLeavesItWhereItMayStand) {
    const Vec3 before = nest->global_position();
    for (Node* patch : tree->group("sun_patch"))
        patch->leave_group("sun_patch");
    EXPECT_NE(haul->go("cushion_nest_01", "sun"), "") << "there is none";
    // Nearest to it is a place without a way: it takes the next.
    auto& sun = gameplay->world->make<SpaceNode>("Sun");
    sun.join_group("sun_patch");
    sun.set_position({0.55f, 0.7f, -0.6f});
    ASSERT_EQ(haul->go("cushion_nest_01", "sun"), "");
    // The result is not needed here: if time runs out, ends is still empty and the next line fails
    // with the reason.
    until([&] { return !ends.empty(); }, 120.0);
    ASSERT_EQ(ends, std::vector{true}) << haul->last_reason();
    EXPECT_GT(distance(nest->global_position(), before), 0.1f);
    EXPECT_TRUE(crow->holder().empty());
    EXPECT_FALSE(crow->locomotion->held);
}

TEST_F(Haul, WhoeverNeedsTheCrowGetsIt) {
    const Vec3 before = nest->global_position();
    ASSERT_EQ(haul->go("cushion_nest_01", "中间偏右"), "");
    EXPECT_NE(haul->go("cushion_nest_01", "左边"), "") << "one after the other";
    run(20.0);
    // The claim comes in the middle of the haul, and a tenth of a second later the haul must have
    // let go.
    crow->claim("tea", 40, CrowClaims::Kind::STAGED, true);
    run(0.1);
    EXPECT_FALSE(haul->active());
    EXPECT_EQ(crow->holder(), "tea");
    // An interrupted nest may lie in either of two places: where the placement finds it valid, or
    // back where it began. Its world position is turned into the desk's uv for the question.
    const PlacementEvaluation there =
        gameplay->placement->evaluate({.id = "cushion_nest_01",
                                       .surface_id = "desk",
                                       .uv = gameplay->placement->surface("desk")
                                                 ->frame(*gameplay->world)
                                                 .uv_of(nest->global_position())});
    EXPECT_TRUE(there.valid() || distance(nest->global_position(), before) < 0.001f);
}

TEST_F(Haul, TheFirstRoomLeavesItAWayToEveryPlaceOfItsNest) {
    const Placement& placement = *gameplay->placement;
    const PlacementSurface::Frame desk = placement.surface("desk")->frame(*gameplay->world);
    for (const CrowHaul::Place& place : CrowHaul::places()) {
        if (place.id != "cushion_nest_01")
            continue;
        // A place holds two coordinates, taken as x and z in the world at the height of 0.7.
        HaulPlan plan(*gameplay->world, *crow, placement, "cushion_nest_01",
                      desk.uv_of({place.at.x, 0.7f, place.at.y}));
        // think does a part of the search per call and returns true once it is over; only then
        // does found count.
        while (!plan.think()) {
        }
        EXPECT_TRUE(plan.found()) << place.name << ": " << plan.refusal;
    }
}
