#pragma once

#include "platform/base/color.h"
#include "platform/base/vec.h"
#include "platform/space/space_node.h"

// Light that no lamp gives: the sky's, the window's and what the painted room throws back at
// itself. Linear, as a white surface receives it; every field can be blended.
struct PaintedLight {
    Vec3 sky{0.57f, 0.55f, 0.71f};      // on what faces up
    Vec3 ground{0.56f, 0.41f, 0.33f};   // on what faces down
    Vec3 fill{0.25f, 0.19f, 0.15f};     // from the player's side
    Vec3 window{0.50f, 0.37f, 0.25f};   // stronger the nearer
    Vec3 through{1.40f, 1.04f, 0.60f};  // behind leaves and cloth by the window
    Vec3 bounce{0.264f, 0.170f, 0.105f};
    Vec3 bounce_tilt{-0.12f, 0.25f, -0.30f};  // where in the room there is more of it
    float rim = 0.06f;

    bool operator==(const PaintedLight&) const = default;

    static PaintedLight night();
};
PaintedLight mix(const PaintedLight& from, const PaintedLight& to, float t);

// How light becomes a picture.
struct Environment {
    Color background = BLACK;
    PaintedLight painted;
    Color ambient_color;  // tints the painted light
    float ambient_energy = 1.0f;
    Vec3 window_at{0.0f, 1.5f, -1.0f};
    float window_reach = 2.6f;

    enum class Curve { PAINTED, AGX, LINEAR };
    Curve curve = Curve::PAINTED;
    float exposure = 1.0f;

    bool glow = true;
    float glow_intensity = 0.14f;
    float glow_bloom = 0.0f;  // share of everything that glows, hot or not
    float glow_threshold = 1.15f;

    float far_blur = 1.0f;                            // 0 is sharp
    float far_blur_from = 6.0f, far_blur_to = 30.0f;  // metres

    // Grain that sticks to things near the camera. Programs without it know nothing of it.
    bool film_grain = false;

    bool adjust = false;
    float brightness = 1.0f, contrast = 1.0f, saturation = 1.0f;
    Vec3 dark_tint{0.008f, -0.006f, 0.026f};  // added to the darks and the lights at the end
    Vec3 light_tint{0.012f, -0.001f, -0.020f};

    bool operator==(const Environment&) const = default;
};

// The world's environment is that of the last one that entered the tree.
class EnvironmentNode final : public SpaceNode {
public:
    using SpaceNode::SpaceNode;
    Environment environment;

protected:
    void entered() final;
    void leaving() final;
};
