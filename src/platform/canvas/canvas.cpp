#include "platform/canvas/canvas.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "platform/canvas/glyph_atlas.h"

namespace {

constexpr float WHITE_SPOT = 2.0f / GlyphAtlas::SIDE;
constexpr float HALF_PIXEL = 0.5f;

std::uint16_t packed(float channel) {
    return static_cast<std::uint16_t>(std::clamp(channel, 0.0f, 4.0f) * (65535.0f / 4.0f) + 0.5f);
}

float scale_of(const Transform2D& t) { return std::sqrt(std::abs(cross(t.x, t.y))); }

Rect bounds(const Transform2D& t, const Rect& box) {
    const Vec2 a = t * box.position, b = t * Vec2{box.end().x, box.position.y};
    const Vec2 c = t * box.end(), d = t * Vec2{box.position.x, box.end().y};
    const Vec2 low = min(min(a, b), min(c, d));
    return {low, max(max(a, b), max(c, d)) - low};
}

std::array<float, 4> fitting(std::array<float, 4> radius, Vec2 size) {
    const float most = std::max(0.0f, std::min(size.x, size.y) * 0.5f);
    for (float& r : radius)
        r = std::clamp(r, 0.0f, most);
    return radius;
}

// Enough for a corner to look round: no piece strays a tenth of a pixel from the circle.
int corner_parts(float radius_px) {
    if (radius_px < 0.3f)
        return 0;
    const float step = 2.0f * std::acos(1.0f - std::min(0.1f / radius_px, 0.5f));
    return std::clamp(static_cast<int>(std::ceil(PI / 2 / step)), 2, 24);
}

// How far a point lies outside a rounded box.
float distance_out(Vec2 p, const Rect& box, const std::array<float, 4>& radius) {
    const Vec2 q = p - box.center();
    const float r = radius[q.y < 0 ? (q.x < 0 ? 0 : 1) : (q.x < 0 ? 3 : 2)];
    const Vec2 d{std::abs(q.x) - box.size.x * 0.5f + r, std::abs(q.y) - box.size.y * 0.5f + r};
    return max(d, Vec2{}).length() + std::min(std::max(d.x, d.y), 0.0f) - r;
}

}  // namespace

void Canvas::begin(Vec2 size, Vec2 pixels) {
    GlyphAtlas::shared().begin_frame();
    vertices_.clear();
    indices_.clear();
    batches_.clear();
    pixels_ = pixels;
    State first;
    first.to_pixels = Transform2D::at({}, 0.0f, pixels / max(size, Vec2{1.0f, 1.0f}));
    first.scale = scale_of(first.to_pixels);
    first.clip.pixels = {{}, pixels};
    states_.assign(1, first);
    layer_ = 0;
    add_ = false;
    fresh_batch_ = true;
}

void Canvas::begin_layer() { ++layer_; }

void Canvas::push(const Transform2D& place, Color tint) {
    State next = now();
    next.to_pixels = next.to_pixels * place;
    next.scale = scale_of(next.to_pixels);
    next.tint = next.tint * tint;
    next.own_size = next.own_size && std::abs(scale_of(place) - 1.0f) < 1e-4f;
    next.upright = next.upright && place.x == Vec2{1.0f, 0.0f} && place.y == Vec2{0.0f, 1.0f};
    states_.push_back(std::move(next));
}

void Canvas::push_clip(const Rect& box, const std::array<float, 4>& radius) {
    State next = now();
    const Rect seen = bounds(next.to_pixels, next.upright ? snapped(box) : box);
    next.clip.pixels = next.clip.pixels.shared(seen);
    const std::array<float, 4> corners = fitting(radius, box.size);
    const bool round = std::ranges::any_of(corners, [](float r) { return r > 0.0f; });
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
    next.to_control =
        (next.to_pixels * Transform2D::at({}, 0.0f, max(control_size, Vec2{1e-3f, 1e-3f}))).inverse();
    states_.push_back(std::move(next));
    fresh_batch_ = true;
}

