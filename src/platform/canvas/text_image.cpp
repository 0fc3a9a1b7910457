/*
 * Paints a finished layout into an image of its own, one glyph after the other, by blending each
 * glyph's coverage over what is there. The outline is a complete pass of grown glyphs beneath the
 * pass of the letters. Colours are stored unmultiplied by alpha.
 */
#include "platform/canvas/text_image.h"

#include <algorithm>
#include <cmath>

#include "platform/canvas/glyph_atlas.h"

namespace {

void lay_over(Image& image, const Coverage& sign, Vec2 pen, Color color) {
    const float channels[3] = {color.r * 255.0f, color.g * 255.0f, color.b * 255.0f};
    const int left = static_cast<int>(std::lround(pen.x)) + sign.left;
    const int top = static_cast<int>(std::lround(pen.y)) + sign.top;
    // The bounds keep to the part of the sign that lies on the image: with `left` at -3 the first
    // three columns are skipped.
    for (int y = std::max(0, -top); y < std::min(sign.height, image.height - top); ++y) {
        for (int x = std::max(0, -left); x < std::min(sign.width, image.width - left); ++x) {
            const float over =
                static_cast<float>(sign.pixels[static_cast<std::size_t>(y) * sign.width + x]) /
                255.0f * color.a;
            // Also keeps `alpha` above 0 for the division below.
            if (over <= 0.0f)
                continue;
            std::uint8_t* pixel = image.at(left + x, top + y);
            const float under = static_cast<float>(pixel[3]) / 255.0f * (1.0f - over);
            const float alpha = over + under;
            for (int c = 0; c < 3; ++c)
                pixel[c] = static_cast<std::uint8_t>(std::clamp(
                    (channels[c] * over + static_cast<float>(pixel[c]) * under) / alpha + 0.5f,
                    0.0f, 255.0f));
            pixel[3] = static_cast<std::uint8_t>(alpha * 255.0f + 0.5f);
        }
    }
}

}  // namespace

TextImage paint_text(const TextLayout& text, float scale, const TextPaint& paint) {
    TextImage result;
    // The outline in whole pixels and two to spare: 1.5 units at scale 2 give 5 on each side.
    result.margin_px = std::ceil(paint.outline * scale) + 2.0f;
    const Vec2 size = text.size() * scale + Vec2{2.0f, 2.0f} * result.margin_px;
    result.image = Image(static_cast<int>(std::ceil(size.x)), static_cast<int>(std::ceil(size.y)));
    // Clear pixels carry the colour of their neighbours, so that no edge turns dark when it
    // shrinks.
    const Color rim = paint.outline > 0.0f ? paint.outline_color : paint.color;
    for (std::size_t i = 0; i < result.image.pixels.size(); i += 4) {
        const float channels[3] = {rim.r, rim.g, rim.b};
        for (int c = 0; c < 3; ++c)
            result.image.pixels[i + c] =
                static_cast<std::uint8_t>(std::clamp(channels[c], 0.0f, 1.0f) * 255.0f);
    }
    const auto pass = [&](float grow, Color color) {
        for (const TextLayout::Glyph& glyph : text.glyphs()) {
            const Coverage sign =
                paint_glyph(*glyph.font, glyph.id, {glyph.size * scale, grow * scale, 0.0f, 0});
            lay_over(result.image, sign,
                     glyph.place * scale + Vec2{result.margin_px, result.margin_px}, color);
        }
    };
    // The outline of all glyphs comes before any letter; glyph by glyph, an outline would cover
    // the edge of the letter before it.
    if (paint.outline > 0.0f)
        pass(paint.outline, paint.outline_color);
    pass(0.0f, paint.color);
    return result;
}
