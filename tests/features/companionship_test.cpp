/*
 * Follows time spent in the app into sparkles, and sparkles into stones. Seconds go in through
 * advance(), a full minute makes a pending sparkle, gather() collects those one by one, and stones
 * form from them at the day's prices. After life.open_app() the companionship is fetched from life
 * again, and what it still knows shows what was kept.
 */
#include "features/sparkle/companionship.h"

#include <gtest/gtest.h>

#include "core/economy.h"
#include "support/player_life.h"

namespace {

class CompanionshipTest : public testing::Test {
protected:
    void SetUp() override {
        // The prices used below: the first stone of a day costs 2 sparkles, the second 3, later
        // ones 4. Three can be held, and a new day starts at four in the morning.
        Economy::use(Json::parse(R"({"stones": {"per_day": [2, 3], "after": 4, "speed": [3, 2],
            "speed_after": 1, "max_held": 3, "day_starts_hour": 4}})")
                         .value);
        life.companionship->stone_formed.connect([&](int today) { formed += char('0' + today); });
    }
    void TearDown() override { Economy::use(nullptr); }

    void gather(int sparkles) {
        life.set("metadata", "pending_sparkles", sparkles);
        // A frame of no length after each sparkle lets a stone form without time passing.
        while (life.companionship->collect_one())
            life.tree->frame(0.0);
    }

    PlayerLife life;
    std::string formed;  // the count of the day at each stone
};

}  // namespace

TEST_F(CompanionshipTest, CountsOnlyTimeInFrontAndForgetsNone) {
    Companionship& first = *life.companionship;
    first.advance(5.0);  // a frame that hung
    // One step adds at most a second, so the 5 s count as 1.
    EXPECT_EQ(first.pending_seconds, 1.0);
    for (int second = 0; second < 50; ++second)
        first.advance(1.0);
    life.tree->notify(Notice::paused);
    // Paused, this second adds nothing: 1 + 50 make the 51 found after opening.
    first.advance(1.0);

    life.open_app();
    EXPECT_EQ(life.companionship->pending_seconds, 51.0);
    for (int second = 0; second < 10; ++second)
        life.companionship->advance(1.0);
    EXPECT_EQ(life.companionship->pending_count(), 1);
    EXPECT_EQ(life.companionship->pending_seconds, 1.0);
}

TEST_F(CompanionshipTest, AKillTakesAQuarterOfAMinuteAtMostThoughNothingElseIsSaved) {
    life.set("events", "met", Json::object({{"at", 1}}));
    const std::int64_t revision = life.session->snapshot()["revision"].to_int();
    for (int second = 0; second < 50; ++second)
        life.companionship->advance(1.0);
    life.open_app();
    // The last mark kept was at 3 * 15 s, so 5 of the 50 are lost.
    EXPECT_EQ(life.companionship->pending_seconds, 45.0);
    EXPECT_EQ(life.session->snapshot()["revision"], revision);

    life.companionship->pending_seconds = 3.0;  // a later save knows better
    life.companionship->save_remainder();
    life.open_app();
    // The later 3 has to win over the larger 45 kept before it.
    EXPECT_EQ(life.companionship->pending_seconds, 3.0);
}

TEST_F(CompanionshipTest, AnAbsurdNumberInTheProfileStopsNothing) {
    life.set("metadata", "companionship_remainder_s", 1e300);
    life.open_app();
    // As a count of minutes 1e300 fits no integer type, so it has to be bounded before it is
    // converted.
    EXPECT_TRUE(life.companionship->advance(1.0)) << life.session->last_error;
    EXPECT_GT(life.companionship->pending_count(), 0);
}

TEST_F(CompanionshipTest, FormsDearerStonesUntilTheHandsAreFull) {
    gather(2 + 3);
    EXPECT_EQ(formed, "12");
    EXPECT_EQ(life.companionship->stone_status().cost, 4);
    // Of the 13, 4 pay for the third stone. With the hands full, the wallet keeps 4 of the other
    // 9, the price of the next.
    gather(4 + 9);
    EXPECT_EQ(formed, "123");
    const StoneStatus full = life.companionship->stone_status();
    EXPECT_TRUE(full.full);
    EXPECT_EQ(full.speed, 0);
    EXPECT_EQ(full.progress, full.cost);
    EXPECT_EQ(life.wallet("sparkles"), 4) << "ready for when one is spent";

    // Two drops instead of three leave a place free, and the next frame forms the fourth stone
    // from the 4 sparkles that waited.
    life.set("wallet", "golden_drops", 2);
    life.tree->frame(0.0);
    EXPECT_EQ(formed, "1234");
    EXPECT_EQ(life.wallet("golden_drops"), 3);
    EXPECT_EQ(life.wallet("sparkles"), 0);
    EXPECT_EQ(life.session->view("metadata")["unformed_drops"], 4);
}

TEST_F(CompanionshipTest, BeginsTheDayAnewWhileThePlayerIsThere) {
    std::string changes;
    life.companionship->stones_changed.connect(
        [&](const StoneStatus& status) { changes += char('0' + status.today); });
    life.now += 15.5 * 3600;  // half past three at night
    life.tree->frame(1.0);
    gather(2);
    // The clock says 03:30 on the 6th, which still belongs to the 5th.
    EXPECT_EQ(life.companionship->today(), "2026-01-05");
    life.now += 1800;
    life.tree->frame(1.0);
    EXPECT_EQ(life.companionship->today(), "2026-01-06");
    EXPECT_EQ(life.companionship->sparkles_per_drop(), 2);
    // The 1 comes from the first stone, the 0 from the new day.
    EXPECT_EQ(changes, "10");
}