void Canvas::pop() {
    assert(states_.size() > 1 && "each pop has its push");
    const State old = std::move(states_.back());
    states_.pop_back();
    if (old.clip != now().clip || old.material != now().material)
        fresh_batch_ = true;
}

void Canvas::open_group() {
    fresh_batch_ = true;
    use(nullptr);
    batches_.back().step = Batch::Step::OPEN_GROUP;
    fresh_batch_ = true;
}

void Canvas::close_group(float opacity) {
    fresh_batch_ = true;
    use(nullptr);
    batches_.back().step = Batch::Step::CLOSE_GROUP;
    batches_.back().material = nullptr;
    batches_.back().clip.rounded = false;  // its parts have been cut already
    const Rect seen = now().clip.pixels;
    const Color color = WHITE.with_alpha(opacity);
    const auto corner = [&](Vec2 at) { return textured(at, at / pixels_, color, 0, GROUP); };
    quad(corner(seen.position), corner({seen.end().x, seen.position.y}), corner(seen.end()),
         corner({seen.position.x, seen.end().y}));
    fresh_batch_ = true;
}

bool Canvas::hidden() const {
    const State& state = now();
    return state.tint.a <= 0.0f || state.clip.pixels.size.x <= 0.0f || state.clip.pixels.size.y <= 0.0f;
}

bool Canvas::can_see(const Rect& box) const {
    return bounds(now().to_pixels, box).overlaps(now().clip.pixels);
}

void Canvas::use(const TextureRef& texture) {
    if (!fresh_batch_ && texture && batches_.back().texture && batches_.back().texture != texture)
        fresh_batch_ = true;
    if (fresh_batch_) {
        const State& state = now();
        batches_.push_back({static_cast<std::uint32_t>(indices_.size()), 0, state.clip, texture,
                            state.material, state.to_control, state.control_size, layer_});
        fresh_batch_ = false;
    } else if (texture) {
        batches_.back().texture = texture;
    }
}

std::uint32_t Canvas::textured(Vec2 pixel, Vec2 uv, Color color, int layer, Kind kind) {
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
    Color c = color * now().tint;
    c.a *= strength;
    return textured(now().to_pixels * at, {WHITE_SPOT, WHITE_SPOT}, c, 0, COVERAGE);
}

void Canvas::triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) {
    indices_.insert(indices_.end(), {a, b, c});
    batches_.back().count += 3;
}

void Canvas::quad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    indices_.insert(indices_.end(), {a, b, c, a, c, d});
    batches_.back().count += 6;
}

float Canvas::paint_size(float pixels) const {
    constexpr float STEPS = 8.0f;  // to twice the size
    return now().own_size ? pixels : std::exp2(std::round(std::log2(std::max(pixels, 1e-3f)) * STEPS) / STEPS);
}

// Boxes that stand straight get their edges on whole pixels.
Rect Canvas::snapped(const Rect& box) const {
    const State& state = now();
    if (!state.upright || state.scale <= 0.0f)
        return box;
    const Vec2 scale{state.to_pixels.x.x, state.to_pixels.y.y}, origin = state.to_pixels.origin;
    const auto whole = [&](Vec2 p) {
        const Vec2 px = p * scale + origin;
        return (Vec2{std::round(px.x), std::round(px.y)} - origin) / scale;
    };
    const Vec2 from = whole(box.position);
    return {from, whole(box.end()) - from};
}

void Canvas::rect(const Rect& box, Color color) {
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
    if (colors.stops().empty())
        return;
    use(nullptr);
    const Rect r = snapped(box);
    std::uint32_t before_a = 0, before_b = 0;
    bool begun = false;
    const auto step = [&](float t, Color color) {
        const Vec2 a = across ? Vec2{r.position.x + r.size.x * t, r.position.y}
                              : Vec2{r.position.x, r.position.y + r.size.y * t};
        const Vec2 b = across ? Vec2{a.x, r.end().y} : Vec2{r.end().x, a.y};
        const std::uint32_t va = vertex(a, color), vb = vertex(b, color);
        if (begun)
            quad(before_a, before_b, vb, va);
        before_a = va, before_b = vb, begun = true;
    };
    if (colors.stops().front().at > 0.0f)
        step(0.0f, colors.at(0.0f));
    for (const auto& stop : colors.stops())
        step(stop.at, stop.value);
    if (colors.stops().back().at < 1.0f)
        step(1.0f, colors.at(1.0f));
}

