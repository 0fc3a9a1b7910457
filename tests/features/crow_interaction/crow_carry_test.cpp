/*
 * Picks the crow up, drags it about and lets it go in a played room, with the finger's screen
 * points projected from places in the world. Each test starts from the constructor's second of
 * running, after which look_round takes crow, carry and home. pick_up begins a carry, carry_to
 * feeds it drags with a frame after each, and release or cancel ends it; the tests then run on
 * until the crow has settled. home serves both for aiming and for judging where the crow ends, so
 * it has to be read while the crow rests.
 */
#include "features/crow_interaction/crow_carry.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow_anim/crow_animator.h"
#include "platform/space/mesh_shapes.h"
#include "room/camera_rig.h"
#include "room/room_solids.h"
#include "support/played_room.h"
#include "support/stage_placement.h"

namespace {

class Carry : public testing::Test, protected PlayedRoom {
protected:
    // A world that has no Placement yet gets one with a desk, before look_round lets the first
    // frames pass.
    Carry() {
        if (!gameplay->world->find("Placement")) {
            auto& placement = gameplay->world->make<StagePlacement>("Placement");
            placement.put("desk", {0.0f, 0.703f, -0.165f}, {3.6f, 1.28f});
        }
        look_round();
    }
    // Has to be called again after open_again, so that the pointers and home come from the newly
    // opened room.
    void look_round() {
        run(1.0);
        crow = gameplay->behavior;
        carry = gameplay->first_below<CrowCarry>();
        home = crow->position();
    }

    bool pick_up() { return carry->begin(on_screen(home + UP * 0.14f)); }
    // The finger goes in a straight line on the screen, not in the world, and keeps the offset of
    // its grip above the crow. The way begins at home in each call, wherever the crow hangs by
    // then: step 30 of 60 is halfway between home and place.
    void carry_to(Vec3 place) {
        const Vec2 from = on_screen(home), to = on_screen(place);
        const Vec2 grip = on_screen(home + UP * 0.14f) - from;
        for (int i = 1; i <= 60; ++i) {
            carry->drag(lerp(from, to, static_cast<float>(i) / 60) + grip);
            run(1.0f / 60);
        }
    }

    CrowBehavior* crow;
    CrowCarry* carry;
    Vec3 home;
};

}  // namespace

TEST_F(Carry, SetsItDownWhereTheFingerPointsAndRemembersIt) {
    const Vec3 there{-0.22f, 0.7f, 0.2f};
    ASSERT_TRUE(pick_up());
    carry_to(there);
    EXPECT_GT(crow->position().y, home.y + 0.05f);
    EXPECT_EQ(crow->animator->expression(), "shut");
    run(4.0f);
    EXPECT_EQ(crow->animator->current(), "carried_struggle");
    carry->release();
    run(0.5f);
    EXPECT_LT(distance(crow->position(), there), 0.03f);
    run(4.0f);
    EXPECT_EQ(carry->phase(), CrowCarry::Phase::IDLE);
    EXPECT_FALSE(crow->manipulating);
    EXPECT_EQ(gameplay->session->view("metadata")["crow_state"]["surface_id"].to_text(), "desk");
}

TEST_F(Carry, EndsOnSomethingHoweverItEnds) {
    ASSERT_TRUE(pick_up());
    carry_to({0.2f, 0.7f, 0.2f});
    const Vec3 held = crow->position();
    carry->cancel();
    run(0.05f);
    // Three frames after the cancel the crow is still near where it was held; the way home takes
    // longer.
    EXPECT_LT(distance(crow->position(), held), 0.1f) << "a second finger has come, and is seen";
    EXPECT_TRUE(until([&] { return distance(crow->position(), home) < 0.01f; }, 15.0));
    run(2.0);

    ASSERT_TRUE(pick_up()) << "again";
    carry_to({0.0f, 0.0f, 1.2f});  // over the floor
    carry->release();
    run(5.0f);
    EXPECT_LT(distance(crow->position(), home), 0.001f);

    // Tried anew until a pick-up is accepted, since the crow need not be ready at once.
    ASSERT_TRUE(until([&] { return pick_up(); }));
    run(0.3f);
    tree->notify(Notice::paused);
    // No frame runs between the notice and this check, so the pause itself has to put the crow
    // back, exactly.
    EXPECT_EQ(crow->position(), home);
    EXPECT_FALSE(crow->manipulating);
    EXPECT_FALSE(crow->rig()->hold_pose);
    tree->notify(Notice::resumed);

    ASSERT_TRUE(pick_up());
    carry_to({0.2f, 0.7f, 0.2f});
    // look_round overwrites home, so the old place is kept for the comparison.
    const Vec3 before = home;
    open_again(End::KILLED);
    look_round();
    EXPECT_LT(distance(crow->position(), before), 0.001f);
}

TEST_F(Carry, IsLiftedOverWhatStandsInItsWay) {
    auto& board = gameplay->world->make<SpaceNode>("Board");
    board.join_group(RoomSolids::GROUP);
    board.make<MeshNode>("Mesh").set_mesh(make_box({0.04f, 0.5f, 0.4f}));
    // The board stands halfway to the goal, which is 0.4 away, so the straight way leads through
    // it.
    board.set_position(home + Vec3{-0.2f, 0.0f, 0.0f});
    const Vec3 behind = home + Vec3{-0.4f, 0.0f, 0.0f};
    ASSERT_TRUE(pick_up());
    carry_to(behind);
    run(1.0f);
    EXPECT_LT(distance(crow->position().flat(), behind.flat()), 0.05f);
}

TEST_F(Carry, LeavesTheCameraToWhoeverNeedsItNext) {
    crow->rig()->request_cut();  // a close-up has just ended
    ASSERT_TRUE(pick_up());
    run(0.5f);
    carry->release();
    run(3.0f);
    EXPECT_FALSE(crow->rig()->hold_pose);
}

TEST_F(Carry, LandsOnTheSillThatItHangsOverThoughTheFingerIsPastIt) {
    constexpr float SILL_M = 0.9f;
    ASSERT_TRUE(pick_up());
    carry_to({-0.5f, SILL_M, -0.95f});
    // Same x and z as before but 0.2 higher, so the finger points past the sill while the crow
    // should land on it.
    carry_to({-0.5f, SILL_M + 0.2f, -0.95f});
    run(1.0f);
    const Vec3 hung = crow->position();
    carry->release();
    run(0.6f);
    EXPECT_GT(crow->position().y, SILL_M);
    EXPECT_LT(distance(crow->position().flat(), hung.flat()), 0.2f);
}

TEST_F(Carry, StaysBelowAFingerThatPointsAtTheSky) {
    ASSERT_TRUE(pick_up());
    carry_to({1.0f, 3.0f, -6.0f});
    run(1.0f);
    EXPECT_NEAR(crow->position().x, 0.35f, 0.2f);
}
