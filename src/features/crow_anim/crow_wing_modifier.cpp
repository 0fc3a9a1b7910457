/*
 * Makes each wing joint chase the rotation that the pose gives it, as a damped spring in world
 * space, so that turns of the whole crow leave the wings behind too. setup() finds the bones and
 * drops all earlier motion, process() only stores the clamped time step, and modify() uses that
 * step to move the springs and adds their lag to the pose. With no joints found, the pose passes
 * unchanged.
 */
#include "features/crow_anim/crow_wing_modifier.h"

#include <algorithm>
#include <cmath>

#include "platform/figure/skeleton.h"

namespace {

// A longer frame is cut into equal parts: 0.03 s gives four steps of 0.0075 s.
constexpr float MAX_STEP_S = 1.0f / 120.0f;

Vec3 axis_times_angle(Quat q) {
    const float angle = q.angle();
    if (angle <= 1e-6f)
        return {};
    // q and -q are the same rotation, but their vector parts point opposite ways. The sign of w
    // makes up for that.
    return Vec3{q.x, q.y, q.z}.normalized() * (q.w < 0.0f ? -angle : angle);
}

}  // namespace

void CrowWingModifier::setup() {
    joints_.clear();
    passes_ = 0;
    const Skeleton* skeleton = this->skeleton();
    if (!skeleton)
        return;
    for (const char* side : {"L", "R"})
        for (int level = 0; level < 2; ++level) {
            const std::string name = "wing_flex" + std::to_string(level + 1) + "." + side;
            if (const int bone = skeleton->rig().find(name); bone >= 0)
                joints_.push_back({.bone = bone,
                                   .frequency = TAU * tuning_.stiffness_hz[level],
                                   .damping = tuning_.damping[level],
                                   .turn = {},
                                   .speed = {}});
        }
}

void CrowWingModifier::process(double dt) {
    dt_ = std::clamp(static_cast<float>(dt), 0.0001f, 0.05f);
}

void CrowWingModifier::trail(Joint& joint, Quat goal) const {
    const int steps = std::max(1, static_cast<int>(std::ceil(dt_ / MAX_STEP_S)));
    const float h = dt_ / static_cast<float>(steps);
    const float w = joint.frequency;
    for (int step = 0; step < steps; ++step) {
        const Vec3 error = axis_times_angle((goal * joint.turn.inverse()).normalized());
        // The damping divides by the new step's share instead of subtracting, so it can slow the
        // joint but never reverse it.
        joint.speed = (joint.speed + error * (w * w * h)) / (1.0f + 2.0f * joint.damping * w * h);
        const float moved = joint.speed.length() * h;
        if (moved > 1e-7f)
            joint.turn = (Quat::axis_angle(joint.speed, moved) * joint.turn).normalized();

        const Quat lag = joint.turn * goal.inverse();
        if (lag.angle() > tuning_.max_lag) {
            const Vec3 axis = axis_times_angle(lag);
            joint.turn = Quat::axis_angle(axis, tuning_.max_lag) * goal;
            joint.speed *= 0.5f;
        }
    }
}

void CrowWingModifier::modify(RigPose& pose) {
    if (joints_.empty())
        return;
    const Quat to_world = skeleton()->global_transform().basis.rotation();
    for (Joint& joint : joints_) {
        // The second joint already hangs from the first one's late pose: the lags add up.
        const Quat stiff = pose.at(joint.bone).basis.rotation();
        const Quat goal = (to_world * stiff).normalized();
        // A joint starts with no turn of its own, so the first two passes only copy the pose.
        if (passes_ < 2 || (goal * joint.turn.inverse()).angle() > tuning_.snap_beyond) {
            joint.turn = goal;
            joint.speed = {};
            continue;
        }
        trail(joint, goal);
        // The lag is measured in the world; the outer factors bring it into the skeleton's space.
        pose.turn(joint.bone, to_world.inverse() * joint.turn * goal.inverse() * to_world);
    }
    ++passes_;
}