void Canvas::outline_of(const Rect& box, std::array<float, 4> radius, int parts,
                        std::vector<Edge>& to) const {
    to.clear();
    const Vec2 a = box.position, c = box.end();
    const Vec2 corners[4] = {a, {c.x, a.y}, c, {a.x, c.y}};
    constexpr Vec2 OUT[4] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    for (int i = 0; i < 4; ++i) {
        if (parts == 0) {
            to.push_back({corners[i], OUT[i]});
            continue;
        }
        const Vec2 center = corners[i] - OUT[i] * radius[i];
        const float start = PI + static_cast<float>(i) * PI / 2;
        for (int k = 0; k <= parts; ++k) {
            const float angle = start + PI / 2 * static_cast<float>(k) / static_cast<float>(parts);
            const Vec2 out{std::cos(angle), std::sin(angle)};
            to.push_back({center + out * radius[i], out});
        }
    }
}

void Canvas::fill(std::span<const Edge> outline, Vec2 middle, Color color) {
    use(nullptr);
    const float feather = HALF_PIXEL / now().scale;
    const std::uint32_t center = vertex(middle, color);
    const auto first = static_cast<std::uint32_t>(vertices_.size());
    for (const Edge& edge : outline) {
        vertex(edge.at - edge.out * feather, color);
        vertex(edge.at + edge.out * feather, color, 0.0f);
    }
    const auto count = static_cast<std::uint32_t>(outline.size());
    for (std::uint32_t i = 0; i < count; ++i) {
        const std::uint32_t a = first + 2 * i, b = first + 2 * ((i + 1) % count);
        triangle(center, a, b);
        quad(a, a + 1, b + 1, b);
    }
}

void Canvas::between(std::span<const Edge> outer, std::span<const Edge> inner, Color color) {
    use(nullptr);
    const float feather = HALF_PIXEL / now().scale;
    const auto first = static_cast<std::uint32_t>(vertices_.size());
    for (std::size_t i = 0; i < outer.size(); ++i) {
        vertex(outer[i].at + outer[i].out * feather, color, 0.0f);
        vertex(outer[i].at - outer[i].out * feather, color);
        vertex(inner[i].at + inner[i].out * feather, color);
        vertex(inner[i].at - inner[i].out * feather, color, 0.0f);
    }
    const auto count = static_cast<std::uint32_t>(outer.size());
    for (std::uint32_t i = 0; i < count; ++i) {
        const std::uint32_t a = first + 4 * i, b = first + 4 * ((i + 1) % count);
        for (std::uint32_t k = 0; k < 3; ++k)
            quad(a + k, a + k + 1, b + k + 1, b + k);
    }
}

// Only outside the box, so that glass above it stays clear.
void Canvas::shade(const StyleBox& look, const Rect& box, std::span<const Edge> outline) {
    constexpr int ROWS = 6;
    const std::array<float, 4> radius = fitting(look.radius, box.size);
    const Rect cast{box.position + look.shadow_offset, box.size};
    std::array<float, 4> wide = radius;
    for (float& r : wide)
        r += look.shadow_size;
    std::vector<Edge> far;
    const int parts = static_cast<int>(outline.size()) / 4 - 1;
    outline_of(cast.grown(look.shadow_size), wide, parts, far);

    use(nullptr);
    const float under = 1.0f / now().scale;  // the box's own soft edge must not let light through
    const auto first = static_cast<std::uint32_t>(vertices_.size());
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const Vec2 from = outline[i].at - outline[i].out * (look.fill.a > 0.5f ? under : 0.0f);
        for (int row = 0; row <= ROWS; ++row) {
            const Vec2 at = lerp(from, far[i].at, static_cast<float>(row) / ROWS);
            const float out = distance_out(at, cast, radius) / std::max(look.shadow_size, 1e-3f);
            const float left = 1.0f - std::clamp(out, 0.0f, 1.0f);
            vertex(at, look.shadow, row == ROWS ? 0.0f : left * left);
        }
    }
    const auto count = static_cast<std::uint32_t>(outline.size());
    for (std::uint32_t i = 0; i < count; ++i) {
        const std::uint32_t a = first + (ROWS + 1) * i, b = first + (ROWS + 1) * ((i + 1) % count);
        for (std::uint32_t row = 0; row < ROWS; ++row)
            quad(a + row, a + row + 1, b + row + 1, b + row);
    }
}

