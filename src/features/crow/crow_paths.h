#pragma once

#include <cmath>

#include "platform/base/numbers.h"
#include "platform/base/vec.h"

// How the crow's moves run through the air: whoever looks for a way and whoever plays the move
// must mean the same line.

inline constexpr float HERE_M = 0.015f;  // a target this near is reached already
inline constexpr float HOPS_ARC_M = 0.06f, HOP_ARC_M = 0.1f;

inline Vec3 lifted(Vec3 from, Vec3 to, float t, float arc_m) {
    return lerp(from, to, t) + UP * (std::sin(PI * t) * arc_m);
}
inline float flat_distance(Vec3 a, Vec3 b) {
    return distance(a.xz(), b.xz());
}
