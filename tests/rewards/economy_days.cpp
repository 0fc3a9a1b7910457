// Prints what days of different players bring them, ten days a line:
//
//     economy_days [days=60] [hands=1]
//
// hands=1 compares players who spend the same hours, but touch the phone more or less.

#include <cstdio>

#include "support/film.h"
#include "support/player_days.h"

int main(int count, char** words) {
    const FilmWords given(count, words);
    const int days = static_cast<int>(given.number("days", 60.0f));
    constexpr int LINE = 10;
    for (const PlayerHabit& habit : given.options.contains("hands") ? HANDS : HABITS) {
        std::printf("\n%s\n%10s %8s %9s %8s %7s %10s %7s %6s\n", habit.name, "days", "sparkles",
                    "harvests", "peanuts", "stones", "waterings", "bought", "purse");
        const std::vector<PlayerDay> lived = live_days(habit.visits, days);
        PlayerDay sum;
        for (int day = 0; day < days; ++day) {
            const PlayerDay& one = lived[static_cast<std::size_t>(day)];
            sum.sparkles += one.sparkles;
            sum.harvests += one.harvests;
            sum.peanuts += one.peanuts;
            sum.stones += one.stones;
            sum.waterings += one.waterings;
            sum.bought += one.bought;
            if (day % LINE != LINE - 1 && day != days - 1)
                continue;
            std::printf("%4d to %3d %8d %8d %8d %7d %10d %7d %6d\n", day / LINE * LINE + 1, day + 1,
                        sum.sparkles, sum.harvests, sum.peanuts, sum.stones, sum.waterings,
                        sum.bought, static_cast<int>(one.purse));
            sum = {};
        }
    }
}