void Canvas::style(const StyleBox& look, const Rect& box) {
    const Rect r = snapped(box.grown(look.grow));
    if (r.size.x <= 0.0f || r.size.y <= 0.0f)
        return;
    const std::array<float, 4> radius = fitting(look.radius, r.size);
    const float widest = std::ranges::max(radius);
    const bool bordered = look.border != Sides{} && look.border_color.a > 0.0f;
    const bool shaded = look.shadow.a > 0.0f && look.shadow_size > 0.0f;
    if (widest <= 0.0f && !bordered && !shaded) {
        rect(r, look.fill);
        return;
    }
    int parts = corner_parts(widest * now().scale);
    if (shaded)
        parts = std::max(parts, 4);
    outline_of(r, radius, parts, edge_a_);
    if (shaded)
        shade(look, r, edge_a_);
    if (look.fill.a > 0.0f) {
        if (bordered && look.border_color.a >= 0.99f) {
            // Ends under the middle of the border, so that it does not shine out beside it.
            const Rect under = Sides{look.border.left * 0.5f, look.border.top * 0.5f,
                                     look.border.right * 0.5f, look.border.bottom * 0.5f}.inside(r);
            outline_of(under, fitting(radius, under.size), parts, edge_b_);
            fill(edge_b_, r.center(), look.fill);
        } else {
            fill(edge_a_, r.center(), look.fill);
        }
    }
    if (bordered) {
        const Sides& b = look.border;
        std::array<float, 4> inner = radius;
        const float thin[4] = {std::min(b.left, b.top), std::min(b.right, b.top),
                               std::min(b.right, b.bottom), std::min(b.left, b.bottom)};
        for (int i = 0; i < 4; ++i)
            inner[i] = std::max(0.0f, inner[i] - thin[i]);
        outline_of(b.inside(r), inner, parts, edge_b_);
        between(edge_a_, edge_b_, look.border_color);
    }
}

void Canvas::round_rect(const Rect& box, float radius, Color color) {
    StyleBox look;
    look.fill = color;
    style(look.set_radius(radius), box);
}

void Canvas::circle(Vec2 center, float radius, Color color) {
    const int parts = std::max(corner_parts(radius * now().scale), 2);
    outline_of(Rect::around(center, {2 * radius, 2 * radius}), {radius, radius, radius, radius},
               parts, edge_a_);
    fill(edge_a_, center, color);
}

void Canvas::glow(Vec2 center, Vec2 radius, const Gradient& colors) {
    constexpr std::uint32_t AROUND = 48;
    if (colors.stops().empty())
        return;
    use(nullptr);
    const std::uint32_t middle = vertex(center, colors.at(0.0f));
    std::uint32_t before = 0;
    const auto ring_at = [&](float t, Color color) {
        const auto first = static_cast<std::uint32_t>(vertices_.size());
        for (std::uint32_t i = 0; i < AROUND; ++i) {
            const float angle = TAU * static_cast<float>(i) / AROUND;
            vertex(center + Vec2{std::cos(angle), std::sin(angle)} * radius * t, color);
        }
        for (std::uint32_t i = 0; i < AROUND; ++i) {
            const std::uint32_t next = (i + 1) % AROUND;
            if (before == 0)
                triangle(middle, first + i, first + next);
            else
                quad(before + i, first + i, first + next, before + next);
        }
        before = first;
    };
    for (const auto& stop : colors.stops())
        if (stop.at > 0.0f)
            ring_at(stop.at, stop.value);
}

