/*
 * Records drawing calls as one list of vertices and indices, cut into batches that share clip,
 * material and texture. The push calls stack a State with transform, tint, clip and material;
 * shapes are turned into pixels and colored by the top one as they are added. `fresh_batch_` tells
 * use() that the next shape can't join the last batch. begin() has to come first, and use() before
 * triangle() or quad(), because these count into the last batch.
 */
#include "platform/canvas/canvas.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "platform/canvas/glyph_atlas.h"

namespace {

// Solid shapes read this one place of the glyph atlas, so they are drawn as coverage just like
// letters and can share their batches.
constexpr float WHITE_SPOT = 2.0f / GlyphAtlas::SIDE;
constexpr float HALF_PIXEL = 0.5f;

std::uint16_t packed(float channel) {
    // Spreads 0 to 4 over 16 bits, which leaves room for colors brighter than white: 1.0 is stored
    // as 16384 and 4.0 as 65535. The added half rounds instead of cutting off.
    return static_cast<std::uint16_t>(std::clamp(channel, 0.0f, 4.0f) * (65535.0f / 4.0f) + 0.5f);
}

float scale_of(const Transform2D& t) {
    // The root of the area factor, one number for uneven scales: 2 by 8 gives 4. The absolute
    // value makes mirrored transforms count like plain ones.
    return std::sqrt(std::abs(cross(t.x, t.y)));
}

Rect bounds(const Transform2D& t, const Rect& box) {
    // All four corners are needed, since a turn can make any of them the outermost: a unit square
    // turned by 45 degrees needs a box about 1.41 wide.
    const Vec2 a = t * box.position, b = t * Vec2{box.end().x, box.position.y};
    const Vec2 c = t * box.end(), d = t * Vec2{box.position.x, box.end().y};
    const Vec2 low = min(min(a, b), min(c, d));
    return {low, max(max(a, b), max(c, d)) - low};
}

}  // namespace

void Canvas::begin(Vec2 size, Vec2 pixels) {
    GlyphAtlas::shared().begin_frame();
    vertices_.clear();
    indices_.clear();
    batches_.clear();
    size_ = size;
    pixels_ = pixels;
    // begin_layer() counts up first, so the first layer is 0.
    layer_ = -1;
    add_ = false;
    // A quad over the whole target takes the first four vertices and six indices. It belongs to no
    // batch: the first one starts at index 6. The corners are already pixels and no state is set
    // up yet, hence textured() and not vertex().
    for (const Vec2 corner : {Vec2{}, Vec2{pixels.x, 0.0f}, pixels, Vec2{0.0f, pixels.y}})
        textured(corner, {WHITE_SPOT, WHITE_SPOT}, WHITE, 0, COVERAGE);
    indices_ = {0, 1, 2, 0, 2, 3};
    begin_layer();
}

void Canvas::begin_layer(float unit) {
    ++layer_;
    State first;
    // Pixels per unit: a size of 400 by 300 on 800 by 600 pixels gives 2. The lower bound of 1
    // keeps an empty size from dividing by zero.
    first.to_pixels = Transform2D::at({}, 0.0f, pixels_ / max(size_, Vec2{1.0f, 1.0f}) * unit);
    first.scale = scale_of(first.to_pixels);
    first.clip.pixels = {{}, pixels_};
    // Replaces the whole stack, so nothing pushed in an earlier layer reaches into this one.
    states_.assign(1, first);
    fresh_batch_ = true;
}

void Canvas::push(const Transform2D& place, Color tint) {
    State next = now();
    // The new place works inside the one around it. Transform and tint go into the vertices, so
    // this push needs no new batch.
    next.to_pixels = next.to_pixels * place;
    next.scale = scale_of(next.to_pixels);
    next.tint = next.tint * tint;
    // Once lost, both flags stay lost for everything nested inside. A pure turn keeps `own_size`,
    // while `upright` survives only moves: a scale ends it too.
    next.own_size = next.own_size && std::abs(scale_of(place) - 1.0f) < 1e-4f;
    next.upright = next.upright && place.x == Vec2{1.0f, 0.0f} && place.y == Vec2{0.0f, 1.0f};
    states_.push_back(std::move(next));
}

void Canvas::push_clip(const Rect& box, const std::array<float, 4>& radius) {
    State next = now();
    // Snapped like the boxes drawn by rect(), so that a clip and a background of the same box end
    // on the same pixels.
    const Rect seen = bounds(next.to_pixels, next.upright ? snapped(box) : box);
    next.clip.pixels = next.clip.pixels.shared(seen);
    const std::array<float, 4> corners = fitting_radius(radius, box.size);
    const bool round = std::ranges::any_of(corners, [](float r) { return r > 0.0f; });
    // A straight box with square corners is fully described by its pixel rectangle. Otherwise the
    // shape is kept as well: `to_box` takes a pixel to its place relative to the box's center, and
    // `pixel` is the width of one pixel in box units, 0.5 at scale 2.
    if (round || !next.upright) {
        next.clip.rounded = true;
        next.clip.to_box = (next.to_pixels * Transform2D::at(box.center())).inverse();
        next.clip.half = box.size * 0.5f;
        next.clip.radius = corners;
        next.clip.pixel = 1.0f / next.scale;
    }
    states_.push_back(std::move(next));
    fresh_batch_ = true;
}

