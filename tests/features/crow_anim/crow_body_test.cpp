// What the modifiers add to the clips: gaze, face, carrying, bag and beak, on the real crow.

#include <gmock/gmock.h>

#include "core/device_settings.h"
#include "crow_stage.h"
#include "features/crow_anim/crow_carry_modifier.h"
#include "features/crow_anim/crow_eye_shape_modifier.h"
#include "features/crow_anim/crow_look_modifier.h"
#include "features/crow_anim/crow_tail_wag_modifier.h"
#include "platform/space/visual.h"

namespace {

// Reads the crow's pose as a viewer would see it: the way of the beak in degrees, which meshes
// show and whether the lids meet. The tests can then compare these with the directions they asked
// for.
class CrowBody : public CrowStage {
protected:
    CrowBody() {  // standing idle, it now and then looks up from whatever it looks at
        std::ranges::find(animator->manifest.clips, "idle_still", &CrowClip::id)->look_keys.clear();
    }
    // Where the beak points: degrees to the crow's left, degrees up.
    [[nodiscard]] Vec2 beak() const {
        // The head's z axis is the way of the beak. It is normalized because asin needs a y
        // between -1 and 1. A way of (1, 0, 1) gives 45 degrees left and 0 up.
        const Vec3 way = bone("head").basis.z.normalized();
        return {degrees(std::atan2(way.x, way.z)), degrees(std::asin(way.y))};
    }
    [[nodiscard]] bool seen(std::string_view mesh) const {
        // The name must exist in the model. A mesh below a hidden parent counts as not seen.
        return crow->find_below(mesh)->visible_in_tree();
    }
    // Whether any of an eye is left between its lids.
    [[nodiscard]] bool eye_shut(const char* eye) const {
        const auto* mesh = crow->find_below<MeshNode>(eye);
        const auto plane = [&](const char* lid) {
            return std::get<Vec4>(*mesh->instance().find(lid));
        };
        const Vec4 top = plane("lid_top"), bottom = plane("lid_bottom");
        // Shut means that the two w values add up to less than zero: 0.01 and -0.02 are shut, 0.01
        // and 0.02 leave a gap.
        return top.w < -bottom.w;
    }
    // Keeps the idle darts from being mistaken for the movement that a test measures.
    void stand_still() { animator->look()->idle_darts = false; }
};

constexpr float FAR_AWAY = 50.0f;  // so that where the head is hardly matters

Vec3 towards(float left_deg, float up_deg) {
    // The reverse of beak(): 0 degrees is +z and 90 to the left is +x, so towards(90, 0) is (50,
    // 0, 0). A head that follows fully reads back the same two angles.
    const float yaw = radians(left_deg), pitch = radians(up_deg);
    return Vec3{std::sin(yaw) * std::cos(pitch), std::sin(pitch), std::cos(yaw) * std::cos(pitch)} *
           FAR_AWAY;
}

}  // namespace

TEST_F(CrowBody, TheHeadLooksAsFarAsItCanAndTheBodyHelps) {
    struct Look {
        const char* what;
        float left, up;  // where the point is
        float beak_left, beak_up;
    };
    // The points are looked at one after another without a reset, so each turn starts from where
    // the last one ended. Only the last row has a beak angle that differs from the point: 33
    // degrees up are asked for, 22 reached.
    for (const Look& look : {Look{"ahead", 0, 0, 0, 0},
                             {"a little to its left", 25, 5, 25, 5},
                             {"to its right", -60, 0, -60, 0},
                             {"down", 10, -30, 10, -30},
                             {"high up: it leans back, and no further", 0, 33, 0, 22}}) {
        SCOPED_TRACE(look.what);
        animator->look_at(towards(look.left, look.up));
        run(3.0f);
        EXPECT_NEAR(beak().x, look.beak_left, 2.0f);
        EXPECT_NEAR(beak().y, look.beak_up, 2.0f);
    }
    animator->look_at(towards(180, 0));
    run(3.0f);
    EXPECT_NEAR(beak().x, 0.0f, 8.0f) << "behind it: not worth a broken neck";
}

TEST_F(CrowBody, TiltsItsHeadNoFurtherWhereAPictureTakesLong) {
    animator->tilt_head(12.0f, 3.0f);
    // Nine seconds in steps of 0.3 s, enough for the tilt to come and go. A step that long could
    // carry the head past the 12 degrees asked for; the bound allows about twice that.
    for (int frame = 0; frame < 30; ++frame) {
        tree.frame(0.3);
        EXPECT_LT(std::abs(bone("head").basis.x.normalized().y), std::sin(radians(25.0f)));
    }
}

