/*
 * Turns the press, moves and lift of one finger into scrolling along one axis. input() chooses the
 * finger and hands its moves to drag_to(), which decides whether they are a drag and keeps the
 * latest velocity_. Once the finger is up, process() first eases any overscroll_ away and
 * otherwise rolls on with velocity_ until friction or an end stops it. Both scroll through
 * apply(), which splits the wanted position into an offset within the limits and a stretch beyond
 * them.
 */
#include "ui/touch_scroll.h"

#include <algorithm>
#include <cmath>

#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/tree/scene_tree.h"

namespace {

constexpr float OWN_DRAGGING_OFF = 1'000'000.0f;
constexpr float SPRING = 14.0f;           // per second
constexpr float STILL = 0.5f;             // units of stretch that nobody sees
constexpr float SLOWEST = 20.0f;          // points per second
constexpr float BOUNCE_S = 0.02f;         // of the speed at the end
constexpr float FURTHEST_BOUNCE = 14.0f;  // points
constexpr float TOO_FAST_TO_AIM = 60.0f;  // points per second
constexpr float REST_S = 0.1f;            // a finger that rested so long throws nothing

}  // namespace

TouchScroll::TouchScroll(bool vertical) {
    set_dead_zone(OWN_DRAGGING_OFF);
    set_vertical(vertical);
}

void TouchScroll::set_vertical(bool vertical) {
    vertical_ = vertical;
    if (vertical)
        set_bars(Bar::OFF, Bar::AUTO);
    else
        set_bars(Bar::HIDDEN, Bar::OFF);
}

Vec2 TouchScroll::shift() const {
    return vertical_ ? Vec2{0.0f, overscroll_} : Vec2{overscroll_, 0.0f};
}

void TouchScroll::apply(float value) {
    const float inside = std::clamp(value, 0.0f, limit());
    // Asked for -50, it scrolls to 0 and stretches by 20; asked for 50 beyond the end, it
    // stretches by -20.
    overscroll_ = (inside - value) * STRETCH;
    set_offset(vertical_ ? Vec2{offset().x, inside} : Vec2{inside, offset().y});
    place_content();
}

void TouchScroll::input(InputEvent& event) {
    if (!visible_in_tree()) {
        touch_index_ = NONE;  // its lift may be among what is not heard now
        dragging_ = false;
        return;
    }
    const auto pointer = pointer_of(event);
    if (!pointer || pointer->finger < (counts_from_press_ ? Pointer::MOUSE : 0))
        return;
    if (pointer->phase == Pointer::Phase::PRESS) {
        if (touch_index_ != NONE || !touched_at(pointer->point))
            return;
        touch_index_ = pointer->finger;
        press_ = pointer->point;
        from_ = position_now();
        dragging_ = gave_up_ = false;
        // Has to be read before velocity_ is cleared below, or no touch would count as having
        // stopped the list.
        caught_ = std::abs(velocity_) > TOO_FAST_TO_AIM;
        velocity_ = 0.0f;
    } else if (pointer->finger != touch_index_) {
        return;
    } else if (pointer->phase != Pointer::Phase::MOVE) {
        touch_index_ = NONE;
        dragging_ = false;
        if (caught_)  // it was to stop the list
            disarm_buttons(*this, press_);
        if (rested_s_ > REST_S)
            velocity_ = 0.0f;
    } else if (!gave_up_) {
        drag_to(*pointer, event);
    }
}

void TouchScroll::drag_to(const Pointer& pointer, InputEvent& event) {
    if (!dragging_) {
        const Vec2 moved = way_to_local(pointer.point - press_);
        const float along = std::abs(axis(moved)), aside = std::abs(across(moved));
        // 12 points aside and 8 along give the touch up until the next press; 8 aside and 12 along
        // begin a drag.
        if ((aside > SLOP && aside > along) ||
            CanvasStage::of(*this)->keeps_finger(pointer.finger)) {
            gave_up_ = true;
            return;
        }
        if (along < SLOP)
            return;
        dragging_ = true;
        disarm_buttons(*this, press_);
        // Starting anew from here keeps the content from jumping by the SLOP already travelled.
        if (!counts_from_press_)
            press_ = pointer.point;
        // Caught while stretched, it goes on from where it is drawn.
        from_ = position_now() - overscroll_ / STRETCH;
    }
    // from_ holds the unshrunk travel: a stretch of 20 at the start became -50, which apply()
    // turns into 20 again.
    apply(from_ - axis(way_to_local(pointer.point - press_)));
    velocity_ = -axis(way_to_local(pointer.velocity));
    rested_s_ = 0.0f;
    event.handled = true;
}

void TouchScroll::process(double dt) {
    ScrollBox::process(dt);
    const auto seconds = static_cast<float>(dt);
    rested_s_ += seconds;
    if (touch_index_ != NONE || dragging_)
        return;
    if (overscroll_ != 0.0f) {
        overscroll_ -= overscroll_ * smooth_weight(SPRING, dt);
        if (std::abs(overscroll_) <= STILL)
            overscroll_ = 0.0f;
        velocity_ = 0.0f;
        place_content();
        return;
    }
    if (std::abs(velocity_) <= SLOWEST) {
        velocity_ = 0.0f;
        return;
    }
    const float before = position_now();
    apply(before + velocity_ * seconds);
    if (position_now() == before || overscroll_ != 0.0f) {
        // 500 points per second bounce by 10; from 700 on the cap of 14 holds.
        const float bounce = std::min(std::abs(velocity_) * BOUNCE_S, FURTHEST_BOUNCE);
        overscroll_ = std::copysign(bounce, -velocity_);
        velocity_ = 0.0f;
        place_content();
    } else {
        // The exponential makes the slowing independent of the frame rate: after a quarter of a
        // second about 37 % of the speed is left.
        velocity_ *= std::exp(-FRICTION * seconds);
    }
}
