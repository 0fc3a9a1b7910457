#pragma once

#include <algorithm>
#include <cstddef>
#include <span>

#include "platform/base/box.h"

struct Triangle {
    std::size_t first;  // index
    Vec3 middle;
};

// Halves them across their longest side until each piece has at most so many.
template <typename Use>
void each_piece(std::span<Triangle> triangles, std::size_t most, const Use& use) {
    if (triangles.size() <= most) {
        // In their old order neighbours share their points sooner.
        std::ranges::sort(triangles, {}, &Triangle::first);
        return use(triangles);
    }
    Box box;
    for (const Triangle& triangle : triangles)
        box.add(triangle.middle);
    const Vec3 size = box.size();
    const int side = size.x >= std::max(size.y, size.z) ? 0 : size.y >= size.z ? 1 : 2;
    const auto half = triangles.begin() + static_cast<std::ptrdiff_t>(triangles.size() / 2);
    std::ranges::nth_element(triangles, half, {},
                             [side](const Triangle& triangle) { return triangle.middle[side]; });
    each_piece(std::span(triangles.begin(), half), most, use);
    each_piece(std::span(half, triangles.end()), most, use);
}
