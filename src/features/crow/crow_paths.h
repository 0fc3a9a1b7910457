#pragma once

#include <cmath>

#include "platform/base/numbers.h"
#include "platform/base/vec.h"

// How the crow's moves run through the air: whoever looks for a way and whoever plays the move
// must mean the same line.

inline constexpr float HERE_M = 0.015f;  // a target this near is reached already
inline constexpr float HOPS_ARC_M = 0.06f, HOP_ARC_M = 0.1f;

// `bow`: how far the middle of the way lies off the straight line, above it or aside. Aside it is
// part of a circle: it leaves turned by so much from the straight line, and comes turned as much to
// the other side.
inline float bow_turn(Vec3 from, Vec3 to, Vec3 bow) {
    const Vec3 way = (to - from).flat();
    return 2.0f * std::atan2(2.0f * cross(way, bow).y, dot(way, way));
}
inline Vec3 bowed(Vec3 from, Vec3 to, float t, Vec3 bow) {
    const Vec3 over = lerp(from, to, t) + UP * (bow.y * std::sin(PI * t));
    const float turn = bow_turn(from, to, bow), angle = turn * (2.0f * t - 1.0f);
    if (turn == 0.0f)
        return over;
    const Vec3 ahead = (to - from).flat() / 2.0f, left = cross(UP, ahead);
    return over + ahead * (std::sin(angle) / std::sin(turn) - (2.0f * t - 1.0f)) +
           left * ((std::cos(angle) - std::cos(turn)) / std::sin(turn));
}
inline float bowed_length(Vec3 from, Vec3 to, Vec3 bow) {
    constexpr int PARTS = 16;
    float length = 0.0f;
    for (int i = 0; i < PARTS; ++i)
        length += distance(bowed(from, to, static_cast<float>(i) / PARTS, bow),
                           bowed(from, to, static_cast<float>(i + 1) / PARTS, bow));
    return length;
}
inline Vec3 lifted(Vec3 from, Vec3 to, float t, float arc_m) {
    return bowed(from, to, t, UP * arc_m);
}
inline float flat_distance(Vec3 a, Vec3 b) {
    return distance(a.xz(), b.xz());
}
