/*
 * Lets the satchel lag behind the body by running two damped springs on the bag bone, one for
 * rotation and one for travel along its hanging direction. setup() stores three rest directions in
 * the bone's own space, process() only keeps the frame time, and modify() does the work on each
 * pose. There the bone's world position yields an acceleration that drives both springs.
 * felt_acceleration() must run before swing(), which reads the frame counter it advances.
 */
#include "features/crow_anim/crow_bag_modifier.h"

#include <algorithm>

#include "platform/figure/skeleton.h"

namespace {

constexpr float GRAVITY = 9.8f;

Vec3 axis_times_angle(Quat q) {
    // q and -q are the same turn, so the axis flips with the sign of w.
    const Vec3 axis = Vec3{q.x, q.y, q.z} * (q.w < 0.0f ? -1.0f : 1.0f);
    return axis.normalized() * q.angle();
}

Quat turn(Vec3 axis_angle) {
    return Quat::axis_angle(axis_angle, axis_angle.length());
}

}  // namespace

void CrowBagModifier::setup(Node& model) {
    const Skeleton* skeleton = this->skeleton();
    const auto* satchel = model.find_below<MeshNode>("Sphere*");
    // Stays -1 without a skeleton, mesh or bone, and modify() then does nothing.
    bag_ = skeleton && satchel ? skeleton->rig().find("bag") : -1;
    if (bag_ < 0)
        return;
    const Rig& rig = skeleton->rig();
    const int body = rig.find("body");
    const Vec3 strap = rig.rest(bag_).origin;
    const Vec3 inside = body < 0 ? Vec3{} : rig.rest(body).origin;
    const Quat to_bag = rig.rest(bag_).basis.rotation().inverse();
    const Quat to_skeleton = skeleton->global_transform().basis.rotation().inverse();
    hang_ = to_bag * (satchel->local_bounds().center() - strap).normalized();
    out_ = to_bag * (strap - inside).normalized();
    down_ = to_bag * (to_skeleton * -UP);
}

void CrowBagModifier::process(double dt) {
    // felt_acceleration() divides by this twice, so it must not be zero; the upper bound keeps one
    // long frame from throwing the springs.
    dt_ = std::clamp(static_cast<float>(dt), 0.0001f, 0.05f);
}

Vec3 CrowBagModifier::felt_acceleration(Vec3 place, float scale) {
    Vec3 speed = (place - last_place_) / dt_;
    Vec3 acceleration = (speed - last_speed_) / dt_;
    const bool moved_elsewhere =
        acceleration.length() > 4.0f * tuning_.max_accel * std::max(scale, 0.1f);
    // A jump above 160 m/s² at scale 1 counts as being placed elsewhere: it gives no push, and the
    // old speed is kept.
    if (frames_ < 3 || moved_elsewhere) {
        acceleration = {};
        if (frames_ >= 3)
            speed = last_speed_;
    }
    ++frames_;
    last_place_ = place;
    last_speed_ = speed;
    const float most = std::min(1.0f, tuning_.max_accel / std::max(acceleration.length(), 1e-6f));
    return acceleration * most;
}

void CrowBagModifier::swing(Vec3 hang, Vec3 out, Vec3 down, Vec3 acceleration, Quat now) {
    const Vec3 felt = (-UP * GRAVITY - acceleration).normalized();
    const Quat pulled = slerp({}, Quat::between(down, felt), tuning_.gravity_share);
    const Vec3 goal = axis_times_angle(Quat::between(hang, pulled * hang));

    const Quat turned = now * last_turn_.inverse();
    // A body turn of 0.1 rad leaves the bag 0.06 rad behind; half a radian or more in one frame is
    // ignored.
    if (frames_ > 3 && turned.angle() < 0.5f)
        swing_ -= axis_times_angle(turned) * tuning_.inertia_share;
    last_turn_ = now;

    const float w = TAU * tuning_.swing_hz;
    // Dividing by the damping term slows the speed without reversing it, however long the step.
    swing_speed_ = (swing_speed_ + (goal - swing_) * (w * w * dt_)) /
                   (1.0f + 2.0f * tuning_.swing_damping * w * dt_);
    swing_ += swing_speed_ * dt_;
    if (const float angle = swing_.length(); angle > tuning_.max_swing)
        swing_ *= tuning_.max_swing / angle;

    // Turns about this axis bring the bag to the body or away from it.
    const Vec3 hinge = cross(hang, out).normalized();
    const float apart = dot(swing_, hinge);
    const float allowed = std::clamp(apart, -tuning_.into_body_limit, tuning_.away_limit);
    if (apart == allowed)
        return;
    swing_ += hinge * (allowed - apart);
    // At 0.2 rad away the excess 0.08 is taken back, but speed is removed only if it pushes
    // further out.
    if (const float further = dot(swing_speed_, hinge); further * (apart - allowed) > 0.0f)
        swing_speed_ -= hinge * further;
}

void CrowBagModifier::bounce(float push, float scale) {
    const float w = TAU * tuning_.bounce_hz;
    bounce_speed_ = (bounce_speed_ + (push - w * w * bounce_) * dt_) /
                    (1.0f + 2.0f * tuning_.bounce_damping * w * dt_);
    bounce_ += bounce_speed_ * dt_;
    const float allowed =
        std::clamp(bounce_, -tuning_.bounce_up_m * scale, tuning_.bounce_down_m * scale);
    if (bounce_ != allowed) {
        bounce_ = allowed;
        bounce_speed_ = 0.0f;
    }
}

void CrowBagModifier::modify(RigPose& pose) {
    if (bag_ < 0)
        return;
    const Transform to_world = skeleton()->global_transform();
    const Transform bag = to_world * pose.at(bag_);
    const Quat now = bag.basis.rotation();
    const float scale = to_world.basis.y.length();

    const Vec3 acceleration = felt_acceleration(bag.origin, scale);
    const Vec3 hang = now * hang_;
    swing(hang, now * out_, now * down_, acceleration, now);
    // Acceleration against the hanging direction drives the bag further along it.
    bounce(-dot(acceleration, hang), scale);

    const Transform there{Basis(turn(swing_) * now, bag.basis.scale()),
                          bag.origin + hang * bounce_};
    pose.place(bag_, to_world.inverse() * there);
}
