#pragma once

#include <optional>
#include <string>

#include "platform/base/box.h"

// Whether a thing may stand at a point of a surface, why not, and where exactly it would.
struct PlacementEvaluation {
    enum class Reason {
        READY,
        NO_SURFACE,
        CANNOT_ATTACH,
        ALREADY_OBJECT,
        KEEP_PLANTER_TIN,
        EDGE,
        SHELF_HEIGHT,
        BLOCKED_FURNITURE,
        ACTIVITY_AREA,
        CROW_NEAR,
        CROW_RESTS,  // nothing is said about it
        TOO_CLOSE,
    };
    [[nodiscard]] static const char* code_of(Reason reason);

    Reason reason = Reason::NO_SURFACE;
    std::string surface_id;
    Vec2 uv;        // metres on the surface
    int turns = 0;  // quarters, 0 to 3
    float yaw_offset_deg = 0.0f;
    std::optional<Transform>
        transform;  // of its node, without the node's scale; none: no such pose
    Box occupied;   // in the world, when there is a pose
    bool hanging = false;
    std::string blocker_id;  // what is in the way, when that is known

    [[nodiscard]] bool valid() const { return reason == Reason::READY; }
};
