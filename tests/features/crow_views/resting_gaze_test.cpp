/*
 * Checks when the resting camera turns to bring the crow into the picture and when it leaves a
 * view alone. The fixture opens a saved room with the crow at a given spot; the tests then move
 * the crow, drag the view, let time pass or leave the app, and ask whether the crow is in view of
 * the camera. rig and crow point into the room that is open at the moment, so meet() has to fetch
 * them again each time a room is opened, before anything else uses them.
 */
#include "features/crow_views/resting_gaze.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "core/privacy_consent.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "platform/base/numbers.h"
#include "platform/device/clock.h"
#include "platform/device/device.h"
#include "room/camera_rig.h"
#include "scenes/boot_loader.h"
#include "scenes/launch_reveal.h"
#include "support/played_room.h"
#include "ui/tokens.h"

namespace {

class RestingGazeTest : public testing::Test, protected PlayedRoom {
protected:
    explicit RestingGazeTest(bool tool_run = true)
        : PlayedRoom({.switches = {"--portrait"}, .tool_run = tool_run}) {
        know_player();
        open_with_crow_at("desk.home");
    }
    // The spot goes in through the saved metadata: it is committed first and the room is opened
    // again afterwards, so the crow starts out there and the view is chosen with it in place.
    void open_with_crow_at(const char* spot) {
        Json metadata = gameplay->session->section("metadata");
        metadata.set("crow_state", Json::object({{"spot_id", spot}, {"yaw", 0.5}}));
        gameplay->session->commit_sections({{"metadata", metadata}});
        open_again(End::KILLED);
        run(0.5);
        meet();
    }
    void meet() {
        rig = room->find<CameraRig>("CameraRig");
        crow = room->find<CrowBehavior>("CrowBehavior");
        crow->brain->left = 1e6f;  // it stays where it is put
    }
    // Moves the crow within the running room, unlike open_with_crow_at, so the camera keeps its
    // angles and has to react by itself.
    void put_crow_at(const char* spot) {
        crow->locomotion->restore_pose(crow->spots->get_spot(spot)->global_position(), 0.5f);
    }
    // Tests a single point 0.1 above the crow's position, so a crow that is partly cut by the edge
    // can still count as in the picture.
    [[nodiscard]] bool crow_in_picture() const {
        return rig->camera->in_view(crow->position() + UP * 0.1f);
    }
    // Goes sideways in ten steps of 0.02 s: drag(300) moves the finger from x 450 to 750 in 0.2 s.
    // The second after the release lets the view come to rest before a caller reads room_angles.
    void drag(float pixels) {
        touch({450, 1500}, true);
        for (int step = 1; step <= 10; ++step) {
            InputEvent event{.kind = InputEvent::Kind::drag,
                             .position = {450 + pixels * static_cast<float>(step) / 10, 1500},
                             .pressed = true};
            tree->dispatch(event);
            run(0.02);
        }
        touch({450 + pixels, 1500}, false);
        run(1.0);
    }

    CameraRig* rig = nullptr;
    CrowBehavior* crow = nullptr;
};

class PlayersRestingGaze : public RestingGazeTest {
protected:
    PlayersRestingGaze() : RestingGazeTest(false) {}
};

}  // namespace

TEST_F(RestingGazeTest, OpensWithTheCrowInThePicture) {
    for (const char* spot : {"desk.home", "window.perch", "cushion.nest", "record.listen"}) {
        open_with_crow_at(spot);
        EXPECT_TRUE(crow_in_picture()) << spot;
    }
}

TEST_F(PlayersRestingGaze, HasTurnedBeforeTheLaunchPageLeaves) {
    open_with_crow_at("cushion.nest");
    PrivacyConsent::accept();
    // The room that the fixture opened leaves the tree, so that the search below finds the one
    // BootLoader brings. Until meet() has run, rig and crow still belong to the old room.
    tree->root().take(*room);
    tree->set_current_scene(&tree->root().add(std::make_unique<BootLoader>()));
    // Waits for the reveal and the fade and no longer, so a turn that began only after the page
    // had gone would come too late for the check.
    run(LaunchReveal::length_s() + BootLoader::FADE_S);
    room = tree->root().find("Room");
    ASSERT_NE(room, nullptr);
    meet();
    EXPECT_TRUE(crow_in_picture());
}