TEST_F(CrowBody, ItsHeadIsThereFirstInOneQuickTurn) {
    stand_still();
    const auto body_left = [&] {
        // Not normalized, since atan2 needs only the ratio of the two.
        const Vec3 way = bone("body").basis.z;
        return degrees(std::atan2(way.x, way.z));
    };
    const auto turn_to = [&](Vec3 point, float beak_left) {
        animator->look_at(point);
        float before = beak().x, most = 0.0f;
        EXPECT_TRUE(run_until([&] {
            // Has to come before the next line, which overwrites the value it compares with. A
            // turn of 60 degrees needs at least three frames to stay under the limit of 25.
            most = std::max(most, std::abs(beak().x - before));
            before = beak().x;
            return std::abs(before - beak_left) < 5.0f;
        }));
        EXPECT_LT(most, 25.0f) << "in one frame";
    };
    turn_to(towards(60, 0), 60.0f);
    // Measured at the moment the head arrives. Two seconds later the body has to be beyond 40
    // degrees.
    EXPECT_LT(body_left(), 15.0f) << "the body comes after it";
    run(2.0f);
    EXPECT_GT(body_left(), 40.0f);

    // About 18 cm from the head and 56 degrees to its left, while the next point is 50 m off to
    // the right.
    animator->look_at(bone("head").origin + Vec3{0.15f, 0.0f, 0.1f});  // so near that the way leads
    run(1.0f);                                                         // through its own head
    turn_to(towards(-60, 0), -60.0f);

    // The point looked at stays the same, so the beak must keep its 60 degrees while the body
    // turns back to the front.
    animator->play("sit_idle");
    run(2.0f);
    EXPECT_NEAR(beak().x, -60.0f, 8.0f);
    EXPECT_NEAR(body_left(), 0.0f, 8.0f) << "a seated one turns its head alone";
}

TEST_F(CrowBody, ItsFeetStepWhenItsBodyTurns) {
    animator->look_at(towards(5, 0));
    // Settles first, so that the foothold noted next is one the crow really stands on.
    run(2.0f);
    const Vec3 stood = bone("foot.L").origin;
    animator->look_at(towards(70, 0));
    float slid_m = 0.0f, highest_m = 0.0f;
    Vec3 before = stood;
    for (int frame = 0; frame < 150; ++frame) {
        run(1.0f / 60.0f);
        const Vec3 foot = bone("foot.L").origin;
        highest_m = std::max(highest_m, foot.y - stood.y);
        // Counts as sliding only if the foot was less than half a millimetre above its standing
        // height in this frame and the one before. Otherwise the way through the air during a step
        // would be added too.
        if (foot.y - stood.y < 0.0005f && before.y - stood.y < 0.0005f)
            slid_m += distance(foot, before);
        before = foot;
    }
    EXPECT_GT(highest_m, 0.005f);
    EXPECT_LT(slid_m, 0.004f);
    // Without this, a foot that stayed behind while the body turned could pass the sliding check.
    EXPECT_GT(distance(before, stood), 0.015f) << "it has followed the body";
}

TEST_F(CrowBody, TheEyesAreThereFirst) {
    stand_still();
    run(0.5f);
    const Quat pupil = bone("pupil.L").basis.rotation(), head = bone("head").basis.rotation();
    animator->look_at(towards(60, 0));
    // Early enough that the eyes must have set off while the head has hardly begun.
    run(0.075f);
    const float eye_moved = (bone("pupil.L").basis.rotation() * pupil.inverse()).angle();
    const float head_moved = (bone("head").basis.rotation() * head.inverse()).angle();
    EXPECT_GT(degrees(eye_moved), 1.0f);
    EXPECT_LT(degrees(head_moved), 3.0f) << "of 60; it may be stirring by itself";
}

TEST_F(CrowBody, LooksAtItsViewerWithOneEye) {
    animator->face_viewer(towards(0, 0));
    run(3.0f);
    EXPECT_NEAR(beak().x, -40.0f, 3.0f) << "its left eye faces the viewer";
    EXPECT_EQ(animator->look()->eye_side(), 'L');
    animator->face_viewer(towards(-60, 0));
    run(3.0f);
    EXPECT_EQ(animator->look()->eye_side(), 'R');
    // Nearly ahead, though still on the right. The eye chosen for 60 degrees is kept instead of
    // being picked anew, which would make the head flip when the viewer stands near the border.
    animator->face_viewer(towards(-24, 0));
    run(3.0f);
    EXPECT_EQ(animator->look()->eye_side(), 'R') << "it does not change eyes at the border";
    animator->clear_look();
    run(3.0f);
    EXPECT_NEAR(beak().x, 0.0f, 8.0f);
}

