/*
 * Sends touches, mouse, wheel and trackpad events through a scene tree and checks what they
 * become: a turn, a zoom, a shifted seat, a tap, or a drag for the game. Room takes the game's
 * part and counts what reaches it, while the rig shows what the camera got. down(), move() and
 * up() remember where each finger is, so a finger must be put down before it is moved. Time passes
 * only in frame(); events sent between two frames share one moment.
 */
#include "room/gesture_router.h"

#include <gtest/gtest.h>

#include "platform/base/numbers.h"
#include "platform/device/clock.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/room_gestures.h"
#include "support/stage_placement.h"

namespace {

// Stands in for the game: takes drags and taps only when told to.
class Room final : public Node, public RoomGesturesHost, public RoomGestures, public TapTarget {
public:
    RoomGestures* room_gestures() override { return this; }
    bool drags_past_edge() const override { return past_edge; }
    bool handle_tap(Vec2) override { return ++taps, true; }
    void begin_pointer(Vec2) override { open = true; }
    bool drag_pointer(Vec2) override { return carries; }
    bool end_pointer(bool cancelled, Vec2) override {
        open = false;
        // Counts only releases that were not cancelled.
        ended_well += !cancelled;
        return carries;
    }
    void pinch() override { ++pinches; }
    void cancel() override { open = false; }
    void tap_screen(Vec2) override {}

    // carries is the answer to a drag: true means that the game takes it. open is true from
    // begin_pointer() until the pointer is ended or cancelled, so a test can see whether something
    // is still held.
    bool carries = false, past_edge = false, open = false;
    int taps = 0, pinches = 0, ended_well = 0;
};

class Gestures : public testing::Test {
protected:
    void SetUp() override {
        Clock::start({.by_frames = true});
        tree.resize({1600, 1000}, {1600, 1000});
        Node& root = tree.root().make<Node>("Room");
        rig = &root.add(std::make_unique<CameraRig>());
        room = &root.make<Room>("Gameplay");
        item = &root.make<StagePlacement>(Placing::NODE);
        router = &root.add(std::make_unique<GestureRouter>());
        frame(3);
    }

    void frame(int count = 1, double dt = 1.0 / 60) {
        for (int i = 0; i < count; ++i) {
            Clock::advance(dt);
            tree.frame(dt);
        }
    }
    void send(InputEvent event) { tree.dispatch(event); }
    void down(int finger, Vec2 at) {
        where[finger] = at;
        send({.kind = InputEvent::Kind::touch, .position = at, .index = finger, .pressed = true});
    }
    // The remembered position moves first, since the event carries both the new place and the step
    // that led there.
    void move(int finger, Vec2 by) {
        where[finger] += by;
        send({.kind = InputEvent::Kind::drag,
              .position = where[finger],
              .relative = by,
              .index = finger});
    }
    // pressed is left out and so stays false, which makes this touch a release.
    void up(int finger, bool cancelled = false) {
        send({.kind = InputEvent::Kind::touch,
              .position = where[finger],
              .index = finger,
              .cancelled = cancelled});
    }

    SceneTree tree;
    CameraRig* rig = nullptr;
    Room* room = nullptr;
    StagePlacement* item = nullptr;
    GestureRouter* router = nullptr;
    // Indexed by finger, so only 0 to 3 may be used.
    Vec2 where[4];
};

}  // namespace

TEST_F(Gestures, OneFingerTurnsTheHeadAndNeverMovesTheEye) {
    const Vec3 eye = rig->camera->global_position();
    down(0, {800, 500});
    move(0, {200, 100});
    frame(60);
    // The scene follows the finger: dragged right and down, the gaze goes left and up.
    EXPECT_LT(rig->room_angles.x, -0.1f);
    EXPECT_GT(rig->room_angles.y, 0.05f);
    EXPECT_LT(distance(rig->camera->global_position(), eye), 1e-4f);
    up(0);
    EXPECT_EQ(room->taps, 0);
}

TEST_F(Gestures, ATouchShowsInTheVeryNextFrame) {
    down(0, {800, 500});
    const Vec3 before = rig->camera->global_transform().basis.z;
    move(0, {100, 0});
    // Just one frame: a view that waited for a second one, or eased in too gently, would fail.
    frame();
    EXPECT_GT(distance(rig->camera->global_transform().basis.z, before), 0.01f);
}

