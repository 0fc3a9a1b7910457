/*
 * Turns a small part of SVG, found by plain text search, into layers of shapes and paints them
 * with FreeType as 8-bit coverage. Parsing merges neighbours of one colour into a layer; painting
 * scales the grid to pixels, then fills and strokes the chosen layers into one buffer and blurs it
 * last. The icon cache, the id counter and the stroker are static and have no lock, so calls must
 * not overlap between threads.
 */
#include "platform/canvas/icon.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <type_traits>

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/canvas/font_file.h"
#include "platform/canvas/glyph_atlas.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"

#include FT_OUTLINE_H
#include FT_STROKER_H

namespace {

// The space before the name keeps `width` from being found inside `stroke-width`, so attributes
// must be parted by spaces and stand in double quotes. A missing attribute and an empty one both
// give an empty view. The result points into the tag.
std::string_view attribute(std::string_view tag, std::string_view name) {
    const std::string start = " " + std::string(name) + "=\"";
    const std::size_t at = tag.find(start);
    if (at == tag.npos)
        return {};
    const std::size_t from = at + start.size();
    return tag.substr(from, tag.find('"', from) - from);
}

float number(std::string_view text, float fallback) {
    double value = fallback;
    return read_number(text, value) > 0 ? static_cast<float>(value) : fallback;
}

// Its views point into the SVG text, so a pen must not outlive the parse. A shape with neither
// colour set, here or on the svg tag, paints nothing.
struct Pen {
    std::string_view fill = "none", stroke = "none";
    float width = 1.0f;
};

// FreeType counts up, so y turns round. Its releases differ in the signs of these numbers.
struct Drawing {
    // The element types are taken from FT_Outline itself, so that the data pointers fit its fields
    // without a cast.
    std::vector<FT_Vector> points;
    std::vector<std::remove_pointer_t<decltype(FT_Outline::tags)>> tags;
    // The index of each contour's last point, counted over all points: two squares give 3 and 7.
    std::vector<std::remove_pointer_t<decltype(FT_Outline::contours)>> ends;

    void add(FT_Vector p, char tag) {
        points.push_back(p);
        tags.push_back(tag);
    }
};

// Paints the outline alone in a zeroed copy, then joins it to what is there. Each pixel covers a
// share of what was still open: 128 over 128 gives 128 + 127 * 128 / 255 = 191, so the sum never
// passes 255.
void fill_into(Coverage& into, FT_Outline& outline) {
    Coverage part = into;
    std::ranges::fill(part.pixels, std::uint8_t{0});
    FT_Bitmap bitmap{};
    bitmap.width = static_cast<unsigned>(part.width);
    bitmap.rows = static_cast<unsigned>(part.height);
    // A positive pitch puts the top row first in memory, and rows follow each other without
    // padding.
    bitmap.pitch = part.width;
    bitmap.buffer = part.pixels.data();
    bitmap.num_grays = 256;
    bitmap.pixel_mode = FT_PIXEL_MODE_GRAY;
    FT_Outline_Get_Bitmap(font_library(), &outline, &bitmap);
    for (std::size_t i = 0; i < part.pixels.size(); ++i)
        into.pixels[i] = static_cast<std::uint8_t>(into.pixels[i] +
                                                   (255 - into.pixels[i]) * part.pixels[i] / 255);
}

}  // namespace

// A missing file is kept as null too, so it is looked for and logged once. The map holds each icon
// until the program ends.
IconPtr Icon::load(const std::string& path) {
    static std::map<std::string, IconPtr> loaded;
    const auto known = loaded.find(path);
    if (known != loaded.end())
        return known->second;
    std::string text;
    IconPtr icon;
    if (Files().read(data_path(path + ".svg"), text))
        icon = parse(text);
    else
        log_warning("no icon: " + path);
    return loaded[path] = icon;
}

