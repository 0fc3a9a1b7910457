/*
 * A colour as four floats, with the arithmetic to mix and scale it. Operators treat alpha like any
 * other channel, while darkened(), lightened() and the sRGB conversions leave it as it is.
 */
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// As authored: sRGB, 0 to 1; channels may go beyond 1 to brighten.
struct Color {
    // A fresh colour is opaque white, not clear; a Gradient without stops therefore yields white.
    float r = 1.0f, g = 1.0f, b = 1.0f, a = 1.0f;

    // 0xRRGGBB
    static constexpr Color hex(std::uint32_t rgb, float alpha = 1.0f) {
        return {static_cast<float>(rgb >> 16 & 255) / 255.0f,
                static_cast<float>(rgb >> 8 & 255) / 255.0f, static_cast<float>(rgb & 255) / 255.0f,
                alpha};
    }
    // "#rgb", "#rrggbb" or "#rrggbbaa", with or without the #; `fallback` (white) for anything
    // else.
    static Color parse(std::string_view text, Color fallback);
    static Color parse(std::string_view text) { return parse(text, Color{1, 1, 1, 1}); }
    static Color hsv(float hue, float saturation, float value, float alpha = 1.0f);

    [[nodiscard]] constexpr Color with_alpha(float alpha) const { return {r, g, b, alpha}; }
    // 0 changes nothing and 1 gives black: 0.8 darkened by 0.25 is 0.6.
    [[nodiscard]] constexpr Color darkened(float by) const {
        return {r * (1 - by), g * (1 - by), b * (1 - by), a};
    }
    // Goes the given share of the way to 1, so 0.6 lightened by 0.5 is 0.8. A channel above 1 is
    // drawn down towards it.
    [[nodiscard]] constexpr Color lightened(float by) const {
        return {r + (1 - r) * by, g + (1 - g) * by, b + (1 - b) * by, a};
    }
    struct Hsv {
        float hue, saturation, value;  // hue runs from 0 to 1
    };
    [[nodiscard]] Hsv to_hsv() const;
    [[nodiscard]] Color to_linear() const;
    [[nodiscard]] Color to_srgb() const;
    [[nodiscard]] std::string to_hex() const;  // "rrggbbaa"
    constexpr bool operator==(const Color&) const = default;
};
// Alpha is added too: two opaque colours give an alpha of 2.
constexpr Color operator+(Color a, Color b) {
    return {a.r + b.r, a.g + b.g, a.b + b.b, a.a + b.a};
}
constexpr Color operator-(Color a, Color b) {
    return {a.r - b.r, a.g - b.g, a.b - b.b, a.a - b.a};
}
constexpr Color operator*(Color a, Color b) {
    return {a.r * b.r, a.g * b.g, a.b * b.b, a.a * b.a};
}
// Fades alpha along with the colour; use darkened() to keep it.
constexpr Color operator*(Color a, float s) {
    return {a.r * s, a.g * s, a.b * s, a.a * s};
}

inline constexpr Color WHITE{1.0f, 1.0f, 1.0f, 1.0f};
inline constexpr Color BLACK{0.0f, 0.0f, 0.0f, 1.0f};
inline constexpr Color CLEAR{0.0f, 0.0f, 0.0f, 0.0f};
