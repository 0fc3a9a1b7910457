#pragma once

#include <array>
#include <utility>

#include "platform/base/numbers.h"
#include "platform/base/random.h"
#include "platform/base/transform.h"
#include "platform/figure/pose_modifier.h"

// Turns the head, and when it must the body, towards a point, tilts the head, and moves the
// pupils: these get there first, dart about by themselves and run ahead of a turning head. The body
// follows when the head has arrived; its feet stay where they stand and come after it in steps.
// Points are in the world, angles in radians.
class CrowLookModifier final : public PoseModifier {
public:
    // Works out the crow's axes from how it stands at this moment.
    void setup(const SpaceNode& crow);

    // A random dart of the pupils.
    void saccade(float strength = 1.0f);
    [[nodiscard]] char eye_side() const { return side_ > 0.0f ? 'L' : 'R'; }
    // Whether the head has set off on a long turn since it was last asked.
    bool sets_off() { return std::exchange(sets_off_, false); }

    void process(double dt) override;
    void modify(RigPose& pose) override;

    Vec3 head_target;
    float head_goal_weight = 0.0f;
    float head_speed = 6.0f;  // 6: it is there in a fifth of a second
    Vec3 eye_target;
    float eye_goal_weight = 0.0f;
    float tilt_goal = 0.0f;
    float clip_weight = 1.0f;       // what the clip being played allows
    float body_share = 0.0f;        // of the head's turn, given to the body
    bool seated = false;            // then the head turns alone
    float pupil_reach_goal = 1.0f;  // scales the limits of the pupils
    bool idle_darts = true;

    float yaw_limit = radians(70.0f);
    float pitch_limit = radians(35.0f);
    float body_limit = radians(75.0f);
    float body_lean_limit = radians(10.0f);
    float head_twist_limit = radians(12.0f);  // beyond it the body always takes the rest
    float head_lift_limit = radians(12.0f);   // beyond it the body leans back

    // Birds look at what interests them with one eye.
    bool side_eye = false;
    float side_offset = radians(40.0f);
    float side_tilt = radians(8.0f);         // lifts the eye that looks
    float good_side = 1.0f;                  // the eye it likes better: +1 left, -1 right
    float good_side_reach = radians(25.0f);  // how far past the front that eye stays in use
    float other_side_tilt = -1.6f;           // share of the tilt for the other eye

    struct PupilLimits {
        float up = radians(1.4f), down = radians(1.4f);
        float front = radians(1.4f), back = radians(1.4f);  // towards the beak, away from it
    };
    std::array<PupilLimits, 2> pupil_max;  // left, right

private:
    // Goes to its goal as a bird's head does: in one jerk, and a little too far.
    struct Jerk {
        float at = 0.0f, speed = 0.0f;
        void step(float goal, float pace, float dt, float damping = 0.7f);
    };
    struct Gaze {
        float yaw = 0.0f, pitch = 0.0f, lean = 0.0f;
        float weight = 0.0f;
    };
    Gaze aim(const RigPose& pose);
    void turn_body(RigPose& pose, const Gaze& gaze);
    Vec3 turn_head(RigPose& pose, const Gaze& gaze);  // returns where the beak points
    void turn_pupils(RigPose& pose, Vec3 facing);
    void step(RigPose& pose);

    const SpaceNode* crow_ = nullptr;
    int head_ = -1, root_ = -1;
    std::array<int, 2> pupils_{-1, -1};
    Vec3 forward_{0, 0, 1}, up_{0, 1, 0}, right_{1, 0, 0};  // in the skeleton's space
    Vec3 forward_in_head_{0, 0, 1};

    struct Foot {
        int bone = -1;
        float stands = 0.0f;  // the body's turn that it has followed
        float from = 0.0f;
        float step_s = -1.0f;  // since it was lifted; -1: it stands
    };
    std::array<Foot, 2> feet_;
    Jerk body_turn_;
    float body_goal_ = 0.0f, body_yaw_ = 0.0f;
    float still_s_ = 0.0f;  // since the last step

    Jerk yaw_, pitch_, head_weight_, tilt_;
    float speed_ = 0.0f;  // of the head, on its way there
    bool sets_off_ = false;
    Vec3 eye_point_;
    float eye_weight_ = 0.0f, clip_weight_ = 1.0f;
    float side_amount_ = 0.0f, body_amount_ = 0.0f;
    float side_ = 1.0f, smooth_side_ = 1.0f;
    Vec2 dart_;
    float next_dart_s_ = 2.0f;
    Vec3 last_facing_;  // zero: none yet
    Vec3 lead_;
    float reach_ = 1.0f;
    float dt_ = 1.0f / 60.0f;
    Random random_;
};
