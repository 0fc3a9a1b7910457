#pragma once

#include "platform/space/space_node.h"
#include "room/inspection_target.h"

class CameraRig;
class FreeView;

// How the rig looks at one thing from near: where from, and how far a finger may turn it. Whoever
// borrows the camera may keep a copy and put it back.
class CloseUp {
public:
    static constexpr float ORBIT_YAW_DEG = 110.0f;                        // either way
    static constexpr float ORBIT_LOW_DEG = 4.0f, ORBIT_HIGH_DEG = 82.0f;  // of the eye above it
    static constexpr float EYE_SIDE = 1.7f;     // furthest from the room's middle line, metres
    static constexpr float ROOM_BACK = -0.74f;  // the window wall
    static constexpr float NEAREST = 0.32f;     // metres

    // Chooses where to look from. `fixed`: the eye stays there, as before the window.
    void begin(const CameraRig& rig, const InspectionTarget& target, SpaceNode& node, bool fixed);
    void end() { *this = {}; }
    [[nodiscard]] bool on() const { return static_cast<bool>(node_); }
    [[nodiscard]] const InspectionTarget& target() const { return target_; }

    struct View {
        Vec3 eye, forward;
    };
    [[nodiscard]] View orbit(Vec2 angles) const;
    // So much the eye stands off, for a thing that looks better off the middle of this screen.
    [[nodiscard]] Vec3 lift(const CameraRig& rig, Vec2 angles) const;
    [[nodiscard]] View look_around(Vec2 angles) const;  // from the same eye
    [[nodiscard]] float fov_deg(const CameraRig& rig, float zoom) const;

    [[nodiscard]] float first_zoom(const CameraRig& rig) const;
    [[nodiscard]] float clamped_zoom(const CameraRig& rig, float zoom) const;
    [[nodiscard]] Vec2 orbit_clamped(Vec2 angles) const;
    [[nodiscard]] Vec2 orbit_by(const CameraRig& rig, Vec2 angles, Vec2 step) const;

    [[nodiscard]] Vec3 center() const { return center_; }

private:
    void fit(const CameraRig& rig, Vec3 direction);
    void move_aside(const CameraRig& rig);
    [[nodiscard]] Vec3 view_from_room(const CameraRig& rig);
    [[nodiscard]] bool within_sides() const;
    [[nodiscard]] int seen_points() const;  // of five, from the home eye
    [[nodiscard]] bool sees(Vec3 point) const;

    [[nodiscard]] float frame_height(const CameraRig& rig) const;  // half, as a tangent
    [[nodiscard]] bool cropped(const CameraRig& rig) const;
    [[nodiscard]] float picture_aspect(const CameraRig& rig) const;
    [[nodiscard]] bool orbit_allowed(const CameraRig& rig, Vec2 angles) const;
    [[nodiscard]] bool eye_allowed(const CameraRig& rig, const FreeView* free, Vec3 eye) const;
    [[nodiscard]] bool way_clear(const CameraRig& rig, Vec3 eye) const;
    [[nodiscard]] Quat turn(Vec2 angles) const;

    InspectionTarget target_;
    Ref<SpaceNode> node_;
    bool fixed_ = false;
    Vec3 center_;  // what it looks at, in the world
    Basis home_;   // the eye's, before a finger turns it; z comes towards it
    Vec3 home_eye_;
    Vec3 extents_;  // half of what must be seen: across, up, and in depth
    float distance_ = 1.0f;
    float first_zoom_ = 1.0f;  // of the screen that it began on
};
