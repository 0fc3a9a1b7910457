#include "sky/outside_weather.h"

#include <cmath>

#include "platform/device/clock.h"

float air_seconds(double step_s) {
    constexpr double HOUR_S = 3600.0;
    constexpr double EARLY_S = 0.001;  // a frame that comes a little early still begins its step
    const double now = static_cast<double>(Clock::ticks_us()) * 1e-6 + EARLY_S;
    return static_cast<float>(std::fmod(std::floor(now / step_s) * step_s, HOUR_S));
}
