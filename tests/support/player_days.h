#pragma once

#include <string>
#include <vector>

#include "features/sparkle/sparkle_integration.h"
#include "platform/base/random.h"
#include "support/player_life.h"

// Many days of a player who comes at their own times, and leaves the phone alone in between: looks
// after the plant when they come and before they go, gathers then what shines, wishes for one thing
// after the other and buys it as soon as there are enough peanuts.

struct Visit {
    // Whoever is busy gathers and waters every minute; a phone that lies there is not touched.
    enum class Hand { QUIET, BUSY, NONE };

    double hour;
    int minutes;
    Hand hand = Hand::QUIET;
};

struct PlayerDay {
    int sparkles = 0;               // gathered
    int harvests = 0, peanuts = 0;  // earned
    int stones = 0, waterings = 0;
    int bought = 0;
    std::int64_t purse = 0;  // in the evening
};

struct PlayerHabit {
    const char* name;
    std::vector<Visit> visits;
};
inline const std::vector<PlayerHabit> HABITS{
    {"five minutes a day", {{21, 5}}},
    {"ten minutes, morning and evening", {{8, 10}, {21, 10}}},
    {"an hour in the evening, a look in the morning", {{8, 3}, {20, 60}}},
    {"three hours of study, a look after each", {{8, 3}, {19, 60}, {20, 60}, {21, 60}}},
    {"all day, a look after each hour",
     {{8, 3},
      {9, 60},
      {10, 60},
      {11, 60},
      {14, 60},
      {15, 60},
      {16, 60},
      {19, 60},
      {20, 60},
      {21, 60}}},
};

// They spend the same hours with the crow, and shall have the same of it.
inline const std::vector<PlayerHabit> HANDS{
    {"50 minutes, gathered at their end", {{8, 3}, {20, 50}}},
    {"50 minutes, a touch every minute", {{8, 3}, {20, 50, Visit::Hand::BUSY}}},
    {"50 minutes, then the phone lies open all night",
     {{8, 3}, {20, 50}, {20.85, 660, Visit::Hand::NONE}}},
    {"three hours, gathered at their end", {{8, 3}, {19, 180}}},
    {"three hours, a touch every minute", {{8, 3}, {19, 180, Visit::Hand::BUSY}}},
};

inline std::vector<PlayerDay> live_days(const std::vector<Visit>& visits, int days) {
    class ForgetfulStore final : public ProfileStore {  // nothing is read back here: it is quick
    public:
        ForgetfulStore() : ProfileStore("nowhere") {}
        bool save_profile(const Json&) override { return true; }
    };
    PlayerLife life;
    life.companionship->seconds_per_sparkle = SparkleIntegration::gather_s();
    life.session->storage = std::make_unique<ForgetfulStore>();
    life.shop->window_frame_ready = [](const std::string&) { return true; };
    Random taste(7);
    // In turn, or luck and the length of the catalog would move the figures.
    bool more = false;
    life.garden->buff_picker = [&] { return (more = !more) ? "yield" : "speed"; };
    life.garden->sync_growth();
    life.garden->ripen_for_first_harvest();  // as the first meeting does

    std::string wish;
    const auto shop = [&] {
        std::vector<std::string> offers;
        for (const CatalogItem& item : life.shop->catalog) {
            if (item.available && !life.shop->owns(item.id))
                offers.push_back(item.id);
        }
        if (wish.empty() && !offers.empty())
            wish = taste.pick(offers);
        if (!life.shop->purchase(wish).ok)
            return 0;
        wish.clear();
        return 1;
    };
    const auto harvest = [&](PlayerDay& today) {
        const GardenResult pulled = life.garden->harvest();
        today.harvests += pulled.ok;
        today.peanuts += pulled.peanuts_earned;
    };
    const auto look_after_all = [&](PlayerDay& today) {
        harvest(today);
        const bool watered = life.garden->water().ok;
        today.waterings += watered;
        if (watered)  // which may have ripened it
            harvest(today);
        today.bought += shop();
    };
    const auto gather = [&](PlayerDay& today) {
        while (life.companionship->collect_one())
            ++today.sparkles;
        life.tree->frame(0.0);
    };
    const auto sit = [&](int minutes) {
        life.companionship->touched();
        life.now += minutes * 60.0;
        life.companionship->pending_seconds += minutes * 60.0 - 1.0;
        life.companionship->advance(1.0);
    };
    const auto lie_open = [&](int minutes) {
        for (int second = 0; second < 60 * minutes; ++second)
            life.companionship->advance(1.0);
        if (life.companionship->left_alone_s() > SparkleIntegration::away_keep_s())
            life.companionship->clear_pending();
    };
    std::vector<PlayerDay> lived(static_cast<std::size_t>(days));
    for (int day = 0; day < days; ++day) {
        PlayerDay* const today = &lived[static_cast<std::size_t>(day)];
        const std::int64_t held = life.wallet("golden_drops");
        for (const Visit& visit : visits) {
            life.now = PlayerLife::MONDAY_NOON + day * 86400.0 + (visit.hour - 12.0) * 3600.0;
            if (visit.hand == Visit::Hand::NONE) {
                lie_open(visit.minutes);
                continue;
            }
            look_after_all(*today);
            const int pause = visit.hand == Visit::Hand::BUSY ? 1 : visit.minutes;
            for (int minute = 0; minute < visit.minutes; minute += pause) {
                sit(pause);
                gather(*today);
                look_after_all(*today);
            }
        }
        today->stones = today->waterings + static_cast<int>(life.wallet("golden_drops") - held);
        today->purse = life.wallet("peanuts");
    }
    return lived;
}
