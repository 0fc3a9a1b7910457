#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "sky/lighting_rig.h"

// A way in which the whole room could look, or one of its weathers.
struct LookStyle {
    std::string_view name;
    ViewLighting::Tuning light;
    float shadow_blur = 1.0f;    // of the sun's shadows
    std::string_view weather{};  // empty: as it is

    static constexpr std::array<std::string_view, 4> ORDER{"base", "A_golden", "B_cel", "C_pastel"};
    [[nodiscard]] static const LookStyle* named(std::string_view name);  // null: none
};