TEST_F(CrowBody, ANewLookOutlastsAnOlderGlance) {
    animator->look_away(false, 0.5f, true);
    run(0.3f);
    // Comes 0.3 s into the glance. When the glance runs out, it must neither take the gaze back
    // nor leave its own value in the pupils' reach.
    animator->look_at(towards(25, 0));
    run(2.0f);
    EXPECT_NEAR(beak().x, 25.0f, 2.0f);
    EXPECT_FLOAT_EQ(animator->look()->pupil_reach_goal, 1.0f);
}

TEST_F(CrowBody, AChangeOfFaceHidesBehindABlink) {
    stand_still();
    run(0.5f);
    animator->set_eye_expression("smile");
    // After 0.05 s the old eyes still have to show and at 0.15 s the new ones, so the swap itself
    // falls in between.
    run(0.05f);
    EXPECT_TRUE(seen("eye_white_L"));
    EXPECT_FALSE(seen("eye_smile_L"));
    run(0.1f);
    EXPECT_FALSE(seen("eye_white_L"));
    EXPECT_TRUE(seen("eye_smile_L"));

    animator->set_eye_expression("");
    run(1.0f);
    EXPECT_FALSE(eye_shut("eye_white_L"));
    animator->blink();
    // The lids meet only briefly, so this is polled instead of checked at a fixed time. A white
    // and a black mesh, one from each side, must be shut in the same check.
    EXPECT_TRUE(run_until([&] { return eye_shut("eye_white_L") && eye_shut("eye_black_R"); }));
    run(0.2f);
    EXPECT_FALSE(eye_shut("eye_white_L"));

    // No expression is asked for here; the clip brings its own.
    animator->play("sleeping");
    run(1.0f);
    EXPECT_FALSE(seen("eye_white_L"));
    EXPECT_TRUE(seen("eye_smile_L"));
}

TEST_F(CrowBody, BeingCarriedLeavesNoTraceInItsFace) {
    animator->begin_carry();
    run(0.1f);
    EXPECT_TRUE(seen("eye_closed_L"));
    animator->set_mood("happy", 1.0f);  // a mood must not open its eyes up there
    run(0.5f);
    EXPECT_EQ(animator->expression(), "shut");
    animator->end_carry();
    run(4.0f);
    EXPECT_EQ(animator->expression(), "open");
    animator->eye_moment("smile", 1.0f);  // only lent, and over long before it is set down
    // The carry begins while the smile is still lent and outlasts it. Setting the crow down must
    // bring back the open eyes, not the smile it had when it was picked up.
    animator->begin_carry();
    run(2.0f);
    EXPECT_EQ(animator->expression(), "shut");
    animator->end_carry();
    run(4.0f);
    EXPECT_EQ(animator->expression(), "open");
    animator->play("sleeping");
    run(1.0f);
    EXPECT_EQ(animator->expression(), "smile") << "the clip closes its eyes again";
}

TEST_F(CrowBody, SwingsAlikeAtEveryFrameRate) {
    std::vector<float> swings;
    for (const int fps : {30, 60, 144}) {
        animator->begin_carry();
        // One second of frames at any rate, so each round measures the same span of time in steps
        // of a different size.
        for (int frame = 0; frame < fps; ++frame)
            tree.frame(1.0 / fps);
        float widest = 0.0f;
        for (int frame = 0; frame < fps; ++frame) {  // dragged a metre to the side within a second
            anchor->set_position({static_cast<float>(frame) / static_cast<float>(fps), 0, 0});
            tree.frame(1.0 / fps);
            widest = std::max(widest, animator->carry()->swing_degrees());
        }
        swings.push_back(widest);
        animator->end_carry();
        run(2.0f);
        // The swing must have died down, or what is left of it would go into the next rate's
        // result.
        EXPECT_LT(animator->carry()->swing_degrees(), 0.1f);
    }
    // The upper bound is 40 degrees with a little room for rounding.
    EXPECT_THAT(swings, testing::Each(testing::AllOf(testing::Gt(10.0f), testing::Le(40.01f))));
    EXPECT_NEAR(swings[0], swings[1], 3.0f);
    EXPECT_NEAR(swings[2], swings[1], 3.0f);
}