void Canvas::arc(Vec2 center, float radius, float from, float to, float width, Color color) {
    const int parts = std::max(4, static_cast<int>(std::ceil(
        std::abs(to - from) / (PI / 2) * static_cast<float>(corner_parts(radius * now().scale) + 1))));
    std::vector<Vec2> points(parts + 1);
    for (int i = 0; i <= parts; ++i) {
        const float angle = lerp(from, to, static_cast<float>(i) / static_cast<float>(parts));
        points[i] = center + Vec2{std::cos(angle), std::sin(angle)} * radius;
    }
    const bool whole = std::abs(std::abs(to - from) - TAU) < 1e-3f;
    if (whole)
        points.pop_back();
    polyline(points, width, color, whole);
}

void Canvas::ring(Vec2 center, float radius, float width, Color color) {
    arc(center, radius, 0.0f, TAU, width, color);
}

void Canvas::line(Vec2 from, Vec2 to, float width, Color color) { polyline({from, to}, width, color); }

void Canvas::polyline(std::span<const Vec2> points, float width, Color color, bool closed) {
    const std::size_t count = points.size();
    if (count < 2)
        return;
    use(nullptr);
    const float feather = HALF_PIXEL / now().scale;
    // Thinner than a pixel: paler instead.
    const float half = std::max(width * 0.5f, feather);
    const float strength = std::min(1.0f, width * 0.5f / feather);

    // Each station of the stroke is a row of four vertices from its left to its right.
    std::uint32_t first = 0, before = 0;
    bool begun = false;
    const auto station = [&](Vec2 left, Vec2 right) {
        const Vec2 across = (left - right).normalized() * feather;
        const std::uint32_t row = vertex(left + across, color, 0.0f);
        vertex(left - across, color, strength);
        vertex(right + across, color, strength);
        vertex(right - across, color, 0.0f);
        if (begun) {
            for (std::uint32_t k = 0; k < 3; ++k)
                quad(before + k, before + k + 1, row + k + 1, row + k);
        } else {
            first = row;
        }
        before = row, begun = true;
    };
    const int round = std::max(2, corner_parts(half * now().scale));
    const auto cap = [&](Vec2 at, Vec2 forward, bool start) {
        // Stations across a half disc.
        const Vec2 left = forward.rotated(-PI / 2);
        for (int k = 0; k <= round; ++k) {
            const float t = static_cast<float>(start ? k : round - k) / static_cast<float>(round);
            const float angle = t * PI / 2;
            const Vec2 middle = at + forward * ((start ? -1.0f : 1.0f) * half * std::cos(angle));
            const Vec2 side = left * std::max(half * std::sin(angle), feather);
            station(middle + side, middle - side);
        }
    };
    for (std::size_t i = 0; i < count; ++i) {
        const Vec2 p = points[i];
        const bool is_first = i == 0 && !closed, is_last = i + 1 == count && !closed;
        const Vec2 in = is_first ? Vec2{} : (p - points[(i + count - 1) % count]).normalized();
        const Vec2 out = is_last ? Vec2{} : (points[(i + 1) % count] - p).normalized();
        if (is_first || is_last) {
            cap(p, is_first ? out : in, is_first);
            continue;
        }
        const Vec2 left_in = in.rotated(-PI / 2), left_out = out.rotated(-PI / 2);
        const Vec2 middle = (left_in + left_out).normalized();
        const float fold = std::max(dot(middle, left_in), 0.2f);
        const float reach = half / fold;  // where the two sides meet
        const float turn = std::atan2(cross(in, out), dot(in, out));
        if (std::abs(turn) < 0.35f) {
            station(p + middle * reach, p - middle * reach);
            continue;
        }
        // The outer side runs round the corner, the inner one stays where both lines meet.
        const float nearest = std::min(distance(p, points[(i + count - 1) % count]),
                                       distance(p, points[(i + 1) % count]));
        const float inside = std::min(reach, std::hypot(half, nearest));
        const int steps = std::max(2, static_cast<int>(std::abs(turn) / (PI / 2) * static_cast<float>(round) + 1));
        for (int k = 0; k <= steps; ++k) {
            const Vec2 side = left_in.rotated(turn * static_cast<float>(k) / static_cast<float>(steps)) * half;
            if (turn > 0.0f)
                station(p + side, p - middle * inside);
            else
                station(p + middle * inside, p - side);
        }
    }
    if (closed)
        for (std::uint32_t k = 0; k < 3; ++k)
            quad(before + k, before + k + 1, first + k + 1, first + k);
}

