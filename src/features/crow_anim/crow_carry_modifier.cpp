/*
 * Simulates a weight on a rigid rod below the grab point and turns the root bone by the angle the
 * rod makes with the crow's own down. process() steps the weight in world space, so moving the
 * crow sets it swinging, and modify() applies the result, faded by weight_.
 */
#include "features/crow_anim/crow_carry_modifier.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "platform/figure/skeleton.h"

namespace {

constexpr float STEP_S = 1.0f / 60.0f;  // fixed, or a fast screen would stiffen the swing
constexpr float GRAVITY = 9.8f;

}  // namespace

void CrowCarryModifier::setup(const SpaceNode& crow) {
    crow_ = &crow;
    if (const Skeleton* skeleton = this->skeleton())
        root_ = skeleton->rig().find("root");
}

float CrowCarryModifier::swing_degrees() const {
    return degrees(swing_.angle()) * weight_;
}

void CrowCarryModifier::process(double dt) {
    if (!crow_ || dt <= 0.0)
        return;
    const auto seconds = static_cast<float>(dt);
    // Fades fully in or out in a quarter of a second.
    weight_ = move_toward(weight_, carrying ? 1.0f : 0.0f, 4.0f * seconds);

    const Transform crow = crow_->global_transform();
    const Vec3 pivot = crow * pivot_model;
    const float length = length_m * crow.basis.y.length();
    if (weight_ <= 0.0f) {
        // At rest both positions match, so the next carry starts without speed.
        bob_ = bob_before_ = pivot - UP * length;
        swing_ = {};
        owed_s_ = 0.0f;
        return;
    }
    // The cap limits a long stall to about 15 steps.
    for (owed_s_ = std::min(owed_s_ + seconds, 0.25f); owed_s_ >= STEP_S; owed_s_ -= STEP_S) {
        // Speed is not stored: it is the distance between the last two positions.
        const Vec3 next =
            bob_ + (bob_ - bob_before_) * (1.0f - damping) - UP * (GRAVITY * STEP_S * STEP_S);
        bob_before_ = bob_;
        bob_ = pivot + (next - pivot).normalized() * length;
    }

    // Between the last two steps, as far as the time has come: no jerk at any frame rate.
    const Vec3 bob = lerp(bob_before_, bob_, owed_s_ / STEP_S);
    const Quat to_crow = crow.basis.rotation().inverse();
    swing_ = Quat::between(to_crow * -UP, to_crow * (bob - pivot));
    if (const float most = radians(max_swing_deg); swing_.angle() > most)
        swing_ = slerp({}, swing_, most / swing_.angle());
}

void CrowCarryModifier::modify(RigPose& pose) {
    if (weight_ <= 0.001f || root_ < 0 || !crow_)
        return;
    const Transform to_skeleton =
        skeleton()->global_transform().inverse() * crow_->global_transform();
    const Quat axes = to_skeleton.basis.rotation();
    // Re-expresses the swing from the crow's axes in the skeleton's.
    const Quat swing = axes * slerp({}, swing_, weight_) * axes.inverse();
    pose.turn_about(root_, swing, to_skeleton * pivot_model);
}
