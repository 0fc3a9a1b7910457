#pragma once

#include <algorithm>
#include <iterator>
#include <string_view>

#include "core/weather.h"

// All that tells one weather from another. Amounts run from 0 to 1.
struct WeatherRow {
    Weather weather;
    const char* words;  // for developers

    // What it borrows from a weather that has all its own: how the sky looks from hour to hour
    // (`clouded_day` and `night_weather` in looks.json), and what the crow makes of it (its places,
    // its remarks). Most weathers name themselves.
    std::string_view looks_like, feels_like;
    // As topics and the sounds of the day know it; none: by the hour.
    const char *preset_by_day = nullptr, *preset_by_night = nullptr;
    // Developers pick it by these.
    const char *pick_by_day = nullptr, *pick_by_night = nullptr;

    // Outdoors.
    float sun = 0.0f;  // that comes through
    float wetness = 0.1f, lying_snow = 0.0f;
    float rain = 0.0f, snowfall = 0.0f;

    // At the window.
    struct Draught {             // through a wide open one
        float wind, billow;      // of the curtains
        float gap_from, gap_to;  // seconds between gusts
    } draught;
    float pane_light = 0.86f;
    bool fogs_panes = false;

    // Heard in the room.
    float wind_heard = 0.0f, house_heard = 0.5f;
};

inline constexpr WeatherRow WEATHERS[]{
    {.weather = Weather::CLEAR_SKY,
     .words = "晴",
     .looks_like = "clear",
     .feels_like = "clear",
     .sun = 1.0f,
     .draught = {.wind = 0.6f, .billow = 0.07f, .gap_from = 6.0f, .gap_to = 12.0f},
     .pane_light = 1.0f,
     .wind_heard = 0.25f},
    {.weather = Weather::OVERCAST,
     .words = "阴",
     .looks_like = "overcast",
     .feels_like = "overcast",
     .preset_by_day = "Overcast",
     .preset_by_night = "Night",
     .pick_by_day = "Overcast",
     .draught = {.wind = 0.75f, .billow = 0.095f, .gap_from = 4.0f, .gap_to = 9.0f},
     .wind_heard = 0.45f},
    {.weather = Weather::RAIN,
     .words = "雨",
     .looks_like = "rain",
     .feels_like = "rain",
     .preset_by_day = "Rain",
     .preset_by_night = "Rain",
     .pick_by_day = "Rain",
     .pick_by_night = "RainNight",
     .wetness = 0.75f,
     .rain = 1.0f,
     .draught = {.wind = 1.05f, .billow = 0.15f, .gap_from = 2.5f, .gap_to = 6.0f},
     .fogs_panes = true,
     .wind_heard = 0.5f},
    {.weather = Weather::SNOW,
     .words = "雪",
     .looks_like = "snow",
     .feels_like = "snow",
     .preset_by_day = "Snow",
     .preset_by_night = "Snow",
     .pick_by_day = "Snow",
     .pick_by_night = "SnowNight",
     .wetness = 0.15f,
     .lying_snow = 0.9f,
     .snowfall = 1.0f,
     .draught = {.wind = 0.8f, .billow = 0.1f, .gap_from = 5.0f, .gap_to = 10.0f},
     .fogs_panes = true,
     .house_heard = 0.0f},
};
static_assert(std::ranges::equal(WEATHERS, ALL_WEATHERS, {}, &WeatherRow::weather),
              "each weather has its row, in the order of core/weather.h");

[[nodiscard]] constexpr const WeatherRow& row_of(Weather weather) {
    return WEATHERS[static_cast<std::size_t>(weather)];
}
