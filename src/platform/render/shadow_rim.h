#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/base/box.h"

// How the shadows of what moves close by change in a lamp's map, texel by texel. Inside it stays as
// dark as it was, and only their rims are drawn again.
class ShadowRim {
public:
    // What throws one. All places are as the lamp sees them, between -1 and 1.
    struct Shape {
        const std::vector<std::uint32_t>& triangles;
        std::vector<Vec3> points;
    };
    // All that do now; what did so the last time is known. Programs look so many texels aside.
    void follow(int map_size, int soft, std::span<const Shape> shapes);

    // Whether light may have come there or gone.
    [[nodiscard]] bool falls_on(const Box& place) const;
    [[nodiscard]] std::vector<Box> where() const;  // that is so, coarsely

private:
    struct Picture {  // of what they fill of the map
        static constexpr int NOWHERE = 1 << 20;
        int left = NOWHERE, low = NOWHERE, right = 0, high = 0;  // texels, the far edges excluded
        std::vector<float> depth;                                // 1: nothing is there
        bool cut_off = false;  // the map ends within a triangle, and nobody knows what is seen

        [[nodiscard]] float at(int x, int y) const;
    };
    struct Depths {
        float near = 1.0f, far = -1.0f;

        void add(Depths more) {
            near = std::min(near, more.near);
            far = std::max(far, more.far);
        }
    };
    // How many texels are set in any rectangle.
    struct Count {
        int width = 0;
        std::vector<int> sums;

        template <typename Set>
        void count(int across, int up, const Set& set);
        [[nodiscard]] int in(int left, int low, int right, int high) const;
    };
    static constexpr int CELL = 8;  // texels

    static Picture draw(int map_size, std::span<const Shape> shapes);
    static void draw(int map_size, Vec3 a, Vec3 b, Vec3 c, Picture& picture);

    Picture before_, now_;
    int map_size_ = 0;
    int left_ = 0, low_ = 0, width_ = 0, height_ = 0;  // texels that may have changed
    Count moved_, rim_;
    int across_ = 0;              // cells
    std::vector<Depths> depths_;  // of what a place in each cell may lie behind
};
