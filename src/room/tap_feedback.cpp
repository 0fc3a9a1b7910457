/*
 * Animates a model briefly around a rest pose and puts it back there. `configure` must come first,
 * since it records that pose; `play` does nothing without a model, and the animation steps check
 * again in case it has gone meanwhile.
 */
#include "room/tap_feedback.h"

#include "platform/space/model_node.h"

namespace {

constexpr float POP_M = 0.055f;
constexpr Vec3 POP_SCALE{1.07f, 1.12f, 1.07f};
constexpr float FLAT = 0.15f;  // height beside width

}  // namespace

void TapFeedback::configure(SpaceNode& model) {
    model_ = &model;
    position_ = model.position();
    rotation_ = model.rotation();
    scale_ = model.scale();
}

void TapFeedback::reset() {
    if (move_)
        move_->stop();
    move_ = nullptr;
    if (!model_)
        return;
    model_->set_position(position_);
    model_->set_rotation(rotation_);
    model_->set_scale(scale_);
}

void TapFeedback::play(bool pop) {
    if (!model_)
        return;
    ++activation_count_;
    // A tap during a running animation starts again from rest, so offsets never add up.
    reset();
    move_ = tween();
    if (pop) {
        const auto rise = [this](float t) {
            if (!model_)
                return;
            model_->set_position(position_ + UP * (POP_M * t));
            model_->set_scale(lerp(scale_, scale_ * POP_SCALE, t));
        };
        move_->run(0.13f, Ease::sine_out, rise);
        // Runs the rise backwards, from 1 to 0, and so ends on the rest pose.
        move_->run(0.2f, Ease::sine_in_out, [rise](float t) { rise(1.0f - t); });
        return;
    }
    // What lies flat would sink into the desk with one side: it turns where it lies.
    const Vec3 size = bounds_of(*model_).size();
    // At 0.2 wide, anything lower than 0.03 turns about the upright axis.
    const Vec3 axis = size.y < FLAT * size.x ? UP : Vec3{0.0f, 0.0f, 1.0f};
    const auto roll = [this, axis](float from, float to) {
        return [this, axis, from, to](float t) {
            if (model_)
                model_->set_rotation(rotation_ + axis * lerp(from, to, t));
        };
    };
    move_->run(0.065f, Ease::sine_in_out, roll(0.0f, 0.035f));
    move_->run(0.09f, Ease::sine_in_out, roll(0.035f, -0.026f));
    move_->run(0.12f, Ease::sine_in_out, roll(-0.026f, 0.0f));
}
