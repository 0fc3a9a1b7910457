/*
 * Gives the painted light of the night, blends two such lights, and enters the node in its world's
 * list while it is in the tree.
 */
#include "platform/space/environment.h"

#include "platform/base/numbers.h"
#include "platform/space/space_world.h"

PaintedLight PaintedLight::night() {
    return {.sky = {0.09f, 0.10f, 0.20f},
            .ground = {0.13f, 0.08f, 0.06f},
            .fill = {0.075f, 0.05f, 0.036f},
            .window = {0.04f, 0.06f, 0.12f},
            .through = {0.03f, 0.05f, 0.10f},
            .bounce = {0.130f, 0.072f, 0.042f},
            .bounce_tilt = {-0.33f, 1.0f, 0.25f},
            .rim = 0.03f};
}

// Goes field by field: a field added to PaintedLight must be added here too, or it comes out at
// its default whatever a and b hold. At t = 0 the result is a, at 1 it is b.
PaintedLight mix(const PaintedLight& a, const PaintedLight& b, float t) {
    return {.sky = lerp(a.sky, b.sky, t),
            .ground = lerp(a.ground, b.ground, t),
            .fill = lerp(a.fill, b.fill, t),
            .window = lerp(a.window, b.window, t),
            .through = lerp(a.through, b.through, t),
            .bounce = lerp(a.bounce, b.bounce, t),
            .bounce_tilt = lerp(a.bounce_tilt, b.bounce_tilt, t),
            .rim = lerp(a.rim, b.rim, t)};
}

void EnvironmentNode::entered() {
    world()->add(*this);
}

void EnvironmentNode::leaving() {
    world()->remove(*this);
}
