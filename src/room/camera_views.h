#pragma once

#include <optional>

#include "platform/base/vec.h"
#include "platform/tree/signal.h"

// Views that take part in the player's gestures for a while. The rig and the gesture router find
// them by their groups.

// The orbit round the crow during a focus session: group `mossglade_focus_orbit`.
class FocusOrbitView {
public:
    static constexpr float TURN = 3.2f;  // radians for a drag as long as the screen is high
    virtual ~FocusOrbitView() = default;
    [[nodiscard]] virtual bool wants() const = 0;  // it takes the room's input now
    virtual bool ensure() = 0;  // starts it when needed; false: it is not running
    virtual void turn(Vec2 movement, Vec2 view) = 0;
    virtual void shift(Vec2 movement, Vec2 view) = 0;
    virtual void zoom_by(float factor) = 0;
    virtual void set_zoom_value(float value) = 0;
    [[nodiscard]] virtual float zoom_value() const = 0;
};

// Follows the crow: group `mossglade_follow_view`.
class FollowView {
public:
    virtual ~FollowView() = default;
    [[nodiscard]] virtual bool wants_shift() const = 0;
    virtual void shift(Vec2 movement, Vec2 view) = 0;
    // Where a pinch changes the distance itself and the right button slides; none elsewhere.
    [[nodiscard]] virtual std::optional<float> distance_m() const = 0;
    virtual void set_distance(float metres) = 0;
};

// Sits at the window beside the crow: group `mossglade_window_watch`.
class WindowView {
public:
    static constexpr float FOV_DEG = 40.0f;
    virtual ~WindowView() = default;
    virtual void begin() = 0;
    virtual void end() = 0;
    [[nodiscard]] virtual bool on() const = 0;
    virtual void set_fov(float degrees) = 0;
    virtual void look_anew() = 0;         // from where it began
    virtual void set_pose(Vec3 eye) = 0;  // looks at the crow from there
    virtual void follow_crow() = 0;       // the crow is free again, and the view goes along

    Signal<bool> watching_changed;
};

// Flies anywhere: group `mossglade_free_view`.
class FreeView {
public:
    virtual ~FreeView() = default;
    [[nodiscard]] virtual bool active() const = 0;
    virtual void push(float ratio) = 0;
    virtual void slide(Vec2 movement, Vec2 view) = 0;
    [[nodiscard]] virtual bool allowed(Vec3 eye) const = 0;     // a camera may be there
    [[nodiscard]] virtual bool in_a_piece(Vec3 eye) const = 0;  // inside a piece of furniture
};
