/*
 * Follows one finger and passes what it does to the toy under it. begin_pointer() picks a
 * candidate, drag_pointer() makes a drag of it once the finger has gone far enough, and
 * end_pointer() finishes with the last speed. A tap is just noted by tap() and reaches the toy
 * through tap_toy(). They share start_, last_ and velocity_, which touch() reads, so these must be
 * right before it is called.
 */
#include "features/play/toy_input.h"

#include <algorithm>
#include <cmath>

#include "features/household/household.h"
#include "features/play/play_toys.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "ui/tokens.h"

namespace {

constexpr double TAP_LASTS_S = 0.4;
constexpr float SLOP = 0.012f;         // heights of the screen before a touch drags,
constexpr float ROLLS_PT = 8.0f;       // but a tapping finger may roll on a low one
constexpr float SMOOTHING = 0.55f;     // share of each new speed
constexpr double HELD_STILL_S = 0.12;  // a finger that rested throws nothing

}  // namespace

bool ToyInput::allowed() const {
    const Inspection* inspection = gameplay_.inspection;
    return inspection && inspection->may_touch();
}

PlayToy* ToyInput::toy_at(Vec2 point) const {
    return allowed() ? toys_.of_target(gameplay_.inspection->target_at(point)) : nullptr;
}

ToyTouch ToyInput::touch(const PlayToy& toy, Vec2 point) const {
    ToyTouch made;
    const float height = std::max(1.0f, tree()->content_size().y);
    made.screen = point;
    made.delta = (point - last_) * (1.0f / height);
    made.total = (point - start_) * (1.0f / height);
    made.velocity = velocity_;
    made.speed = velocity_.length();
    made.local = {0.0f, toy.touch_height, 0.0f};
    if (const Camera* camera = SpaceWorld::of(toy).camera()) {
        const Ray ray = camera->ray(point);
        made.ray_from = toy.to_local(ray.from);
        // Two points of the ray are taken into the toy's space and subtracted, so the toy's turn
        // and scale count but its place does not.
        made.ray_way = (toy.to_local(ray.at(1.0f)) - made.ray_from).normalized();
        // Where the ray meets the level touch_height: from 1.0 high, falling 0.5 per unit, it
        // meets 0.1 after 1.8. A ray almost level or pointing away keeps the default point.
        const float far = (toy.touch_height - made.ray_from.y) / made.ray_way.y;
        if (std::abs(made.ray_way.y) > 0.001f && far > 0.0f)
            made.local = made.ray_from + made.ray_way * far;
    }
    return made;
}

bool ToyInput::tap(Vec2 point) {
    tap_point_ = point;
    tapped_s_ = now_s_;
    return false;  // the toy hears of it as everything in the room does
}

void ToyInput::tap_toy(PlayToy& toy) {
    const Camera* camera = SpaceWorld::of(toy).camera();
    if (!camera)
        return;
    // Without a recent tap the toy's own place on the screen stands in for the finger.
    const bool fresh = now_s_ - tapped_s_ < TAP_LASTS_S;
    start_ = last_ = fresh ? tap_point_ : camera->project(toy.global_position());
    velocity_ = {};
    toy.tap(touch(toy, last_));
}

void ToyInput::begin_pointer(Vec2 point) {
    // A drag still open is cancelled first, so its toy gets a drag_end() before another is chosen.
    end_pointer(true);
    PlayToy* const toy = toy_at(point);
    candidate_ = toy && toy->drags() ? toy : nullptr;
    start_ = last_ = point;
    moved_s_ = now_s_;
    velocity_ = {};
}

bool ToyInput::drag_pointer(Vec2 point) {
    if (!candidate_)
        return false;
    if (!allowed()) {
        end_pointer(true);
        return false;
    }
    const float height = std::max(1.0f, tree()->content_size().y);
    const auto passed = static_cast<float>(std::max(0.004, now_s_ - moved_s_));
    // In screen heights per second: 20 units in 0.02 s on a height of 1000 is 1.0, which from rest
    // gives 0.55. At least 4 ms are assumed, so calls in the same frame cannot divide by zero.
    if (point != last_)
        velocity_ = lerp(velocity_, (point - last_) * (1.0f / (height * passed)), SMOOTHING);
    if (!dragging_) {
        if (distance(point, start_) < std::max(SLOP * height, Tokens::pt(*this, ROLLS_PT)))
            return false;
        dragging_ = true;
        // The drag begins where the finger came down. last_ is still there too, so the first
        // drag() carries the whole way gone so far.
        candidate_->drag_begin(touch(*candidate_, start_));
    }
    const ToyTouch now = touch(*candidate_, point);
    last_ = point;
    moved_s_ = now_s_;
    candidate_->drag(now);
    return true;
}

bool ToyInput::end_pointer(bool cancelled) {
    // Both are cleared before the toy is told, so a call back into this class finds no drag open.
    const bool dragged = std::exchange(dragging_, false);
    const Ref<PlayToy> toy = std::exchange(candidate_, {});
    if (dragged && toy) {
        if (now_s_ - moved_s_ > HELD_STILL_S)
            velocity_ = {};
        toy->drag_end(touch(*toy, last_), cancelled);
    }
    return dragged && !cancelled;
}
