/*
 * Keeps the earth as a grid of cells from dry 0 to wet 1, split along its width into quarters.
 * Drops wet the cells around them, and a quarter that is wet enough is marked filled and stays so
 * until set_all(). Coverage and fullness go by these marks first.
 */
#include "features/garden/wet_soil.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float RADIUS = 7.5f;  // cells that a drop reaches
constexpr float WETS = 0.32f;   // in its middle
constexpr float WET = 0.5f;     // a cell counts from here on
constexpr float FULL = 0.7f;    // and a quarter from this share of them: leaves hide the rest
constexpr float FILLED = 0.75f;
// WIDTH must divide evenly, or the last columns would belong to no quarter.
constexpr int QUARTER = WetSoil::WIDTH / WetSoil::QUARTERS;  // columns

}  // namespace

void WetSoil::set_all(float wetness) {
    std::ranges::fill(cells_, wetness);
    filled_.fill(wetness >= WET);
}

std::vector<int> WetSoil::drop(Vec2 at, float water) {
    const Vec2 middle = at * Vec2{WIDTH, DEPTH};
    // Clipped to the grid, so a drop slightly outside still wets the edge.
    const auto first = [](float x) { return std::max(0, static_cast<int>(x - RADIUS)); };
    const auto last = [](float x, int end) {
        return std::min(end, static_cast<int>(std::ceil(x + RADIUS)));
    };
    for (int y = first(middle.y); y < last(middle.y, DEPTH); ++y) {
        for (int x = first(middle.x); x < last(middle.x, WIDTH); ++x) {
            const Vec2 cell{static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f};
            const float away = distance(cell, middle) / RADIUS;
            float& wet = cells_[static_cast<std::size_t>(y * WIDTH + x)];
            // Adds 0.32 in the middle, 0.24 at half the radius and nothing at the rim, so a middle
            // cell counts as wet after two plain drops.
            if (away < 1.0f)
                wet = std::min(1.0f, wet + water * WETS * (1.0f - away * away));
        }
    }
    std::vector<int> now_full;
    for (int quarter = 0; quarter < QUARTERS; ++quarter) {
        bool& filled = filled_[static_cast<std::size_t>(quarter)];
        // A filled quarter is skipped, so each is reported once.
        if (filled || share(quarter) < FULL)
            continue;
        filled = true;
        now_full.push_back(quarter);
        // Lifts the patches that were missed; wetter cells keep their value.
        for (int y = 0; y < DEPTH; ++y) {
            const auto row = cells_.begin() + y * WIDTH + quarter * QUARTER;
            std::for_each(row, row + QUARTER, [](float& wet) { wet = std::max(wet, FILLED); });
        }
    }
    return now_full;
}

void WetSoil::soak(float share) {
    // Closes a part of what is missing: 0.75 with a share of 0.5 becomes 0.875.
    for (float& wet : cells_)
        wet += (1.0f - wet) * share;
}

float WetSoil::share(int quarter) const {
    std::ptrdiff_t wet = 0;
    for (int y = 0; y < DEPTH; ++y) {
        const auto row = cells_.begin() + y * WIDTH + quarter * QUARTER;
        wet += std::count_if(row, row + QUARTER, [](float cell) { return cell >= WET; });
    }
    return static_cast<float>(wet) / (QUARTER * DEPTH);
}

float WetSoil::coverage() const {
    float sum = 0.0f;
    for (int quarter = 0; quarter < QUARTERS; ++quarter) {
        const bool filled = filled_[static_cast<std::size_t>(quarter)];
        // Measured against FULL, so a quarter with 0.35 of its cells wet counts as half, and there
        // is no jump when it fills.
        sum += filled ? 1.0f : std::min(1.0f, share(quarter) / FULL);
    }
    return sum / QUARTERS;
}

bool WetSoil::full() const {
    return std::ranges::count(filled_, true) == QUARTERS;
}
