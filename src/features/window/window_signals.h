#pragma once

#include <string>

#include "platform/tree/signal.h"

// What the things at the window tell those who go along with them.

// Each curtain, in the group `mossglade_curtain`.
class MovedCurtain {
public:
    virtual ~MovedCurtain() = default;
    [[nodiscard]] virtual float amount() const = 0;  // drawn, 0 to 1
    Signal<float> curtain_moved;
};

// `WeatherDoll`
class WeatherDollWish {
public:
    virtual ~WeatherDollWish() = default;
    Signal<const std::string&> asked;  // the weather it wishes for; "" when it lets the sky be
};
