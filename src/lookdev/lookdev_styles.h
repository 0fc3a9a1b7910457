#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "platform/space/material.h"
#include "sky/lighting_rig.h"

// A way in which the whole room could look, or one of its weathers.
struct LookStyle {
    std::string_view name;
    ViewLighting::Tuning light;
    float shadow_blur = 1.0f;    // of the sun's shadows
    std::string_view weather{};  // empty: as it is

    // What everything of one material wears, by the name that the models give it.
    struct Paint {
        std::string_view material, parameter;
        Parameter value;
        bool outline = false;  // of the line drawn round it
    };
    std::vector<Paint> paints{};

    static constexpr std::array<std::string_view, 4> ORDER{"base", "A_golden", "B_cel", "C_pastel"};
    [[nodiscard]] static const LookStyle* named(std::string_view name);  // null: none
};
