#include "sky/sky_state.h"

#include <algorithm>

namespace {

// In the order of their enums.
constexpr std::string_view PHASE_NAMES[]{"night", "dawn", "day", "dusk", "evening"};
constexpr std::string_view WEATHER_NAMES[]{"clear", "overcast", "rain", "snow"};

template <typename Value, std::size_t N>
std::optional<Value> named(const std::string_view (&names)[N], std::string_view name) {
    const auto found = std::ranges::find(names, name);
    if (found == std::end(names))
        return std::nullopt;
    return static_cast<Value>(found - names);
}

}  // namespace

std::string_view name_of(DayPhase phase) {
    return PHASE_NAMES[static_cast<std::size_t>(phase)];
}
std::string_view name_of(Weather weather) {
    return WEATHER_NAMES[static_cast<std::size_t>(weather)];
}
std::optional<DayPhase> phase_named(std::string_view name) {
    return named<DayPhase>(PHASE_NAMES, name);
}
std::optional<Weather> weather_named(std::string_view name) {
    return named<Weather>(WEATHER_NAMES, name);
}
