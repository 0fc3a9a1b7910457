/*
 * Plays a garden against a simulated clock: a test moves life.now, and growth is worked out when
 * sync_growth() is called, not while the time passes. The fixture's stage() therefore syncs before
 * it reads the status. Waterings and harvests are judged by their result codes and by what the
 * wallet holds afterwards. The last test needs no garden, just a planter in a bare scene tree.
 */
#include "features/garden/garden_service.h"

#include <gtest/gtest.h>

#include "features/garden/peanut_planter.h"
#include "platform/space/model_node.h"
#include "support/player_life.h"

namespace {

class GardenTest : public testing::Test {
protected:
    void SetUp() override {
        life.garden->sync_growth();
        stage_s = life.garden->rules.seconds_per_stage;
    }
    int stage() {
        life.garden->sync_growth();
        return life.garden->status().stage;
    }

    PlayerLife life;
    int stage_s = 0;
};

}  // namespace

TEST_F(GardenTest, GrowsOnTheRealClockWhileNobodyLooks) {
    EXPECT_EQ(life.session->view("events")["first_seed_planted"]["grower"], "crow");
    life.now += stage_s - 1;
    EXPECT_EQ(stage(), 0);
    // Brings the time gone by to one and a half stages. What is left is written as stage_s -
    // stage_s / 2 because the whole-number halves of an odd length differ: of 5 seconds, 2 have
    // passed and 3 remain.
    life.now += 1 + stage_s / 2;
    EXPECT_EQ(stage(), 1);
    EXPECT_EQ(life.garden->status().seconds_to_next_stage, stage_s - stage_s / 2);

    int ripe = 0;
    life.open_app();
    life.garden->ready_to_harvest.connect([&] { ++ripe; });
    life.now += 30 * 86400;
    EXPECT_EQ(stage(), GardenService::RIPE);
    // The second look finds the plant ripe already and must not emit ready_to_harvest again.
    EXPECT_EQ(stage(), GardenService::RIPE);
    EXPECT_EQ(ripe, 1);
}

TEST_F(GardenTest, GrowsOnAfterAWrongClockWasSetRight) {
    life.now += 365 * 86400;
    life.open_app();
    ASSERT_TRUE(life.garden->harvest().ok);
    life.set("wallet", "golden_drops", 2);
    ASSERT_TRUE(life.garden->water().ok);

    // The last growth now lies a year in the future. The stage that the watering gave has to stay,
    // and growth must go on from the corrected time.
    life.now -= 365 * 86400;
    life.open_app();
    EXPECT_EQ(stage(), 1);
    life.now += stage_s;
    EXPECT_EQ(stage(), 2);
    EXPECT_EQ(life.garden->water().code, "plant_watered");
}

TEST_F(GardenTest, WatersAtItsPaceAndPaysWhatWasWatered) {
    GardenService& garden = *life.garden;
    EXPECT_EQ(garden.water().code, "not_enough_drops");
    life.set("wallet", "golden_drops", 7);
    garden.rules.buffs = {"yield"};
    EXPECT_EQ(garden.water().buff, "speed") << "the first one shows what it is good for";
    EXPECT_EQ(garden.status().stage, 1);
    EXPECT_EQ(garden.water().code, "soil_still_wet");

    // Three yields bring the tier to 3, and the watering after them gives speed though rules.buffs
    // names yield alone. Five drops are spent, 7 - 5 = 2; the refused calls cost none.
    for (const char* buff : {"yield", "yield", "yield", "speed"}) {
        life.now += garden.rules.water_cooldown_seconds;
        EXPECT_EQ(garden.water().buff, buff);
    }
    life.now += 4 * stage_s;
    EXPECT_EQ(garden.water().code, "already_mature");
    EXPECT_EQ(life.wallet("golden_drops"), 2);

    const GardenResult harvest = garden.harvest();
    EXPECT_EQ(harvest.peanuts_earned, 50);
    EXPECT_EQ(harvest.yield_tier, 3);
    EXPECT_EQ(garden.harvest().code, "not_ready");
    EXPECT_EQ(garden.harvest_amount(), 20);
    EXPECT_EQ(life.wallet("peanuts"), 50);
}

TEST_F(GardenTest, RipensOnceForTheFirstMeeting) {
    EXPECT_EQ(life.garden->ripen_for_first_harvest().code, "ripened_for_first_harvest");
    ASSERT_TRUE(life.garden->harvest().ok);
    EXPECT_EQ(life.garden->ripen_for_first_harvest().code, "unchanged");
}

TEST(PeanutPlanter, ShowsOneStageOrNone) {
    SceneTree tree;
    auto made = std::make_unique<PeanutPlanter>();
    made->add(make_model("assets/generated/props/peanut_planter")).set_name("Model");
    PeanutPlanter& planter = tree.root().add(std::move(made));
    // One digit for a stage, from 0 upwards: 00010 says that stage 3 alone can be seen.
    const auto shown = [&] {
        std::string stages;
        for (int stage = 0; stage < PeanutPlanter::STAGES; ++stage)
            stages += planter.stage_node(stage)->visible_in_tree() ? '1' : '0';
        return stages;
    };
    EXPECT_EQ(shown(), "10000");
    planter.show_growth(3);
    EXPECT_EQ(shown(), "00010");
    planter.show_growth(3, false);
    EXPECT_EQ(shown(), "00000");
}