TEST_F(RestingGazeTest, GoesAfterTheCrowSlowlyOnceNobodyTouchesTheScreen) {
    put_crow_at("record.listen");
    float fastest_deg = 0.0f;  // a second
    Vec3 before = rig->camera->global_transform().basis.z;
    // Between two unit axes a small distance is nearly the angle in radians, and at 60 frames a
    // second the factor makes it a speed: half a degree in one frame is 30 degrees a second, the
    // limit below.
    after_frame = [&] {
        const Vec3 now = rig->camera->global_transform().basis.z;
        fastest_deg = std::max(fastest_deg, degrees(distance(now, before)) * 60.0f);
        before = now;
    };
    run(5.0);
    // The tap comes 5 s after the crow has moved. Five seconds later the crow must still be out of
    // the picture, and 17 s after the tap it must be in.
    tap(Vec2{450, 300});
    run(5.0);
    EXPECT_FALSE(crow_in_picture()) << "a moment after a touch";
    run(12.0);
    EXPECT_TRUE(crow_in_picture());
    EXPECT_LT(fastest_deg, 30.0f);
    // The hook captures this test's locals by reference, so it has to go before they do.
    after_frame = {};
}

TEST_F(RestingGazeTest, LeavesTheViewThatPlayersChoseUntilTheyComeAgain) {
    drag(300.0f);
    const Vec2 arranged = rig->room_angles;
    run(30.0);
    EXPECT_EQ(rig->room_angles, arranged) << "with the crow at the edge";

    drag(600.0f);
    ASSERT_FALSE(crow_in_picture());
    const Vec2 chosen = rig->room_angles;
    put_crow_at("window.perch");
    run(60.0);
    EXPECT_EQ(rig->room_angles, chosen);

    // The clock jumps between the two notices while no frame runs, so an hour away costs the test
    // only the half second at the end.
    const auto away = [&](double seconds) {
        tree->notify(Notice::paused);
        Clock::advance(seconds);
        tree->notify(Notice::resumed);
        run(0.5);
    };
    away(20.0);
    EXPECT_EQ(rig->room_angles, chosen) << "a short call";
    away(3600.0);
    EXPECT_TRUE(crow_in_picture()) << "another visit";
}

TEST_F(RestingGazeTest, AnHourBesideTheCrowEndsWithItInThePicture) {
    drag(900.0f);
    ASSERT_FALSE(crow_in_picture());
    ASSERT_TRUE(gameplay->request_companion("study"));
    run(30.0);
    ASSERT_TRUE(gameplay->in_focus());
    // Ending the companion is what turns the view here: the drag had put the crow outside, and a
    // view chosen that way otherwise stays.
    gameplay->end_companion();
    run(1.5);
    EXPECT_TRUE(crow_in_picture());
}

TEST_F(RestingGazeTest, AViewEndsWhereTheCrowIsNow) {
    auto& beside = *gameplay->first_below<CrowCameraAdapter>();
    beside.start_follow();
    run(1.0);
    // The crow moves while the follow view is on, so a return to the pose from before would not be
    // enough to show it.
    put_crow_at("record.listen");
    run(1.0);
    beside.exit_follow();
    run(1.0);
    EXPECT_FALSE(rig->hold_pose);
    EXPECT_TRUE(crow_in_picture());
}

TEST_F(RestingGazeTest, ALowPictureComesNearerToACrowAtTheWindowUntilAFingerChoosesTheLens) {
    // Height of the crow on the screen in points: y grows downwards, so the foot minus a point
    // 0.18 above it is positive, and dividing by the size of one point makes it independent of the
    // pixel density.
    const auto height_pt = [&] {
        const auto at = [&](float up) { return on_screen(crow->position() + UP * up).y; };
        return (at(0.0f) - at(0.18f)) / Tokens::pt(*crow, 1.0f);
    };
    Screen screen = device().screen();
    // The screen belongs to the device and not to the room, so the old one is kept and put back at
    // the end.
    const Screen before = screen;
    screen.window = {844, 390};
    device().set_screen(screen);
    put_crow_at("window.perch");
    tree->resize({844, 390}, {844, 390});
    run(0.1);
    EXPECT_GT(height_pt(), 40.0f) << "as soon as the phone has been turned";

    put_crow_at("desk.home");
    run(20.0);
    EXPECT_EQ(rig->nearer, 1.0f);

    rig->set_zoom_value(0.95f);
    put_crow_at("window.perch");
    run(20.0);
    EXPECT_EQ(rig->zoom_value(), 0.95f);
    device().set_screen(before);
}

TEST_F(RestingGazeTest, ALyingScreenLeavesTheMiddleOnlyForACorner) {
    tree->resize({1600, 900}, {1600, 900});
    run(1.0);
    // Starts from the middle, so that the sign of x shows a turn towards the beanbag and exactly 0
    // shows the return.
    rig->room_angles = {};
    const Vec3 beanbag = room->find<SpaceNode>("beanbag_01")->to_global({0.0f, 0.117f, 0.05f});
    crow->locomotion->restore_pose(beanbag, 0.5f);
    run(20.0);
    EXPECT_TRUE(crow_in_picture());
    EXPECT_GT(rig->room_angles.x, 0.0f);
    put_crow_at("desk.home");
    run(20.0);
    EXPECT_TRUE(crow_in_picture());
    EXPECT_EQ(rig->room_angles.x, 0.0f);
}
