/*
 * Plays clips on an arm of two bones and checks where the hand ends up, so that turning, reaching,
 * fading and layering each show as a point on the x-z plane. In the mixer's tests hand() moves
 * time on, writes the pose and reads the hand's place; time adds up from call to call. The last
 * test leaves the mixer out and turns the pose's bones directly.
 */
#include "platform/figure/clip_mixer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/base/numbers.h"

namespace {

// An arm of one metre with a hand at its end. "point" turns it from ahead to the side within a
// second, "reach" holds the hand half a metre further out.
class Arm : public testing::Test {
protected:
    static ModelRef model() {
        auto arm = std::make_shared<ModelData>();
        // A quarter turn about UP takes a hand that is ahead at (0, 0, 1) to the side at (1, 0,
        // 0).
        const Quat aside = Quat::axis_angle(UP, PI / 2);
        NodeTracks turning{.node = 0}, turned{.node = 0}, further{.node = 1};
        turning.rotation = {{0.0f, 1.0f}, {Quat{}, aside}};
        turned.rotation = {{0.0f}, {aside}};
        further.position = {{0.0f}, {{0.0f, 0.0f, 1.5f}}};
        arm->clips = {
            {"point", 1.0f, {turning}}, {"side", 1.0f, {turned}}, {"reach", 1.0f, {further}}};
        return arm;
    }

    Vec3 hand(float after_s = 0.0f) {
        mixer.advance(after_s);
        mixer.write(pose);
        return pose.at(1).origin;
    }

    const Rig rig{{{.name = "arm", .node = 0},
                   {.name = "hand", .parent = 0, .rest = {.position = {0, 0, 1}}, .node = 1}}};
    // Members are built in the order they are declared: the library needs the rig above it, and
    // the mixer needs the library.
    ClipLibrary clips{model(), rig};
    ClipMixer mixer{clips};
    RigPose pose{rig};
};

MATCHER_P2(IsAt, x, z, "") {
    return distance(arg, Vec3{float(x), 0.0f, float(z)}) < 1e-4f;
}

// Sine and cosine of 45 degrees, where the hand is when half of the quarter turn is done.
const float HALF = std::sqrt(0.5f);

}  // namespace

TEST_F(Arm, PlaysAtItsSpeedThenHoldsOrLoops) {
    mixer.start(clips.find("point"));
    EXPECT_THAT(hand(), IsAt(0, 1));
    EXPECT_THAT(hand(0.5f), IsAt(HALF, HALF));
    EXPECT_THAT(hand(3.0f), IsAt(1, 0)) << "held at its end";

    clips.set_loops(clips.find("point"), true);
    mixer.start(clips.find("point"));
    mixer.set_speed(2.0f);
    // 0.75 s at double speed are 1.5 s of a clip of one second, so it stands at 0.5 s.
    EXPECT_THAT(hand(0.75f), IsAt(HALF, HALF)) << "once round and half way";
    mixer.set_speed(0.0f);
    EXPECT_THAT(hand(0.3f), IsAt(HALF, HALF));
}

TEST_F(Arm, FadesFromTheClipBefore) {
    mixer.start(clips.find("reach"));
    hand(0.1f);
    mixer.start(clips.find("side"), 0.4f);
    EXPECT_THAT(hand(), IsAt(0, 1.5));
    // After 0.2 of 0.4 s both clips count half: the turn is at 45 degrees and the length between
    // 1.5 and 1 is 1.25.
    EXPECT_THAT(hand(0.2f), IsAt(1.25f * HALF, 1.25f * HALF));
    EXPECT_THAT(hand(0.3f), IsAt(1, 0));
}

TEST_F(Arm, LayersAddWhatTheyMoveOnTopOfTheBody) {
    mixer.start(clips.find("side"));
    const int reach = mixer.add_layer({.clip = clips.find("reach")});
    EXPECT_THAT(hand(), IsAt(1.5, 0));
    // Half the amount adds half of the 0.5 m by which the clip departs from the rest pose, along
    // the arm that "side" has turned.
    mixer.set_amount(reach, 0.5f);
    EXPECT_THAT(hand(), IsAt(1.25, 0));
    mixer.set_amount(reach, 0.0f);

    const auto arm_only = [](std::string_view bone) { return bone == "arm"; };
    mixer.add_layer({.clip = clips.find("reach"), .moves = arm_only});
    EXPECT_THAT(hand(), IsAt(1, 0)) << "kept off the hand";

    const int once = mixer.add_layer(
        {.clip = clips.find("reach"), .once = true, .fade_in_s = 0.2f, .fade_out_s = 0.2f});
    EXPECT_THAT(hand(0.5f), IsAt(1, 0)) << "silent until fired";
    mixer.fire(once);
    // Time counts from fire(): at 0.1 s half of the fade-in is done, which gives 1.25, and at 0.5
    // s the layer is there in full.
    EXPECT_THAT(hand(0.1f), IsAt(1.25, 0));
    EXPECT_THAT(hand(0.4f), IsAt(1.5, 0));
    EXPECT_THAT(hand(0.4f), IsAt(1, 0)) << "over before the clip is";
    EXPECT_THAT(hand(0.4f), IsAt(1, 0));
}

TEST_F(Arm, WhatHangsOnABoneMovesWithIt) {
    pose.turn(0, Quat::axis_angle(UP, PI / 2));
    EXPECT_THAT(pose.at(1).origin, IsAt(1, 0));
    pose.turn(1, Quat::axis_angle(UP, PI / 2));
    EXPECT_THAT(pose.at(1).basis.z, IsAt(0, -1)) << "turned in the figure's space";

    // The pivot is where the hand is, so the hand stays, while the arm's root, one metre to its
    // side, swings from (0, 0) to (1, 1).
    pose.turn_about(0, Quat::axis_angle(UP, PI / 2), {1, 0, 0});
    EXPECT_THAT(pose.at(0).origin, IsAt(1, 1));
    EXPECT_THAT(pose.at(1).origin, IsAt(1, 0));

    const Transform there{Quat::axis_angle(UP, 0.3f), {2, 0, 3}, {2, 2, 2}};
    pose.place(1, there);
    EXPECT_THAT(pose.at(1).origin, IsAt(2, 3));
    EXPECT_NEAR(pose.at(1).basis.x.length(), 2.0f, 1e-4f);
    EXPECT_THAT(pose.at(0).origin, IsAt(1, 1)) << "its parent stays";
}
