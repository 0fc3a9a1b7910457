#pragma once

#include <cstdint>

#include "platform/base/box.h"

// Four numbers that the processor works on at once, for what is asked of thousands of points.
using Four = float __attribute__((vector_size(16)));

inline Four least(Four a, Four b) {
    return a < b ? a : b;
}
inline Four most(Four a, Four b) {
    return a > b ? a : b;
}
inline Box box_between(Four low, Four high) {
    return {{low[0], low[1], low[2]}, {high[0], high[1], high[2]}};
}

struct FourColumns {
    Four x{}, y{}, z{}, w{};

    FourColumns() = default;
    explicit FourColumns(const Mat4& m)
        : x{m.x.x, m.x.y, m.x.z, m.x.w},
          y{m.y.x, m.y.y, m.y.z, m.y.w},
          z{m.z.x, m.z.y, m.z.z, m.z.w},
          w{m.w.x, m.w.y, m.w.z, m.w.w} {}
    Four operator*(Vec3 p) const { return x * p.x + y * p.y + z * p.z + w; }
};

// What a comparison of them answers: all bits of a number, or none.
using FourFlags = std::int32_t __attribute__((vector_size(16)));

struct FourPoints {
    Four x{}, y{}, z{};

    explicit FourPoints(Vec3 all) : x(Four{} + all.x), y(Four{} + all.y), z(Four{} + all.z) {}
    FourPoints(Four a, Four b, Four c, Four d)
        : x{a[0], b[0], c[0], d[0]}, y{a[1], b[1], c[1], d[1]}, z{a[2], b[2], c[2], d[2]} {}
    FourPoints(Four all_x, Four all_y, Four all_z) : x(all_x), y(all_y), z(all_z) {}
    FourPoints operator-(const FourPoints& b) const { return {x - b.x, y - b.y, z - b.z}; }
};
inline Four dot(const FourPoints& a, const FourPoints& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline FourPoints cross(const FourPoints& a, const FourPoints& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
