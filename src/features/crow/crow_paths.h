#pragma once

#include <cmath>

#include "platform/base/numbers.h"
#include "platform/base/vec.h"

// How the crow's moves run through the air: whoever looks for a way and whoever plays the move
// must mean the same line.

inline constexpr float HERE_M = 0.015f;  // a target this near is reached already
inline constexpr float HOPS_ARC_M = 0.06f, HOP_ARC_M = 0.1f;

// `bow`: how far the middle of the way lies off the straight line.
inline Vec3 bowed(Vec3 from, Vec3 to, float t, Vec3 bow) {
    return lerp(from, to, t) + bow * std::sin(PI * t);
}
inline Vec3 lifted(Vec3 from, Vec3 to, float t, float arc_m) {
    return bowed(from, to, t, UP * arc_m);
}
inline float flat_distance(Vec3 a, Vec3 b) {
    return distance(a.xz(), b.xz());
}
