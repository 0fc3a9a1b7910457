#pragma once

#include <string>

#include "platform/space/space_node.h"

// A flat place of the room on which things, and the crow, can stand or hang. It moves with the
// node that carries it.
struct PlacementSurface {
    std::string surface_id;
    std::string display_name;
    std::string anchor_path;            // from the room; empty: the room itself
    std::string surface_kind = "desk";  // also shelf, ledge, wall, window_frame, hook_rail, floor
    Vec3 origin;                        // its middle, in the anchor's space
    Vec3 axis_u{1.0f, 0.0f, 0.0f}, axis_v{0.0f, 0.0f, -1.0f};
    Vec2 extent{1.0f, 1.0f};    // metres along u and v
    float max_height = 2.0f;    // of what fits on it
    Vec2 reach_min, reach_max;  // the part that can be used; both zero: all of it

    // Marks of those who add surfaces while the game runs.
    bool on_furniture = false;         // the top of something that can be moved,
    Ref<SpaceNode> furniture_owner;    // which is this: gone when that is gone or hidden
    std::string inventory_id;          // ... or when the shop does not show it
    Ref<SpaceNode> support_owner;      // does not block a crow that stands in its safe bay,
    Vec2 inner_ellipse;                // the half sizes of which these are;
    bool snap_to_rest_center = false;  // it always settles in the middle

    [[nodiscard]] Vec2 lo() const { return whole() ? extent * -0.5f : reach_min; }
    [[nodiscard]] Vec2 hi() const { return whole() ? extent * 0.5f : reach_max; }
    [[nodiscard]] bool hanging() const {
        return surface_kind == "wall" || surface_kind == "window_frame" ||
               surface_kind == "hook_rail";
    }

    struct Frame {
        Vec3 origin, u, v, n;  // in the world; axes of length 1, n away from the surface
        [[nodiscard]] Vec3 at(Vec2 uv) const { return origin + u * uv.x + v * uv.y; }
        [[nodiscard]] Vec2 uv_of(Vec3 point) const {
            return {dot(point - origin, u), dot(point - origin, v)};
        }
    };
    [[nodiscard]] Frame frame(const Node& room) const {
        const auto* anchor =
            anchor_path.empty() ? as<const SpaceNode>(&room) : room.find<SpaceNode>(anchor_path);
        const Transform place = anchor ? anchor->global_transform() : Transform();
        const Vec3 u = (place.basis * axis_u).normalized(), v = (place.basis * axis_v).normalized();
        return {place * origin, u, v, cross(u, v).normalized()};
    }

private:
    [[nodiscard]] bool whole() const { return reach_min == Vec2{} && reach_max == Vec2{}; }
};
