#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <string_view>

// What the weather can be. All else about it is a row of `sky/weather.h`.
enum class Weather { CLEAR_SKY, OVERCAST, RAIN, SNOW };

// As profiles, topics and switches write it.
[[nodiscard]] constexpr std::string_view name_of(Weather weather) {
    switch (weather) {
        case Weather::CLEAR_SKY:
            return "clear";
        case Weather::OVERCAST:
            return "overcast";
        case Weather::RAIN:
            return "rain";
        case Weather::SNOW:
            return "snow";
    }
    return "";
}

// In the order of the enum: those that have a name.
inline constexpr auto ALL_WEATHERS = [] {
    constexpr std::size_t COUNT = [] {
        std::size_t count = 0;
        while (!name_of(static_cast<Weather>(count)).empty())
            ++count;
        return count;
    }();
    std::array<Weather, COUNT> all{};
    for (std::size_t i = 0; i < COUNT; ++i)
        all[i] = static_cast<Weather>(i);
    return all;
}();

[[nodiscard]] constexpr std::optional<Weather> weather_named(std::string_view name) {
    for (const Weather weather : ALL_WEATHERS)
        if (name == name_of(weather))
            return weather;
    return std::nullopt;
}