void Canvas::polygon(std::span<const Vec2> points, std::span<const Color> colors) {
    const std::size_t count = points.size();
    if (count < 3 || colors.empty())
        return;
    use(nullptr);
    float area = 0.0f;
    for (std::size_t i = 0; i < count; ++i)
        area += cross(points[i], points[(i + 1) % count]);
    const float way = area < 0.0f ? -1.0f : 1.0f;

    const float feather = HALF_PIXEL / now().scale;
    const auto first = static_cast<std::uint32_t>(vertices_.size());
    for (std::size_t i = 0; i < count; ++i) {
        const Vec2 a = (points[i] - points[(i + count - 1) % count]).normalized().rotated(-PI / 2 * way);
        const Vec2 b = (points[(i + 1) % count] - points[i]).normalized().rotated(-PI / 2 * way);
        const Vec2 middle = (a + b).normalized();
        const Vec2 out = middle * (feather / std::max(dot(middle, a), 0.3f));
        const Color color = colors[colors.size() == count ? i : 0];
        vertex(points[i] - out, color);
        vertex(points[i] + out, color, 0.0f);
    }
    const auto at = [&](std::size_t i) { return first + 2 * static_cast<std::uint32_t>(i); };
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t next = (i + 1) % count;
        quad(at(i), at(i) + 1, at(next) + 1, at(next));
    }

    // Cuts off one ear after the other.
    std::vector<std::size_t> left(count);
    for (std::size_t i = 0; i < count; ++i)
        left[i] = i;
    const auto is_ear = [&](std::size_t i) {
        const std::size_t n = left.size();
        const Vec2 a = points[left[(i + n - 1) % n]], b = points[left[i]], c = points[left[(i + 1) % n]];
        if (cross(b - a, c - b) * way <= 0.0f)
            return false;
        for (const std::size_t k : left) {
            const Vec2 p = points[k];
            if (p == a || p == b || p == c)
                continue;
            if (cross(b - a, p - a) * way >= 0.0f && cross(c - b, p - b) * way >= 0.0f &&
                cross(a - c, p - c) * way >= 0.0f)
                return false;
        }
        return true;
    };
    while (left.size() > 2) {
        std::size_t ear = 0;
        while (ear < left.size() && !is_ear(ear))
            ++ear;
        if (ear == left.size())
            ear = 1;  // a crossing outline: go on somehow
        const std::size_t n = left.size();
        triangle(at(left[(ear + n - 1) % n]), at(left[ear]), at(left[(ear + 1) % n]));
        left.erase(left.begin() + static_cast<std::ptrdiff_t>(ear));
    }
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
    const Vec2 corners[4] = {r.position, {r.end().x, r.position.y}, r.end(), {r.position.x, r.end().y}};
    constexpr Vec2 UV[4] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    // Turned pictures fade over one pixel at their edges.
    const float feather = state.upright ? 0.0f : HALF_PIXEL / state.scale;
    const auto corner = [&](int i, float out, float strength) {
        const Vec2 way = UV[i] * 2.0f - Vec2{1.0f, 1.0f};
        Color c = color;
        c.a *= strength;
        return textured(state.to_pixels * (corners[i] + way * out), part.position + UV[i] * part.size, c,
                        0, TEXTURE);
    };
    std::uint32_t inner[4];
    for (int i = 0; i < 4; ++i)
        inner[i] = corner(i, -feather, 1.0f);
    quad(inner[0], inner[1], inner[2], inner[3]);
    if (feather > 0.0f) {
        std::uint32_t outer[4];
        for (int i = 0; i < 4; ++i)
            outer[i] = corner(i, feather, 0.0f);
        for (int i = 0; i < 4; ++i)
            quad(inner[i], outer[i], outer[(i + 1) % 4], inner[(i + 1) % 4]);
    }
}

