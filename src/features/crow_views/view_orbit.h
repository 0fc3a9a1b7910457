#pragma once

#include <functional>

#include "platform/base/vec.h"

// How an eye goes round what it looks at: along the things in its way, over low ones, into none.
namespace view_orbit {

struct Angles {
    float yaw = 0.0f, pitch = 0.0f;  // radians
};
using Free = std::function<bool(Angles)>;

// As far as a finger gets that leads it by `step`: slower before a thing, and no further.
[[nodiscard]] Angles led(Angles from, Vec2 step, const Free& free);

// The nearest free place at this height: something may have come to where the eye stands.
[[nodiscard]] Angles way_out(Angles from, const Free& free);

}  // namespace view_orbit
