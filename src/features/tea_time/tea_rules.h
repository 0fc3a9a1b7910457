#pragma once

#include <array>
#include <string>
#include <string_view>

#include "platform/base/json.h"

// What is known of tea before anybody sits down to it.

struct TeaSeason {
    const char *id, *flower, *sign;
    int first_month;  // it lasts three

    static const std::array<TeaSeason, 4> ALL;
    static const TeaSeason& of_month(int month);
    static const TeaSeason* find(std::string_view id);  // null: none is called so
};

struct TeaConfig {
    bool needs_pot = false;  // the player's own teapot stands in the room
    int fallback_visit = 6;  // from then on also players are invited who never had tea
    float pour_nudge_s = 9.0f, play_idle_s = 6.0f, wrap_s = 2.0f, flower_each_s = 1.1f;
    float step_timeout_s = 8.0f;  // for the crow's way to the table
    int call_expire_s = 600;
    std::string ask_topic, done_topic = "s_tea_done";
    int evening_from_h = 18, evening_until_h = 23;
    double companion_long_s = 2400.0;  // a quiet hour is long from then on

    static TeaConfig read(const Json& file);  // what it does not say stays as above
};

// How things stand when the crow wonders whether to ask.
struct TeaFacts {
    int hour = 12;
    bool raining = false;
    double companion_s = 0.0;  // of the quiet hour that runs
    bool low_today = false;
    bool called_today = false, quiet_today = false;

    [[nodiscard]] bool evening(const TeaConfig& config) const;
    [[nodiscard]] bool good_moment(const TeaConfig& config) const;
    [[nodiscard]] bool fallback_due(int visits, bool learned, const TeaConfig& config) const;
};
