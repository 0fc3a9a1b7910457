/*
 * Turns boxes, circles, strokes and polygons into triangles in the canvas's vertex and index
 * lists. Boxes and circles first become an outline of points, each with its way out of the shape;
 * from that the inside is fanned, a border laid between two outlines, or a shadow spread. Arcs,
 * rings and lines all end in one stroke routine, while glows and polygons build their own meshes.
 * A soft edge is a pair of vertices half a pixel to either side of the true edge, one solid and
 * one transparent, so sizes depend on the current scale. Two scratch outlines are shared and
 * overwritten by the next box or circle.
 */
#include <algorithm>
#include <cmath>

#include "platform/canvas/canvas.h"

// Boxes, strokes and outlines as triangles. Every edge fades over one pixel.

namespace {

constexpr float HALF_PIXEL = 0.5f;

// Enough for a corner to look round: no piece strays a tenth of a pixel from the circle.
int corner_parts(float radius_px) {
    // Zero parts stand for a square corner, which `outline_of` gives a single point.
    if (radius_px < 0.3f)
        return 0;
    // A chord over the angle s strays r * (1 - cos(s / 2)) from its circle; this is the s at which
    // that is 0.1. For r = 10: acos(0.99) = 0.1415, the step is 0.283, and 1.571 / 0.283 = 5.55
    // rounds up to 6 pieces.
    const float step = 2.0f * std::acos(1.0f - std::min(0.1f / radius_px, 0.5f));
    return std::clamp(static_cast<int>(std::ceil(PI / 2 / step)), 2, 24);
}

// How far a point lies outside a rounded box.
float distance_out(Vec2 p, const Rect& box, const std::array<float, 4>& radius) {
    const Vec2 q = p - box.center();
    // Radii run clockwise from the top left, in the same order as the corners in `outline_of`.
    const float r = radius[q.y < 0 ? (q.x < 0 ? 0 : 1) : (q.x < 0 ? 3 : 2)];
    const Vec2 d{std::abs(q.x) - box.size.x * 0.5f + r, std::abs(q.y) - box.size.y * 0.5f + r};
    // Negative inside, zero on the edge. For a 20 by 10 box with radius 2 and a point 13 right of
    // its centre, d is (5, -3): 5 + 0 - 2 leaves 3.
    return max(d, Vec2{}).length() + std::min(std::max(d.x, d.y), 0.0f) - r;
}

}  // namespace

// Limits each radius to half the shorter side, so that corners cannot overlap: a 100 by 20 box
// asked for 30 gets 10. The lower bound of 0 keeps the clamp range valid for a negative size.
std::array<float, 4> fitting_radius(std::array<float, 4> radius, Vec2 size) {
    const float most = std::max(0.0f, std::min(size.x, size.y) * 0.5f);
    for (float& r : radius)
        r = std::clamp(r, 0.0f, most);
    return radius;
}

// Goes clockwise from the top left, y pointing down, and gives 4 * (parts + 1) points. Outlines
// made with equal `parts` therefore match point by point, which `between` and `shade` rely on. The
// radii are used unchecked.
void Canvas::outline_of(const Rect& box, std::array<float, 4> radius, int parts,
                        std::vector<Edge>& to) const {
    to.clear();
    const Vec2 a = box.position, c = box.end();
    const Vec2 corners[4] = {a, {c.x, a.y}, c, {a.x, c.y}};
    constexpr Vec2 OUT[4] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    for (int i = 0; i < 4; ++i) {
        // The diagonal is left unnormalised on purpose: moving along it shifts both sides that
        // meet here by the full feather.
        if (parts == 0) {
            to.push_back({corners[i], OUT[i]});
            continue;
        }
        const Vec2 center = corners[i] - OUT[i] * radius[i];
        // The first corner turns from pointing left to pointing up. With radius 0 its points
        // coincide, but their ways out still fan round the corner.
        const float start = PI + static_cast<float>(i) * PI / 2;
        for (int k = 0; k <= parts; ++k) {
            const float angle = start + PI / 2 * static_cast<float>(k) / static_cast<float>(parts);
            const Vec2 out{std::cos(angle), std::sin(angle)};
            to.push_back({center + out * radius[i], out});
        }
    }
}

