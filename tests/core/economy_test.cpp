/*
 * Loads small tables into the shared Economy and checks how odd, absent and out-of-range entries
 * are brought within limits.
 */
#include "core/economy.h"

#include <gtest/gtest.h>

TEST(Economy, FollowsTheTableWithinLimits) {
    Economy::use(Json::parse(R"({
        "stones": {"per_day": [60, 0, 120.9], "after": 150, "speed": [5, 2], "speed_after": 0,
                   "max_held": -2, "day_starts_hour": 4},
        "prices": {"teapot_01": 35.0}})")
                     .value);
    // Day 2 costs 0 in the table and is raised to 1, 120.9 loses its fraction, and days outside
    // the list, 4 and 0, cost the after value.
    EXPECT_EQ(Economy::stone_cost(1), 60);
    EXPECT_EQ(Economy::stone_cost(2), 1);
    EXPECT_EQ(Economy::stone_cost(3), 120);
    EXPECT_EQ(Economy::stone_cost(4), 150);
    EXPECT_EQ(Economy::stone_cost(0), 150);
    EXPECT_EQ(Economy::stone_speed(1), 3);
    EXPECT_EQ(Economy::stone_speed(3), 1);
    EXPECT_EQ(Economy::max_stones(), 0);
    // With the day starting at 4, 3:59 still belongs to the day before.
    EXPECT_EQ(Economy::day_key({2026, 5, 1, 3, 59}), "2026-04-30");
    EXPECT_EQ(Economy::day_key({2026, 5, 1, 4, 0}), "2026-05-01");
    EXPECT_EQ(Economy::price("teapot_01", 50), 35);
    EXPECT_EQ(Economy::price("kite", 50), 50);

    Economy::use(Json::parse(R"({"stones": [1, 2]})").value);
    EXPECT_EQ(Economy::stone_cost(1), 180);
    EXPECT_EQ(Economy::stone_speed(1), 1);
    EXPECT_EQ(Economy::day_key({2026, 5, 1, 0, 30}), "2026-05-01");
    EXPECT_EQ(Economy::value("garden", "buff_yield_max", 3), 3);
    // Drops the test table, since the next test expects the shipped one.
    Economy::use(nullptr);
}

TEST(Economy, ShipsWithATable) {
    EXPECT_EQ(Economy::value("garden", "peanuts_per_harvest"), 20);
    EXPECT_EQ(Economy::price("little_cup", 0), 10);
}
