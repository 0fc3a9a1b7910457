#pragma once

#include "core/setting.h"
#include "platform/base/box.h"

// How much room the crow takes, standing at a point or passing through it, for a crow of a scale.
struct CrowBoxes {
    static constexpr float NOMINAL_SCALE = 0.65f;

    Vec3 ratio = Vec3::all(1.0f);  // its scale against the nominal one
    static CrowBoxes of_scale(Vec3 scale) { return {scale / NOMINAL_SCALE}; }

    [[nodiscard]] Box standing(Vec3 at) const {
        return Box::at(at + Vec3{-0.09f, 0.006f, -0.085f} * ratio,
                       Vec3{0.18f, 0.28f, 0.17f} * ratio);
    }
    [[nodiscard]] Box feet(Vec3 at) const {
        return Box::at(at + Vec3{-0.04f, 0.004f, -0.03f} * ratio,
                       Vec3{0.08f, 0.03f, 0.06f} * ratio);
    }
    [[nodiscard]] Box walking(Vec3 at) const { return passing(at, {0.18f, 0.28f, 0.17f}); }
    [[nodiscard]] Box flying(Vec3 at) const { return passing(at, {0.5f, 0.34f, 0.28f}); }

    // Only its feet count for where it may stand; its tail may hang over a book.
    static constexpr Setting<bool> STAND_BY_FEET{"crow", "stand_by_feet", true};

private:
    [[nodiscard]] Box passing(Vec3 at, Vec3 nominal) const {
        const Vec3 size = nominal * ratio;
        return Box::at(at + Vec3{-size.x / 2, 0.006f, -size.z / 2}, size);
    }
};