void Canvas::push_program(MaterialRef material, Vec2 control_size) {
    State next = now();
    next.material = std::move(material);
    next.control_size = control_size;
    // Takes a pixel to its share of the control, 0 to 1 on both axes. The tiny lower bound keeps
    // the matrix invertible for an empty control.
    next.to_control =
        (next.to_pixels * Transform2D::at({}, 0.0f, max(control_size, Vec2{1e-3f, 1e-3f})))
            .inverse();
    states_.push_back(std::move(next));
    fresh_batch_ = true;
}

void Canvas::pop() {
    assert(states_.size() > 1 && "each pop has its push");
    // Taken off before comparing, so now() is the state that becomes current again. If only
    // transform or tint differ, the batch can go on.
    const State old = std::move(states_.back());
    states_.pop_back();
    if (old.clip != now().clip || old.material != now().material)
        fresh_batch_ = true;
}

void Canvas::open_group() {
    // Fresh before and after: the marker gets a batch of its own with no indices, and the next
    // shape doesn't join it.
    fresh_batch_ = true;
    use(nullptr);
    batches_.back().step = Batch::Step::OPEN_GROUP;
    fresh_batch_ = true;
}

void Canvas::close_group(float opacity) {
    fresh_batch_ = true;
    use(nullptr);
    batches_.back().step = Batch::Step::CLOSE_GROUP;
    // The parts were already drawn with the material, so it must not work on the finished group
    // again.
    batches_.back().material = nullptr;
    batches_.back().clip.rounded = false;  // its parts have been cut already
    const Rect seen = now().clip.pixels;
    const Color color = WHITE.with_alpha(opacity);
    // Positions are pixels already and the parts carry their tint, so vertex() would apply both
    // twice. Dividing by `pixels_` gives the matching place in a picture of the whole target.
    const auto corner = [&](Vec2 at) { return textured(at, at / pixels_, color, 0, GROUP); };
    quad(corner(seen.position), corner({seen.end().x, seen.position.y}), corner(seen.end()),
         corner({seen.position.x, seen.end().y}));
    fresh_batch_ = true;
}

bool Canvas::can_see(const Rect& box) const {
    // For turned boxes this tests the box around them, so it may say yes for one that just misses
    // the clip, but the corners themselves are never left out.
    return bounds(now().to_pixels, box).overlaps(now().clip.pixels);
}

void Canvas::use(const TextureRef& texture) {
    // A batch holds at most one texture. Solid shapes pass none and fit anywhere, and a batch
    // without one takes on the first that comes: solid, A, solid is one batch, and B after it
    // opens another.
    if (!fresh_batch_ && texture && batches_.back().texture && batches_.back().texture != texture)
        fresh_batch_ = true;
    if (fresh_batch_) {
        const State& state = now();
        // Starts at the current end of the indices with a count of 0, which triangle() and quad()
        // raise.
        batches_.push_back({static_cast<std::uint32_t>(indices_.size()), 0, state.clip, texture,
                            state.material, state.to_control, state.control_size, layer_});
        fresh_batch_ = false;
    } else if (texture) {
        batches_.back().texture = texture;
    }
}

std::uint32_t Canvas::textured(Vec2 pixel, Vec2 uv, Color color, int layer, Kind kind) {
    // Takes pixels and the final color as they are; transform and tint are the caller's part.
    vertices_.push_back({pixel.x,
                         pixel.y,
                         uv.x,
                         uv.y,
                         {packed(color.r), packed(color.g), packed(color.b), packed(color.a)},
                         static_cast<std::uint8_t>(layer),
                         kind,
                         static_cast<std::uint8_t>(add_ ? 255 : 0),
                         0});
    return static_cast<std::uint32_t>(vertices_.size() - 1);
}

std::uint32_t Canvas::vertex(Vec2 at, Color color, float strength) {
    // `strength` weakens only the alpha, so an edge can fade out without changing its color.
    Color c = color * now().tint;
    c.a *= strength;
    return textured(now().to_pixels * at, {WHITE_SPOT, WHITE_SPOT}, c, 0, COVERAGE);
}

void Canvas::triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) {
    indices_.insert(indices_.end(), {a, b, c});
    batches_.back().count += 3;
}

void Canvas::quad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    // The corners go round the shape in order, and the two triangles share the diagonal from a to
    // c.
    indices_.insert(indices_.end(), {a, b, c, a, c, d});
    batches_.back().count += 6;
}

float Canvas::paint_size(float pixels) const {
    // Where a push has changed the scale, sizes are rounded to eighths of a doubling, about 9
    // percent apart: 20 becomes about 20.7. A smooth zoom thus passes through few sizes. The lower
    // bound below keeps the logarithm finite at 0.
    constexpr float STEPS = 8.0f;  // to twice the size
    return now().own_size
               ? pixels
               : std::exp2(std::round(std::log2(std::max(pixels, 1e-3f)) * STEPS) / STEPS);
}

