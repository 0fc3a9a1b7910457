/*
 * Paints glyphs and shapes as 8-bit coverage and packs them into square layers. A lookup by key
 * returns a known place; otherwise the picture is painted, given room on a shelf and copied in,
 * and the layer's range of changed rows grows to include it. When no room is left the lookup
 * returns null, and the next `begin_frame` empties everything. Places are therefore good only
 * until then and must be looked up again.
 */
#include "platform/canvas/glyph_atlas.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/canvas/font_file.h"

#include FT_GLYPH_H
#include FT_OUTLINE_H
#include FT_STROKER_H

namespace {

constexpr int GAP = 1;  // between neighbours, so that none bleeds into the next

// FreeType counts in 64ths of a pixel: 1.5 becomes 96.
FT_Pos fixed(float value) {
    return static_cast<FT_Pos>(std::lround(value * 64.0f));
}

void blend_in(Coverage& into, const FT_BitmapGlyph glyph) {
    const FT_Bitmap& bitmap = glyph->bitmap;
    for (unsigned row = 0; row < bitmap.rows; ++row) {
        // The glyph's top counts upwards from the baseline, the coverage's downwards. With a glyph
        // top of 10 and `into.top` at -12, row 0 lands in row 2.
        const int y = static_cast<int>(row) - glyph->top - into.top;
        if (y < 0 || y >= into.height)
            continue;
        for (unsigned column = 0; column < bitmap.width; ++column) {
            const int x = static_cast<int>(column) + glyph->left - into.left;
            if (x < 0 || x >= into.width)
                continue;
            std::uint8_t& pixel = into.pixels[static_cast<std::size_t>(y) * into.width + x];
            // The pitch is the signed step between rows and may exceed the width, so the sum is
            // done in int.
            const int more =
                bitmap.buffer[static_cast<int>(row) * bitmap.pitch + static_cast<int>(column)];
            // Adds a share of what is still missing to 255, so overlaps cannot overflow: 128 over
            // 128 gives 191.
            pixel = static_cast<std::uint8_t>(pixel + (255 - pixel) * more / 255);
        }
    }
}

}  // namespace

