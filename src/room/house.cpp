/*
 * Tests straight lines against the boxes of the room and its window, either for crossing the front
 * wall or, in small steps, for how far they stay clear.
 */
#include "room/house.h"

#include <algorithm>
#include <array>

#include "platform/base/numbers.h"

bool House::hides(Vec3 from, Vec3 to) {
    return std::ranges::any_of(std::array{WINDOW.min.z, WINDOW.max.z}, [&](float face) {
        // Both ends on one side, or one on the face itself, means no crossing. This also keeps the
        // division below from meeting zero.
        if ((from.z - face) * (to.z - face) >= 0.0f)
            return false;
        const Vec3 at = lerp(from, to, (face - from.z) / (to.z - from.z));
        return at.x < WINDOW.min.x || at.x > WINDOW.max.x || at.y < WINDOW.min.y ||
               at.y > WINDOW.max.y;
    });
}

float House::way_m(Vec3 from, Vec3 to) {
    constexpr float STEP_M = 0.02f, LENS_M = 0.07f, SILL_M = 0.04f;  // what lies on it
    const auto open = [](Vec3 at) {
        const Box room = ROOM.grown(-LENS_M), window = WINDOW.grown(-LENS_M);
        const bool in_opening = at.x > window.min.x && at.x < window.max.x &&
                                at.y > WINDOW.min.y + SILL_M && at.y < window.max.y;
        return at.z < WINDOW.min.z - LENS_M || room.contains(at) ||
               (in_opening && at.z < ROOM.min.z + LENS_M);
    };
    const float far = distance(from, to);
    const int steps = static_cast<int>(far / STEP_M);
    // The answer is the last open step: blocked at i = 5, it is 4 * 0.02 = 0.08 m. Equal points
    // give no steps and return 0.
    for (int i = 1; i <= steps; ++i) {
        const float share = static_cast<float>(i) * STEP_M / far;
        if (!open(lerp(from, to, share)))
            return static_cast<float>(i - 1) * STEP_M;
    }
    return far;
}
