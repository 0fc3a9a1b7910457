#pragma once

#include <array>
#include <span>
#include <vector>

#include "platform/base/vec.h"

// The inside of a cup: how wide it is at each height, and how much it holds up to there. Metres.
class TeaCupShape {
public:
    // `wall`: {radius, height} from the middle of the bottom upward.
    TeaCupShape(std::span<const Vec2> wall, float full_height);

    [[nodiscard]] float radius_at(float height) const;
    [[nodiscard]] float height_for(float fill) const;  // share of the volume, 0 to 1
    [[nodiscard]] float volume() const { return levels_.back().below; }
    // Where something this wide comes to lie: on the tea, or against the wall above it.
    [[nodiscard]] float resting_height(float radius, float surface) const;

private:
    struct Level {
        float height = 0.0f, below = 0.0f;  // `below`: the volume
    };
    std::vector<Vec2> wall_;
    std::array<Level, 41> levels_;
};