// Each parse takes a new id, counted from 1, even for the same text; 0 stays with an icon that was
// not parsed.
IconPtr Icon::parse(std::string_view svg) {
    static std::uint32_t last_id = 0;
    auto icon = std::make_shared<Icon>();
    icon->id_ = ++last_id;
    Pen common;
    // The pen comes by value: what a shape sets changes its own copy, and what it leaves out stays
    // as the svg tag had it.
    const auto read_pen = [](std::string_view tag, Pen pen) {
        if (const auto fill = attribute(tag, "fill"); !fill.empty())
            pen.fill = fill;
        if (const auto stroke = attribute(tag, "stroke"); !stroke.empty())
            pen.stroke = stroke;
        pen.width = number(attribute(tag, "stroke-width"), pen.width);
        return pen;
    };
    // Only the last layer is compared, which keeps the painting order: red, red, white, red makes
    // three layers.
    const auto add = [&](Shape shape, Color color) {
        if (icon->layers_.empty() || icon->layers_.back().color != color)
            icon->layers_.push_back({{}, color});
        icon->layers_.back().shapes.push_back(std::move(shape));
    };

    // Closing tags begin with a slash and match no name below, so they leave the path empty and
    // are passed over.
    for (std::size_t at = svg.find('<'); at != svg.npos; at = svg.find('<', at + 1)) {
        const std::string_view tag = svg.substr(at + 1, svg.find('>', at) - at - 1);
        Path path;
        if (tag.starts_with("svg")) {
            common = read_pen(tag, common);
            const std::string_view box = attribute(tag, "viewBox");
            const std::size_t space = box.rfind(' ');
            // The last two of the four numbers are the size: in "0 0 24 24" they start after the
            // second and third space. The origin is not read, so drawings should start at 0 0.
            if (space != box.npos) {
                const std::size_t before = box.rfind(' ', space - 1);
                icon->grid_ = {number(box.substr(before + 1), 24.0f),
                               number(box.substr(space + 1), 24.0f)};
            }
        } else if (tag.starts_with("path")) {
            path = Path::parse(attribute(tag, "d"));
        } else if (tag.starts_with("circle")) {
            path.circle({number(attribute(tag, "cx"), 0.0f), number(attribute(tag, "cy"), 0.0f)},
                        number(attribute(tag, "r"), 0.0f));
        }
        if (path.steps.empty())
            continue;
        const Pen pen = read_pen(tag, common);
        const float opacity = number(attribute(tag, "opacity"), 1.0f);
        // The two multiply: opacity 0.5 with fill-opacity 0.5 fills at 0.25, while the stroke
        // stays at 0.5.
        const float fill_opacity = opacity * number(attribute(tag, "fill-opacity"), 1.0f);
        const bool filled = pen.fill != "none", stroked = pen.stroke != "none";
        const Color fill = Color::parse(pen.fill, WHITE).with_alpha(fill_opacity);
        const Color stroke = Color::parse(pen.stroke, WHITE).with_alpha(opacity);
        const bool holes = attribute(tag, "fill-rule") == "evenodd";
        // Alpha counts in this comparison, so a white fill at half opacity and a full white stroke
        // become two layers. The fill is then added first and the stroke lies over it.
        if (filled && stroked && fill == stroke) {
            add({path, pen.width, true, holes}, fill);
        } else {
            if (filled)
                add({path, 0.0f, true, holes}, fill);
            if (stroked)
                add({path, pen.width, false, false}, stroke);
        }
    }
    return icon;
}

