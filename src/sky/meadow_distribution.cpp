/*
 * Answers where plants grow and how high the ground lies by calculation alone, with no stored
 * state, so the same point gives the same answer on every call. A lattice hash feeds smooth noise,
 * and the noise, sampled at warped points, shapes the densities.
 */
#include "sky/meadow_distribution.h"

#include <cstdint>
#include <iterator>

#include "platform/base/numbers.h"
#include "sky/meadow_grid.h"

namespace meadow {

float hash_value(Vec2 p) {
    // Going through a signed integer lets negative coordinates wrap instead of being undefined.
    // Fractions are cut off, so callers pass whole numbers.
    const auto x = static_cast<std::uint32_t>(static_cast<std::int32_t>(p.x));
    const auto z = static_cast<std::uint32_t>(static_cast<std::int32_t>(p.y));
    std::uint32_t n = (x * 1597334677u) ^ (z * 3812015801u);
    n = (n ^ (n >> 16)) * 2246822519u;
    n = (n ^ (n >> 13)) * 3266489917u;
    return static_cast<float>(static_cast<double>((n ^ (n >> 16)) & 16777215u) / 16777215.0);
}

float noise_value(Vec2 p) {
    const Vec2 cell{std::floor(p.x), std::floor(p.y)}, f = p - cell;
    const auto fade = [](float t) { return t * t * (3.0f - 2.0f * t); };
    const auto corner = [&](float x, float y) { return hash_value(cell + Vec2{x, y}); };
    const float u = fade(f.x);
    return lerp(lerp(corner(0, 0), corner(1, 0), u), lerp(corner(0, 1), corner(1, 1), u),
                fade(f.y));
}

Vec2 warp(Vec2 p) {
    const Vec2 q = p * 0.09f;
    // The two offsets read distant parts of the noise, so that x and z shift independently, by 0
    // to 4.5 each.
    return p + Vec2{noise_value(q + Vec2{17, 8}), noise_value(q + Vec2{3, 21})} * 4.5f;
}

float region_colour(Vec2 p) {
    return noise_value(p * 0.09f);
}

float grass_density(Vec2 p) {
    const Vec2 q = warp(p);
    const float n = noise_value({0.26f * q.x + 0.12f * q.y, 0.48f * q.y - 0.1f * q.x});
    return smoothstep(0.32f, 0.69f, n);
}

float flower_density(Vec2 p) {
    const Vec2 q = warp(p);
    // The ridge is 1 where the noise passes 0.5 and falls to 0 at both ends. A drift starts at
    // 0.82, so it follows the narrow strip where the noise lies between 0.41 and 0.59.
    const float ridge = 1.0f - std::abs(2.0f * noise_value(q * 0.35f) - 1.0f);
    const float drift = smoothstep(0.82f, 0.98f, ridge);
    return drift * drift * smoothstep(0.43f, 0.75f, noise_value(q * 0.14f + Vec2{21, 5}));
}

float raw_height(float x, float z) {
    return -0.18f + 0.06f * std::sin(0.06f * x + 0.1f * z) + 0.045f * std::cos(0.05f * z) +
           0.055f * std::sin(0.025f * x - 0.04f * z);
}

float ground_height(float x, float z) {
    std::size_t i = 0, j = 0;
    // Stopping at the last cell keeps i + 1 in range. For x = 3 the cell is 0 to 6 and u is 0.5.
    // FIELD_ZS falls, hence the turned comparison below; points past the grid are clamped to its
    // edge.
    while (i + 2 < std::size(FIELD_X) && x > FIELD_X[i + 1])
        ++i;
    while (j + 2 < std::size(FIELD_ZS) && z < FIELD_ZS[j + 1])
        ++j;
    const float x0 = FIELD_X[i], x1 = FIELD_X[i + 1], z0 = FIELD_ZS[j], z1 = FIELD_ZS[j + 1];
    const float u = std::clamp(unlerp(x0, x1, x), 0.0f, 1.0f),
                v = std::clamp(unlerp(z0, z1, z), 0.0f, 1.0f);
    const float a = raw_height(x0, z0), b = raw_height(x1, z0), c = raw_height(x0, z1),
                d = raw_height(x1, z1);
    // A cell is two flat triangles that meet on the diagonal from b to c, the same cut that
    // build_ground_round makes.
    return u + v <= 1.0f ? a + (b - a) * u + (c - a) * v
                         : d + (c - d) * (1.0f - u) + (b - d) * (1.0f - v);
}

float house_gap(Vec2 p) {
    const Vec2 out = max(max(HOUSE_FROM - p, p - HOUSE_TO), Vec2{});
    return out.length();
}

}  // namespace meadow
