/*
 * Cuts the lowest part of each mesh below a model, lays it flat on x and z and wraps it in a
 * convex polygon; the rest measures such polygons against each other. Cutting passes through
 * hull(), and the measuring functions rely on the convex shape it leaves. Overlap, gap and the way
 * out all rest on each_axis(), which looks for a line that parts two polygons. No function here
 * keeps state or changes its arguments; new footprints are returned by value.
 */
#include "room/footprint.h"

#include <algorithm>
#include <array>

#include "platform/space/visual.h"

namespace {

constexpr float BAND_SHARE = 0.45f, BAND_MIN = 0.02f, BAND_MAX = 0.12f;
constexpr float INFINITE = std::numeric_limits<float>::infinity();

// Around points in any order; of points on one line only the two ends are left.
Polygon hull(Polygon points) {
    const auto before = [](Vec2 a, Vec2 b) { return a.x != b.x ? a.x < b.x : a.y < b.y; };
    // Sorting by x, then y, lets one sweep forward and one back build the two sides. It also puts
    // equal points side by side, which std::unique needs.
    std::ranges::sort(points, before);
    points.erase(std::unique(points.begin(), points.end()), points.end());
    if (points.size() < 3)
        return points;
    Polygon around;
    const auto half = [&](auto first, auto last) {
        // `base` marks where this half begins, so that the loop below never takes points from the
        // half already built.
        const std::size_t base = around.size();
        for (auto p = first; p != last; ++p) {
            // A turn of zero or less drops the middle point, so points along a straight edge
            // vanish and the corners that stay all turn the same way.
            while (around.size() > base + 1 && cross(around.back() - around[around.size() - 2],
                                                     *p - around[around.size() - 2]) <= 0.0f)
                around.pop_back();
            around.push_back(*p);
        }
        around.pop_back();  // the other half begins there
    };
    half(points.begin(), points.end());
    half(points.rbegin(), points.rend());
    return around;
}

void add_mesh(const Transform& place, const MeshNode& mesh, float top, Footprint& feet) {
    Polygon low;
    std::vector<Vec3> at;
    for (const Surface& surface : mesh.mesh()->surfaces) {
        at.clear();
        for (const Vec3& point : surface.positions)
            at.push_back(place * point);
        // Each triangle gives its corners at or below `top` and the points where its edges pass
        // through that height. Without the latter, a leg modelled with corners only at its two
        // ends would lose its upper outline.
        for (std::size_t i = 0; i + 2 < surface.indices.size(); i += 3) {
            for (std::size_t k = 0; k < 3; ++k) {
                const Vec3 a = at[surface.indices[i + k]], b = at[surface.indices[i + (k + 1) % 3]];
                if (a.y <= top)
                    low.push_back({a.x, a.z});
                if ((a.y <= top) != (b.y <= top)) {
                    // The ends lie on different sides of `top`, so the divisor is not zero. With
                    // a.y = 0, b.y = 0.2 and top = 0.05 the cut lies a quarter of the way from a
                    // to b.
                    const Vec3 cut = a + (b - a) * ((top - a.y) / (b.y - a.y));
                    low.push_back({cut.x, cut.z});
                }
            }
        }
        low = hull(std::move(low));  // keeps the list short between surfaces
    }
    // A single point has no extent and is dropped; a line of two points stays.
    if (low.size() > 1)
        feet.push_back(std::move(low));
}

struct Span {
    // Starts inside out, so the first point sets both ends.
    float low = INFINITE, high = -INFINITE;
};
Span along(const Polygon& polygon, Vec2 axis) {
    Span span;
    for (const Vec2 p : polygon) {
        span.low = std::min(span.low, dot(p, axis));
        span.high = std::max(span.high, dot(p, axis));
    }
    return span;
}

// Calls for each axis that can part two convex polygons, until `done` is true.
void each_axis(const Polygon& a, const Polygon& b, const auto& done) {
    for (const Polygon* edges : {&a, &b}) {
        for (std::size_t i = 0; i < edges->size(); ++i) {
            const Vec2 edge = (*edges)[(i + 1) % edges->size()] - (*edges)[i];
            if (edge.length_squared() < 1e-12f)
                continue;
            const Vec2 axis = Vec2{edge.y, -edge.x} / edge.length();
            if (done(axis, along(a, axis), along(b, axis)))
                return;
        }
    }
}

// Above zero some axis parts them. Below: how deeply they overlap on the one that does it best.
float separation(const Polygon& a, const Polygon& b) {
    float best = -INFINITE;
    each_axis(a, b, [&](Vec2, Span own, Span other) {
        // Own 0 to 2 and other 1.5 to 4 give -0.5 and -4, so this axis counts as -0.5: an overlap
        // of half a metre.
        best = std::max({best, other.low - own.high, own.low - other.high});
        // Stops at the first parting axis, so a positive result tells only that they are apart,
        // not how far.
        return best > 0.0f;
    });
    return best;
}

float distance_to(const Polygon& polygon, Vec2 point) {
    float nearest = INFINITE;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const Vec2 from = polygon[i], way = polygon[(i + 1) % polygon.size()] - from;
        const float length = way.length_squared();
        // Clamping keeps the nearest point on the edge itself instead of the endless line through
        // it.
        const float t =
            length > 0.0f ? std::clamp(dot(point - from, way) / length, 0.0f, 1.0f) : 0.0f;
        nearest = std::min(nearest, distance(point, from + way * t));
    }
    return nearest;
}

}  // namespace

