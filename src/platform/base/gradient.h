#pragma once

#include <algorithm>
#include <vector>

#include "platform/base/color.h"
#include "platform/base/numbers.h"

// Values along a line from 0 to 1, straight between their stops: sizes over a life, colours
// over a sky. Stops stand in order.
template <typename T>
class Ramp {
public:
    struct Stop {
        float at;
        T value;
    };

    Ramp() = default;
    Ramp(std::initializer_list<Stop> stops) : stops_(stops) {}
    explicit Ramp(std::vector<Stop> stops) : stops_(std::move(stops)) {}

    [[nodiscard]] T at(float t) const {
        if (stops_.empty())
            return T{};
        const auto next = std::upper_bound(stops_.begin(), stops_.end(), t,
                                           [](float x, const Stop& stop) { return x < stop.at; });
        if (next == stops_.begin())
            return next->value;
        if (next == stops_.end())
            return stops_.back().value;
        const Stop& before = *(next - 1);
        return lerp(before.value, next->value, unlerp(before.at, next->at, t));
    }
    [[nodiscard]] const std::vector<Stop>& stops() const { return stops_; }

private:
    std::vector<Stop> stops_;
};

using Gradient = Ramp<Color>;
using Curve = Ramp<float>;
