/*
 * Answers questions about tea from plain values and keeps no state: a month or an id gives a
 * season out of one table, a JSON object gives the settings, and the facts of the moment, held
 * against those settings, tell whether the crow may ask.
 */
#include "features/tea_time/tea_rules.h"

#include <algorithm>

constexpr std::array<TeaSeason, 4> TeaSeason::ALL{{
    {"spring", "sakura", "春", 3},
    {"summer", "jasmine", "夏", 6},
    {"autumn", "osmanthus", "秋", 9},
    {"winter", "plum", "冬", 12},
}};

const TeaSeason& TeaSeason::of_month(int month) {
    for (const TeaSeason& season : ALL)
        if (month >= season.first_month && month < season.first_month + 3)
            return season;
    // January and February end up here: 1 and 2 lie below every first month, and winter's own
    // range of 12 to 14 holds just December. So winter has to stay the last entry.
    return ALL.back();
}

const TeaSeason* TeaSeason::find(std::string_view id) {
    const auto* found = std::ranges::find(ALL, id, &TeaSeason::id);
    return found == ALL.end() ? nullptr : found;
}

TeaConfig TeaConfig::read(const Json& file) {
    TeaConfig config;
    const auto take = [&file]<typename T>(const char* key, T& value) {
        const Json& given = file[key];
        // bool has to be asked for before integral, as it is an integral type too and would
        // otherwise be read as a number.
        if constexpr (std::same_as<T, bool>)
            value = given.to_bool(value);
        else if constexpr (std::same_as<T, std::string>)
            value = given.to_text(value);
        else if constexpr (std::integral<T>)
            value = static_cast<T>(given.to_int(value));
        else
            value = static_cast<T>(given.to_real(value));
    };
    take("needs_pot", config.needs_pot);
    take("fallback_visit", config.fallback_visit);
    take("pour_nudge_s", config.pour_nudge_s);
    take("play_idle_s", config.play_idle_s);
    take("wrap_s", config.wrap_s);
    take("flower_each_s", config.flower_each_s);
    take("step_timeout_s", config.step_timeout_s);
    take("call_expire_s", config.call_expire_s);
    take("ask_topic", config.ask_topic);
    take("done_topic", config.done_topic);
    take("evening_from_h", config.evening_from_h);
    take("evening_until_h", config.evening_until_h);
    take("companion_long_s", config.companion_long_s);
    return config;
}

bool TeaFacts::evening(const TeaConfig& config) const {
    // The end is left out: with 18 and 23 it is evening from 18:00 to 22:59. Both hours must lie
    // in one day, the first below the second.
    return hour >= config.evening_from_h && hour < config.evening_until_h;
}

bool TeaFacts::good_moment(const TeaConfig& config) const {
    return !called_today &&
           (low_today || raining || companion_s >= config.companion_long_s || evening(config));
}

bool TeaFacts::fallback_due(int visits, bool learned, const TeaConfig& config) const {
    return !learned && visits >= config.fallback_visit && (raining || evening(config));
}
