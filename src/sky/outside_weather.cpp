#include "sky/outside_weather.h"

#include <cmath>

#include "platform/device/clock.h"
#include "sky/weather.h"

namespace {

constexpr double CALM = 0.5;                // of the usual pace
constexpr double FALL_STEP_S = 1.0 / 15.0;  // as drawn films have it
constexpr double EARLY_S = 0.001;  // a frame that comes a little early still begins its step

double now_s() {
    return static_cast<double>(Clock::ticks_us()) * 1e-6;
}

int calm_winds = 0;
// The air's own time stands still or runs on, and never jumps.
struct Pace {
    double from_s = 0.0, air_s = 0.0, speed = 1.0;

    [[nodiscard]] double air(double now) const { return air_s + (now - from_s) * speed; }
    // It goes on from a whole step: its steps come together with all else that moves slowly.
    void change(double to) {
        const double now = now_s();
        *this = {whole(now), whole(air(now)), to};
    }
    [[nodiscard]] static double whole(double seconds) {
        return std::floor((seconds + EARLY_S) / AIR_STEP_S) * AIR_STEP_S;
    }
} pace;

float step_of(double seconds, double step_s) {
    return static_cast<float>(
        std::fmod(std::floor((seconds + EARLY_S) / step_s) * step_s, AIR_BEGINS_ANEW_S));
}

}  // namespace

float air_seconds(double step_s) {
    return step_of(pace.air(now_s()), step_s);
}

float air_pace() {
    return static_cast<float>(pace.speed);
}

float fall_seconds() {
    return step_of(now_s(), FALL_STEP_S);
}

CalmAir::CalmAir() {
    if (++calm_winds == 1)
        pace.change(CALM);
}

CalmAir::~CalmAir() {
    if (--calm_winds == 0)
        pace.change(1.0);
}

std::string preset_of(DayPhase time, Weather weather) {
    const bool dark = time == DayPhase::EVENING || time == DayPhase::NIGHT;
    const WeatherRow& row = row_of(weather);
    if (const char* preset = dark ? row.preset_by_night : row.preset_by_day)
        return preset;
    switch (time) {
        case DayPhase::DAWN:
        case DayPhase::EVENING:
            return "BlueHour";
        case DayPhase::DUSK:
            return "Sunset";
        case DayPhase::NIGHT:
            return "Night";
        case DayPhase::DAY:
            break;
    }
    return "Sunny";
}
