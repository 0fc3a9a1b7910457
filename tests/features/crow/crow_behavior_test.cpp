/*
 * Takes the crow through clips, walks, naps and claims and checks when it may be asked for
 * something. Some requests are answered over time: a call returns false while it sets the crow
 * going, run() lets time pass, and a later call returns true. The clip playing, the claims, a
 * recent touch and the companion mode together decide how far the crow is free, and its brain
 * lives its own life in what they leave.
 */
#include "features/crow/crow_behavior.h"

#include "features/crow/crow_brain.h"
#include "features/crow/crow_room.h"
#include "features/crow/crow_spot.h"

TEST_F(CrowRoom, GetsUpBeforeItListens) {
    crow->animator->play("sit_idle");
    // The refused call itself starts the getting up, so a caller asks again until it hears true.
    EXPECT_FALSE(crow->prepare_for_dialogue());
    EXPECT_EQ(crow->animator->current(), "stand_up");
    run(0.5f);
    EXPECT_FALSE(crow->prepare_for_dialogue());
    run(2.0f);
    EXPECT_TRUE(crow->prepare_for_dialogue());

    EXPECT_TRUE(crow->request_sleep());
    run(5.0f);
    EXPECT_FALSE(crow->prepare_for_dialogue());
    EXPECT_TRUE(crow->is_waking());
    run(5.0f);
    EXPECT_TRUE(crow->prepare_for_dialogue());
}

TEST_F(CrowRoom, IsFreeAsItsClipAndItsHoldersSay) {
    // What the clip alone allows: preening blocks just the gesture, sitting leaves room for a
    // remark, and sleeping, waking or a belly rub for none of the three.
    struct {
        const char* clip;
        bool gesture, remark, touch;
    } const cases[]{
        {"idle_still", true, true, true},  {"talk_nod", true, true, true},
        {"preen", false, true, true},      {"sit_idle", false, true, false},
        {"sleeping", false, false, false}, {"pet_belly", false, false, false},
        {"wake", false, false, false},
    };
    for (const auto& [clip, gesture, remark, touch] : cases) {
        SCOPED_TRACE(clip);
        crow->animator->play(clip);
        EXPECT_EQ(crow->free_for(CrowWish::GESTURE), gesture);
        EXPECT_EQ(crow->free_for(CrowWish::REMARK), remark);
        EXPECT_EQ(crow->free_for(CrowWish::ANSWER_TOUCH), touch);
    }
    crow->animator->play("idle_still");
    crow->claim("music", 10);
    EXPECT_FALSE(crow->free_for(CrowWish::MUSIC));
    EXPECT_TRUE(crow->free_for(CrowWish::MUSIC, "music")) << "its own claim is in nobody's way";
}

TEST_F(CrowRoom, GetsUpFromWhereverItSitsBeforeItGoes) {
    for (const CrowClip& clip : crow->animator->manifest.clips) {
        if (clip.pose != CrowClip::Pose::SITS || !clip.loop)
            continue;
        SCOPED_TRACE(clip.id);
        crow->animator->play(clip.id);
        run(0.5f);
        crow->locomotion->restore_pose({}, 0.0f);
        crow->move_to({0.0f, 0.0f, 0.3f});
        float waited_s = 0.0f;
        // Waits for the first millimetre of movement; the limit of 8 s ends the loop for a crow
        // that stays put.
        for (; crow->position().length() < 0.001f && waited_s < 8.0f; waited_s += 0.1f)
            run(0.1f);
        EXPECT_GT(waited_s, 1.7f) << "it took off from its seat";
        EXPECT_TRUE(settle());
    }
}

TEST_F(CrowRoom, HopsAsideAtOnce) {
    for (const Vec3 place : {Vec3{0.1f, 0.0f, -0.04f}, Vec3{-0.25f, 0.0f, 0.1f}}) {
        crow->locomotion->restore_pose({}, 0.0f);
        crow->step_aside(place);
        run(0.5f);
        EXPECT_GT(crow->position().length(), 0.08f);
        EXPECT_TRUE(settle());
        EXPECT_LT(distance(crow->position(), place), 0.021f);
    }
}

TEST_F(CrowRoom, APetEndsByItself) {
    // One call with nothing after it: the petting still runs at 0.1 s and is over at 0.3.
    EXPECT_TRUE(crow->react_to_pet(0.05f));
    run(0.1f);
    EXPECT_TRUE(crow->petting);
    run(0.2f);
    EXPECT_FALSE(crow->petting);
    EXPECT_EQ(crow->animator->current(), "idle_still");
}

