#pragma once

#include <string>
#include <vector>

// A doll by the window that asks for a weather.
struct WeatherDollKind {
    const char* id;
    const char* name;
    const char* model;
    std::vector<std::string> wishes;  // as it cycles through them; the empty one lets the sky be
};

inline const std::vector<WeatherDollKind> WEATHER_DOLLS{
    {"weather_doll", "晴天娃娃", "assets/generated/play_toys/weather_doll", {"", "clear", "rain"}},
};
