#include "sky/sky_state.h"

namespace {

// In the order of their enum.
constexpr std::string_view PHASE_NAMES[]{"night", "dawn", "day", "dusk", "evening"};

}  // namespace

std::string_view name_of(DayPhase phase) {
    return PHASE_NAMES[static_cast<std::size_t>(phase)];
}
