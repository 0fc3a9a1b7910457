/*
 * Turns a seed into a shuffled table of the numbers 0 to 255 and reads smooth noise from it. A
 * point falls into a cell of whole-number corners; the table gives each corner a slope, and the
 * eight slopes are blended by where the point lies. The layered and ridged sums call that step at
 * doubling scales. After the constructor the table is just read, so equal seeds give equal noise.
 */
#include "platform/base/noise.h"

#include <numeric>
#include <span>

#include "platform/base/numbers.h"
#include "platform/base/random.h"

Noise::Noise(std::uint64_t seed) {
    std::iota(order_, order_ + 256, std::uint8_t{0});
    Random random(seed);
    std::span<std::uint8_t> first(order_, 256);
    random.shuffle(first);
    // The second copy spares a wrap in the nested lookups: the largest index is 255 + 255 + 1 =
    // 511.
    std::copy_n(order_, 256, order_ + 256);
}

float Noise::at(Vec3 p) const {
    const auto fade = [](float t) { return t * t * t * (t * (t * 6 - 15) + 10); };
    const auto slope = [](int hash, Vec3 d) {  // one of twelve edges of a cube
        // Sixteen values share twelve edges, so 12 to 15 repeat four of them: 12 gives y + x, as 0
        // does.
        const int h = hash & 15;
        const float u = h < 8 ? d.x : d.y, v = h < 4 ? d.y : h == 12 || h == 14 ? d.x : d.z;
        return ((h & 1) ? -u : u) + ((h & 2) ? -v : v);
    };
    const Vec3 cell{std::floor(p.x), std::floor(p.y), std::floor(p.z)}, f = p - cell;
    // The mask also wraps negative cells, -1 to 255, so the pattern repeats after 256 units along
    // each axis.
    const int x = static_cast<int>(cell.x) & 255, y = static_cast<int>(cell.y) & 255,
              z = static_cast<int>(cell.z) & 255;
    float corner[8];
    for (int i = 0; i < 8; ++i) {
        const int dx = i & 1, dy = i >> 1 & 1, dz = i >> 2;
        const int hash = order_[order_[order_[x + dx] + y + dy] + z + dz];
        corner[i] = slope(hash, f - Vec3{float(dx), float(dy), float(dz)});
    }
    const float u = fade(f.x), v = fade(f.y), w = fade(f.z);
    const float near = lerp(lerp(corner[0], corner[1], u), lerp(corner[2], corner[3], u), v);
    const float far = lerp(lerp(corner[4], corner[5], u), lerp(corner[6], corner[7], u), v);
    return lerp(near, far, w);
}

float Noise::layered(Vec3 p, int octaves) const {
    float sum = 0.0f, share = 1.0f, total = 0.0f;
    for (int i = 0; i < octaves; ++i, p *= 2.0f, share *= 0.5f) {
        sum += at(p) * share;
        total += share;
    }
    // Dividing by the summed shares, 1.75 for three octaves, keeps the range of a single layer;
    // without octaves the result is 0.
    return total > 0.0f ? sum / total : 0.0f;
}

float Noise::ridged(Vec3 p, int octaves) const {
    float sum = 0.0f, share = 1.0f, total = 0.0f;
    for (int i = 0; i < octaves; ++i, p *= 2.0f, share *= 0.5f) {
        const float crest = 1.0f - std::abs(at(p));
        sum += crest * crest * share;
        total += share;
    }
    return total > 0.0f ? sum / total : 0.0f;
}