TEST_F(Gestures, PushedPastItsLimitTheViewYieldsAndSpringsBack) {
    const float limit = rig->yaw_limit();
    down(0, {800, 500});
    for (int i = 0; i < 30; ++i) {
        // 3000 pixels in all, far more than the turn to the limit needs, so the view is pressed
        // against its soft edge.
        move(0, {-100, 0});
        frame();
    }
    EXPECT_NEAR(rig->room_angles.x, limit + rig->tuning.soft_edge.x, 1e-4f);
    // The finger is still down. The view has to spring back because the drag has stopped, without
    // waiting for a release.
    frame(90);
    EXPECT_NEAR(rig->room_angles.x, limit, 1e-3f);
}

TEST_F(Gestures, APinchWhoseMiddleDriftsOnlyZooms) {
    down(0, {700, 500});
    down(1, {900, 500});
    // The fingers go from 200 to 600 less 200, that is 400 pixels apart, while their middle drifts
    // by 80 to the right and 60 down. The drift must not be taken for a slide.
    for (int i = 0; i < 20; ++i) {
        move(0, {-1, 3});
        move(1, {9, 3});
        frame();
    }
    // One call for the whole pinch, not one for each move.
    EXPECT_EQ(room->pinches, 1);
    EXPECT_NEAR(rig->room_zoom, rig->tuning.room_zoom_min, 1e-5f);
    // The faster finger moved alone at first; that was no turn either.
    EXPECT_EQ(rig->room_angles, Vec2());
    EXPECT_EQ(rig->room_seat, Vec2());
    // What began as a zoom stays one.
    for (int i = 0; i < 20; ++i) {
        // Both fingers now go the same way for 160 pixels, which would shift the seat if the
        // gesture had begun so.
        move(0, {8, 0});
        move(1, {8, 0});
        frame();
    }
    EXPECT_EQ(rig->room_seat, Vec2());
    up(0);
    up(1);
    frame();
    EXPECT_EQ(room->taps, 0);
    EXPECT_FALSE(room->open);
}

TEST_F(Gestures, TwoFingersSlidingMoveTheSeatWithinItsLimits) {
    down(0, {700, 500});
    down(1, {900, 500});
    for (int i = 0; i < 10; ++i) {
        move(0, {-10, 0});
        move(1, {-10, 0});
        frame();
    }
    // 80 of 1000 pixels, since they moved enough to be a pair; 1.2 m a screen height.
    EXPECT_NEAR(rig->room_seat.x, 0.096f, 1e-4f);
    EXPECT_EQ(rig->room_zoom, 1.0f);
    // Another 900 pixels ask for 1.08 m more, so the seat must stop at its limit; its height stays
    // as it was.
    for (int i = 0; i < 10; ++i) {
        move(0, {-90, 0});
        move(1, {-90, 0});
        frame();
    }
    EXPECT_FLOAT_EQ(rig->room_seat.x, rig->tuning.seat_side_limit);
    EXPECT_FLOAT_EQ(rig->room_observer().y, rig->tuning.room_eye.y);
}

TEST_F(Gestures, ARestingThumbChangesNothing) {
    room->carries = true;
    down(0, {200, 900});  // the thumb
    // A second of rest makes the first touch a long one before the other finger comes.
    frame(60);
    down(1, {800, 500});
    move(1, {50, 0});  // carries something
    EXPECT_TRUE(room->open);
    // A resting thumb trembles a little; this must neither turn the view nor disturb the drag of
    // the other finger.
    move(0, {3, 2});
    up(0);
    frame(2);
    EXPECT_TRUE(room->open) << "lifting the thumb must not drop what the finger carries";
    up(1);
    EXPECT_FALSE(room->open);
    EXPECT_EQ(room->ended_well, 1);

    // Now the game refuses drags, and the same two touches are tried as a tap.
    room->carries = false;
    down(0, {200, 900});
    frame(60);
    down(1, {800, 500});
    up(1);  // a quick tap beside the thumb counts, the long touch does not
    up(0);
    EXPECT_EQ(room->taps, 1);
}

TEST_F(Gestures, AFingerSwapNeverJumps) {
    down(0, {800, 500});
    move(0, {60, 0});
    // Lets the turn come to rest, or the exact comparison below would see its last movement.
    frame(30);
    const Vec2 before = rig->room_angles;
    // The second finger lands 560 pixels to the left of the first. When the first is lifted, that
    // gap must not be read as a drag.
    down(1, {300, 200});
    frame();
    up(0);
    frame();
    EXPECT_EQ(rig->room_angles, before);
    move(1, {40, 0});
    EXPECT_LT(std::abs(rig->room_angles.x - before.x), 0.1f);
}