TEST_F(CrowRoom, LivesByItselfOnlyWhileNobodyElseHasIt) {
    EXPECT_FALSE(crow->ambient_allowed()) << "before its life is set up";
    crow->setup_life();
    crow->brain->enabled = true;
    EXPECT_TRUE(crow->ambient_allowed());
    crow->claim("shoot", 1000, CrowClaims::Kind::MOVE, true);
    EXPECT_TRUE(crow->ambient_allowed());
    // The kind decides here and not the strength: MOVE at 1000 left the crow its own life, STAGED
    // at 40 takes it away.
    crow->claim("tea", 40, CrowClaims::Kind::STAGED, true);
    EXPECT_FALSE(crow->ambient_allowed());
    crow->release("tea");
    crow->touch_left = 1.0f;
    EXPECT_FALSE(crow->ambient_allowed());
    run(1.1f);
    EXPECT_TRUE(crow->ambient_allowed());
    crow->companion_mode = "study";
    EXPECT_FALSE(crow->ambient_allowed());
    crow->companion_settled = true;
    EXPECT_TRUE(crow->ambient_allowed());
    // Settled in a companion mode, it may preen but not go visiting.
    EXPECT_FALSE(crow->activity_allowed("visit"));
    EXPECT_TRUE(crow->activity_allowed("preen"));
}

TEST_F(CrowRoom, DropsWhenItsSeatIsTakenAway) {
    crow->setup_life();
    block({0.0f, -0.05f, 0.0f}, {1.4f, 0.1f, 1.4f});
    SpaceNode& seat = block({0.0f, 0.1f, 0.0f}, {0.4f, 0.2f, 0.4f});
    // The floor's top is at 0 and the seat's at 0.2. The crow rests 0.0055 above either, hence
    // 0.2055 here and 0.0055 after the fall.
    crow->locomotion->restore_pose({0.0f, 0.2055f, 0.0f}, 0.0f);
    run(1.0f);
    EXPECT_NEAR(crow->position().y, 0.2055f, 0.001f);
    // The seat now spans x = 0.8 to 1.2 and is no longer under the crow at 0.
    seat.set_position({1.0f, 0.1f, 0.0f});
    run(0.8f);
    EXPECT_NEAR(crow->position().y, 0.0055f, 0.005f);
    run(4.0f);
    EXPECT_FALSE(crow->is_moving());
}

TEST_F(CrowRoom, SleepsOnWhileSomebodyElseHasIt) {
    crow->setup_life();
    crow->brain->enabled = true;
    ASSERT_TRUE(crow->brain->start_activity("nap"));
    // The nap would be over after 6 s, but the claim makes it last through the 20 below, and the
    // crow wakes once that is released.
    crow->brain->left = 6.0f;
    crow->claim("tea", 40, CrowClaims::Kind::STAGED, true);
    run(20.0f);
    EXPECT_TRUE(crow->is_sleeping());
    crow->release("tea");
    run(8.0f);
    EXPECT_FALSE(crow->is_sleeping());
}

TEST_F(CrowRoom, WokenByAFingerItDoesNotWaitForTheNapsEnd) {
    crow->setup_life();
    crow->brain->enabled = true;
    ASSERT_TRUE(crow->brain->start_activity("nap"));
    // Far more than the test waits, so the nap cannot simply run out.
    crow->brain->left = 600.0f;
    run(5.0f);
    ASSERT_TRUE(crow->is_sleeping());
    crow->light_touch({0.0f, 1.0f, 1.0f});
    float waited_s = 0.0f;
    // An empty activity counts as waiting too: the loop goes on until the brain has begun
    // something new, or for 60 s.
    while (waited_s < 60.0f && (crow->brain->activity.empty() || crow->brain->activity == "nap")) {
        run(0.5f);
        waited_s += 0.5f;
    }
    EXPECT_LT(waited_s, 20.0f);
}

TEST_F(CrowRoom, SpotsComeAndGoWithTheirThings) {
    auto& spots = room->add(std::make_unique<CrowSpotRegistry>());
    auto& thing = room->make<SpaceNode>("Thing");
    thing.add(std::make_unique<CrowSpot>("nest", "cushion", "desk"));
    tree.frame(1.0 / 60.0);
    ASSERT_TRUE(spots.get_spot("nest"));
    EXPECT_TRUE(spots.reserve("nest", &thing));
    EXPECT_FALSE(spots.reserve("nest", room));
    thing.set_visible(false);
    EXPECT_TRUE(spots.spots().empty());
    // A hidden spot leaves the list but can still be looked up by name; it goes for good when its
    // thing is freed.
    EXPECT_TRUE(spots.get_spot("nest"));

    thing.free_later();
    tree.frame(1.0 / 60.0);
    EXPECT_FALSE(spots.get_spot("nest"));
    room->add(std::make_unique<CrowSpot>("nest", "cushion", "desk"));
    tree.frame(1.0 / 60.0);
    EXPECT_TRUE(spots.reserve("nest", room)) << "the old holder went with the old spot";
}
