#pragma once

#include "platform/base/box.h"

// The house round the room: its inside, and the opening that the window fills.
struct House {
    static constexpr Box ROOM{{-1.849f, 0.0f, -0.79f}, {1.849f, 3.3f, 2.37f}},
        WINDOW{{-1.43f, 0.88f, -1.2f}, {1.43f, 2.62f, -0.8f}};

    // Whether the front wall stands between two points.
    [[nodiscard]] static bool hides(Vec3 from, Vec3 to);
    // How far one comes from `from` towards `to` before a wall is in the way.
    [[nodiscard]] static float way_m(Vec3 from, Vec3 to);
};
