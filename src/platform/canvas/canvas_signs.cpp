/*
 * Draws text and icons as quads of coverage from a shared atlas, coloured through their vertices.
 * For each sign the size in pixels is worked out first, then the atlas is asked for a picture of
 * that look, and the place it returns gives both the quad and its texture coordinates. Where the
 * control is neither turned nor scaled, signs are moved onto the pixel grid to stay sharp. Shadows
 * and outlines take the same path as the signs themselves, only with a fatter or softer look.
 */
#include <algorithm>
#include <cmath>

#include "platform/canvas/canvas.h"
#include "platform/canvas/glyph_atlas.h"

// Text and icons: each sign is a rectangle cut from the atlas.

void Canvas::stamp_icon(const Icon& icon, const Rect& box, Color color, IconLook look) {
    const State& state = now();
    const float fit = std::min(box.size.x / icon.grid().x, box.size.y / icon.grid().y);
    float side = fit * state.scale;  // pixels for one unit of its grid
    side = paint_size(side);
    const Vec2 wanted = icon.grid() * side;
    // Leaves room for the pen and the blur on both sides. `grow_px` and `blur_px` are still in
    // units of the control here and become pixels of the picture only below.
    const float most = static_cast<float>(GlyphAtlas::SIDE) - 2.0f -
                       2.0f * (look.grow_px + 2.0f * look.blur_px) * state.scale;
    const float less = std::min(1.0f, most / std::max(wanted.x, wanted.y));
    look.size_px = {std::max(1.0f, std::round(wanted.x * less)),
                    std::max(1.0f, std::round(wanted.y * less))};
    // With a 24 unit box, a 16 unit grid, scale 2 and an exact paint size: fit is 1.5, side 3, the
    // picture 48 px, and this 2.
    const float pixels = side / fit * less;  // for one unit of the control
    look.grow_px *= pixels;
    look.blur_px *= pixels;

    const auto part = [](float value, int shift) {
        return static_cast<std::uint64_t>(std::lround(value)) << shift;
    };
    // Width and height have 12 bits each, so a value of 4096 would run into the next field. Grow
    // and blur count in quarters of a pixel. The colour stays out, so one picture serves different
    // tints.
    const std::uint64_t key = part(look.size_px.x, 0) | part(look.size_px.y, 12) |
                              part(static_cast<float>(look.layer), 24) |
                              part(look.grow_px * 4.0f, 32) | part(look.blur_px * 4.0f, 44);
    const GlyphAtlas::Place* at =
        GlyphAtlas::shared().shape(icon.id(), key, [&] { return paint_icon(icon, look); });
    if (!at || at->empty())
        return;

    Vec2 corner = box.center() - icon.grid() * fit * 0.5f;
    Vec2 unit = icon.grid() * fit / look.size_px;  // of the control, for one pixel of the picture
    // A corner on whole pixels and one target pixel for each pixel of the picture avoid blurring.
    // A picture that had to shrink keeps the stretched unit, so that it still fills its box.
    if (state.upright) {
        const Vec2 px = state.to_pixels * corner;
        corner = state.to_pixels.inverse() * Vec2{std::round(px.x), std::round(px.y)};
        if (less == 1.0f)
            unit = {1.0f / state.to_pixels.x.x, 1.0f / state.to_pixels.y.y};
    }
    const Vec2 a = corner + Vec2{static_cast<float>(at->left), static_cast<float>(at->top)} * unit;
    const Vec2 size{static_cast<float>(at->width), static_cast<float>(at->height)};
    const Vec2 c = a + size * unit;
    const float texel = 1.0f / GlyphAtlas::SIDE;
    const Vec2 uv0 = Vec2{static_cast<float>(at->x), static_cast<float>(at->y)} * texel,
               uv1 = uv0 + size * texel;
    use(nullptr);
    const Color ink = color * state.tint;
    // `textured` takes pixels of the target, so the transform is applied here, as is the tint
    // above.
    quad(textured(state.to_pixels * a, uv0, ink, at->layer, COVERAGE),
         textured(state.to_pixels * Vec2{c.x, a.y}, {uv1.x, uv0.y}, ink, at->layer, COVERAGE),
         textured(state.to_pixels * c, uv1, ink, at->layer, COVERAGE),
         textured(state.to_pixels * Vec2{a.x, c.y}, {uv0.x, uv1.y}, ink, at->layer, COVERAGE));
}

void Canvas::icon(const IconPtr& icon, const Rect& box, Color tint) {
    // An empty box would make `fit` zero, and `stamp_icon` divides by it.
    if (!icon || box.size.x <= 0.0f || box.size.y <= 0.0f)
        return;
    for (std::size_t layer = 0; layer < icon->layers().size(); ++layer)
        stamp_icon(*icon, box, icon->layers()[layer].color * tint, {layer, {}});
}

// One stamp for the whole icon instead of one a layer, so a see-through shade does not pile up
// where layers overlap.
void Canvas::icon_shade(const IconPtr& icon, const Rect& box, Color color, float grow, float blur) {
    if (icon && box.size.x > 0.0f && box.size.y > 0.0f && color.a > 0.0f)
        stamp_icon(*icon, box, color, {IconLook::WHOLE, {}, grow, blur});
}

// The texture wins if both are set; with neither, `icon` returns at its null check.
void Canvas::graphic(const Graphic& what, const Rect& box, Color tint) {
    if (what.texture)
        texture(what.texture, box, tint);
    else
        icon(what.icon, box, tint);
}