Coverage paint_glyph(const Font& font, std::uint32_t id, const GlyphAtlas::GlyphLook& look) {
    const FT_Face face = font.file().face;
    // All variants and sizes share this face, so the size is set anew for every glyph. At 72 dpi a
    // point is a pixel.
    FT_Set_Char_Size(face, 0, fixed(look.size_px), 72, 72);
    // Small signs get their strokes on whole rows; large ones keep their drawing.
    const FT_Int32 flags =
        FT_LOAD_NO_BITMAP | (look.size_px < 24.0f ? FT_LOAD_TARGET_LIGHT : FT_LOAD_NO_HINTING);
    Coverage coverage;
    // The empty coverage still gets an entry in `store`, so such a glyph is not tried again at
    // each use.
    if (FT_Load_Glyph(face, id, flags) != 0 || face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
        return coverage;
    FT_Outline& outline = face->glyph->outline;
    if (font.pen_growth() > 0.0f) {
        const FT_Pos growth = fixed(font.pen_growth() * look.size_px);
        FT_Outline_Embolden(&outline, growth);
        // Emboldening grows the outline up and to the right; moving it back by half keeps it
        // centred. A pen growth of 0.0375 em at 32 pixels is 77 units, moved back by 38.
        FT_Outline_Translate(&outline, -growth / 2, -growth / 2);
    }
    // A quarter pixel is 16 units. The shift must come before FT_Get_Glyph, which copies the
    // outline.
    FT_Outline_Translate(&outline, look.quarter * 16, 0);

    FT_Glyph filled = nullptr, rim = nullptr;
    FT_Get_Glyph(face->glyph, &filled);
    if (look.grow_px > 0.0f) {
        static FT_Stroker stroker = [] {
            FT_Stroker made = nullptr;
            FT_Stroker_New(font_library(), &made);
            return made;
        }();
        FT_Stroker_Set(stroker, fixed(look.grow_px), FT_STROKER_LINECAP_ROUND,
                       FT_STROKER_LINEJOIN_ROUND, 0);
        // The stroker puts a new glyph into `rim` and, told not to destroy its source, leaves
        // `filled` alone. The stroke only follows the contour, so both are blended to close the
        // middle.
        rim = filled;
        FT_Glyph_Stroke(&rim, stroker, false);
    }
    FT_BBox box{};
    FT_Glyph_Get_CBox(rim ? rim : filled, FT_GLYPH_BBOX_PIXELS, &box);
    // Blurring spreads the ink outwards: a blur of 3 adds 6 pixels on each side.
    const int margin = static_cast<int>(std::ceil(look.blur_px * 2.0f));
    if (box.xMax > box.xMin && box.yMax > box.yMin) {
        coverage.left = static_cast<int>(box.xMin) - margin;
        coverage.top = -static_cast<int>(box.yMax) - margin;
        coverage.width = static_cast<int>(box.xMax - box.xMin) + 2 * margin;
        coverage.height = static_cast<int>(box.yMax - box.yMin) + 2 * margin;
        coverage.pixels.resize(static_cast<std::size_t>(coverage.width) * coverage.height);
        for (FT_Glyph* part : {&filled, &rim}) {
            // On success the bitmap takes the place of the outline in the same pointer, so the
            // calls at the end free whichever is there.
            if (*part && FT_Glyph_To_Bitmap(part, FT_RENDER_MODE_NORMAL, nullptr, true) == 0)
                blend_in(coverage, reinterpret_cast<FT_BitmapGlyph>(*part));
        }
        if (look.blur_px > 0.0f)
            coverage.blur(look.blur_px);
    }
    FT_Done_Glyph(filled);
    if (rim)
        FT_Done_Glyph(rim);
    return coverage;
}

void Coverage::blur(float radius_px) {
    // Three box filters in a row come close to a bell curve.
    const int reach = std::max(1, static_cast<int>(std::lround(radius_px * 0.66f)));
    std::vector<std::uint8_t> line(std::max(width, height));
    // Slides a window of 2 * reach + 1 pixels along a copy, as the results overwrite the source.
    // Beyond the ends counts as empty, and the divisor stays the same. With a reach of 1, a lone
    // 255 becomes three pixels of 85.
    const auto pass = [&](std::uint8_t* start, int count, int stride) {
        for (int i = 0; i < count; ++i)
            line[i] = start[static_cast<std::ptrdiff_t>(i) * stride];
        int sum = 0;
        for (int i = 0; i < std::min(reach, count); ++i)
            sum += line[i];
        for (int i = 0; i < count; ++i) {
            if (i + reach < count)
                sum += line[i + reach];
            if (i - reach - 1 >= 0)
                sum -= line[i - reach - 1];
            start[static_cast<std::ptrdiff_t>(i) * stride] =
                static_cast<std::uint8_t>(sum / (2 * reach + 1));
        }
    };
    for (int round = 0; round < 3; ++round) {
        // Rows step by 1 and columns by `width`, so the same pass serves both.
        for (int y = 0; y < height; ++y)
            pass(&pixels[static_cast<std::size_t>(y) * width], width, 1);
        for (int x = 0; x < width; ++x)
            pass(&pixels[x], height, width);
    }
}

GlyphAtlas& GlyphAtlas::shared() {
    static thread_local GlyphAtlas atlas;  // the first pictures are tried beside the frame
    return atlas;
}

GlyphAtlas::GlyphAtlas() {
    clear();
}

void GlyphAtlas::clear() {
    places_.clear();
    shelves_.clear();
    // Keeps the first layer's memory for reuse and drops the others.
    layers_.resize(std::min<std::size_t>(layers_.size(), 1));
    if (layers_.empty())
        layers_.push_back({std::vector<std::uint8_t>(SIDE * SIDE), 0, 0});
    std::ranges::fill(layers_[0].pixels, std::uint8_t{0});
    layers_[0].changed_from = 0;
    layers_[0].changed_to = SIDE;
    // Plain shapes read this white spot.
    for (int y = 0; y < 4; ++y)
        std::memset(&layers_[0].pixels[static_cast<std::size_t>(y) * SIDE], 255, 4);
    // A shelf 5 high that is already filled up to x = 5, so nothing is placed over the white spot
    // or right against it.
    shelves_.push_back({0, 0, 5, 5});
    full_ = false;
}

// Clearing waits for a new frame, because places handed out during the last one point into this
// table.
void GlyphAtlas::begin_frame() {
    if (full_)
        clear();
}

const GlyphAtlas::Place* GlyphAtlas::glyph(const Font& font, std::uint32_t id,
                                           const GlyphLook& look) {
    // Rounds to steps and cuts to a fixed number of bits, so that no value spills into its
    // neighbour. Sizes of 16.2 and 16.3 both become 65 quarter pixels and share one picture.
    const auto part = [](float value, int steps, int bits) {
        return static_cast<std::uint64_t>(std::lround(value * static_cast<float>(steps))) &
               ((1ull << bits) - 1);
    };
    // Keyed by the file, not the Font, so variants with equal boldness share glyphs. Spacing is
    // left out because it does not alter the picture.
    const Key key{(reinterpret_cast<std::uintptr_t>(&font.file()) << 16) ^ (1ull << 63) ^ id,
                  part(look.size_px, 4, 16) | part(look.grow_px, 4, 12) << 16 |
                      part(look.blur_px, 4, 12) << 28 | part(font.pen_growth(), 1000, 12) << 40 |
                      static_cast<std::uint64_t>(look.quarter) << 52};
    const auto known = places_.find(key);
    return known != places_.end() ? &known->second : store(key, paint_glyph(font, id, look));
}

const GlyphAtlas::Place* GlyphAtlas::shape(std::uint64_t key, std::uint64_t look,
                                           const std::function<Coverage()>& paint) {
    const auto known = places_.find({key, look});
    return known != places_.end() ? &known->second : store({key, look}, paint());
}

const GlyphAtlas::Place* GlyphAtlas::store(const Key& key, const Coverage& coverage) {
    Place place;
    place.left = static_cast<std::int16_t>(coverage.left);
    place.top = static_cast<std::int16_t>(coverage.top);
    // An empty picture, such as that of a space, takes no room but is remembered like the others.
    if (coverage.width > 0 && coverage.height > 0) {
        if (!reserve(coverage.width, coverage.height, place)) {
            full_ = true;
            return nullptr;
        }
        Layer& layer = layers_[place.layer];
        for (int y = 0; y < coverage.height; ++y)
            std::memcpy(&layer.pixels[static_cast<std::size_t>(place.y + y) * SIDE + place.x],
                        &coverage.pixels[static_cast<std::size_t>(y) * coverage.width],
                        coverage.width);
        // An end of 0 means that no change is pending, so the start is taken afresh; otherwise the
        // minimum would stick at 0. A picture at row 40, 12 high, gives 40 to 52, and one at row
        // 10, 20 high, widens that to 10 to 52.
        if (layer.changed_to == 0)
            layer.changed_from = place.y;
        layer.changed_from = std::min<int>(layer.changed_from, place.y);
        layer.changed_to = std::max<int>(layer.changed_to, place.y + coverage.height);
    }
    return &places_.emplace(key, place).first->second;
}

bool GlyphAtlas::reserve(int width, int height, Place& place) {
    const int wide = width + GAP, high = height + GAP;
    if (wide > SIDE || high > SIDE)
        return false;
    Shelf* best = nullptr;
    for (Shelf& shelf : shelves_) {
        // A shelf may be only a little too high, or space is wasted: for 20 rows, 20 to 29 will
        // do. The lowest that fits wins.
        const bool fits = shelf.height >= high && shelf.height <= high + high / 4 + 4;
        if (fits && shelf.x + wide <= SIDE && (!best || shelf.height < best->height))
            best = &shelf;
    }
    if (!best) {
        const int last = static_cast<int>(layers_.size()) - 1;
        int y = 0;
        // New shelves are stacked only on the last layer, below the lowest one there.
        for (const Shelf& shelf : shelves_)
            if (shelf.layer == last)
                y = std::max(y, shelf.y + shelf.height);
        int layer = last;
        if (y + high > SIDE) {
            if (layers_.size() >= MAX_LAYERS)
                return false;
            layers_.push_back({std::vector<std::uint8_t>(SIDE * SIDE), 0, 0});
            ++layer;
            y = 0;
        }
        // Heights are rounded up to a multiple of four, so that similar pictures can share a
        // shelf: 21 becomes 24, unless the layer ends sooner.
        shelves_.push_back({layer, y, std::min((high + 3) / 4 * 4, SIDE - y), 0});
        best = &shelves_.back();
    }
    place.layer = static_cast<std::uint8_t>(best->layer);
    place.x = static_cast<std::uint16_t>(best->x);
    place.y = static_cast<std::uint16_t>(best->y);
    place.width = static_cast<std::uint16_t>(width);
    place.height = static_cast<std::uint16_t>(height);
    // The shelf moves on by the width with its gap, while the place holds the bare width.
    best->x += wide;
    return true;
}
