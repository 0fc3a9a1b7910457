/*
 * Turns colours into and out of text, HSV and linear light. Apart from to_hex(), which clamps,
 * channels are not cut to 0..1 on the way out.
 */
#include "platform/base/color.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "platform/base/text.h"

Color Color::parse(std::string_view text, Color fallback) {
    if (text.starts_with('#'))
        text.remove_prefix(1);
    std::uint32_t bits = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), bits, 16);
    // The number must reach the end of the text, so "12345g" falls back rather than being read as
    // far as it goes.
    if (error != std::errc{} || end != text.data() + text.size())
        return fallback;
    switch (text.size()) {
        case 3:
            // Each digit is doubled: "f80" becomes 0xff8800.
            return hex((bits >> 8 & 15) * 0x110000 + (bits >> 4 & 15) * 0x1100 +
                       (bits & 15) * 0x11);
        case 6:
            return hex(bits);
        case 8:
            return hex(bits >> 8, static_cast<float>(bits & 255) / 255.0f);
        default:
            return fallback;
    }
}

Color Color::hsv(float hue, float saturation, float value, float alpha) {
    // Only the fraction of the hue counts, so 1.25 is the same as 0.25 and -0.25 the same as 0.75.
    const float sector = (hue - std::floor(hue)) * 6.0f;
    const auto channel = [&](float shift) {
        const float k = std::fmod(shift + sector, 6.0f);
        // For hue 0, k is 5, 3 and 1; the clamp gives 0, 1 and 1, so at full saturation only red
        // remains.
        return value - value * saturation * std::clamp(std::min(k, 4.0f - k), 0.0f, 1.0f);
    };
    return {channel(5), channel(3), channel(1), alpha};
}

Color::Hsv Color::to_hsv() const {
    const float high = std::max({r, g, b}), low = std::min({r, g, b}), range = high - low;
    float hue = 0.0f;
    if (range > 0.0f) {
        if (high == r)
            hue = std::fmod((g - b) / range + 6.0f, 6.0f);
        else if (high == g)
            hue = (b - r) / range + 2.0f;
        else
            hue = (r - g) / range + 4.0f;
    }
    return {hue / 6.0f, high > 0.0f ? range / high : 0.0f, high};
}

Color Color::to_linear() const {
    const auto linear = [](float c) {
        return c <= 0.04045f ? c / 12.92f : std::pow((c + 0.055f) / 1.055f, 2.4f);
    };
    return {linear(r), linear(g), linear(b), a};
}

Color Color::to_srgb() const {
    const auto curved = [](float c) {
        return c <= 0.0031308f ? c * 12.92f : 1.055f * std::pow(c, 1.0f / 2.4f) - 0.055f;
    };
    return {curved(r), curved(g), curved(b), a};
}

std::string Color::to_hex() const {
    const auto byte = [](float c) {
        // 0.5 becomes 127.5 and rounds to 128, "80".
        return static_cast<unsigned>(std::lround(std::clamp(c, 0.0f, 1.0f) * 255.0f));
    };
    return format("%02x%02x%02x%02x", byte(r), byte(g), byte(b), byte(a));
}