void Canvas::draw_glyphs(const TextLayout& text, Vec2 corner, float grow, float blur, Color color,
                         const TextPaint& paint) {
    const State& state = now();
    // Grown or blurred signs ignore the span colours and take `color` alone.
    const bool own_colors = grow == 0.0f && blur == 0.0f && paint.span_colors;
    const float texel = 1.0f / GlyphAtlas::SIDE;
    GlyphAtlas& atlas = GlyphAtlas::shared();
    const float top = state.clip.pixels.position.y, bottom = state.clip.pixels.end().y;
    for (const TextLayout::Line& line : text.lines()) {
        if (state.upright) {  // lines out of sight need no signs
            const float y = (state.to_pixels * (corner + Vec2{0.0f, line.top})).y;
            const float room = line.height * state.scale;
            // Leaves half a line of slack for signs that overhang. With lines of 20 px and top =
            // 0, y = -35 gives -5 and is skipped, while y = -25 gives 5 and is kept.
            if (y + 1.5f * room < top || y - 0.5f * room > bottom)
                continue;
        }
        for (int i = line.first_glyph; i < line.end_glyph; ++i) {
            const TextLayout::Glyph& glyph = text.glyphs()[i];
            // Ends this line only; later lines meet the same test. It relies on character numbers
            // rising within a line.
            if (paint.first_characters >= 0 && glyph.character >= paint.first_characters)
                break;
            const float size_px = glyph.size * state.scale;
            // The cap keeps a huge sign within the atlas. If 100 px are wanted and 80 painted,
            // zoom is 0.8 and each pixel of the picture is stretched over 1.25.
            const float raster = std::min(paint_size(size_px), GlyphAtlas::SIDE * 0.7f);
            const float zoom = raster / size_px;
            GlyphAtlas::GlyphLook look{raster, grow * state.scale * zoom, blur * state.scale * zoom,
                                       0};

            Vec2 pen = state.to_pixels * (corner + glyph.place);
            if (state.upright && zoom == 1.0f) {
                // Narrow signs stand on quarters of a pixel, full ones on whole pixels.
                const bool fine = glyph.advance < 0.9f * glyph.size && size_px < 48.0f;
                // At 10.3 a narrow sign gets 41 quarters, so pixel 10 and quarter 1; a full one
                // gets 40 and quarter 0. Rounding down keeps the quarter within 0 to 3 for
                // negative places too.
                const float quarters = fine ? std::round(pen.x * 4.0f) : std::round(pen.x) * 4.0f;
                pen.x = std::floor(quarters / 4.0f);
                look.quarter = static_cast<int>(quarters - pen.x * 4.0f);
                pen.y = std::round(pen.y);
            }
            const GlyphAtlas::Place* at = atlas.glyph(*glyph.font, glyph.id, look);
            if (!at || at->empty())
                continue;
            Color ink = color;
            // A span without a colour of its own falls back to `color`.
            if (own_colors && glyph.span < static_cast<int>(paint.span_colors->size()))
                ink = (*paint.span_colors)[glyph.span];
            ink = ink * state.tint;
            const Vec2 from{static_cast<float>(at->left), static_cast<float>(at->top)};
            const Vec2 size{static_cast<float>(at->width), static_cast<float>(at->height)};
            const Vec2 uv0 = Vec2{static_cast<float>(at->x), static_cast<float>(at->y)} * texel;
            const Vec2 uv1 = uv0 + size * texel;
            // The way across the target for one pixel of the picture, which carries any turn as
            // well as the stretch that undoes `zoom`.
            const Vec2 way_x = state.upright && zoom == 1.0f
                                   ? Vec2{1.0f, 0.0f}
                                   : state.to_pixels.x / (state.scale * zoom);
            const Vec2 way_y = state.upright && zoom == 1.0f
                                   ? Vec2{0.0f, 1.0f}
                                   : state.to_pixels.y / (state.scale * zoom);
            const auto spot = [&](Vec2 p) { return pen + way_x * p.x + way_y * p.y; };
            quad(
                textured(spot(from), uv0, ink, at->layer, COVERAGE),
                textured(spot({from.x + size.x, from.y}), {uv1.x, uv0.y}, ink, at->layer, COVERAGE),
                textured(spot(from + size), uv1, ink, at->layer, COVERAGE),
                textured(spot({from.x, from.y + size.y}), {uv0.x, uv1.y}, ink, at->layer,
                         COVERAGE));
        }
    }
}

void Canvas::text(const TextLayout& text, Vec2 corner, const TextPaint& paint) {
    if (text.glyphs().empty())
        return;
    use(nullptr);
    // Each pass covers the whole text before the next begins; finished sign by sign, an outline
    // would cover the neighbour drawn before it.
    if (paint.shadow.a > 0.0f)
        draw_glyphs(text, corner + paint.shadow_offset, paint.shadow_outline, paint.shadow_blur,
                    paint.shadow, paint);
    if (paint.outline > 0.0f && paint.outline_color.a > 0.0f)
        draw_glyphs(text, corner, paint.outline, 0.0f, paint.outline_color, paint);
    draw_glyphs(text, corner, 0.0f, 0.0f, paint.color, paint);
}

void Canvas::text(std::string_view text, Vec2 corner, float size, Color color,
                  const FontPtr& font) {
    TextPaint paint;
    paint.color = color;
    // The text is laid out anew on each call, and the layout lives just until the drawing is done.
    // `this->` is needed because the parameter hides the method.
    this->text(TextLayout(text, font ? font : Font::standard(), size), corner, paint);
}
