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

// The nearest free place at this height.
[[nodiscard]] Angles way_out(Angles from, const Free& free);

// The crow leads the eye into a thing, or a thing comes to where it stands: it walks round, the
// shorter way.
class Evading {
public:
    [[nodiscard]] Angles step(Angles at, Vec3 eye, float dt, const Free& free);

private:
    float look_s_ = 0.0f;  // until it looks again
    Vec3 looked_from_;     // or until it has moved from there
};

}  // namespace view_orbit
