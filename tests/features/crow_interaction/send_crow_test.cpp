/*
 * Sends the crow to a place by resting a finger on it, and checks what becomes of the errand. The
 * fixture starts the follow view first, for leaving that view is what ends the crow's stay.
 * press_at goes through begin_pointer, a wait and end_pointer, whose result tells only whether the
 * press had aimed; going, arrived and last_result tell what the crow made of it.
 */
#include "features/crow_interaction/send_crow.h"

#include <gtest/gtest.h>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "features/room_set/beanbag.h"
#include "room/camera_rig.h"
#include "support/played_room.h"

namespace {

class Send : public testing::Test, protected PlayedRoom {
protected:
    Send() {
        run(1.0);
        crow = gameplay->behavior;
        camera = gameplay->first_below<CrowCameraAdapter>();
        send = gameplay->first_below<SendCrow>();
        // The view needs its two seconds to arrive, as the tests project world places through its
        // camera right afterwards.
        camera->start_follow();
        run(2.0);
    }

    // Rests there until the ring shows, then lifts.
    bool press_at(Vec3 place) {
        send->begin_pointer(on_screen(place));
        run(0.6f);
        const bool aimed = send->end_pointer(false);
        run(0.1f);
        return aimed;
    }

    CrowBehavior* crow;
    CrowCameraAdapter* camera;
    SendCrow* send;
};

}  // namespace

TEST_F(Send, GoesWhereTheRingWasAndStaysUntilThePlayerLeaves) {
    const Vec3 there = crow->position() + Vec3{0.2f, 0.0f, 0.02f};
    EXPECT_TRUE(press_at(there));
    EXPECT_TRUE(send->going());
    EXPECT_EQ(send->last_result(), "sent");
    run(6.0f);
    EXPECT_TRUE(send->arrived());
    EXPECT_EQ(send->last_result(), "arrived");
    EXPECT_LT(distance(crow->position(), there), 0.03f);
    EXPECT_FALSE(crow->ambient_allowed());
    // Up to here the errand keeps the crow from ambient doings; leaving the view gives up its
    // claim, so the holder is empty again.
    camera->exit_follow();
    run(1.0f);
    EXPECT_FALSE(send->arrived());
    EXPECT_TRUE(crow->holder().empty());
    EXPECT_EQ(send->last_result(), "released");
}

TEST_F(Send, AFingerThatLooksForTheNextPlaceChangesNothingOnTheWay) {
    const Vec3 there = crow->position() + Vec3{0.2f, 0.0f, 0.02f};
    ASSERT_TRUE(press_at(there));
    send->begin_pointer(on_screen(there - Vec3{0.3f, 0.0f, 0.0f}));
    run(0.8f);
    // This press was long enough to aim, hence true, but ended with true as argument it leaves the
    // first goal standing.
    EXPECT_TRUE(send->end_pointer(true));
    run(6.0f);
    EXPECT_TRUE(send->arrived());
    EXPECT_LT(distance(crow->position(), there), 0.03f);
}

TEST_F(Send, IsRefusedWhileTheCrowHasMoreImportantThingsToDo) {
    // Five above the staged priority, so the errand cannot take the crow. The press still aims:
    // aiming and being sent are separate results.
    ASSERT_TRUE(crow->claim("haul", CrowClaims::PRIORITY_STAGED + 5, CrowClaims::Kind::STAGED));
    EXPECT_TRUE(press_at(crow->position() + Vec3{0.2f, 0.0f, 0.02f}));
    EXPECT_FALSE(send->going());
    EXPECT_EQ(send->last_result(), "refused");
}

TEST_F(Send, ADragOrAShortPressTurnsTheViewOnly) {
    const Vec2 place = crow->rig()->camera->project(crow->position() + Vec3{0.2f, 0.0f, 0.0f});
    send->begin_pointer(place);
    run(0.2f);
    // Moved 80 to the side after only 0.2 seconds, the press is a drag for good: resting another
    // 0.6 seconds does not make it aim.
    EXPECT_FALSE(send->drag_pointer(place + Vec2{80.0f, 0.0f}));
    run(0.6f);
    EXPECT_FALSE(send->end_pointer(false));
    send->begin_pointer(place);
    run(0.2f);
    EXPECT_FALSE(send->end_pointer(false));
    EXPECT_FALSE(send->going());
}

TEST_F(Send, SitsDownInTheBeanbagAndGetsUpByItself) {
    // Waits up to 15 seconds for the clip to become the current one; false when it never does.
    const auto plays = [this](const char* clip) {
        return until([&] { return gameplay->animator->current() == clip; }, 15.0);
    };
    know_player();
    crow->brain->enabled = true;
    const Vec3 seat = tree->first<Beanbag>("mossglade_beanbag")->seat_point();
    ASSERT_TRUE(press_at(seat));
    EXPECT_TRUE(plays("beanbag_idle"));
    EXPECT_LT(distance(crow->position(), seat), 0.02f);
    // Nothing sends the crow elsewhere after this, so the rising follows from the end of the stay
    // alone.
    camera->exit_follow();
    EXPECT_TRUE(plays("beanbag_rise"));
}
