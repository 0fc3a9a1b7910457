#pragma once

#include <string_view>

// A choice of the player that the profile keeps. What may be stored, what outlives an erased
// profile and what the settings page shows all follow from its row.
struct PreferenceRow {
    enum class Kind { SWITCH, SHARE, MINUTES };

    std::string_view key;
    Kind kind = Kind::SWITCH;
    const char* fault;             // what is said about a profile that holds something else
    double low = 0.0, high = 1.0;  // what the player can choose
    bool heard = false;            // it makes the room louder or softer
    bool kept = false;             // stays when everything else is erased
};

inline constexpr PreferenceRow PREFERENCES[]{
    {.key = "reduce_motion", .fault = "Invalid preference toggle", .kept = true},
    {.key = "sound_enabled", .fault = "Invalid preference toggle", .heard = true, .kept = true},
    {.key = "companion_segment_min",
     .kind = PreferenceRow::Kind::MINUTES,
     .fault = "Invalid companion minutes",
     .low = 5.0,
     .high = 120.0},
    {.key = "companion_rest_min",
     .kind = PreferenceRow::Kind::MINUTES,
     .fault = "Invalid companion minutes",
     .high = 30.0},
    {.key = "companion_count_up", .fault = "Invalid companion count up"},
    {.key = "sfx_volume",
     .kind = PreferenceRow::Kind::SHARE,
     .fault = "Invalid sound volume",
     .heard = true,
     .kept = true},
    {.key = "background_volume",
     .kind = PreferenceRow::Kind::SHARE,
     .fault = "Invalid sound volume",
     .heard = true,
     .kept = true},
    {.key = "crow_volume",
     .kind = PreferenceRow::Kind::SHARE,
     .fault = "Invalid sound volume",
     .heard = true,
     .kept = true},
};
