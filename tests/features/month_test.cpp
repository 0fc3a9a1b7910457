/*
 * Lives through simulated days with live_days() and holds the sums against bounds. The first test
 * takes the ways of visiting in HABITS and checks what they earn and buy in a month. The second
 * compares three of HANDS with one another. Results are matched by position, so the order in those
 * lists counts.
 */
#include <gtest/gtest.h>

#include "support/player_days.h"

// Months of players who come at their own times. The numbers are those of docs/economy.md.

TEST(Month, IsKindToAShortVisitAndNotWastedOnALongOne) {
    constexpr int DAYS = 30;
    const struct {
        double harvests, peanuts;  // a day
        int bought, longest_wait;  // whatever the player wishes for, be it the typewriter
    } expected[]{
        {1.0, 22, 6, 18}, {1.0, 26, 7, 15}, {1.6, 43, 12, 10}, {1.7, 50, 15, 8}, {2.0, 64, 20, 7}};
    // A habit without its row would make the loop read past the table.
    ASSERT_EQ(std::size(expected), HABITS.size());
    for (std::size_t i = 0; i < HABITS.size(); ++i) {
        SCOPED_TRACE(HABITS[i].name);
        int harvests = 0, peanuts = 0, bought = 0, last_purchase = 0, longest_wait = 0;
        const std::vector<PlayerDay> month = live_days(HABITS[i].visits, DAYS);
        for (int day = 0; day < DAYS; ++day) {
            const PlayerDay& lived = month[static_cast<std::size_t>(day)];
            harvests += lived.harvests;
            peanuts += lived.peanuts;
            bought += lived.bought;
            // The gap since the last purchase, the first counted from day 0: buying on days 3, 10
            // and 12 gives 3, 7 and 2, so the longest is 7.
            if (lived.bought > 0)
                longest_wait = std::max(longest_wait, day - std::exchange(last_purchase, day));
        }
        // A row of 1.0 passes with 26 to 34 harvests in the month, and one of 22 with 540 to 780
        // peanuts.
        EXPECT_NEAR(static_cast<double>(harvests) / DAYS, expected[i].harvests, 0.15);
        EXPECT_NEAR(static_cast<double>(peanuts) / DAYS, expected[i].peanuts, 4.0);
        EXPECT_GE(bought, expected[i].bought);
        EXPECT_LE(longest_wait, expected[i].longest_wait);
    }
}

TEST(Month, PaysTheHourAndNotTheHand) {
    constexpr int DAYS = 20;
    struct Sum {
        double stones = 0, peanuts = 0;
    };
    std::vector<Sum> sums;
    for (const PlayerHabit& habit : HANDS) {
        Sum& sum = sums.emplace_back();
        for (const PlayerDay& lived : live_days(habit.visits, DAYS)) {
            sum.stones += lived.stones;
            sum.peanuts += lived.peanuts;
        }
    }
    // Taken after the loop, as emplace_back may move the sums.
    const Sum &quiet = sums[0], &busy = sums[1], &open_all_night = sums[2];
    EXPECT_GE(quiet.stones, busy.stones - 1);
    EXPECT_GE(quiet.peanuts, busy.peanuts * 0.95);
    EXPECT_LE(open_all_night.stones, quiet.stones);
    EXPECT_LE(open_all_night.peanuts, quiet.peanuts * 1.05);
}
