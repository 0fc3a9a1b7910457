#include "lookdev/lookdev_styles.h"

#include <algorithm>

namespace {

constexpr LookStyle STYLES[]{
    {"base", {}},
    // Warm evening gold with soft shadows.
    {"A_golden",
     {.exposure = 0.15f,
      .contrast = 1.05f,
      .saturation = 1.08f,
      .warmth = 0.7f,
      .glow = 0.5f,
      .window = 1.25f},
     1.5f},
    // A drawn film: hard edges, strong colours, no glow.
    {"B_cel",
     {.contrast = 1.15f,
      .saturation = 1.15f,
      .far_blur = 0.0f,
      .ambient = 0.85f,
      .fill = 0.5f,
      .window = 1.15f},
     0.2f},
    // Chalk: bright, pale and very soft.
    {"C_pastel",
     {.exposure = 0.3f,
      .contrast = 0.92f,
      .saturation = 0.85f,
      .warmth = 0.2f,
      .glow = 0.3f,
      .ambient = 1.15f,
      .fill = 1.3f,
      .window = 0.8f},
     2.5f},
    {"atm_day", {}, 1.0f, "Sunny"},
    {"atm_sunset", {}, 1.0f, "Sunset"},
    {"atm_rain", {}, 1.0f, "Rain"},
    {"atm_bluehour", {}, 1.0f, "BlueHour"},
    {"atm_night", {}, 1.0f, "Night"},
    {"atm_overcast", {}, 1.0f, "Overcast"},
    {"atm_snow", {}, 1.0f, "Snow"},
};

}  // namespace

const LookStyle* LookStyle::named(std::string_view name) {
    const auto* found = std::ranges::find(STYLES, name, &LookStyle::name);
    return found == std::end(STYLES) ? nullptr : found;
}