TEST_F(CrowBody, TheBagHangsCalmWhenTheCrowIsPutElsewhere) {
    stand_still();
    run(3.0f);
    const auto lean = [&] {
        // The bag's turn relative to the body, so a turn of the whole crow does not count by
        // itself.
        return degrees(
            (bone("bag").basis.rotation() * bone("body").basis.rotation().inverse()).angle());
    };
    const float calm = lean();
    // Moves more than four metres between two frames. If the bag took this for real speed, it
    // would be flung about.
    anchor->set_position({4, 1, 2});
    float most = 0.0f;
    for (int frame = 0; frame < 60; ++frame) {
        tree.frame(1.0 / 60.0);
        most = std::max(most, std::abs(lean() - calm));
    }
    EXPECT_LT(most, 3.0f);
    for (int frame = 0; frame < 30; ++frame) {
        // 0.05 radians per frame is about 170 degrees per second.
        anchor->set_yaw(static_cast<float>(frame) * 0.05f);
        tree.frame(1.0 / 60.0);
        // Goes on from the maximum above, which was below 3 degrees, so exceeding that now can
        // only come from the turning.
        most = std::max(most, std::abs(lean() - calm));
    }
    EXPECT_GT(most, 3.0f) << "but it feels a turn";
}

TEST_F(CrowBody, HoldsAThingLevelInItsBeak) {
    auto& cup = anchor->make<SpaceNode>("Cup");
    cup.set_position({0, 0.2f, 0.15f});
    animator->hold_in_beak(cup, std::nullopt, true);
    tree.frame(1.0 / 60.0);
    EXPECT_NEAR(distance(cup.global_position(), {0, 0.2f, 0.15f}), 0.0f, 0.01f)
        << "taken where it stands";
    animator->play("drink");
    float nods = 0.0f;
    for (int frame = 0; frame < 120; ++frame) {
        tree.frame(1.0 / 60.0);
        nods = std::max(nods, std::abs(beak().y));
        // Keeps the cup within about 2.6 degrees of upright, in every frame of the drink.
        ASSERT_GT(cup.global_transform().basis.y.normalized().y, 0.999f);
    }
    // Proves that the head did nod; with a still head, a level cup would show nothing.
    EXPECT_GT(nods, 20.0f);
    EXPECT_EQ(animator->release_from_beak(), &cup);
    EXPECT_EQ(animator->held_in_beak(), nullptr);
}

TEST_F(CrowBody, ItsMoodIsThatOfTheClipUnlessAskedOtherwise) {
    for (const auto& [clip, mood] : {std::pair{"sigh_in", "sad"},
                                     {"read_sit", "calm"},
                                     {"dodge_L", "startled"},
                                     {"cushion_belly_sleep", "sleepy"},
                                     {"tea_sigh", "sad"}})
        EXPECT_EQ(CrowMood::for_clip(clip), mood) << clip;

    CrowTailWagModifier& tail = *animator->tail_wag();
    animator->play_action("mood_shy");
    run(1.0f);
    EXPECT_EQ(tail.mood(), "shy");
    EXPECT_TRUE(seen("eye_smile_L") && seen("eye_blush_R"));
    // An empty mood withdraws the one asked for, and the tail goes back to that of the clip.
    animator->set_mood("", 0.1f);
    run(1.0f);
    EXPECT_EQ(tail.mood(), "calm");
    EXPECT_TRUE(seen("eye_white_L") && !seen("eye_blush_R"));
}

TEST_F(CrowBody, ADevelopersNumbersForAMoodStayOnTheDevice) {
    CrowMood::tuned["shy"]["closed"] = 90.0f;
    CrowMood::save_tuned();
    CrowMood::load_tuned();
    EXPECT_EQ(CrowMood::spec("shy").closed, 90.0f);
    // Only shy was tuned, so another mood has to keep its built-in number.
    EXPECT_EQ(CrowMood::spec("happy").closed, 200.0f);

    DeviceSettings::shared().set_value("crow_mood", "tuned", "rubbish");
    // Loading must also drop what was tuned before: shy goes back to 200 instead of keeping 90.
    CrowMood::load_tuned();
    EXPECT_EQ(CrowMood::spec("shy").closed, 200.0f);
}

TEST_F(CrowBody, DiscoversThePlayerBehindIt) {
    auto& camera = tree.root().make<Camera>("Camera");
    // Behind the crow and about 140 degrees to its right.
    camera.set_position({-1.0f, 0.8f, -1.2f});
    camera.make_current();
    bool discovered = false;
    animator->discovered.connect([&] { discovered = true; });

    ASSERT_TRUE(animator->play_action("discover"));
    run(0.2f);
    EXPECT_NEAR(anchor->rotation().y, 0.0f, 0.01f) << "it calls first, and turns in the air";
    EXPECT_TRUE(run_until([&] { return discovered; }));
    const Vec3 beak_way = crow->global_transform().basis.z;
    const Vec3 player = camera.global_position() - anchor->global_position();
    // Wrapped below because the difference can pass half a turn: the player at -140 and the crow
    // at 177 degrees give -317, which is 43.
    const float off = std::atan2(player.x, player.z) - std::atan2(beak_way.x, beak_way.z);
    EXPECT_NEAR(degrees(wrap_angle(off)), 43.0f, 0.5f) << "shows itself from its better side";
}
