#pragma once

#include <array>
#include <functional>
#include <span>

#include "room/camera_pose.h"

// How the room's camera gets from picture to picture, whoever wants it to. In each frame it is told
// what shall be shown. What changes steadily is shown as it is; what leaps becomes one move, slow
// at both ends and within its pace, that begins from whatever the camera is doing and rises over
// what stands in its way.
class CameraMove {
public:
    // Whether the eye gets along there to its goal without entering anything, or having it right
    // before the lens.
    using Clear = std::function<bool(std::span<const CameraPose> way, Vec3 goal)>;

    CameraPose step(const CameraPose& wanted, float dt, const CameraPace& pace = {},
                    const Clear& clear = {});
    void cut(const CameraPose& there);
    // What changes until the next step comes from a finger, and is shown at once.
    void by_hand() { by_hand_ = true; }

    float hand_rate = 22.0f;  // shares a second: a finger's steps are coarser than frames

    [[nodiscard]] bool underway() const { return left_s_ > 0.0f; }
    [[nodiscard]] bool begins() const { return begins_; }    // a new move, in this step
    [[nodiscard]] bool blocked() const { return blocked_; }  // it leads through something
    [[nodiscard]] bool leaps(const CameraPose& wanted, float dt) const;
    [[nodiscard]] float turn_deg(const CameraPose& wanted) const;  // from what is shown

private:
    static constexpr int STEPS = 24;
    // A pose as somebody at the subject would tell it: how far off the eye is, on which side and
    // how high, how far the gaze passes them aside and above, and the lens.
    using Place = std::array<float, 6>;
    [[nodiscard]] Place place_of(const CameraPose& pose) const;
    [[nodiscard]] CameraPose pose_at(const Place& place) const;
    [[nodiscard]] static Place between(const Place& from, const Place& to);

    [[nodiscard]] bool moves(const CameraPose& wanted, float dt) const;  // rather than leaps
    void begin(const CameraPose& wanted, float dt, const CameraPace& pace, const Clear& clear);
    [[nodiscard]] bool runs_into_something(const CameraPose& wanted, const Clear& clear);
    [[nodiscard]] bool clear_ahead(const CameraPose& wanted, const Clear& clear) const;
    void choose_subject(const CameraPose& wanted);
    [[nodiscard]] Place on_the_way(const Place& goal, float passed) const;
    [[nodiscard]] float haste(const CameraPose& from, const CameraPose& to, float dt) const;
    [[nodiscard]] float haste(const Place& goal) const;
    void stay_within_pace(CameraPose& next, float dt);

    bool known_ = false;
    CameraPose now_, before_;  // as shown, and one frame earlier
    float last_dt_ = 1.0f / 60;

    CameraPose wanted_;
    Vec3 wanted_speed_;  // of its eye
    Vec2 wanted_turn_;   // of its gaze, radians a second

    bool by_hand_ = false;
    CameraPose trail_{{}, {}, 0.0f};  // so far the picture is behind the finger

    Vec3 subject_;
    Place off_{}, speed_{};  // from what is wanted, when the move began
    float seconds_ = 0.0f, left_s_ = 0.0f;
    CameraPace pace_;
    float over_m_ = 0.0f;  // so much higher halfway
    Vec3 clear_to_;        // as far as it has looked for things
    bool begins_ = false, blocked_ = false;
    bool behind_ = false;  // what is wanted moved on too fast, and a new move begins
};
