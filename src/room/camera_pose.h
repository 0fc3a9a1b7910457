#pragma once

#include "platform/base/vec.h"

// Where a camera stands, what it looks at and through which lens. The horizon is level.
struct CameraPose {
    Vec3 eye, look;
    float fov = 50.0f;  // degrees, vertical
    // What the picture is about: a way there or away goes round it and keeps it in sight.
    Vec3 subject = Vec3::none();

    // Where a point appears, to the right and up from the middle: 1 is the picture's upper edge.
    [[nodiscard]] Vec2 seen(Vec3 point) const;
};

// Of one move, at its fastest.
struct CameraPace {
    float least_s = 0.6f;
    float m_per_s = 3.0f;
    float deg_per_s = 90.0f;
};