float footprints::band_for(float height) {
    // A height of 0.1 gives 0.045; 0.03 is raised to 0.02 and 1.0 held at 0.12.
    return std::clamp(height * BAND_SHARE, BAND_MIN, BAND_MAX);
}

Footprint footprints::cut(const Transform& space, const Node& model, const Cut& how) {
    const Transform into = space.inverse();
    const float top = how.bottom + band_for(how.height);
    Footprint feet;
    const_cast<Node&>(model).visit([&](Node& node) {
        const auto* mesh = as<const MeshNode>(&node);
        if (mesh && &node != &model && mesh->mesh() && (mesh->visible() || how.hidden_too))
            add_mesh(into * mesh->global_transform(), *mesh, top, feet);
    });
    return feet;
}

Footprint footprints::placed(const Footprint& feet, const Transform& pose, float height) {
    Footprint there = feet;
    for (Polygon& polygon : there) {
        for (Vec2& point : polygon) {
            // `height` matters once the pose tilts: it then shifts x and z as well.
            const Vec3 at = pose * Vec3{point.x, height, point.y};
            point = {at.x, at.z};
        }
    }
    return there;
}

Footprint footprints::of_box(const Box& box) {
    return {{{box.min.x, box.min.z},
             {box.max.x, box.min.z},
             {box.max.x, box.max.z},
             {box.min.x, box.max.z}}};
}

Rect footprints::bounds(const Footprint& feet) {
    Vec2 low{INFINITE, INFINITE}, high{-INFINITE, -INFINITE};
    for (const Polygon& polygon : feet) {
        for (const Vec2 point : polygon)
            low = min(low, point), high = max(high, point);
    }
    // Without a single point the limits are still inside out, and an empty Rect comes back.
    return low.x > high.x ? Rect{} : Rect{low, high - low};
}

float footprints::gap(const Polygon& a, const Polygon& b) {
    if (separation(a, b) <= 0.0f)
        return 0.0f;
    float nearest = INFINITE;
    // Between two convex polygons that are apart, the shortest way always starts or ends at a
    // corner, so corners against edges, both ways round, find it.
    for (const Vec2 p : a)
        nearest = std::min(nearest, distance_to(b, p));
    for (const Vec2 p : b)
        nearest = std::min(nearest, distance_to(a, p));
    return nearest;
}

float footprints::min_gap(const Footprint& a, const Footprint& b) {
    float nearest = INFINITE;
    for (const Polygon& one : a) {
        for (const Polygon& other : b) {
            nearest = std::min(nearest, gap(one, other));
            if (nearest == 0.0f)
                return 0.0f;
        }
    }
    return nearest;
}

Vec2 footprints::way_out(const Polygon& a, const Polygon& b, Vec2 uphill) {
    Vec2 best;
    float least = INFINITE;
    each_axis(a, b, [&](Vec2 axis, Span own, Span other) {
        // Either `a` moves up past the far end of `b`, or down past its near end. Own 0 to 2 and
        // other 1.5 to 4 offer 4 and -0.5.
        for (const Vec2 way : {axis * (other.high - own.low), axis * (other.low - own.high)}) {
            // With an `uphill` of length 0.5, 0.2 m straight up it costs 0.3, so a level way of
            // 0.25 m wins.
            const float effort = way.length() + std::max(0.0f, dot(way, uphill));
            if (effort < least)
                least = effort, best = way;
        }
        if (other.high > own.low && own.high > other.low)
            return false;
        best = {};
        return true;
    });
    return best;
}

float footprints::penetration(const Footprint& a, const Footprint& b) {
    float deepest = 0.0f;
    for (const Polygon& one : a) {
        for (const Polygon& other : b)
            deepest = std::max(deepest, -separation(one, other));
    }
    return deepest;
}

Polygon footprints::outline(const Footprint& feet) {
    Polygon all;
    for (const Polygon& polygon : feet)
        all.insert(all.end(), polygon.begin(), polygon.end());
    return all.size() < 3 ? all : hull(std::move(all));
}

Footprint footprints::shrunk(const Footprint& feet, float keep) {
    // One middle for the whole footprint, so separate legs also draw closer together.
    const Vec2 middle = bounds(feet).center();
    Footprint smaller = feet;
    for (Polygon& polygon : smaller) {
        for (Vec2& point : polygon)
            point = middle + (point - middle) * keep;
    }
    return smaller;
}

bool footprints::inside(const Footprint& feet, const Area& area) {
    return std::ranges::all_of(feet, [&](const Polygon& polygon) {
        return std::ranges::all_of(polygon, [&](Vec2 point) {
            return std::abs(dot(point - area.center, area.u)) <= area.half.x &&
                   std::abs(dot(point - area.center, area.v)) <= area.half.y;
        });
    });
}
