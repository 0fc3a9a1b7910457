#pragma once

#include <string>

#include "platform/base/vec.h"
#include "sky/sky_state.h"

class Lightning;

// The air outdoors and in the sunlight moves on in steps: each one draws the whole window anew.
constexpr double AIR_STEP_S = 0.2;
constexpr double CLOUD_STEP_S = 3.0 * AIR_STEP_S;  // sky, clouds and their shadows, all at once
constexpr double AIR_BEGINS_ANEW_S = 3600.0;       // whole turns of all that drifts
[[nodiscard]] float air_seconds(double step_s = AIR_STEP_S);
[[nodiscard]] float air_pace();      // 1 as a rule
[[nodiscard]] float fall_seconds();  // of rain and snow

// While one exists, the wind is gentler: its steps are as small as ever and come half as often.
class CalmAir {
public:
    CalmAir();
    ~CalmAir();
    CalmAir(const CalmAir&) = delete;
    CalmAir& operator=(const CalmAir&) = delete;
};

// "Sunny", "Sunset", "Rain", "BlueHour", "Snow", "Overcast" or "Night"
[[nodiscard]] std::string preset_of(DayPhase time, Weather weather);

// What it is like outside, for all who look out, listen or talk about it. `OutsideVista` offers it.
class OutsideWeather {
public:
    virtual ~OutsideWeather() = default;

    [[nodiscard]] virtual std::string weather_preset() const = 0;
    [[nodiscard]] virtual Weather weather() const = 0;
    [[nodiscard]] virtual DayPhase time_of_day() const = 0;

    // Smoothed, each from 0 to 1.
    [[nodiscard]] virtual Vec3 weather_mix() const = 0;  // wetness, snow that lies, falling rain
    [[nodiscard]] virtual float heavy_rain() const = 0;  // counts only while it rains
    [[nodiscard]] virtual float night_amount() const = 0;

    [[nodiscard]] virtual Lightning* lightning() = 0;
};
