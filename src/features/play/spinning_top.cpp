/*
 * Takes a top from rest through spin, fall and roll back to rest. whip() adds turning speed and
 * switches the frames on; friction then wears it down until the top tips over, rolls out and
 * finishes the play. The steps change only angles and drift, and pose() turns these into the
 * model's transform, so it has to follow every change.
 */
#include "features/play/spinning_top.h"

#include <algorithm>
#include <cmath>

#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/space/visual.h"

namespace {

constexpr float LYING = 0.83f;  // radians
constexpr float LONGEST_STEP_S = 0.05f;
constexpr float FALL_S = 0.32f, ROLL_S = 1.5f;
constexpr float FARTHEST_M = 0.035f;
constexpr float FLICK = 0.45f, LATE_FLICK = 0.2f;  // heights of the screen a second

}  // namespace

void SpinningTop::setup() {
    // lean_ gets its first value here, before pose() reads it.
    lean_ = LYING;
    if (auto* body = find_below<MeshNode>("spinning_top_mesh")) {
        // Its painted wood shows rings that exist only while it spins.
        wood_ = body;
        for (Surface& surface : body->mesh()->surfaces) {
            if (surface.material_name != "Dyed")
                continue;
            // A copy of the material takes the new program, so other users of the shared one keep
            // theirs.
            surface.material = surface.material->copy();
            surface.material->set_program("features/play_toys/shaders/toon_top");
        }
        body->mesh()->changed();
    }
    add_anchor("CrowApproach", {-0.135f, 0.0f, -0.095f});
    add_anchor("CrowLookAt", {0.0f, 0.05f, 0.0f});
    pose();
}

float SpinningTop::energy() const {
    return std::clamp(omega_ / MOST, 0.0f, 1.0f);
}

void SpinningTop::whip(float strength, bool crow) {
    // A tap of 0.3 from rest gives 13 + 12 = 25 radians a second.
    omega_ = std::min(MOST, omega_ + 13.0f + 40.0f * strength);
    // A top that is falling or rolling can be whipped up again; its lean is kept, so it rises from
    // where it is.
    if (phase_ != Phase::SPIN) {
        phase_ = Phase::SPIN;
        knock_turn_ = 0.0f;
    }
    if (!active())
        begin(strength, crow);
    tell("whip", strength);
    haptic(10, 0.3f);
    set_processing(true);
}

void SpinningTop::halt() {
    // Told before omega_ is cleared, since energy() is read from it.
    tell("halt", energy());
    haptic(8, 0.3f);
    omega_ = 0.0f;
    tip();
}

void SpinningTop::tip() {
    phase_ = Phase::FALL;
    since_s_ = 0.0f;
}

void SpinningTop::tap(const ToyTouch&) {
    if (phase_ != Phase::SPIN)
        whip(0.3f);
    else if (omega_ > 5.0f)
        halt();
}

void SpinningTop::drag(const ToyTouch& touch) {
    if (whipped_ || touch.speed < FLICK)
        return;
    whipped_ = true;
    // The sense can change only while it isn't spinning; a flick during a spin just adds speed.
    if (phase_ != Phase::SPIN && std::abs(touch.velocity.x) > 0.1f)
        way_ = touch.velocity.x > 0.0f ? -1.0f : 1.0f;
    whip(std::clamp((touch.speed - 0.35f) / 2.4f, 0.08f, 1.0f));
}

void SpinningTop::drag_end(const ToyTouch& touch, bool cancelled) {
    // A drag too slow for FLICK still gives a weak whip if the hand is moving as it lets go.
    if (!whipped_ && !cancelled && touch.speed > LATE_FLICK)
        whip(0.15f);
}

bool SpinningTop::crow_use() {
    if (active() || !visible_in_tree())
        return false;
    whip(0.4f, true);
    return true;
}

