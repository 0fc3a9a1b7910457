/*
 * Turns a cup's wall profile into a table of 41 heights, each with the volume held below it, and
 * answers questions about width and level from the two. The constructor fills the table once;
 * afterwards height_for searches it by volume and resting_height by width, so nothing here changes
 * after construction.
 */
#include "features/tea/tea_cup_shape.h"

#include <algorithm>
#include <cassert>

#include "platform/base/numbers.h"

TeaCupShape::TeaCupShape(std::span<const Vec2> wall, float full_height)
    : wall_(wall.begin(), wall.end()) {
    assert(wall.size() >= 2 && full_height > wall.front().y && "a cup holds something");
    const float bottom = wall_.front().y;
    const float slice = (full_height - bottom) / static_cast<float>(levels_.size() - 1);
    levels_[0] = {bottom, 0.0f};
    for (std::size_t i = 1; i < levels_.size(); ++i) {
        const float height = bottom + slice * static_cast<float>(i);
        // radius_at reads wall_ alone, so it works while the table is half built.
        const float low = radius_at(height - slice), high = radius_at(height);
        levels_[i] = {height, levels_[i - 1].below + PI * (low * low + high * high) * 0.5f * slice};
    }
}

float TeaCupShape::radius_at(float height) const {
    if (height <= wall_.front().y)
        return wall_.front().x;
    for (std::size_t i = 1; i < wall_.size(); ++i) {
        // Arriving here means the height lies above the point before, so the span to interpolate
        // over is never zero.
        if (height <= wall_[i].y)
            return lerp(wall_[i - 1].x, wall_[i].x, unlerp(wall_[i - 1].y, wall_[i].y, height));
    }
    return wall_.back().x;
}

float TeaCupShape::height_for(float fill) const {
    const float wanted = std::clamp(fill, 0.0f, 1.0f) * volume();
    // Volumes never fall from one level to the next, which this search needs.
    const auto at = std::ranges::lower_bound(levels_, wanted, {}, &Level::below);
    if (at == levels_.begin())
        return at->height;
    if (at == levels_.end())
        return levels_.back().height;
    const Level& low = *(at - 1);
    return lerp(low.height, at->height,
                (wanted - low.below) / std::max(at->below - low.below, 1e-9f));
}

float TeaCupShape::resting_height(float radius, float surface) const {
    if (radius_at(surface) >= radius)
        return surface;
    const auto wide = std::ranges::find_if(levels_, [&](const Level& level) {
        return level.height >= surface && radius_at(level.height) >= radius;
    });
    return wide == levels_.end() ? surface : wide->height;
}
