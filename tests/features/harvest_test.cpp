// The harvest by hand in the real room.

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/garden/garden_service.h"
#include "features/garden/harvest_fx.h"
#include "features/garden/harvest_pop.h"
#include "features/garden/harvest_reaction.h"
#include "features/garden/peanut_planter.h"
#include "features/talk_scenes/room_director.h"
#include "platform/canvas/button.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "support/played_room.h"

namespace {

// Ripens the plant first and connects the counters last, so they hold what the test itself brings
// about. pop is set after the PlayedRoom base is built and before this constructor's body runs, so
// gameplay has to be complete by then.
class Harvest : public testing::Test, protected PlayedRoom {
protected:
    Harvest() : PlayedRoom({.tool_run = true, .frame_s = 1.0 / 30}) {
        run(0.5);
        gameplay->garden->ripen_for_first_harvest();
        run(0.2);
        pop->pulled.connect([this](Vec3) { ++pulls; });
        pop->pod_flown.connect([this](int pod) { pods.push_back(pod); });
        pop->finished.connect([this] { ++ends; });
    }

    [[nodiscard]] std::int64_t peanuts() const {
        return gameplay->session->view("wallet")["peanuts"].to_int();
    }

    HarvestPop* pop = gameplay->harvest;
    int pulls = 0, ends = 0;
    std::vector<int> pods;
};

class UprightHarvest : public testing::Test, protected PlayedRoom {
protected:
    UprightHarvest() : PlayedRoom({.switches = {"--portrait"}, .tool_run = true}) {}
};

}  // namespace

// pull() pays the whole crop at its first pull and then goes on by itself: one pull after 0.1 s,
// three after 3.1 s. The later pulls and the flying pods pay nothing more, so the wallet reads the
// same at the end.
TEST_F(Harvest, IsInTheWalletWithTheFirstPull) {
    ASSERT_TRUE(pop->harvestable());
    const std::int64_t before = peanuts();
    pop->pull();
    EXPECT_EQ(peanuts(), before + gameplay->garden->rules.peanuts_per_harvest);
    run(0.1);
    EXPECT_EQ(pulls, 1);
    EXPECT_EQ(pop->remaining(), 2);
    run(3.0);
    EXPECT_EQ(pulls, 3);
    // Nine pods fly in order, once each. The parentheses keep the macro from splitting the list at
    // its commas.
    EXPECT_EQ(pods, (std::vector<int>{0, 1, 2, 3, 4, 5, 6, 7, 8}));
    EXPECT_EQ(ends, 1);
    EXPECT_FALSE(pop->harvestable());
    EXPECT_EQ(peanuts(), before + gameplay->garden->rules.peanuts_per_harvest);
    const auto* earth = gameplay->first_below<HarvestFX>();
    EXPECT_EQ(earth->holes(), 0u) << "they have closed";
    EXPECT_EQ(earth->crumbs(), 0u);
}

// A tap makes one pull and does not go on by itself as pull() does, so 2 remain after the second
// tap. The new crop has to stand with three again, not with those 2, and the counter ends at 1 + 3
// = 4.
TEST_F(Harvest, ANewCropStandsWholeThoughSomeOfTheLastWasLeft) {
    tap("peanut");
    run(2.0);
    tap("peanut");
    run(2.0);
    ASSERT_EQ(pop->remaining(), 2);
    Json garden = gameplay->session->section("garden");
    garden.set("stage", GardenService::RIPE);
    ASSERT_TRUE(gameplay->session->commit_sections({{"garden", garden}}));
    run(0.5);
    const std::int64_t before = peanuts();
    pop->pull();
    run(3.0);
    EXPECT_EQ(pulls, 1 + 3);
    EXPECT_GT(peanuts(), before);
}

TEST_F(Harvest, ATapFromAcrossTheRoomOnlyBringsThePlantNear) {
    tap("peanut");
    run(2.0);
    EXPECT_EQ(gameplay->inspection->active_id, "peanut");
    EXPECT_EQ(pulls, 0);
    tap("peanut");
    run(0.5);
    EXPECT_EQ(pulls, 1);
}

// Whatever the crow says to it, and though it first has to get up.
TEST_F(Harvest, ASwipeMayBeginOnTheArrowThatLeafs) {
    tap("peanut");
    run(2.0);
    const auto& arrow = *room->find_below<Button>("Previous");
    // Half the arrow's size is a point in its own space; to_screen() turns it into the middle of
    // the arrow on the screen.
    const Vec2 from = arrow.to_screen() * (arrow.size() / 2.0f);
    const Vec2 to = on_screen(gameplay->planter->to_global({0.14f, 0.08f, 0.0f}));
    touch(from, true);
    // Eight drags, a frame apart, carry the finger in equal steps: step 4 is halfway, and step 8
    // lands where it is lifted.
    for (int step = 1; step <= 8; ++step) {
        InputEvent event{.kind = InputEvent::Kind::drag,
                         .position = lerp(from, to, static_cast<float>(step) / 8.0f)};
        tree->dispatch(event);
        run(1.0 / 30);
    }
    touch(to, false);
    run(2.0);
    EXPECT_EQ(pulls, 3);
}

