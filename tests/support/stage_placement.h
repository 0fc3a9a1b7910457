/*
 * Keeps what it is told in plain fields, such as the last point and the sum of the turns, for a
 * test to read or set, and finds every surface available.
 */
#pragma once

#include "platform/tree/node.h"
#include "room/placing.h"

// Stands for `Placement` where the test itself moves nothing about.
class StagePlacement : public Node, public Placing {
public:
    void begin(std::string id) override { selected_id = std::move(id), active = true; }
    void move_screen(Vec2 point) override { at = point; }
    [[nodiscard]] bool can_turn() const override { return turns; }
    void begin_twist() override {}
    void rotate_by(float degrees) override { turned += degrees; }
    [[nodiscard]] bool surface_available(const PlacementSurface&) const override { return true; }

    // Each surface has its own shared_ptr, so the returned reference stays good when a later put()
    // makes the list grow.
    PlacementSurface& put(const char* id, Vec3 origin, Vec2 extent) {
        surfaces.push_back(std::make_shared<PlacementSurface>());
        surfaces.back()->surface_id = id;
        surfaces.back()->origin = origin;
        surfaces.back()->extent = extent;
        return *surfaces.back();
    }

    Vec2 at;
    bool turns = true;
    float turned = 0.0f;
};
