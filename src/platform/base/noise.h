#pragma once

#include <cstdint>

#include "platform/base/vec.h"

// Smooth gradient noise, about -1 to 1, zero on whole numbers.
class Noise {
public:
    explicit Noise(std::uint64_t seed = 0);

    [[nodiscard]] float at(Vec2 p) const { return at(Vec3{p.x, p.y, 0.0f}); }
    [[nodiscard]] float at(Vec3 p) const;
    // Several layers, each twice as fine and half as strong.
    [[nodiscard]] float layered(Vec3 p, int octaves) const;
    // The same with sharp crests: 0 in valleys, 1 on ridges.
    [[nodiscard]] float ridged(Vec3 p, int octaves) const;

private:
    std::uint8_t order_[512];
};
