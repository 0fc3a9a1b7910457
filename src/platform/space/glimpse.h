#pragma once

#include <functional>
#include <limits>
#include <vector>

#include "platform/base/vec.h"

class Material;
class SpaceWorld;
class Visual;

// What a small square of the picture shows, found without drawing it: what lies under a finger and
// close around it. Materials that move points are not followed.
class Glimpse {
public:
    // Says whether a surface hides what lies behind it. Its material may be null.
    using Hides = std::function<bool(const Visual&, const Material*)>;

    struct Sample {
        const Visual* visual = nullptr;                        // null: nothing is there
        float depth = std::numeric_limits<float>::infinity();  // metres in front of the camera
    };

    // `reach` from the middle to each edge, in the screen's units, with so many samples.
    Glimpse(const SpaceWorld& world, Vec2 middle, float reach, int samples, const Hides& hides);

    [[nodiscard]] const Sample& middle() const { return grid_[grid_.size() / 2]; }
    // The samples, and where each lies from the middle.
    template <typename F>
    void each(F&& f) const {
        for (int row = 0; row < side_; ++row)
            for (int column = 0; column < side_; ++column)
                f(grid_[static_cast<std::size_t>(row * side_ + column)],
                  Vec2{static_cast<float>(column - side_ / 2),
                       static_cast<float>(row - side_ / 2)} *
                      step_);
    }

private:
    struct Triangle;
    void cover(const Triangle& triangle, const Visual& visual, bool front, bool back);

    int side_;    // samples in a row, always odd
    float step_;  // between them
    std::vector<Sample> grid_;
};