// The crow is made to sit before the pull, so the cheering has to begin from the seat. Five clips,
// happy ones or spins, must finish within 25 seconds; a cheer broken off early stays below five.
TEST_F(Harvest, OfAWellWateredPotIsCheeredToTheEnd) {
    Json profile = gameplay->session->snapshot();
    profile.edit("events").set("met", Json::object());
    profile.edit("garden").set("buffs", Json::object({{"yield", 3}}));
    ASSERT_TRUE(gameplay->session->commit_snapshot(profile));
    ASSERT_TRUE(until([&] { return !gameplay->behavior->is_moving(); }));
    gameplay->animator->play("sit_down");
    ASSERT_TRUE(until([&] { return gameplay->animator->current() == "sit_idle"; }));
    std::vector<std::string> clips;
    gameplay->animator->clip_finished.connect([&](const std::string& clip) {
        if (clip.starts_with("happy_") || clip == "spin")
            clips.push_back(clip);
    });
    pop->pull();
    EXPECT_TRUE(until([&] { return clips.size() == 5; }, 25.0)) << clips.size();
}

// The rounds differ in the drops. With 1 left the plant can be watered next, so the close-up stays
// on it; with 0 the view goes back and active_id is empty. Stage 4 is committed in both, as the
// second would otherwise find the crop taken.
TEST_F(Harvest, LeavesAtThePlanterWhoCanWater) {
    know_player();
    for (const int drops : {1, 0}) {
        Json profile = gameplay->session->snapshot();
        profile.edit("wallet").set("golden_drops", drops);
        profile.edit("garden").set("stage", 4);
        ASSERT_TRUE(gameplay->session->commit_snapshot(profile));
        gameplay->inspection->activate("peanut");
        run(1.0);
        ASSERT_TRUE(pop->harvestable());
        pop->pull();
        run(5.0);
        EXPECT_EQ(gameplay->inspection->active_id, drops > 0 ? "peanut" : "");
    }
}

TEST_F(UprightHarvest, ShowsTheWholeCrowThatCheers) {
    run(1.0);
    gameplay->garden->ripen_for_first_harvest();
    gameplay->behavior->locomotion->restore_pose({-0.45f, 0.7055f, 0.05f}, 0.0f);
    gameplay->rig->pan_screen({-500.0f, 0.0f});  // away from it, to the plants
    run(1.0);
    gameplay->open_closeup("peanut");
    run(1.5);
    gameplay->harvest->pull();
    run(5.0);
    // Two points, 0.1 above the crow's position and 0.1 to either side, so that its width has to
    // fit into the narrow picture and not just its middle.
    for (const float aside : {-0.1f, 0.1f}) {
        const Vec2 at = on_screen(gameplay->behavior->position() + Vec3{aside, 0.1f, 0.0f});
        EXPECT_TRUE((Rect{{}, tree->content_size()}.contains(at))) << at.x << " " << at.y;
    }
}

// The talk that waited for the harvest answers it, so HarvestReaction must stay silent. The 10
// seconds after close() would bring out a cheer that had merely been put off.
TEST_F(Harvest, IsCheeredOnceWhenATalkHasWaitedForIt) {
    know_player();
    int cheers = 0;
    gameplay->first_below<HarvestReaction>()->celebrated.connect(
        [&](int, const std::vector<std::string>&) { ++cheers; });
    RoomDirector& director = *gameplay->director;
    ASSERT_TRUE(director.start_topic("s_onb_3"));
    // Talks on, agreeing where there is a choice, until the topic waits for the harvest.
    while (!director.waits_for("plant_harvested")) {
        run(0.5);
        director.runner->choose("agree");
        director.runner->advance();
    }
    tap(point_of("peanut"));
    run(2.5);
    EXPECT_EQ(pulls, 3) << "none stays behind when the view goes";
    EXPECT_TRUE(director.is_listening()) << "the view goes from the peanuts to the crow";
    run(7.5);
    director.close();
    run(10.0);
    EXPECT_EQ(cheers, 0);
}

TEST_F(Harvest, SharesWhatThereIs) {
    // The shares differ by one at most, the larger first: 20 / 3 is 6 with 2 over, so the first
    // two get 7. With fewer peanuts than pulls the last gets 0.
    EXPECT_EQ(HarvestPop::split_shares(20, 3), (std::vector<int>{7, 7, 6}));
    EXPECT_EQ(HarvestPop::split_shares(2, 3), (std::vector<int>{1, 1, 0}));
}