Coverage paint_icon(const Icon& icon, const IconLook& look) {
    // Room on every side for the fatter pen and the blur. Growing by 1 and blurring by 1.5 gives
    // 4, so 24 pixels become 32 and the corner moves to -4.
    const int margin = static_cast<int>(std::ceil(look.grow_px + 2.0f * look.blur_px));
    Coverage coverage;
    coverage.left = coverage.top = -margin;
    // At least one pixel is kept, even for a size of zero.
    coverage.width = std::max(1, static_cast<int>(std::ceil(look.size_px.x))) + 2 * margin;
    coverage.height = std::max(1, static_cast<int>(std::ceil(look.size_px.y))) + 2 * margin;
    coverage.pixels.resize(static_cast<std::size_t>(coverage.width) * coverage.height);
    const Vec2 scale = look.size_px / icon.grid();
    const auto room = static_cast<float>(margin);
    // FreeType counts in 64ths of a pixel from the bottom left. With a height of 32 and a margin
    // of 4, the grid's corner lands at x 256 and y 1792, which is 28 pixels up and so 4 below the
    // top.
    const auto at = [&](Vec2 p) {
        return FT_Vector{
            std::lround((p.x * scale.x + room) * 64.0f),
            std::lround((static_cast<float>(coverage.height) - room - p.y * scale.y) * 64.0f)};
    };
    // Made at the first call and reused by the later ones.
    static FT_Stroker stroker = [] {
        FT_Stroker made = nullptr;
        FT_Stroker_New(font_library(), &made);
        return made;
    }();

    // All stretches go into one outline, because only then can an inner contour cut a hole in an
    // outer one. The steps of 0.25 are in grid units, not pixels. Counts are cast to short, so a
    // shape must stay below 32768 points.
    const auto fill = [&](const Icon::Shape& shape) {
        Drawing drawing;
        for (const Path::Stretch& stretch : shape.path.flat(0.25f)) {
            for (const Vec2 p : stretch.points)
                drawing.add(at(p), FT_CURVE_TAG_ON);
            drawing.ends.push_back(static_cast<short>(drawing.points.size() - 1));
        }
        // The outline only borrows the vectors of `drawing`, so it is not freed here and must not
        // be used after them.
        FT_Outline outline{};
        outline.n_contours = static_cast<short>(drawing.ends.size());
        outline.n_points = static_cast<short>(drawing.points.size());
        outline.points = drawing.points.data();
        outline.tags = drawing.tags.data();
        outline.contours = drawing.ends.data();
        if (shape.holes)
            outline.flags = FT_OUTLINE_EVEN_ODD_FILL;
        fill_into(coverage, outline);
    };
    const auto stroke = [&](const Icon::Shape& shape, float width_px) {
        FT_Stroker_Set(stroker, std::lround(width_px * 32.0f), FT_STROKER_LINECAP_ROUND,
                       FT_STROKER_LINEJOIN_ROUND, 0);
        for (const Path::Stretch& stretch : shape.path.flat(0.4f)) {
            // A stretch has at least one point, so the first can be read unchecked. The last
            // argument below says whether it is open: open ends get round caps, closed ones a
            // join.
            FT_Vector from = at(stretch.points[0]);
            FT_Stroker_BeginSubPath(stroker, &from, !stretch.closed);
            for (std::size_t i = 1; i < stretch.points.size(); ++i) {
                FT_Vector to = at(stretch.points[i]);
                FT_Stroker_LineTo(stroker, &to);
            }
            FT_Stroker_EndSubPath(stroker);
        }
        FT_UInt points = 0, contours = 0;
        FT_Stroker_GetCounts(stroker, &points, &contours);
        FT_Outline outline{};
        if (points > 0 &&
            FT_Outline_New(font_library(), points, static_cast<FT_Int>(contours), &outline) == 0) {
            // FT_Outline_New sets these to the full counts, but the export appends after them, so
            // they must go back to zero first.
            outline.n_points = 0;
            outline.n_contours = 0;
            FT_Stroker_Export(stroker, &outline);
            fill_into(coverage, outline);
            FT_Outline_Done(font_library(), &outline);
        }
        // Empties the shared stroker before the next shape uses it.
        FT_Stroker_Rewind(stroker);
    };
    // WHOLE merges every layer into one coverage without regard to colour. A layer number past the
    // end leaves it blank.
    for (std::size_t layer = 0; layer < icon.layers().size(); ++layer) {
        if (look.layer != IconLook::WHOLE && look.layer != layer)
            continue;
        for (const Icon::Shape& shape : icon.layers()[layer].shapes) {
            if (shape.filled)
                fill(shape);
            // Growing adds to both sides, hence twice: a stroke of 2 at double scale, grown by 1,
            // is 6 pixels wide. A shape that is only filled gets an edge this way too. The stroke
            // follows the horizontal scale alone.
            const float width = shape.stroke * scale.x + 2.0f * look.grow_px;
            if (width > 0.0f)
                stroke(shape, width);
        }
    }
    if (look.blur_px > 0.0f)
        coverage.blur(look.blur_px);
    return coverage;
}
