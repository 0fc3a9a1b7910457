#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "platform/space/camera.h"
#include "room/camera_pose.h"
#include "room/close_up.h"

class CameraMove;
class Control;
class FocusOrbitView;

struct CameraRigTuning {
    Vec3 room_eye{0.0f, 1.46f, 1.8f};  // the seat in front of the desk
    Vec3 room_look{0.0f, 1.17f, 0.237f};
    float room_fov = 50.0f;      // degrees, vertical, at zoom 1
    float focus_fov = 42.0f;     // degrees; sets how near a close-up goes
    float follow_speed = 22.0f;  // of the camera toward where a finger leads it, per second
    float cut_seconds = 0.22f;

    float room_yaw_degrees = 26.0f;
    float room_look_up = 0.42f;  // radians
    float room_look_down = -0.05f;
    Vec2 soft_edge{0.09f, 0.06f};   // how far a drag gets past the yaw and pitch limits, radians
    float soft_resistance = 0.35f;  // of a drag that pushes outward there

    float room_zoom_min = 0.85f, room_zoom_max = 1.1f;
    float low_picture_pt = 510.0f;  // a lower one may come nearer: it shows all things smaller
    float seat_side_limit = 0.2f, seat_depth_limit = 0.08f;  // metres

    float object_eye_ceiling = 3.05f, object_eye_front = 2.12f;  // of close-ups: highest y and z
};

// The player's head. One finger turns it without moving the eye, a pinch changes the lens, two
// fingers slide the seat a little. Every limit yields softly and springs back. From there it looks
// closely at single things, and returns to exactly where it was.
class CameraRig : public SpaceNode {
public:
    enum class Mode { ROOM, OBJECT, WINDOW, FOLLOW, LISTEN };
    static const char* name_of(Mode mode);

    static constexpr float CROP_ASPECT = 4.0f / 3.0f;  // the room view is composed for it
    static constexpr float CROP_YAW_DEG = 34.0f;
    static constexpr float EDGE_ZONE = 0.12f;  // share of the width at each side
    static constexpr float EDGE_SPEED = 1.0f;  // radians per second at the very edge

    using Pose = CameraPose;

    explicit CameraRig(const CameraRigTuning& tuning = {});
    ~CameraRig() override;

    // `--portrait` and `--tablet` give a desktop window another device's screen.
    static void preview_screen();

    void pan_screen(Vec2 movement);
    void shift_seat_screen(Vec2 movement);
    [[nodiscard]] float zoom_value();
    void set_zoom_value(float value);  // above 1 is wider
    void zoom_by(float factor);        // above 1 is nearer
    void look_at_room_point(Vec3 point);
    [[nodiscard]] bool can_show(Vec3 point) const;            // from the seat, however far it turns
    [[nodiscard]] bool shows(Vec3 point, Vec2 angles) const;  // from there, turned like this
    void look_there(Vec2 angles, float nearer, const CameraPace& pace);
    void stand_still();  // in the middle of a turn

    // The first close-up keeps the view of the room for `return_to_room`.
    void focus_target(const InspectionTarget& target, SpaceNode& node);
    void return_to_room();

    [[nodiscard]] Vec3 room_observer() const;
    [[nodiscard]] Pose desired_pose() const;
    void apply_pose(float weight);  // 1 is there at once
    // Whoever drives the camera says in each frame what it shall show. `CameraMove` takes it there;
    // only right round it goes behind a short fade.
    void show(const Pose& pose, double dt, const CameraPace& pace = {});
    void by_hand();                      // a finger has changed it
    [[nodiscard]] bool gliding() const;  // it is not there yet
    void clamp_view();
    void request_cut();  // hides the next change of pose behind a short fade

    [[nodiscard]] bool crop_on() const;  // an upright phone shows a part of the 4:3 picture
    [[nodiscard]] bool phone() const;
    [[nodiscard]] float yaw_limit() const;
    [[nodiscard]] float nearest_zoom() const;
    [[nodiscard]] float room_fov_deg() const;  // as the player has chosen it
    [[nodiscard]] Vec2 viewport_size() const;

    CameraRigTuning tuning;
    Camera* camera = nullptr;

    Mode mode = Mode::ROOM;
    // While set, somebody else drives the camera; the rig keeps its state and waits.
    bool hold_pose = false;
    bool less_motion = false;  // the player's wish: each new view is there at once
    Vec2 room_angles;          // radians: right, up
    Vec2 room_seat;            // metres: along x and z
    float room_zoom = 1.0f;
    float nearer = 1.0f;  // times that: what nobody's fingers have chosen
    CloseUp close_up;
    Vec2 focus_angles;
    float focus_zoom = 1.0f;
    std::int64_t last_pan_ms = 0;
    Vec2 drag_point{-1.0f, -1.0f};  // of the pointer that drags the room; the gesture router's
    bool initialized = false;

protected:
    void entered() override;
    void process(double dt) override;

private:
    Sequence begin();
    void on_resized();
    void ease_into_limits(double dt);
    [[nodiscard]] bool edge_drag_active() const;
    void edge_scroll(double dt);
    [[nodiscard]] Pose room_pose(Vec2 angles) const;
    [[nodiscard]] Vec2 angles_to(Vec3 point) const;
    [[nodiscard]] Vec2 within_limits(Vec2 angles, Vec2 slack = {}) const;
    void place(const Pose& pose);
    void place_at_once(const Pose& pose);
    [[nodiscard]] Pose pose_now() const;
    void fade_over();
    void appear();
    [[nodiscard]] FocusOrbitView* focus_orbit() const;  // null when it does not take the input

    struct Bookmark {
        Vec2 angles, seat;
        float zoom = 1.0f;
    };
    std::optional<Bookmark> bookmark_;
    Control* cover_ = nullptr;
    std::shared_ptr<Tween> cut_;
    std::unique_ptr<CameraMove> move_, before_;  // now, and before this frame
    std::uint64_t frame_ = 0, right_round_since_ = 0;
    std::uint64_t resized_ = 0;  // the frame of it
    Pose placed_, shown_;        // the last: while it darkens
    CameraPace room_pace_;
    bool darkens_ = false;
    bool cuts_ = false;  // the rig holds the pose for it
};
