#pragma once

#include <string_view>

#include "core/weather.h"

enum class DayPhase { NIGHT, DAWN, DAY, DUSK, EVENING };

// As files, topics and switches write them: "dawn".
[[nodiscard]] std::string_view name_of(DayPhase phase);

// Hour and weather at one moment, each on its way from one to the next.
struct SkyState {
    DayPhase time_from = DayPhase::DAY, time_to = DayPhase::DAY;
    float time_k = 0.0f;  // 0 outside a fade, when both are the same
    Weather weather_from = Weather::CLEAR_SKY, weather_to = Weather::CLEAR_SKY;
    float weather_k = 1.0f;  // 1 once settled
    // What somebody would call it.
    DayPhase time = DayPhase::DAY;
    Weather weather = Weather::CLEAR_SKY;

    bool operator==(const SkyState&) const = default;

    static SkyState settled(DayPhase time, Weather weather) {
        return {time, time, 0.0f, weather, weather, 1.0f, time, weather};
    }
};
