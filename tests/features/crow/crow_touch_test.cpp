/*
 * Checks what the crow does under a finger. A tap on a zone gives back the name of the answer, or
 * an empty text when there is none; strokes are fed in frame by frame after begin_petting on the
 * crow and begin_pet on the touch. Answers depend on the taps and strokes before them and on the
 * clip that plays, so the order and the pauses within a test matter.
 */
#include "features/crow/crow_touch.h"

#include "core/game_session.h"
#include "features/crow/crow_room.h"
#include "platform/space/camera.h"

namespace {

class Touch : public CrowRoom {
protected:
    // The room owns the touch and this points to it. The base class is built first, so room and
    // crow exist by now.
    Touch() : touch(&room->add(std::make_unique<CrowTouch>(*crow))) {}

    // As soon as the crow stands again, which is slower than a finger.
    std::string tap(const char* zone) {
        // Put back on its feet by force, so that the last answer does not stand in the way of the
        // next.
        crow->animator->play("idle_still");
        return touch->tap_zone(CrowZone::named(zone));
    }
    CrowTouch* touch;
};

}  // namespace

TEST_F(Touch, FeelsAFingerWithinATenthOfASecondWhateverItDoes) {
    auto& camera = room->make<Camera>("Camera");
    camera.set_transform(Transform::looking_at({0.5f, 0.4f, 1.0f}, {0.0f, 0.13f, 0.0f}));
    camera.make_current();
    Skeleton& body = *crow->animator->skeleton_node();
    const int head = body.rig().find("head");
    const Vec2 middle = camera.project({0.0f, 0.13f, 0.0f});
    for (const char* clip : {"idle_still", "preen", "sit_idle", "sleeping", "flying", "read_sit"}) {
        SCOPED_TRACE(clip);
        // The clips move the head themselves, so each is played twice and the head compared after
        // 1.6 s, with and without a touch 0.1 s earlier. The last second lets the touch fade
        // before the next run.
        const auto head_after = [&](bool touched) {
            crow->animator->play(clip, 1.0f, true);
            run(1.5f);
            if (touched)
                touch->touch_down(middle);
            run(0.1f);
            const Vec3 at = body.bone_in_world(head).origin;
            run(1.0f);
            return at;
        };
        const Vec3 alone = head_after(false);
        EXPECT_GT(distance(head_after(true), alone), 0.008f);
    }
}

TEST_F(Touch, IsPettedWhereItSits) {
    crow->animator->play("sit_idle");
    ASSERT_TRUE(crow->begin_petting());
    touch->begin_pet({});
    for (float t = 0.0f; t < 5.0f; t += 1.0f / 60) {
        // 10 in a sixtieth of a second is 600 a second, slower than the 800 that counts as petting
        // in the flop test.
        touch->stroke(1.0f, 10.0f, 1.0f / 60);
        tree.frame(1.0 / 60);
    }
    EXPECT_EQ(crow->animator->current(), "sit_idle");
    crow->end_petting();
    touch->end_pet();
    run(1.0f);
    EXPECT_EQ(crow->animator->current(), "sit_idle");
}

TEST_F(Touch, ManyTapsOnOnePlaceGetABigAnswerOnce) {
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(tap("head").starts_with("tap_head_"));
    EXPECT_EQ(tap("head"), "tap_head_shake");
    EXPECT_EQ(tap("head"), "tap_head_shake");
    EXPECT_EQ(tap("head"), "flatten_pop");
    EXPECT_EQ(tap("cheek"), crow->animator->current()) << "a trip or what the cheek does";
    run(5.0f);
    EXPECT_EQ(tap("head"), "tap_head_duck") << "the head has had enough";
    run(12.0f);
    EXPECT_TRUE(tap("tail").starts_with("tail_"));
}

TEST_F(Touch, TooMuchMakesItSulkAndThenItComesBack) {
    std::string answer;
    for (int i = 0; i < 20 && answer != "annoyed"; ++i) {
        answer = tap("cheek");
        crow->animator->play("idle_still");
    }
    EXPECT_EQ(answer, "annoyed");
    EXPECT_EQ(tap("cheek"), "") << "not now";
    // The countdown starts at about 20 s: still more than 19 right after the sulk begins, and 0
    // when 21 s have passed.
    EXPECT_GT(crow->touch_left, 19.0f);
    run(21.0f);
    EXPECT_EQ(crow->touch_left, 0.0f);
    run(5.0f);
    EXPECT_EQ(tap("cheek"), "cheek_rub");
}

TEST_F(Touch, ABusyCrowOnlyBlinks) {
    crow->claim("tea", 40, CrowClaims::Kind::STAGED, true);
    EXPECT_EQ(tap("head"), "");
    crow->release("tea");
    crow->animator->play("sit_idle");
    // Free again but sitting, so one tap leaves its clip alone; three in a row do get an answer,
    // as a later test shows.
    EXPECT_EQ(touch->tap_zone(CrowZone::named("head")), "");
    EXPECT_EQ(crow->animator->current(), "sit_idle");
}

