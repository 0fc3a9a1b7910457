#pragma once

#include <string>

namespace dialogue {

// What the crow sees out of the window. `OutsideVista` offers it.
class OutsideSky {
public:
    virtual ~OutsideSky() = default;
    [[nodiscard]] virtual std::string weather_preset() const = 0;  // "Sunny", "Rain", "Night" ...
    [[nodiscard]] virtual std::string weather() const = 0;  // "clear", "overcast", "rain", "snow"
    [[nodiscard]] virtual std::string time_of_day() const = 0;  // "dawn", "day", "dusk" ...
};

}  // namespace dialogue
