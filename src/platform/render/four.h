#pragma once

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