TEST_F(Touch, AStrokeMakesItFlopAndItGetsUpWhenTheHandLeaves) {
    // Strokes at a given speed: 800 a second comes to about 13 in a frame.
    const auto stroke_for = [&](float seconds, float pt_per_s) {
        for (float t = 0.0f; t < seconds; t += 1.0f / 60) {
            touch->stroke(1.0f, pt_per_s / 60, 1.0f / 60);
            tree.frame(1.0 / 60);
        }
    };
    ASSERT_TRUE(crow->begin_petting());
    touch->begin_pet({});
    stroke_for(1.0f, 2000.0f);
    EXPECT_EQ(touch->comfort(), 0.0f) << "that is no petting";
    // The second of wild strokes has earned nothing. Of these slower ones 2.2 s bring the
    // paddling, and 3.2 s in all the flop.
    stroke_for(2.2f, 800.0f);
    EXPECT_EQ(crow->animator->current(), "pet_bliss_paddle");
    stroke_for(1.0f, 800.0f);
    EXPECT_EQ(crow->animator->current(), "pet_belly_flop");
    EXPECT_TRUE(touch->lying());
    crow->end_petting();
    touch->end_pet();
    EXPECT_EQ(crow->animator->current(), "pet_belly_rise");
    run(6.0f);
    EXPECT_EQ(crow->animator->current(), "idle_still");

    crow->companion_mode = "study";
    ASSERT_TRUE(crow->begin_petting());
    touch->begin_pet({});
    stroke_for(6.0f, 800.0f);
    EXPECT_FALSE(touch->lying()) << "somebody works here";
}

TEST_F(Touch, WhoTapsOnAndOnGetsMoreThanBlinks) {
    auto& camera = room->make<Camera>("Camera");
    camera.set_transform(Transform::looking_at({0.5f, 0.4f, 1.0f}, {0.0f, 0.13f, 0.0f}));
    camera.make_current();
    const Vec2 middle = camera.project({0.0f, 0.13f, 0.0f});
    int answers = 0;
    for (int tap = 0; tap < 11; ++tap) {  // while its question waits
        touch->tap_in_talk(middle);
        // An answer that lasts over several taps is counted at each of them, so this is the number
        // of taps after which it was not idle.
        answers += crow->animator->current() != "idle_still";
        run(0.2f);
    }
    EXPECT_GT(answers, 3);

    for (const auto& [seat, answer] :
         {std::pair{"cushion_idle", "cushion_settle"}, std::pair{"sit_idle", "fluff_sit"}}) {
        // A pause, so that the taps before it do not mix with the three that follow.
        run(4.0f);
        crow->animator->play(seat);
        for (int tap = 0; tap < 3; ++tap)
            touch->tap_zone(CrowZone::named("head"));
        EXPECT_EQ(crow->animator->current(), answer);
    }
}

TEST_F(Touch, ASleepingCrowOpensAnEyeForWhoeverComes) {
    for (const char* bed : {"sleeping", "cushion_sleep", "beanbag_sleep", "cushion_belly_sleep"}) {
        crow->animator->play(bed);
        crow->see_who_comes({0.5f, 0.4f, 1.0f});
        EXPECT_TRUE(crow->animator->current().ends_with("_peek"));
        EXPECT_TRUE(crow->seated());
        // Long enough for the peek to end, after which it must be back in the clip of its own bed.
        run(6.0f);
        EXPECT_EQ(crow->animator->current(), bed);
    }
}

TEST_F(Touch, ASeatedCrowTurnsToWhoeverComes) {
    const Vec3 eye{0.5f, 0.4f, 1.0f};
    auto& camera = room->make<Camera>("Camera");
    camera.set_transform(Transform::looking_at(eye, {}));
    camera.make_current();
    const auto faces_away = [&] {
        // With yaw PI the eye lies at atan2(0.5, 1) = 0.46, so the crow is off by 2.68 rad or 153
        // degrees, far past the limit of 60.
        const float aside = std::atan2(eye.x, eye.z) - crow->anchor->rotation().y;
        return std::abs(wrap_angle(aside)) > radians(60.0f);
    };
    crow->anchor->set_yaw(PI);
    crow->animator->play("curl_up");
    crow->see_who_comes(eye);
    run(3.0f);
    EXPECT_EQ(crow->animator->current(), "sit_idle");
    EXPECT_FALSE(faces_away());

    crow->animator->play("curl_up");
    touch->tap_zone(CrowZone::named("back"));
    EXPECT_NE(crow->animator->current(), "curl_up");

    run(3.0f);
    crow->idle();
    ASSERT_TRUE(crow->turn_to({0.0f, 0.0f, -1.0f}));
    // It is still turning and cannot answer yet. The call is remembered and carried out once the
    // crow sits, without a second one.
    crow->see_who_comes(eye);  // too early
    ASSERT_TRUE(settle());
    crow->animator->play("sit_idle");
    EXPECT_TRUE(faces_away());
    run(3.0f);
    EXPECT_FALSE(faces_away());
}
