/*
 * Offers two fixed surfaces through the `Placing` interface, while the calls that would pick up,
 * move or turn something do nothing. The constructor fills the list, so both are there before the
 * node enters a tree; more can join through `add_surface`.
 */
#pragma once

#include "platform/tree/node.h"
#include "room/placing.h"

// The desk and the window sill, for a room in which nothing can be moved yet.
class RoomSurfaces final : public Node, public Placing {
public:
    static constexpr const char* NODE = "RoomSurfaces";

    RoomSurfaces() : Node(NODE) {
        add("desk", "desk", {0.0f, 0.703f, -0.165f}, {3.7f, 1.28f});
        add("window_sill", "ledge", {0.0f, 0.903f, -1.0f}, {2.8f, 0.4f});
    }

    void begin(std::string) override {}
    void move_screen(Vec2) override {}
    [[nodiscard]] bool can_turn() const override { return false; }
    void begin_twist() override {}
    void rotate_by(float) override {}
    // With nothing to move, no surface is ever refused, whichever one is asked about.
    [[nodiscard]] bool surface_available(const PlacementSurface&) const override { return true; }

    void add_surface(PlacementSurface surface) {
        surfaces.push_back(std::make_shared<PlacementSurface>(std::move(surface)));
    }

private:
    void add(const char* id, const char* kind, Vec3 middle, Vec2 extent) {
        PlacementSurface surface;
        surface.surface_id = id;
        surface.surface_kind = kind;
        surface.origin = middle;
        surface.extent = extent;
        add_surface(std::move(surface));
    }
};
