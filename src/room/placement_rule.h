#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/vec.h"

// Where a thing may be put, and how strictly it is tested. Many things share one.
struct PlacementRule {
    std::vector<std::string> allowed_surface_kinds{"desk", "shelf"};
    bool can_rotate = true;
    // What hangs, or stands on a slope, keeps off the edges and off other things, in metres.
    float edge_margin = 0.012f, item_clearance = 0.006f;
    bool hide_stand_when_hanging = false;  // meshes called `FrameStand...`
    bool avoid_scene_objects = false;      // keeps off what cannot be moved as well
    bool allow_activity_area = false;      // may stand on the crow's blanket

    // It hangs from its own origin, on the line in the middle of the surface, and swings in a box
    // below: its width, height and depth. Zero: as large as it is.
    bool mount_at_origin = false;
    Vec3 swing_clearance;
    // The node of its model that rests on the chosen point; such a thing is tested by its
    // triangles.
    std::string support_anchor;
    Vec2 support_footprint;  // zero: as large as it is

    [[nodiscard]] bool allows(std::string_view surface_kind) const;

    // By the name of its file in the data folder: "features/daily_set/rules/wall". Those in
    // placement/rules go by their name alone. Null when there is none.
    static std::shared_ptr<const PlacementRule> named(const std::string& name);
};
