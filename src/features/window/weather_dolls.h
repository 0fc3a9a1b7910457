#pragma once

#include <string>
#include <vector>

#include "platform/base/vec.h"

// A doll by the window that asks for a weather.
struct WeatherDollKind {
    const char* id;
    const char* name;
    const char* model;
    std::vector<std::string> wishes;  // as it cycles through them; the empty one lets the sky be
    std::vector<std::string> words;   // for each wish
    std::string upside_down;          // the wish for which it hangs on its feet
    Vec3 hangs_at;                    // the end of its cord, in the room
};

inline const std::vector<WeatherDollKind> WEATHER_DOLLS{
    {"weather_doll",
     "晴天娃娃",
     "assets/generated/play_toys/weather_doll",
     {"", "clear", "rain"},
     {"随它去", "明天…不，现在就晴吧", "下点雨吧"},
     "rain",
     {0.62f, 2.6f, -0.93f}},
};
