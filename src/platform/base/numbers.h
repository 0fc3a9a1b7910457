#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

inline constexpr float PI = std::numbers::pi_v<float>;
inline constexpr float TAU = 2.0f * PI;

constexpr float radians(float degrees) {
    return degrees * (PI / 180.0f);
}
constexpr float degrees(float radians) {
    return radians * (180.0f / PI);
}

// Works for numbers, vectors and colours.
template <typename T>
constexpr T lerp(const T& from, const T& to, float t) {
    return from + (to - from) * t;
}

// Where `x` lies between `from` (0) and `to` (1), without limits.
constexpr float unlerp(float from, float to, float x) {
    return (x - from) / (to - from);
}

constexpr float smoothstep(float from, float to, float x) {
    if (from == to)
        return x < from ? 0.0f : 1.0f;
    const float t = std::clamp((x - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3.0f - 2.0f * t);
}

// Moves by at most `step` and never past the target.
constexpr float move_toward(float from, float to, float step) {
    return from < to ? std::min(from + step, to) : std::max(from - step, to);
}

// The share of the way to its target that a smoothed value covers in `dt` seconds: the same
// motion at every frame rate.
inline float smooth_weight(float rate_per_s, double dt) {
    return 1.0f - std::exp(-rate_per_s * static_cast<float>(dt));
}

// An angle within half a turn either way.
inline float wrap_angle(float angle) {
    return std::remainder(angle, TAU);
}

// 1e-5, in absolute terms up to 1 and relative above.
inline bool nearly(double a, double b) {
    return std::abs(a - b) <= 1e-5 * std::max({1.0, std::abs(a), std::abs(b)});
}