TEST_F(Gestures, TurningTheDeviceUnderAFingerLeavesTheGazeAlone) {
    down(0, {1200, 500});
    move(0, {-60, 0});
    frame(30);
    const float before = rig->room_angles.x;
    tree.resize({1000, 1600}, {1000, 1600});
    where[0] = {700, 900};  // the same spot of the glass
    // The position has jumped with the new screen size but the step is zero, so the gaze must stay
    // exactly where it was. The next move, a real one, must turn it again.
    move(0, {0, 0});
    frame();
    EXPECT_EQ(rig->room_angles.x, before);
    move(0, {-50, 0});
    EXPECT_GT(rig->room_angles.x, before);
    up(0);
    EXPECT_EQ(room->taps, 0);
}

TEST_F(Gestures, AReleaseThatAControlTookStillEndsThePress) {
    bool control_takes = false;
    // Runs on the events as a control would and marks them as handled while control_takes is true.
    // The flag is held by reference, so the test can switch it between two events.
    tree.set_control_stage([&](InputEvent& event) { event.handled = control_takes; });
    down(0, {800, 500});
    control_takes = true;
    up(0);
    down(0, {800, 500});  // again before the frame ends: this press is another one
    frame();
    control_takes = false;
    // The point that stands for no drag: the press must be over although its release was marked as
    // handled.
    EXPECT_EQ(rig->drag_point, Vec2(-1, -1));
    EXPECT_EQ(room->taps, 0);

    for (const bool pressed : {true, false}) {
        // The press gets through and the release is taken, so the motion afterwards must not go on
        // turning the view.
        control_takes = !pressed;
        send({.kind = InputEvent::Kind::mouse_button,
              .button = MouseButton::right,
              .pressed = pressed});
    }
    control_takes = false;
    send({.kind = InputEvent::Kind::mouse_motion, .position = {900, 500}, .relative = {100, 0}});
    EXPECT_EQ(rig->room_angles, Vec2());
}

TEST_F(Gestures, WhatIsPlacedFollowsTheFingersTwist) {
    item->active = true;
    down(0, {700, 500});
    down(1, {900, 500});
    for (int i = 0; i < 3; ++i) {  // clockwise on the screen
        move(0, {0, -20});
        move(1, {0, 20});
        frame();
    }
    // The first round goes into making the fingers a pair, so the twist counts from 11.3 to 31.0
    // degrees. With y pointing down, clockwise makes the angle grow, while turned falls: about
    // -19.7 degrees.
    const float first = std::atan2(40.0f, 200.0f), last = std::atan2(120.0f, 200.0f);
    EXPECT_NEAR(item->turned, degrees(first - last), 0.01f);
    // The fingers have also drawn apart, from 200 to 233 pixels, but that must not zoom while
    // something is being placed.
    EXPECT_EQ(rig->room_zoom, 1.0f);

    item->turns = false;
    up(0);
    up(1);
    send({.kind = InputEvent::Kind::wheel, .relative = {0, 1}});
    EXPECT_LT(rig->room_zoom, 1.0f);
}

TEST_F(Gestures, ThingsHeldAtTheEdgeTurnTheView) {
    room->past_edge = room->carries = true;
    down(0, {800, 500});
    move(0, {-704, 0});  // 6 % of the width
    rig->hold_pose = true;
    const float before = rig->room_angles.x;
    // Six frames of 0.05 s make 0.3 s, at half a radian a second 0.15. The finger itself stays
    // still: being near the edge is enough.
    frame(6, 0.05);
    EXPECT_NEAR(rig->room_angles.x - before, -0.15f, 0.01f);  // half of a radian a second
}

TEST_F(Gestures, MouseWheelAndTrackpadDoTheSame) {
    send({.kind = InputEvent::Kind::mouse_button,
          .position = {800, 500},
          .button = MouseButton::left,
          .pressed = true});
    send({.kind = InputEvent::Kind::mouse_motion, .position = {900, 500}, .relative = {100, 0}});
    EXPECT_LT(rig->room_angles.x, 0.0f);
    send({.kind = InputEvent::Kind::mouse_button,
          .position = {900, 500},
          .button = MouseButton::left});
    EXPECT_EQ(room->taps, 0);

    send({.kind = InputEvent::Kind::magnify, .factor = 1.05f});
    const float zoomed = rig->room_zoom;
    EXPECT_LT(zoomed, 1.0f);
    send({.kind = InputEvent::Kind::pan, .relative = {-2, 0}});
    EXPECT_EQ(rig->room_seat, Vec2()) << "the end of a magnify gesture is no slide";
    // A third of a second later the same pan is a gesture of its own and shifts the seat.
    frame(20);
    send({.kind = InputEvent::Kind::pan, .relative = {-2, 0}});
    EXPECT_GT(rig->room_seat.x, 0.0f);
}
