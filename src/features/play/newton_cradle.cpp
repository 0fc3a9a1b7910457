/*
 * Swings the outer balls of a row, as many at one end as at the other. Finger, tap and crow all go
 * through grab(), hold() and let_go(), which hands the lifted angle to process(). No impact is
 * reckoned: one cosine drives both ends, its change of sign is the clack, and each clack takes
 * some swing away until rest() ends it.
 */
#include "features/play/newton_cradle.h"

#include <algorithm>
#include <cmath>

#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"

namespace {

constexpr float FULL = 0.96f;  // radians, the farthest a ball is lifted
// A full to and fro takes 0.95 s, so there is a clack about every 0.48 s.
constexpr float RATE = 6.6f;   // radians of the swing's phase a second
// From 0.96 radians it takes 35 clacks, some 16 s, to fall below ENDS.
constexpr float KEPT = 0.88f;  // of the swing at each clack
constexpr float ENDS = 0.012f;
// Above the first a lift is told, below the second letting go only puts the ball down.
constexpr float LIFTED = 0.1f, DROPPED = 0.04f;
constexpr float TAPPED = 0.52f, NUDGED = 0.38f;  // how far it is lifted by itself
constexpr float RAISE_S = 0.28f, WAIT_S = 0.12f;
constexpr float LONGEST_STEP_S = 0.05f;

}  // namespace

void NewtonCradle::setup() {
    for (int i = 0; i < BALLS; ++i)
        pivots_[i] = find_below<SpaceNode>("Pivot" + std::to_string(i));
    // Measured only if all pivots are there; otherwise the header's sizes stay.
    if (std::ranges::all_of(pivots_, [](const auto& pivot) { return pivot.get() != nullptr; })) {
        top_ = pivots_[0]->position().y;
        gap_ = pivots_[1]->position().x - pivots_[0]->position().x;
    }
    add_anchor("CrowApproach", {0.21f, 0.0f, -0.02f});
    add_anchor("CrowLookAt", {0.0f, 0.06f, 0.0f});
}

float NewtonCradle::energy() const {
    return std::clamp(swing_ / FULL, 0.0f, 1.0f);
}

float NewtonCradle::angle(int ball) const {
    return pivots_[ball] ? pivots_[ball]->rotation().z : 0.0f;
}

// Each end takes only its own sign, so process() can pass one angle for both. With two balls, 3
// and 4 fly to the right, 0 and 1 to the left, and 2 hangs still.
void NewtonCradle::pose(float right, float left) {
    for (int i = 0; i < BALLS; ++i) {
        const float angle = i >= BALLS - count_ ? std::max(right, 0.0f)
                            : i < count_        ? std::min(left, 0.0f)
                                                : 0.0f;
        if (pivots_[i])
            pivots_[i]->set_rotation({0.0f, 0.0f, angle});
    }
}

void NewtonCradle::rest() {
    swing_ = held_ = 0.0f;
    // After this a finger that is still down moves nothing, as drag() and let_go() ask for it.
    holding_ = false;
    pose(0.0f, 0.0f);
    set_processing(false);
    finish();
}

// ---- a finger, or a beak

void NewtonCradle::grab(float x) {
    // A lift begun by a tap or the crow would go on setting the angle and then let go, against the
    // new hand.
    if (lifting_)
        lifting_->stop();
    side_ = x >= 0.0f ? 1.0f : -1.0f;
    // x counts from the middle of the row, where the outermost ball hangs at two gaps. With a gap
    // of 0.034 m, a touch from 0.017 to 0.051 m out takes two balls, any other one.
    count_ = std::abs(x) > 0.5f * gap_ && std::abs(x) < 1.5f * gap_ ? 2 : 1;
    set_processing(false);
    holding_ = true;
    lifted_ = false;
    swing_ = 0.0f;
    hold(0.0f);
}

void NewtonCradle::hold(float angle, bool crow) {
    held_ = std::clamp(angle, 0.0f, FULL);
    pose(side_ > 0.0f ? held_ : 0.0f, side_ > 0.0f ? 0.0f : -held_);
    // The order matters: lifted_ is set only once the ball is high enough, and from then on the
    // lift is not told again in this grab.
    if (held_ <= LIFTED || std::exchange(lifted_, true))
        return;
    tell("lift", held_ / FULL);
    if (!crow)
        haptic(8, 0.15f);
}

void NewtonCradle::let_go(bool crow) {
    if (!std::exchange(holding_, false))
        return;
    if (held_ < DROPPED || !visible_in_tree()) {
        rest();
        return;
    }
    swing_ = held_;
    // The cosine is 1 at 0 and -1 at PI, so the swing starts on the lifted side, just where the
    // hand left the ball.
    phase_ = side_ > 0.0f ? 0.0f : PI;
    // A swing caught in mid-play has not been finished, so it only changes hands.
    if (active())
        by_crow = crow;
    else
        begin(energy(), crow);
    set_processing(true);
}

void NewtonCradle::lift_and_drop(float side, float angle, bool crow) {
    // Two gaps out is the outermost ball, so this lifts just one.
    grab(side * 2.0f * gap_);
    lifting_ = tween();
    lifting_->run(RAISE_S, Ease::quad_out, [this, angle, crow](float t) { hold(angle * t, crow); })
        .wait(WAIT_S)
        .call([this, crow] { let_go(crow); });
}

namespace {

// Where the finger is on the plane in which the balls swing.
Vec3 on_plane(const ToyTouch& touch, float otherwise_y) {
    // A ray along the plane has no usable crossing; the middle of the row stands in.
    if (std::abs(touch.ray_way.z) < 0.001f)
        return {0.0f, otherwise_y, 0.0f};
    return touch.ray_from - touch.ray_way * (touch.ray_from.z / touch.ray_way.z);
}

}  // namespace

void NewtonCradle::tap(const ToyTouch& touch) {
    lift_and_drop(on_plane(touch, touch_height).x >= 0.0f ? 1.0f : -1.0f, TAPPED);
}

void NewtonCradle::drag_begin(const ToyTouch& touch) {
    grab(on_plane(touch, touch_height).x);
}

void NewtonCradle::drag(const ToyTouch& touch) {
    if (!holding_)
        return;
    const Vec3 at = on_plane(touch, touch_height);
    // The angle at the outermost pivot, from straight down to the finger; side_ makes outwards
    // positive at both ends. The max keeps a finger above the pivot from flipping it.
    hold(std::atan2((at.x - side_ * 2.0f * gap_) * side_, std::max(0.01f, top_ - at.y)));
}

bool NewtonCradle::crow_use() {
    if (active() || holding_ || !visible_in_tree())
        return false;
    lift_and_drop(1.0f, NUDGED, true);
    return true;
}

void NewtonCradle::cancel(Reason reason) {
    if (reason == Reason::MODAL)
        return;
    if (lifting_)
        lifting_->stop();
    rest();
}

// ---- to and fro

void NewtonCradle::process(double dt) {
    const float before = std::cos(phase_);
    phase_ = std::fmod(phase_ + RATE * frame_step(dt, LONGEST_STEP_S), TAU);
    const float now = std::cos(phase_);
    // The sign changes where the balls hang straight down. The loss is taken here, since near
    // angle zero a smaller swing does not show as a jump.
    if ((before < 0.0f) != (now < 0.0f)) {
        tell("clack", std::clamp(energy(), 0.03f, 1.0f));
        if (swing_ > 0.06f)
            haptic(8, 0.15f + 0.4f * energy());
        swing_ *= KEPT;
        if (swing_ < ENDS) {
            rest();
            return;
        }
    }
    pose(swing_ * now, swing_ * now);
}
