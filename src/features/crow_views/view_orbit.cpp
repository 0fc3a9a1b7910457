/*
 * Moves a view's yaw and pitch through directions that the caller's test calls free or blocked. A
 * drag is slowed near things, cut into small steps and led past or over them; from a blocked
 * start, a sideways search looks for a free yaw instead. Evading runs that search without a drag
 * and keeps the time and place of the last one.
 */
#include "features/crow_views/view_orbit.h"

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"

namespace view_orbit {

namespace {

// Nobody likes to be stopped short.
float slower_at_things(Angles from, float way, const Free& free) {
    constexpr float SOFT = radians(10.0f), SLOWEST = 0.3f;
    if (way == 0.0f)
        return 1.0f;
    // Blocked 3.3 degrees ahead leaves 0.3 of the speed, 6.7 about 0.54, 10 about 0.77.
    for (const float share : {0.33f, 0.67f, 1.0f})
        if (!free({wrap_angle(from.yaw + std::copysign(SOFT * share, way)), from.pitch}))
            return lerp(SLOWEST, 1.0f, share - 0.33f);
    return 1.0f;
}

bool passes_above(Angles from, const Free& free) {
    constexpr float STEP = radians(5.0f), HIGHEST = radians(40.0f);
    for (float pitch = from.pitch + STEP; pitch < HIGHEST; pitch += STEP)
        if (free({from.yaw, pitch}))
            return true;
    return false;
}

// What is blocked one way still goes the other, and past low things the eye goes over them.
Angles one_step(Angles from, Vec2 step, const Free& free) {
    const Angles aside{wrap_angle(from.yaw + step.x), from.pitch};
    const Angles there{aside.yaw, from.pitch + step.y};
    if (free(there))
        return there;
    if (free(aside))
        return aside;
    // If the view is free higher up, below 40 degrees, the sideways drag becomes climb, and yaw
    // waits until the way aside is free.
    const float rise = passes_above(aside, free) ? std::max(step.y, std::abs(step.x)) : step.y;
    const Angles above{from.yaw, from.pitch + rise};
    return free(above) ? above : from;
}

}  // namespace

Angles led(Angles from, Vec2 step, const Free& free) {
    constexpr float STEP = radians(4.0f);  // a quick finger must not leap over a lamp
    if (!free(from))
        return way_out({wrap_angle(from.yaw + step.x), from.pitch + step.y}, free);
    step.x *= slower_at_things(from, step.x, free);
    // After the slowing, 10 degrees make three steps of 3.3.
    const int steps = std::max(1, static_cast<int>(std::ceil(step.length() / STEP)));
    for (int i = 0; i < steps; ++i)
        from = one_step(from, step / static_cast<float>(steps), free);
    return from;
}

Angles way_out(Angles from, const Free& free) {
    constexpr float STEP = radians(10.0f);
    // Tests the start itself first, then 10 degrees further each round, up to 170; with nothing
    // free, the start comes back unchanged.
    for (int i = 0; i <= 17; ++i)
        for (const float way : {STEP, -STEP})
            if (const Angles round{wrap_angle(from.yaw + way * static_cast<float>(i)), from.pitch};
                free(round))
                return round;
    return from;
}

Angles Evading::step(Angles at, Vec3 eye, float dt, const Free& free) {
    constexpr float LOOK_S = 0.3f, MOVED_M = 0.005f;
    // Searches again after 0.3 s, or sooner once the eye is 5 mm from where it last searched.
    if ((look_s_ -= dt) > 0.0f && distance(eye, looked_from_) < MOVED_M)
        return at;
    look_s_ = LOOK_S;
    looked_from_ = eye;
    return way_out(at, free);
}

}  // namespace view_orbit