void SpinningTop::process(double dt) {
    const float step = frame_step(dt, LONGEST_STEP_S);
    switch (phase_) {
        case Phase::REST:
            break;
        case Phase::SPIN:
            spin_on(step);
            break;
        case Phase::FALL:
            fall_on(step);
            break;
        case Phase::ROLL:
            roll_on(step);
            break;
    }
    pose();
}

void SpinningTop::spin_on(float dt) {
    // Drag has a fixed part and one that grows with speed. A spin from 25 lasts about 6.4 seconds
    // until it tips at 4, one from MOST about 13.
    omega_ = std::max(0.0f, omega_ - (2.2f + 0.08f * omega_) * dt);
    spin_ += omega_ * way_ * dt;
    // Above 20 it stands almost upright; towards 4 the wanted lean grows to 0.435. It rights
    // itself three times as fast as it sinks.
    const float slow = 1.0f - smoothstep(4.0f, 20.0f, omega_);
    const float wanted = 0.015f + 0.42f * std::pow(slow, 1.6f);
    lean_ += (wanted - lean_) * smooth_weight(lean_ > wanted ? 9.0f : 3.0f, dt);
    // The slower it spins, the faster it staggers round: 1.4 at full speed, 5.5 at 10, and 9 at
    // most.
    const float rate = std::clamp(55.0f / std::max(omega_, 1.0f), 1.4f, 9.0f);
    around_ += rate * way_ * dt;
    if (lean_ > 0.2f) {
        knock_turn_ += rate * dt;
        // One knock for each half turn of the stagger.
        if (knock_turn_ > PI) {
            knock_turn_ = 0.0f;
            tell("knock", std::clamp(lean_ / 0.45f, 0.2f, 1.0f));
        }
        drift_ += Vec3{std::cos(around_), 0.0f, -std::sin(around_)} * (0.012f * dt);
        if (const float far = drift_.length(); far > FARTHEST_M)
            drift_ *= FARTHEST_M / far;
    }
    if (omega_ < 4.0f)
        tip();
}

void SpinningTop::fall_on(float dt) {
    since_s_ += dt;
    const float k = std::clamp(since_s_ / FALL_S, 0.0f, 1.0f);
    // The square makes the fall start gently and speed up.
    lean_ = lerp(lean_, LYING, k * k);
    spin_ += omega_ * way_ * dt;
    around_ += 5.0f * way_ * dt;
    if (k < 1.0f)
        return;
    phase_ = Phase::ROLL;
    since_s_ = omega_ = 0.0f;
    lean_ = LYING;
    tell("fall", 0.8f);
    haptic(15, 0.5f);
}

void SpinningTop::roll_on(float dt) {
    since_s_ += dt;
    // After ROLL_S the speed is down to about 0.035, so the stop doesn't show.
    const float speed = 4.2f * std::exp(-3.2f * since_s_);
    around_ += speed * way_ * dt;
    spin_ += 0.8f * speed * way_ * dt;
    if (since_s_ < ROLL_S)
        return;
    phase_ = Phase::REST;
    set_processing(false);
    finish();
}

void SpinningTop::cancel(Reason) {
    // Drift and direction are kept, so it lies down where it was.
    omega_ = 0.0f;
    lean_ = LYING;
    phase_ = Phase::REST;
    pose();
    set_processing(false);
    finish();
}

void SpinningTop::pose() {
    SpaceNode* const body = model();
    if (!body)
        return;
    // Read from the right: turn about its own axis, lean, then swing the lean round. Taking
    // around_ off first keeps the stagger from adding to the spin; upright, the whole turn is just
    // spin_.
    const Quat turned = Quat::axis_angle(UP, around_) *
                        Quat::axis_angle({0.0f, 0.0f, 1.0f}, -lean_) *
                        Quat::axis_angle(UP, spin_ - around_);
    body->set_transform({Basis(turned), drift_});
    if (wood_)
        wood_->set_instance("spin", omega_);
}