// Boxes that stand straight get their edges on whole pixels.
static constexpr float THINNEST = 0.3f;  // pixels

Rect Canvas::snapped(const Rect& box) const {
    const State& state = now();
    if (!state.upright || state.scale <= 0.0f)
        return box;
    // Upright means no turn, so the two diagonal entries are the whole scale.
    const Vec2 scale{state.to_pixels.x.x, state.to_pixels.y.y}, origin = state.to_pixels.origin;
    const auto whole = [&](Vec2 p) {
        const Vec2 px = p * scale + origin;
        return (Vec2{std::round(px.x), std::round(px.y)} - origin) / scale;
    };
    // Rounds both ends instead of the size, so boxes that share an edge still meet: at scale 1,
    // 10.4 to 20.6 becomes 10 to 21.
    const Vec2 from = whole(box.position);
    Vec2 size = whole(box.end()) - from;
    // A hairline keeps its one pixel wherever it falls.
    for (const auto axis : {&Vec2::x, &Vec2::y})
        if (box.size.*axis * scale.*axis > THINNEST)
            size.*axis = std::max(size.*axis, 1.0f / scale.*axis);
    return {from, size};
}

void Canvas::rect(const Rect& box, Color color) {
    // A clear color is skipped, except while `add_` marks the vertices.
    if (color.a <= 0.0f && !add_)
        return;
    if (!now().upright) {
        const Vec2 a = box.position, c = box.end();
        polygon({a, {c.x, a.y}, c, {a.x, c.y}}, color);
        return;
    }
    use(nullptr);
    const Rect r = snapped(box);
    const Vec2 a = r.position, c = r.end();
    quad(vertex(a, color), vertex({c.x, a.y}, color), vertex(c, color), vertex({a.x, c.y}, color));
}

void Canvas::gradient(const Rect& box, const Gradient& colors, bool across) {
    // The first and last stop are read below, so there has to be one.
    if (colors.stops().empty())
        return;
    use(nullptr);
    const Rect r = snapped(box);
    std::uint32_t before_a = 0, before_b = 0;
    bool begun = false;
    // Lays two vertices across the box at `t` and joins them to the pair before; the first call
    // only remembers its pair.
    const auto step = [&](float t, Color color) {
        const Vec2 a = across ? Vec2{r.position.x + r.size.x * t, r.position.y}
                              : Vec2{r.position.x, r.position.y + r.size.y * t};
        const Vec2 b = across ? Vec2{a.x, r.end().y} : Vec2{r.end().x, a.y};
        const std::uint32_t va = vertex(a, color), vb = vertex(b, color);
        if (begun)
            quad(before_a, before_b, vb, va);
        before_a = va, before_b = vb, begun = true;
    };
    // Fills the ends the stops leave open: stops at 0.25 and 0.75 make four pairs and three quads.
    if (colors.stops().front().at > 0.0f)
        step(0.0f, colors.at(0.0f));
    for (const auto& stop : colors.stops())
        step(stop.at, stop.value);
    if (colors.stops().back().at < 1.0f)
        step(1.0f, colors.at(1.0f));
}

void Canvas::texture(const TextureRef& picture, const Rect& box, Color tint) {
    texture(picture, box, {{}, {1.0f, 1.0f}}, tint);
}

void Canvas::texture(const TextureRef& picture, const Rect& box, const Rect& part, Color tint) {
    if (!picture)
        return;
    use(picture);
    const State& state = now();
    const Color color = tint * state.tint;
    const Rect r = snapped(box);
    const Vec2 corners[4] = {
        r.position, {r.end().x, r.position.y}, r.end(), {r.position.x, r.end().y}};
    constexpr Vec2 UV[4] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    // Turned pictures fade over one pixel at their edges.
    const float feather = state.upright ? 0.0f : HALF_PIXEL / state.scale;
    const auto corner = [&](int i, float out, float strength) {
        // Points outward from the box's middle: the UV corner {0, 1} gives {-1, 1}.
        const Vec2 way = UV[i] * 2.0f - Vec2{1.0f, 1.0f};
        Color c = color;
        c.a *= strength;
        return textured(state.to_pixels * (corners[i] + way * out),
                        part.position + UV[i] * part.size, c, 0, TEXTURE);
    };
    std::uint32_t inner[4];
    for (int i = 0; i < 4; ++i)
        inner[i] = corner(i, -feather, 1.0f);
    quad(inner[0], inner[1], inner[2], inner[3]);
    // Four strips run from the full inner edge to a clear outer one. Both ends have the same
    // texture place, so the strip repeats the picture's border, and the remainder joins the last
    // corner to the first.
    if (feather > 0.0f) {
        std::uint32_t outer[4];
        for (int i = 0; i < 4; ++i)
            outer[i] = corner(i, feather, 0.0f);
        for (int i = 0; i < 4; ++i)
            quad(inner[i], outer[i], outer[(i + 1) % 4], inner[(i + 1) % 4]);
    }
}