// A fan around `middle`, so a straight line from there to each outline point must stay inside the
// shape.
void Canvas::fill(std::span<const Edge> outline, Vec2 middle, Color color) {
    use(nullptr);
    const float feather = HALF_PIXEL / now().scale;
    const std::uint32_t center = vertex(middle, color);
    // Counted after the centre vertex: point i has its solid vertex at first + 2 * i and the
    // transparent one right behind it.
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

// Each pair of points gives a row of four vertices, from outside to inside transparent, solid,
// solid, transparent; three quads join it to the next row. `inner` must have as many points as
// `outer`.
void Canvas::between(std::span<const Edge> outer, std::span<const Edge> inner, Color color) {
    use(nullptr);
    const float feather = HALF_PIXEL / now().scale;
    const auto first = static_cast<std::uint32_t>(vertices_.size());
    for (std::size_t i = 0; i < outer.size(); ++i) {
        vertex(outer[i].at + outer[i].out * feather, color, 0.0f);
        vertex(outer[i].at - outer[i].out * feather, color);
        // The way out of the inner outline leads into the band, so here plus is the solid side.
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
    // Strength runs in a straight line between vertices, so the curved fall-off needs several
    // rows.
    constexpr int ROWS = 6;
    const std::array<float, 4> radius = fitting_radius(look.radius, box.size);
    const Rect cast{box.position + look.shadow_offset, box.size};
    std::array<float, 4> wide = radius;
    for (float& r : wide)
        r += look.shadow_size;
    std::vector<Edge> far;
    // Undoes the point count of `outline_of`, so that far[i] is the partner of outline[i].
    const int parts = static_cast<int>(outline.size()) / 4 - 1;
    outline_of(cast.grown(look.shadow_size), wide, parts, far);

    use(nullptr);
    const float under = 1.0f / now().scale;  // the box's own soft edge must not let light through
    const auto first = static_cast<std::uint32_t>(vertices_.size());
    for (std::size_t i = 0; i < outline.size(); ++i) {
        // Only a fill more than half opaque hides the shadow under its rim; beneath a paler one
        // the extra pixel would show.
        const Vec2 from = outline[i].at - outline[i].out * (look.fill.a > 0.5f ? under : 0.0f);
        for (int row = 0; row <= ROWS; ++row) {
            const Vec2 at = lerp(from, far[i].at, static_cast<float>(row) / ROWS);
            // Measured from the shifted box, not along the ray. With a shadow size of 12, a spot 6
            // outside gives 0.5 and a strength of 0.5 * 0.5 = 0.25.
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

// Draws back to front: shadow, fill, border. `edge_a_` must keep the outer outline until the
// border is done; `edge_b_` can serve twice because `fill` has turned it into vertices before it
// is overwritten.
void Canvas::style(const StyleBox& look, const Rect& box) {
    const Rect r = snapped(box.grown(look.grow));
    if (r.size.x <= 0.0f || r.size.y <= 0.0f)
        return;
    const std::array<float, 4> radius = fitting_radius(look.radius, r.size);
    const float widest = std::ranges::max(radius);
    const bool bordered = look.border != Sides{} && look.border_color.a > 0.0f;
    const bool shaded = look.shadow.a > 0.0f && look.shadow_size > 0.0f;
    if (widest <= 0.0f && !bordered && !shaded) {
        rect(r, look.fill);
        return;
    }
    int parts = corner_parts(widest * now().scale);
    // A square corner would have one point, too few for the shadow to bend round it.
    if (shaded)
        parts = std::max(parts, 4);
    outline_of(r, radius, parts, edge_a_);
    if (shaded)
        shade(look, r, edge_a_);
    if (look.fill.a > 0.0f) {
        // A border that is not opaque lets the fill show through, so the fill then reaches the
        // outer edge. Under an opaque border 4 wide it ends 2 further in.
        if (bordered && look.border_color.a >= 0.99f) {
            // Ends under the middle of the border, so that it does not shine out beside it.
            const Rect under = Sides{look.border.left * 0.5f, look.border.top * 0.5f,
                                     look.border.right * 0.5f, look.border.bottom * 0.5f}
                                   .inside(r);
            outline_of(under, fitting_radius(radius, under.size), parts, edge_b_);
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
        // The thinner of the two borders at a corner shortens its radius: radius 8 with left 2 and
        // top 4 leaves 6. A border thicker than the radius gives a square inner corner.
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

// A square whose rounded corners take up all of it. At least two parts keep a tiny dot from
// becoming a square. Unlike a box it is not snapped, so it can move by fractions of a pixel.
void Canvas::circle(Vec2 center, float radius, Color color) {
    const int parts = std::max(corner_parts(radius * now().scale), 2);
    outline_of(Rect::around(center, {2 * radius, 2 * radius}), {radius, radius, radius, radius},
               parts, edge_a_);
    fill(edge_a_, center, color);
}

// Ellipses of 48 vertices, one for each stop above 0, joined in the order of the stops. No soft
// fringe is added: the last stop decides how the rim ends.
void Canvas::glow(Vec2 center, Vec2 radius, const Gradient& colors) {
    constexpr std::uint32_t AROUND = 48;
    if (colors.stops().empty())
        return;
    use(nullptr);
    const std::uint32_t middle = vertex(center, colors.at(0.0f));
    // Zero means no ring yet. A ring cannot start there, because the middle vertex is already in
    // the list.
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
    // The pieces grow with the angle: a quarter turn at a radius of 10 px gets 6 + 1 = 7.
    const int parts = std::max(
        4, static_cast<int>(std::ceil(std::abs(to - from) / (PI / 2) *
                                      static_cast<float>(corner_parts(radius * now().scale) + 1))));
    std::vector<Vec2> points(parts + 1);
    for (int i = 0; i <= parts; ++i) {
        const float angle = lerp(from, to, static_cast<float>(i) / static_cast<float>(parts));
        points[i] = center + Vec2{std::cos(angle), std::sin(angle)} * radius;
    }
    // On a full turn the last point falls on the first. Kept, it would make a piece of almost no
    // length with a meaningless direction; without it the stroke closes and needs no caps.
    const bool whole = std::abs(std::abs(to - from) - TAU) < 1e-3f;
    if (whole)
        points.pop_back();
    polyline(points, width, color, whole);
}

void Canvas::ring(Vec2 center, float radius, float width, Color color) {
    arc(center, radius, 0.0f, TAU, width, color);
}

void Canvas::line(Vec2 from, Vec2 to, float width, Color color) {
    polyline({from, to}, width, color);
}

// Builds one continuous strip, in which each new station is joined to the one before. An open
// stroke starts and ends with a cap; a closed one joins its last station to its first.
void Canvas::polyline(std::span<const Vec2> points, float width, Color color, bool closed) {
    const std::size_t count = points.size();
    if (count < 2)
        return;
    use(nullptr);
    const float feather = HALF_PIXEL / now().scale;
    // Thinner than a pixel: paler instead.
    const float half = std::max(width * 0.5f, feather);
    // At scale 1 a width of 0.25 is drawn with half = 0.5 and strength 0.125 / 0.5 = 0.25.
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
            // A start widens from the tip, an end narrows towards it, so stations stay in the
            // order of travel.
            const float t = static_cast<float>(start ? k : round - k) / static_cast<float>(round);
            const float angle = t * PI / 2;
            const Vec2 middle = at + forward * ((start ? -1.0f : 1.0f) * half * std::cos(angle));
            // At the tip the sine is 0; the minimum keeps left and right apart, or `station` would
            // have no direction across.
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
        // The cosine of half the turn. A right angle gives 0.707, so half = 4 reaches 5.66; the
        // floor of 0.2 stops sharp corners at five times `half`.
        const float fold = std::max(dot(middle, left_in), 0.2f);
        const float reach = half / fold;  // where the two sides meet
        const float turn = std::atan2(cross(in, out), dot(in, out));
        // Up to about 20 degrees a pointed joint sticks out less than 2 percent further than a
        // round one, so one station will do.
        if (std::abs(turn) < 0.35f) {
            station(p + middle * reach, p - middle * reach);
            continue;
        }
        // The outer side runs round the corner, the inner one stays where both lines meet.
        const float nearest = std::min(distance(p, points[(i + count - 1) % count]),
                                       distance(p, points[(i + 1) % count]));
        // Next to a short piece the meeting point would lie beyond that piece's end and fold the
        // strip over. For a right angle with half = 10 and nearest = 5 the limit is 11.18 instead
        // of 14.14.
        const float inside = std::min(reach, std::hypot(half, nearest));
        const int steps = std::max(
            2, static_cast<int>(std::abs(turn) / (PI / 2) * static_cast<float>(round) + 1));
        for (int k = 0; k <= steps; ++k) {
            const Vec2 side =
                left_in.rotated(turn * static_cast<float>(k) / static_cast<float>(steps)) * half;
            // With y down a positive turn is clockwise, which makes the left side the outer one.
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
    // The sum is twice the signed area, of which only the sign counts: positive for clockwise
    // points with y down. `way` makes the outward direction and the ear test work for both orders.
    const float way = area < 0.0f ? -1.0f : 1.0f;

    const float feather = HALF_PIXEL / now().scale;
    const auto first = static_cast<std::uint32_t>(vertices_.size());
    for (std::size_t i = 0; i < count; ++i) {
        const Vec2 a =
            (points[i] - points[(i + count - 1) % count]).normalized().rotated(-PI / 2 * way);
        const Vec2 b = (points[(i + 1) % count] - points[i]).normalized().rotated(-PI / 2 * way);
        const Vec2 middle = (a + b).normalized();
        // Dividing by the cosine moves both edges by the whole feather: at a right angle the point
        // itself goes 0.5 / 0.707 = 0.71 px. The floor of 0.3 keeps sharp tips from shooting out.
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
    // An ear bends the way the outline runs, and its triangle holds no other point that is left.
    // Points on its border count as inside.
    const auto is_ear = [&](std::size_t i) {
        const std::size_t n = left.size();
        const Vec2 a = points[left[(i + n - 1) % n]], b = points[left[i]],
                   c = points[left[(i + 1) % n]];
        if (cross(b - a, c - b) * way <= 0.0f)
            return false;
        for (const std::size_t k : left) {
            const Vec2 p = points[k];
            // Compares places instead of indices, so a repeated point does not block an ear it
            // touches.
            if (p == a || p == b || p == c)
                continue;
            if (cross(b - a, p - a) * way >= 0.0f && cross(c - b, p - b) * way >= 0.0f &&
                cross(a - c, p - c) * way >= 0.0f)
                return false;
        }
        return true;
    };
    // Each round removes one point and adds one triangle, even when no ear is found, so it ends
    // after count - 2 rounds: 3 for a pentagon.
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
