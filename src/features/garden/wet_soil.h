#pragma once

#include <array>
#include <cstddef>
#include <vector>

#include "platform/base/vec.h"

// How wet the earth in the planter is, 0 to 1 a cell. It is judged in four quarters along its
// width: one that is nearly full counts as full.
class WetSoil final {
public:
    static constexpr int WIDTH = 128, DEPTH = 32, QUARTERS = 4;

    void set_all(float wetness);
    // Wets the cells around a place, in shares of the bed. The quarters that this has filled.
    std::vector<int> drop(Vec2 at, float water = 1.0f);
    void soak(float share);  // every cell goes so far toward 1

    [[nodiscard]] float coverage() const;  // 0 to 1
    [[nodiscard]] bool full() const;
    [[nodiscard]] const std::vector<float>& cells() const { return cells_; }  // row by row

private:
    [[nodiscard]] float share(int quarter) const;  // of its cells that are wet

    std::vector<float> cells_ = std::vector<float>(std::size_t{WIDTH} * DEPTH);
    std::array<bool, QUARTERS> filled_{};
};
