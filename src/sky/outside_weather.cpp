#include "sky/outside_weather.h"

#include <cmath>

#include "platform/device/clock.h"

float air_seconds(double step_s) {
    constexpr double HOUR_S = 3600.0;
    const double now = static_cast<double>(Clock::ticks_us()) * 1e-6;
    return static_cast<float>(std::fmod(std::floor(now / step_s) * step_s, HOUR_S));
}
