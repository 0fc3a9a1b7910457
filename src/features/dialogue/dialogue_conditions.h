#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "core/game_clock.h"
#include "platform/base/json.h"

namespace dialogue {

struct Registry;

// All that a condition may look at.
struct Context {
    Json state;    // the profile, with what the running topic has changed so far
    Json session;  // what this run of the app remembers
    std::int64_t now = 0;
    LocalTime local;
    std::string weather;  // the outside's name for it: "Rain"
    Json objects;         // what stands how in the room: `lamp` is "on"
    Json periods;         // names of the day's parts to [start hour, stop hour]
    Json facts;           // further facts of the scene
    std::function<bool(std::string_view topic)> topic_available;
    std::vector<std::string> exclude;  // topics that the scheduler must not offer
};

// The small language in which content says when something may be said: {"event": "met"}. No
// condition at all always holds; anything malformed never does.
struct Conditions {
    static bool evaluate(const Json& condition, const Context& context);

    // What is wrong with the way a condition is written, or nothing.
    static std::string shape_error(const Json& condition, const Registry& registry);
    // True for {"gte": n}, {"lte": n} or both, and no other keys but `extra_key`.
    static bool numeric_bounds(const Json& operand, std::string_view extra_key = {});
    static bool compare(double number, const Json& range);

    // Events whose arrival can make the condition come true.
    static std::vector<std::string> referenced_events(const Json& condition);

    static std::string date_key(const DateTime& local);  // "2025-03-07"
    static std::string date_key_at(std::int64_t unix_time, const LocalTime& now);
    // Counts local midnights since 1970.
    static std::int64_t day_number(std::int64_t unix_time, const LocalTime& now);
    static std::string period(const DateTime& local, const Json& periods);

    static Json today_flags(const Json& state, const DateTime& local);
    static std::string mood_today(const Json& state, const DateTime& local);
    static std::string mood_last(const Json& state, const DateTime& local);
    static int mood_streak(const Json& state, std::string_view mood);

    // Active words that a selector ("any", "kind:food") finds, each with its `id`: sure ones
    // before shaky ones, then those used least, then the oldest.
    static std::vector<Json> words_matching(const Json& state, std::string_view selector);
    // The taught entry under a key, or under a slot of that key's group; null when not in use.
    static const Json& taught_entry(const Json& state, std::string_view key,
                                    std::string_view slot = {});
    static int taught_total(const Json& state);
};

// True when a list of texts holds this one.
bool holds_text(const Json& list, std::string_view text);

}  // namespace dialogue
