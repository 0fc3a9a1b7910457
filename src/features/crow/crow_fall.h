#pragma once

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/base/vec.h"

// How the crow comes down when nothing holds it any more: faster toward the end, and a little on
// in the direction in which it was swept.
struct CrowFall {
    static constexpr float LONGEST_S = 0.4f, DRIFT = 0.1f, FASTEST = 0.6f;

    Vec3 from, to, drift;
    float seconds = 0.0f;

    static CrowFall between(Vec3 from, Vec3 to, Vec3 speed = {}) {
        const float height = std::max(from.y - to.y, 0.0f);
        Vec3 swept = speed.flat();
        if (const float fast = swept.length(); fast > FASTEST)
            swept *= FASTEST / fast;
        return {from, to, swept * DRIFT,
                std::clamp(std::sqrt(2.0f * height / 9.8f) * 1.6f + 0.08f, 0.14f, LONGEST_S)};
    }

    [[nodiscard]] Vec3 at(float after_s) const {
        const float u = std::clamp(after_s / seconds, 0.0f, 1.0f);
        const Vec3 way = lerp(from, to, 1.0f - (1.0f - u) * (1.0f - u));
        const Vec3 place = way + drift * (std::sin(PI * u) * (1.0f - u));
        return {place.x, lerp(from.y, to.y, u * u), place.z};
    }
};
