/*
 * Tilts and dips the crow's body with one damped spring. poke kicks the spring's speed and lean
 * sets the goal it is drawn to; process moves it on, and modify only reads its position and turns
 * it into bone turns. setup has to come first: without a crow and both bones modify leaves the
 * pose alone.
 */
#include "features/crow_anim/crow_give_modifier.h"

#include <algorithm>
#include <cmath>

#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/figure/skeleton.h"

namespace {

constexpr float FREQUENCY = TAU * 3.0f, DAMPING = 0.34f;  // out within 0.08 s, then a soft wobble
constexpr float STEP_S = 1.0f / 240.0f;
constexpr float REST = 0.002f, FARTHEST = 1.5f;
constexpr float LEAST = 0.4f;             // of the whole lean: a touch from above is felt too
constexpr float KICK = 1.6f * FREQUENCY;  // reaches 1 at its furthest

Vec3 sideways(Vec3 way) {
    const Vec3 flat = way.flat();
    const float length = flat.length();
    if (way == Vec3{} || length >= LEAST)
        return flat;
    return length < 0.01f ? Vec3{0.0f, 0.0f, LEAST} : flat * (LEAST / length);
}

}  // namespace

void CrowGiveModifier::Spring::step(Vec3 goal, float dt) {
    // A frame of 0.02 s becomes 5 steps of 0.004 s. With a dt of 0 no step runs, and the max keeps
    // h from being 0 / 0.
    const int steps = static_cast<int>(std::ceil(dt / STEP_S));
    const float h = dt / static_cast<float>(std::max(steps, 1));
    for (int i = 0; i < steps; ++i) {
        speed = (speed + (goal - at) * (FREQUENCY * FREQUENCY * h)) *
                (1.0f / (1.0f + 2.0f * DAMPING * FREQUENCY * h));
        at += speed * h;
    }
}

void CrowGiveModifier::setup(const SpaceNode& crow) {
    crow_ = &crow;
    if (const Skeleton* skeleton = this->skeleton()) {
        body_ = skeleton->rig().find("body");
        head_ = skeleton->rig().find("head");
    }
}

Vec3 CrowGiveModifier::in_crow(Vec3 side) const {
    return crow_ ? (crow_->global_transform().basis.rotation().inverse() * side).normalized()
                 : Vec3{};
}

void CrowGiveModifier::poke(Vec3 side, float strength) {
    const Vec3 way = in_crow(side);
    // Away from the finger, and down: 0.4 from the side, 1.4 from straight above. It adds to the
    // speed there is, so quick pokes pile up until process limits the distance.
    push_.speed -= (sideways(way) + UP * (0.4f + std::max(way.y, 0.0f))) * (KICK * strength);
}

void CrowGiveModifier::lean(Vec3 side, float strength) {
    hand_ = sideways(in_crow(side)) * strength;
}

float CrowGiveModifier::tilt_degrees() const {
    return push_.at.flat().length() * poke_deg;
}

void CrowGiveModifier::process(double dt) {
    // push_.at counts in units of poke_deg, so a full lean has its goal at 7 / 9 = 0.78, which
    // modify turns back into 7 degrees.
    push_.step(hand_ * (lean_deg / poke_deg), frame_step(dt));
    if (const float far = push_.at.length(); far > FARTHEST)
        push_.at *= FARTHEST / far;
}

void CrowGiveModifier::modify(RigPose& pose) {
    if (body_ < 0 || head_ < 0 || !crow_ || push_.at.length() < REST)
        return;
    const Quat axes = skeleton()->global_transform().basis.rotation().inverse() *
                      crow_->global_transform().basis.rotation();
    const Vec3 lean = axes * push_.at.flat();
    // A turn about UP x lean tips the upright towards lean.
    const Vec3 axis = cross(UP, lean);
    if (const float angle = axis.length(); angle > REST) {
        const Vec3 about = axis / angle;
        pose.turn(body_, Quat::axis_angle(about, radians(poke_deg) * angle));
        pose.turn(head_, Quat::axis_angle(about, radians(0.7f * poke_deg) * angle));
    }
    // Read after the turns, or place would put the old rotation back.
    Transform body = pose.at(body_);
    body.origin.y += std::clamp(push_.at.y, -1.0f, 0.4f) * dip_m;
    pose.place(body_, body);
}
