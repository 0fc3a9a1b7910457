#pragma once

#include <memory>
#include <string>
#include <vector>

#include "room/placement_surface.h"

// What others ask of `Placement`, the node by which the player moves the room's things.
class Placing {
public:
    static constexpr const char* NODE = "Placement";
    static constexpr float SNAP_DEG = 15.0f;  // a notch of the wheel, a step of a twist

    virtual ~Placing() = default;

    virtual void begin(std::string id) = 0;  // refused in silence when it cannot be
    virtual void move_screen(Vec2 point) = 0;
    [[nodiscard]] virtual bool can_turn() const = 0;
    virtual void begin_twist() = 0;
    virtual void rotate_by(float degrees) = 0;
    // Whether something can stand there now.
    [[nodiscard]] virtual bool surface_available(const PlacementSurface& surface) const = 0;

    bool active = false;      // a thing is being moved
    std::string selected_id;  // which one
    std::vector<std::shared_ptr<PlacementSurface>> surfaces;
};
