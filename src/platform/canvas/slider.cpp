/*
 * Keeps a number on its steps and draws it as a knob that can stand elsewhere for a while. The
 * knob is drawn at share() plus lead_: the lead holds it under the finger while the value sits on
 * a step, and process() lets it shrink to nothing after that. Pointer and keys change the value
 * through set_value(), which emits only on a real change. A finger first has to show that it means
 * the slider; began_ equal to Vec2::none() says that it has.
 */
#include "platform/canvas/slider.h"

#include <algorithm>
#include <cmath>

void Slider::set_range(double from, double to, double step) {
    from_ = from;
    to_ = to;
    step_ = step;
    // The old value is fitted to the new range without emitting changed.
    value_ = fitting(value_);
}

double Slider::fitting(double value) const {
    // Steps count from from_, and the clamp comes last, so an end that is off the steps can still
    // be reached: from 0 to 10 by 4, a value of 9 gives 8, while 10 rounds to 12 and is cut to 10.
    // The ends may be given in either order.
    if (step_ > 0.0)
        value = from_ + std::round((value - from_) / step_) * step_;
    return std::clamp(value, std::min(from_, to_), std::max(from_, to_));
}

void Slider::show_value(double value) {
    value_ = fitting(value);
}

void Slider::set_value(double value) {
    const double next = fitting(value);
    if (next == value_)
        return;
    glance_ = next > value_ ? 1.0f : -1.0f;
    const float before = share();
    value_ = next;
    // What the share gains the lead loses, so the knob stays where it is drawn and then slides
    // over. This is done before the signal, so listeners find the slider in its new state.
    lead_ += before - share();
    changed.emit(value_);
}

float Slider::share() const {
    // Equal ends would divide by zero.
    return to_ == from_ ? 0.0f : static_cast<float>((value_ - from_) / (to_ - from_));
}

Vec2 Slider::measure(float) const {
    const float knob = theme().slider.knob;
    return {knob * 4.0f, std::max(knob, 30.0f)};
}

void Slider::process(double dt) {
    gaze_ = lerp(gaze_, glance_, smooth_weight(18.0f, dt));
    // The wish to look aside fades by itself, so the eye turns towards a change and then comes
    // back to the middle.
    glance_ = lerp(glance_, 0.0f, smooth_weight(10.0f, dt));
    if (!follows_finger())
        lead_ = lerp(lead_, 0.0f, smooth_weight(24.0f, dt));
}

void Slider::draw(Canvas& canvas) {
    const SliderTheme& look = theme().slider;
    const float radius = look.knob * 0.5f, middle = size().y * 0.5f;
    // Half a knob is left free at both ends, so shares from 0 to 1 keep the whole knob inside.
    const float room = size().x - look.knob, at = radius + room * (share() + lead_);
    const Rect line{{0.0f, middle - look.track * 0.5f}, {size().x, look.track}};
    if (disabled_)
        canvas.push({}, WHITE.with_alpha(0.45f));
    canvas.round_rect(line, look.track, look.line);
    canvas.round_rect({line.position, {at, look.track}}, look.track, look.filled);

    const Vec2 eye{at, middle};
    canvas.glow(eye + Vec2{0.0f, radius * 0.1f}, {radius * 1.35f, radius * 1.35f},
                {{0.0f, BLACK.with_alpha(0.28f)}, {0.72f, BLACK.with_alpha(0.22f)}, {1.0f, CLEAR}});
    canvas.circle(eye, radius, look.ring);
    canvas.circle(eye, radius * 0.775f, look.pupil);
    const Vec2 lean{gaze_ * radius * 0.18f, 0.0f};
    canvas.circle(eye + lean + Vec2{-0.28f, -0.28f} * radius, radius * 0.24f, look.glint);
    canvas.circle(eye + lean + Vec2{0.26f, 0.3f} * radius, radius * 0.11f,
                  look.glint.with_alpha(0.85f));
    if (disabled_)
        canvas.pop();
}

void Slider::follow(Vec2 point) {
    const float knob = theme().slider.knob;
    // With a width of 240 and a knob of 40, a touch at x 140 lies at (140 - 20) / 200 = 0.6.
    const float along = (to_local(point).x - knob * 0.5f) / std::max(1.0f, size().x - knob);
    // A listener to changed may free the slider, so it is checked before its fields are touched
    // again.
    const Ref<Slider> still = this;
    set_value(from_ + (to_ - from_) * std::clamp(along, 0.0f, 1.0f));
    // From 0 to 10 by 5, a finger at 0.6 gives the value 5 with a share of 0.5, and the remaining
    // 0.1 is the lead.
    if (still && follows_finger())
        lead_ = std::clamp(along, 0.0f, 1.0f) - share();
}

void Slider::pointer(InputEvent& event) {
    const auto pointer = pointer_of(event);
    if (!pointer || pointer->finger < Pointer::MOUSE || disabled_)
        return;
    event.handled = true;
    if (pointer->phase == Pointer::Phase::PRESS) {
        if (finger_)
            return;
        finger_ = pointer->finger;
        // A mouse has a wheel to scroll with.
        const bool mouse = pointer->finger == Pointer::MOUSE;
        // The mouse follows from the press on; a finger keeps its starting point until it has
        // moved more than 4 units sideways. If it lifts within 10 units of that point, it counts
        // as a tap and sets the value there.
        began_ = mouse ? Vec2::none() : pointer->point;
        if (mouse)
            follow(pointer->point);
        return;
    }
    if (finger_ != pointer->finger)
        return;
    // A finger that only rests, or scrolls past, changes nothing.
    const Vec2 moved = way_to_local(pointer->point - began_);
    const Ref<Slider> still = this;
    if (pointer->phase == Pointer::Phase::MOVE &&
        (began_ == Vec2::none() || std::abs(moved.x) > 4.0f)) {
        began_ = Vec2::none();
        follow(pointer->point);
    } else if (pointer->phase == Pointer::Phase::LIFT && began_ != Vec2::none() &&
               moved.length() < 10.0f) {
        follow(pointer->point);
    }
    // Whatever ends the touch, not just a lift, frees the finger and emits released.
    if (still && pointer->phase != Pointer::Phase::MOVE) {
        finger_.reset();
        released.emit();
    }
}

void Slider::key(InputEvent& event) {
    if (event.kind != InputEvent::Kind::key || !event.pressed ||
        (event.key != Key::left && event.key != Key::right))
        return;
    // Without steps a key moves a twentieth of the range.
    const double step = step_ > 0.0 ? step_ : (to_ - from_) / 20.0;
    set_value(value_ + (event.key == Key::right ? step : -step));
    event.handled = true;
}
