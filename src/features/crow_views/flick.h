/*
 * Keeps the turning speed of a dragged view: drag measures it, let_go tells when the finger rests
 * or has gone, and slow wears it down to a stop.
 */
#pragma once

#include <cmath>

#include "platform/base/numbers.h"
#include "platform/base/vec.h"

// A view that a finger has flicked turns on by itself, slower and slower.
struct Flick {
    Vec2 spin;  // radians per second

    void drag(Vec2 step, double now_s) {
        constexpr float LONGEST_GAP_S = 0.1f;
        const auto gap = static_cast<float>(now_s - last_drag_s_);
        const bool first = last_drag_s_ < 0.0;
        // After a pause the old speed no longer counts. From rest, 0.02 radians in 0.01 s give 1
        // radian per second.
        if (first || gap > 0.0f)
            spin = first || gap >= LONGEST_GAP_S ? Vec2{} : lerp(spin, step / gap, 0.5f);
        last_drag_s_ = now_s;
    }
    [[nodiscard]] bool let_go(double now_s) const {
        constexpr double HOLD_S = 0.06;
        return now_s - last_drag_s_ > HOLD_S;
    }
    void slow(float dt) {
        constexpr float FRICTION = 6.0f, SLOWEST = 0.02f;
        spin = spin * std::exp(-FRICTION * dt);
        if (spin.length() < SLOWEST)
            spin = {};
    }

private:
    double last_drag_s_ = -1.0;
};
