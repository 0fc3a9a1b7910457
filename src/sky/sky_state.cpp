#include "sky/sky_state.h"

#include <algorithm>

namespace {

// In the order of their enum.
constexpr std::string_view PHASE_NAMES[]{"night", "dawn", "day", "dusk", "evening"};

}  // namespace

std::string_view name_of(DayPhase phase) {
    return PHASE_NAMES[static_cast<std::size_t>(phase)];
}

std::optional<DayPhase> phase_named(std::string_view name) {
    const auto* found = std::ranges::find(PHASE_NAMES, name);
    if (found == std::end(PHASE_NAMES))
        return std::nullopt;
    return static_cast<DayPhase>(found - PHASE_NAMES);
}