void Canvas::stamp_icon(const Icon& icon, const Rect& box, Color color, IconLook look) {
    const State& state = now();
    const float fit = std::min(box.size.x / icon.grid().x, box.size.y / icon.grid().y);
    float side = fit * state.scale;  // pixels for one unit of its grid
    side = paint_size(side);
    const Vec2 wanted = icon.grid() * side;
    const float most = static_cast<float>(GlyphAtlas::SIDE) - 2.0f - 2.0f * (look.grow_px + 2.0f * look.blur_px) * state.scale;
    const float less = std::min(1.0f, most / std::max(wanted.x, wanted.y));
    look.size_px = {std::max(1.0f, std::round(wanted.x * less)), std::max(1.0f, std::round(wanted.y * less))};
    const float pixels = side / fit * less;  // for one unit of the control
    look.grow_px *= pixels;
    look.blur_px *= pixels;

    const auto part = [](float value, int shift) { return static_cast<std::uint64_t>(std::lround(value)) << shift; };
    const std::uint64_t key = part(look.size_px.x, 0) | part(look.size_px.y, 12) | part(static_cast<float>(look.layer), 24) |
                              part(look.grow_px * 4.0f, 32) | part(look.blur_px * 4.0f, 44);
    const GlyphAtlas::Place* at = GlyphAtlas::shared().shape(icon.id(), key, [&] { return paint_icon(icon, look); });
    if (!at || at->empty())
        return;

    Vec2 corner = box.center() - icon.grid() * fit * 0.5f;
    Vec2 unit = icon.grid() * fit / look.size_px;  // of the control, for one pixel of the picture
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
    const Vec2 uv0 = Vec2{static_cast<float>(at->x), static_cast<float>(at->y)} * texel, uv1 = uv0 + size * texel;
    use(nullptr);
    const Color ink = color * state.tint;
    quad(textured(state.to_pixels * a, uv0, ink, at->layer, COVERAGE),
         textured(state.to_pixels * Vec2{c.x, a.y}, {uv1.x, uv0.y}, ink, at->layer, COVERAGE),
         textured(state.to_pixels * c, uv1, ink, at->layer, COVERAGE),
         textured(state.to_pixels * Vec2{a.x, c.y}, {uv0.x, uv1.y}, ink, at->layer, COVERAGE));
}

void Canvas::icon(const IconPtr& icon, const Rect& box, Color tint) {
    if (!icon || box.size.x <= 0.0f || box.size.y <= 0.0f)
        return;
    for (std::size_t layer = 0; layer < icon->layers().size(); ++layer)
        stamp_icon(*icon, box, icon->layers()[layer].color * tint, {layer, {}});
}

void Canvas::icon_shade(const IconPtr& icon, const Rect& box, Color color, float grow, float blur) {
    if (icon && box.size.x > 0.0f && box.size.y > 0.0f && color.a > 0.0f)
        stamp_icon(*icon, box, color, {IconLook::WHOLE, {}, grow, blur});
}

void Canvas::graphic(const Graphic& what, const Rect& box, Color tint) {
    if (what.texture)
        texture(what.texture, box, tint);
    else
        icon(what.icon, box, tint);
}

