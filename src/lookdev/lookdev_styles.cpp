/*
 * Holds the table of looks and finds one by its name. A row gives the light, the blur of the sun's
 * shadows, a weather and the parameters to set on named materials; what it leaves out takes the
 * defaults of the struct. The "atm_" rows change the weather alone and are not in ORDER, so they
 * are drawn when a request names them. Names in ORDER must match rows here.
 */
#include "lookdev/lookdev_styles.h"

#include <algorithm>

namespace {

constexpr float INK_M = 0.001f;  // as wide as a pixel on a phone, seen from the seat

const LookStyle STYLES[]{
    {"base", {}},
    // Warm evening gold with soft shadows.
    {"A_golden",
     {.exposure = 0.15f,
      .contrast = 1.05f,
      .saturation = 1.08f,
      .warmth = 0.7f,
      .glow = 0.5f,
      .window = 1.25f},
     1.5f,
     "",
     {{"Desk", "color", Color{0.86f, 0.56f, 0.31f}},
      {"WoodDark", "color", Color{0.47f, 0.27f, 0.15f}},
      {"Wall", "color", Color{0.97f, 0.85f, 0.68f}},
      {"crow", "rim_color", Color{1.0f, 0.7f, 0.45f}},
      {"crow", "rim_strength", 0.5f},
      {"crow", "rim_width", 0.2f},
      {"crow", "band_soft", 0.15f},
      {"crow", "spec_strength", 0.05f},
      {"crow", "width", 2.0f * INK_M, true},
      {"crow", "ink", Color{0.08f, 0.05f, 0.04f}, true}}},
    // A drawn film: hard edges, strong colours, no glow.
    {"B_cel",
     {.contrast = 1.15f,
      .saturation = 1.15f,
      .far_blur = 0.0f,
      .ambient = 0.85f,
      .fill = 0.5f,
      .window = 1.15f},
     0.2f,
     "",
     {{"Desk", "color", Color{0.8f, 0.47f, 0.25f}},
      {"Wall", "color", Color{0.92f, 0.77f, 0.57f}},
      {"crow", "rim_strength", 0.7f},
      {"crow", "rim_width", 0.14f},
      {"crow", "band_soft", 0.005f},
      {"crow", "shadow_soft", 0.05f},
      {"crow", "spec_strength", 0.12f},
      {"crow", "spec_size", 0.02f},
      {"crow", "width", 3.5f * INK_M, true},
      {"crow", "ink", Color{0.03f, 0.02f, 0.02f}, true},
      {"bag", "band_soft", 0.005f},
      {"bag", "shadow_soft", 0.05f},
      {"bag", "width", 3.0f * INK_M, true},
      {"bag_lace", "band_soft", 0.005f},
      {"bag_lace", "shadow_soft", 0.05f}}},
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
     2.5f,
     "",
     {{"Desk", "color", Color{0.9f, 0.74f, 0.55f}},
      {"WoodDark", "color", Color{0.6f, 0.45f, 0.33f}},
      {"Wall", "color", Color{1.0f, 0.94f, 0.85f}},
      {"crow", "color", Color{0.52f, 0.5f, 0.55f}},
      {"crow", "rim_color", Color{1.0f, 0.85f, 0.7f}},
      {"crow", "rim_strength", 0.3f},
      {"crow", "rim_width", 0.22f},
      {"crow", "band_soft", 0.3f},
      {"crow", "width", 1.5f * INK_M, true},
      {"crow", "ink", Color{0.12f, 0.09f, 0.08f}, true}}},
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
    // Names match exactly, capitals included: "a_golden" finds nothing. Of two rows with one name
    // the first would win.
    const auto* found = std::ranges::find(STYLES, name, &LookStyle::name);
    // The pointer leads into the table, which lives as long as the program; the caller does not
    // own it.
    return found == std::end(STYLES) ? nullptr : found;
}
