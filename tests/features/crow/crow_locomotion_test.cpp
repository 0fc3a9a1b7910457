/*
 * Checks how the crow gets from place to place: which kind of move is chosen for a way, whether
 * the body stays out of what stands in it, and what becomes of a request made while another move
 * runs. choose_kind and route_clear just answer, so they can be asked without a step of time; a
 * move_to needs frames until is_moving() ends.
 */
#include "features/crow/crow_locomotion.h"

#include "features/crow/crow_room.h"

TEST_F(CrowRoom, GoesAsTheWayAllows) {
    // A block at {9, 0, 9} is out of the way. The two walls tell flying from staying: one ends at
    // 0.4 m and is flown over, the other at 1.4 m and leaves no way.
    struct {
        const char* what;
        Vec3 to;
        Vec3 block, size;
        Kind kind;
    } const cases[] = {
        {"near", {0.5f, 0, 0}, {9, 0, 9}, {1, 1, 1}, Kind::HOPS},
        {"no room for wings", {0, 0, 0.5f}, {0.3f, 0.1f, 0.25f}, {0.2f, 0.5f, 0.1f}, Kind::WALK},
        {"a step up", {0, 0.2f, 0.35f}, {9, 0, 9}, {1, 1, 1}, Kind::HOP},
        {"far", {1.0f, 0, 0}, {9, 0, 9}, {1, 1, 1}, Kind::FLY},
        {"over a wall", {0, 0, 0.8f}, {0, 0.2f, 0.4f}, {1, 0.4f, 0.05f}, Kind::FLY},
        {"behind a high wall", {0, 0, 0.8f}, {0, 0.7f, 0.4f}, {1.4f, 1.4f, 0.05f}, Kind::NONE},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        SpaceNode& block_here = block(c.block, c.size);
        EXPECT_EQ(crow->locomotion->choose_kind({}, c.to, false), c.kind);
        block_here.free_later();
        // The block given to free_later goes with this frame, or it would stand in the next case
        // too.
        tree.frame(1.0 / 60.0);
    }
}

TEST_F(CrowRoom, FliesRoundWhatIsTooHighToFlyOver) {
    block({0, 1, 0.7f}, {0.2f, 2, 0.1f});
    const Box pillar = Box::around({0, 1, 0.7f}, {0.2f, 2, 0.1f});
    crow->move_to({0, 0, 1.4f});
    EXPECT_EQ(crow->locomotion->kind, Kind::FLY);
    for (int frame = 0; frame < 600 && crow->is_moving(); ++frame) {
        const Vec3 before = crow->position();
        tree.frame(1.0 / 60.0);
        ASSERT_FALSE(pillar.overlaps(crow->boxes().walking(crow->position())));
        const Vec3 way = (crow->position() - before).flat();
        // Below 1 mm a step has no clear direction. 0.95 allows about 18 degrees between heading
        // and way.
        if (way.length() > 0.001f) {  // it looks where it flies
            ASSERT_GT(dot(way.normalized(), crow->anchor->global_transform().basis.z.normalized()),
                      0.95f);
        }
    }
    EXPECT_EQ(crow->position(), (Vec3{0, 0, 1.4f}));
}

TEST_F(CrowRoom, FliesRoundNothingOutsideTheWindow) {
    // The wall ends at z -1.1, just 10 cm past the crow, and still the choice is to go through it
    // rather than round that end.
    block({0, 1, 0}, {0.1f, 2, 2.2f});
    crow->locomotion->restore_pose({-0.6f, 0, -1}, 0);
    EXPECT_EQ(crow->locomotion->choose_kind(crow->position(), {0.6f, 0, -1}), Kind::FLY_THROUGH);
}

// The start lies inside the block, which does not count against a way out of it; the same way back
// ends inside and is refused.
TEST_F(CrowRoom, MayLeaveWhatItStandsInButNotComeBack) {
    block({0, 0.1f, 0}, {0.2f, 0.2f, 0.2f});
    EXPECT_TRUE(crow->locomotion->route_clear({}, {0.6f, 0, 0}));
    EXPECT_FALSE(crow->locomotion->route_clear({0.6f, 0, 0}, {}));
}

TEST_F(CrowRoom, EveryKindOfMoveEndsOnItsTargetWhereItMayStand) {
    for (const Vec3 target :
         {Vec3{0.5f, 0, 0}, {0.5f, 0.2f, 0.3f}, {-0.6f, 0.2f, -0.8f}, {0, 0, 0}}) {
        int arrivals = 0;
        const Connection heard = crow->locomotion->arrived.connect([&](Vec3) { ++arrivals; });
        ASSERT_TRUE(crow->move_to(target));
        EXPECT_TRUE(settle());
        EXPECT_EQ(crow->position(), target);
        EXPECT_EQ(arrivals, 1);
        EXPECT_EQ(crow->animator->current(), "idle_still");
        // The handler refers to this round's counter, which ends with the round.
        crow->locomotion->arrived.disconnect(heard);
    }
}

TEST_F(CrowRoom, DoesNotWalkThroughASaucer) {
    crow->move_to({0.5f, 0, 0}, Kind::WALK);
    EXPECT_EQ(crow->locomotion->kind, Kind::WALK);
    ASSERT_TRUE(settle());
    // 1.5 cm high and 4 cm wide, across the middle of the way. The kind given to move_to is a wish
    // that such a thing can overrule.
    block({0.25f, 0.0075f, 0}, {0.04f, 0.015f, 0.3f});
    crow->move_to({}, Kind::WALK);
    EXPECT_NE(crow->locomotion->kind, Kind::WALK);
}

TEST_F(CrowRoom, GoesOnToWhatWasAskedLast) {
    crow->move_to({0.3f, 0, 0});
    run(0.5f);
    EXPECT_TRUE(crow->move_to({0, 0, 0.3f}));
    EXPECT_TRUE(crow->move_to({0.3f, 0, 0.3f}));
    EXPECT_TRUE(settle());
    EXPECT_EQ(crow->position(), (Vec3{0.3f, 0, 0.3f}));
}

TEST_F(CrowRoom, AChaseLeavesNoMoveWaiting) {
    ASSERT_TRUE(crow->locomotion->chase_hop({1, 0, 0}));
    crow->move_to({0, 0, 0.3f});
    EXPECT_TRUE(settle());
    EXPECT_EQ(crow->position(), (Vec3{0, 0, 0.3f}));
}

TEST_F(CrowRoom, StoppedInAHopTurnItStandsOnTheGround) {
    crow->locomotion->hop_turn_to(2.5f);
    // Wait until it is 5 mm off the ground, so that the stop comes in the middle of a hop.
    while (crow->position().y < 0.005f)
        tree.frame(1.0 / 60.0);
    EXPECT_TRUE(crow->stop_for_user());
    EXPECT_EQ(crow->position().y, 0.0f);
    EXPECT_FALSE(crow->is_moving());

    crow->move_to({1.2f, 0, 0});  // a flight goes on, but not to the next target
    run(2.5f);
    crow->move_to({0, 0, 0});
    // It is still in flight after 2.5 s: the stop is refused, yet it drops the waiting move to the
    // origin.
    EXPECT_FALSE(crow->stop_for_user());
    EXPECT_TRUE(settle());
    EXPECT_EQ(crow->position().x, 1.2f);
}
