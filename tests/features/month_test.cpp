#include <gtest/gtest.h>

#include "platform/base/random.h"
#include "support/player_life.h"

// Months of players who come at their own times. The numbers are those of docs/economy.md.

namespace {

struct Visit {
    double hour;
    int minutes;
};

class ForgetfulStore final : public ProfileStore {  // nothing is read back here, and it is quick
public:
    ForgetfulStore() : ProfileStore("nowhere") {}
    bool save_profile(const Json&) override { return true; }
};

struct Month {
    double harvests_a_day = 0.0, peanuts_a_day = 0.0;
    int bought = 0;
    int longest_wait = 0;  // days between two purchases
};

// Harvests and waters whenever that is possible, wishes for one thing after the other and buys it
// as soon as there are enough peanuts.
Month live(const std::vector<Visit>& visits) {
    constexpr int DAYS = 30;
    PlayerLife life;
    life.session->storage = std::make_unique<ForgetfulStore>();
    life.shop->window_frame_ready = [](const std::string&) { return true; };
    Random taste(7);
    // In turn, or luck and the length of the catalog would move the figures.
    bool more = false;
    life.garden->buff_picker = [&] { return (more = !more) ? "yield" : "speed"; };
    life.garden->sync_growth();
    life.garden->ripen_for_first_harvest();  // as the first meeting does

    Month month;
    std::string wish;
    int last_purchase = 0;
    const auto shop = [&](int day) {
        std::vector<std::string> offers;
        for (const CatalogItem& item : life.shop->catalog) {
            if (item.available && !life.shop->owns(item.id))
                offers.push_back(item.id);
        }
        if (wish.empty() && !offers.empty())
            wish = taste.pick(offers);
        if (!life.shop->purchase(wish).ok)
            return;
        ++month.bought;
        month.longest_wait = std::max(month.longest_wait, day - last_purchase);
        last_purchase = day;
        wish.clear();
    };
    for (int day = 0; day < DAYS; ++day) {
        for (const Visit& visit : visits) {
            life.now = PlayerLife::MONDAY_NOON + day * 86400.0 + (visit.hour - 12.0) * 3600.0;
            for (int minute = 0; minute < visit.minutes; ++minute) {
                const GardenResult harvest = life.garden->harvest();
                month.harvests_a_day += harvest.ok ? 1.0 / DAYS : 0.0;
                month.peanuts_a_day += static_cast<double>(harvest.peanuts_earned) / DAYS;
                life.garden->water();
                shop(day);
                life.now += 60.0;
                life.companionship->pending_seconds += 59.0;
                life.companionship->advance(1.0);
                while (life.companionship->collect_one()) {
                }
                life.tree->frame(0.0);
            }
        }
    }
    return month;
}

}  // namespace

TEST(Month, IsKindToAShortVisitAndNotWastedOnALongOne) {
    const struct {
        const char* player;
        std::vector<Visit> visits;
        double harvests, peanuts;  // a day
        int bought, longest_wait;  // whatever the player wishes for, be it the typewriter
    } players[]{
        {"five minutes a day", {{21, 5}}, 1.0, 22, 6, 18},
        {"ten minutes, morning and evening", {{8, 10}, {21, 10}}, 1.1, 27, 7, 15},
        {"an hour in the evening, a look in the morning", {{8, 3}, {20, 60}}, 1.5, 41, 12, 10},
        {"three hours of study", {{8, 3}, {19, 180}}, 1.7, 51, 15, 8},
        {"all day", {{8, 3}, {9, 180}, {14, 180}, {19, 180}}, 2.1, 75, 20, 7},
    };
    for (const auto& player : players) {
        SCOPED_TRACE(player.player);
        const Month month = live(player.visits);
        EXPECT_NEAR(month.harvests_a_day, player.harvests, 0.15);
        EXPECT_NEAR(month.peanuts_a_day, player.peanuts, 4.0);
        EXPECT_GE(month.bought, player.bought);
        EXPECT_LE(month.longest_wait, player.longest_wait);
    }
}
