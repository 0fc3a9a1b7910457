#pragma once

#include <vector>

#include "platform/base/box.h"
#include "platform/space/space_node.h"

// The outline of what touches the ground below a thing: one convex polygon for each of its meshes,
// as x and z. Slender legs may stand close together, and a base may reach over an edge as far as it
// really stands.
using Polygon = std::vector<Vec2>;
using Footprint = std::vector<Polygon>;

namespace footprints {

// How much of a thing's height counts as its foot, metres.
[[nodiscard]] float band_for(float height);

struct Cut {
    float bottom = 0.0f;  // of the thing, in `space`
    float height = 0.0f;  // of the thing
    bool hidden_too = false;
};
// Of the meshes below `model`, in the space that `space` describes in the world.
[[nodiscard]] Footprint cut(const Transform& space, const Node& model, const Cut& how);
// The same, from the player's folder when an earlier run has cut it. Only what players get keeps
// them, or a run with `--footprint-cache`.
[[nodiscard]] Footprint kept(const Transform& space, const Node& model, const Cut& how);
void save_kept();  // when there are new ones

// Carried from a thing's space, where it lies at a height, into the world.
[[nodiscard]] Footprint placed(const Footprint& feet, const Transform& pose, float height);
[[nodiscard]] Footprint of_box(const Box& box);
[[nodiscard]] Rect bounds(const Footprint& feet);

[[nodiscard]] float gap(const Polygon& a, const Polygon& b);  // 0 when they touch
// The least gap; infinite when one of them has no polygons.
[[nodiscard]] float min_gap(const Footprint& a, const Footprint& b);
// The shortest way by which `a` leaves `b`; none when they are apart. Along `uphill` each metre
// counts for more, by its length.
[[nodiscard]] Vec2 way_out(const Polygon& a, const Polygon& b, Vec2 uphill = {});
[[nodiscard]] float penetration(const Footprint& a, const Footprint& b);  // of the deepest pair
[[nodiscard]] Polygon outline(const Footprint& feet);                     // around all of it
[[nodiscard]] Footprint shrunk(const Footprint& feet, float keep);        // toward its middle

struct Area {
    Vec2 center, u, v;  // axes of length 1
    Vec2 half;
};
[[nodiscard]] bool inside(const Footprint& feet, const Area& area);

}  // namespace footprints