void Canvas::draw_glyphs(const TextLayout& text, Vec2 corner, float grow, float blur, Color color,
                         const TextPaint& paint) {
    const State& state = now();
    const bool own_colors = grow == 0.0f && blur == 0.0f && paint.span_colors;
    const float texel = 1.0f / GlyphAtlas::SIDE;
    GlyphAtlas& atlas = GlyphAtlas::shared();
    const float top = state.clip.pixels.position.y, bottom = state.clip.pixels.end().y;
    for (const TextLayout::Line& line : text.lines()) {
        if (state.upright) {  // lines out of sight need no signs
            const float y = (state.to_pixels * (corner + Vec2{0.0f, line.top})).y;
            const float room = line.height * state.scale;
            if (y + 1.5f * room < top || y - 0.5f * room > bottom)
                continue;
        }
        for (int i = line.first_glyph; i < line.end_glyph; ++i) {
            const TextLayout::Glyph& glyph = text.glyphs()[i];
            if (paint.first_characters >= 0 && glyph.character >= paint.first_characters)
                break;
            const float size_px = glyph.size * state.scale;
            const float raster = std::min(paint_size(size_px), GlyphAtlas::SIDE * 0.7f);
            const float zoom = raster / size_px;
            GlyphAtlas::GlyphLook look{raster, grow * state.scale * zoom, blur * state.scale * zoom, 0};

            Vec2 pen = state.to_pixels * (corner + glyph.place);
            if (state.upright && zoom == 1.0f) {
                // Narrow signs stand on quarters of a pixel, full ones on whole pixels.
                const bool fine = glyph.advance < 0.9f * glyph.size && size_px < 48.0f;
                const float quarters = fine ? std::round(pen.x * 4.0f) : std::round(pen.x) * 4.0f;
                pen.x = std::floor(quarters / 4.0f);
                look.quarter = static_cast<int>(quarters - pen.x * 4.0f);
                pen.y = std::round(pen.y);
            }
            const GlyphAtlas::Place* at = atlas.glyph(*glyph.font, glyph.id, look);
            if (!at || at->empty())
                continue;
            Color ink = color;
            if (own_colors && glyph.span < static_cast<int>(paint.span_colors->size()))
                ink = (*paint.span_colors)[glyph.span];
            ink = ink * state.tint;
            const Vec2 from{static_cast<float>(at->left), static_cast<float>(at->top)};
            const Vec2 size{static_cast<float>(at->width), static_cast<float>(at->height)};
            const Vec2 uv0 = Vec2{static_cast<float>(at->x), static_cast<float>(at->y)} * texel;
            const Vec2 uv1 = uv0 + size * texel;
            const Vec2 way_x = state.upright && zoom == 1.0f ? Vec2{1.0f, 0.0f}
                                                             : state.to_pixels.x / (state.scale * zoom);
            const Vec2 way_y = state.upright && zoom == 1.0f ? Vec2{0.0f, 1.0f}
                                                             : state.to_pixels.y / (state.scale * zoom);
            const auto spot = [&](Vec2 p) { return pen + way_x * p.x + way_y * p.y; };
            quad(textured(spot(from), uv0, ink, at->layer, COVERAGE),
                 textured(spot({from.x + size.x, from.y}), {uv1.x, uv0.y}, ink, at->layer, COVERAGE),
                 textured(spot(from + size), uv1, ink, at->layer, COVERAGE),
                 textured(spot({from.x, from.y + size.y}), {uv0.x, uv1.y}, ink, at->layer, COVERAGE));
        }
    }
}

void Canvas::text(const TextLayout& text, Vec2 corner, const TextPaint& paint) {
    if (text.glyphs().empty())
        return;
    use(nullptr);
    if (paint.shadow.a > 0.0f)
        draw_glyphs(text, corner + paint.shadow_offset, paint.shadow_outline, paint.shadow_blur,
                    paint.shadow, paint);
    if (paint.outline > 0.0f && paint.outline_color.a > 0.0f)
        draw_glyphs(text, corner, paint.outline, 0.0f, paint.outline_color, paint);
    draw_glyphs(text, corner, 0.0f, 0.0f, paint.color, paint);
}

void Canvas::text(std::string_view text, Vec2 corner, float size, Color color, const FontPtr& font) {
    TextPaint paint;
    paint.color = color;
    this->text(TextLayout(text, font ? font : Font::standard(), size), corner, paint);
}
