/*
 * Scrolls one child by moving it against an offset that is held within limits(). Fingers come
 * through input(), ahead of the controls, while the wheel and the mouse on the bar come through
 * pointer(); both end in set_offset(), which rounds, places the content and emits the signal.
 * process() lets a released drag coast and a glide run out. The two share drag_, whose on_bar flag
 * tells which of them owns the movement.
 */
#include "platform/canvas/scroll_box.h"

#include <algorithm>
#include <cmath>

#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"

namespace {

constexpr float WHEEL_STEP = 60.0f;  // units a notch
constexpr float BAR_STAYS_S = 1.2f;
constexpr float FRICTION = 4.0f;  // per second
constexpr float GLIDE = 22.0f;    // per second
constexpr float FURTHEST_GLIDE = 48.0f;

}  // namespace

void ScrollBox::set_bars(Bar across, Bar down) {
    across_ = across;
    down_ = down;
    content_changed();
}

// Children that are no controls, or are already freed, are passed over, so the content may be
// null.
Control* ScrollBox::content() const {
    for (const auto& child : children())
        if (auto* control = as<Control>(child.get()); control && !control->freed())
            return control;
    return nullptr;
}

Vec2 ScrollBox::limits() const {
    const Control* inner = content();
    return inner ? max(inner->size() - size(), Vec2{}) : Vec2{};
}

void ScrollBox::set_offset(Vec2 offset) {
    const Vec2 most = limits();
    // Whole units of the screen, so that text does not swim.
    const CanvasLayer* layer = CanvasLayer::of(*this);
    const float unit = layer ? layer->scale() : 1.0f;
    // With a layer scale of 1.5, an offset of 10.2 becomes 15.3, is rounded to 15 and comes back
    // as 10. A change too small to survive the rounding neither moves anything nor emits.
    const Vec2 next{std::round(std::clamp(offset.x, 0.0f, most.x) * unit) / unit,
                    std::round(std::clamp(offset.y, 0.0f, most.y) * unit) / unit};
    if (next == offset_)
        return;
    offset_ = next;
    bar_seen_ = BAR_STAYS_S;
    place_content();
    scrolled.emit();
}

void ScrollBox::place_content() {
    if (Control* inner = content())
        inner->set_position(shift() + glide_ - offset_);
}

void ScrollBox::show(const Control& control, const Rect& part, float margin) {
    settle();
    const Control* inner = content();
    if (!inner)
        return;
    // Measured in the content's own space, so the result does not depend on how far it is scrolled
    // now.
    const Vec2 at = inner->to_local(control.to_screen() * part.position);
    // low is the least offset that shows the part's far edge, high the greatest that shows its
    // near edge. In a window 100 high, a part at 150, 30 high, with margin 10 gives 90 and 140:
    // offset 0 goes to 90, 200 to 140, and 100 stays. If the part is larger than the window, high
    // wins and its beginning is seen.
    const Vec2 low = at + part.size + Vec2{margin, margin} - size(),
               high = at - Vec2{margin, margin};
    set_offset(min(max(offset_, low), max(high, Vec2{})));
}

void ScrollBox::show_gently(const Control& control, const Rect& part, float margin) {
    const Vec2 before = offset_;
    show(control, part, margin);
    // Content stands at glide minus offset, so adding the offset's change to the glide keeps it
    // where it was drawn. The length is then capped: after a jump of 200 it starts 48 short of its
    // goal and glides only that way.
    const Vec2 way = glide_ + offset_ - before;
    glide_ = way * std::min(1.0f, FURTHEST_GLIDE / std::max(way.length(), 1.0f));
    // show() has placed the content with the old glide, so it must be placed again.
    place_content();
}

Vec2 ScrollBox::measure(float width) const {
    const Control* inner = content();
    if (!inner)
        return {};
    const Vec2 natural = inner->natural_size(across_ == Bar::OFF ? width : ANY);
    // A direction that scrolls asks for no room of its own, since content of any length fits
    // there.
    return {across_ == Bar::OFF ? natural.x : 0.0f, down_ == Bar::OFF ? natural.y : 0.0f};
}

float ScrollBox::measure_narrow() const {
    const Control* inner = content();
    return inner && across_ == Bar::OFF ? inner->narrowest() : 0.0f;
}

void ScrollBox::arrange() {
    Control* inner = content();
    if (!inner)
        return;
    const Vec2 natural = inner->natural_size(across_ == Bar::OFF ? size().x : ANY);
    Vec2 full = max(natural, size());
    if (across_ == Bar::OFF)
        full.x = size().x;
    if (down_ == Bar::OFF)
        full.y = size().y;
    // The content gets its size first, because limits() reads it. If it has shrunk, the offset is
    // pulled back here without emitting scrolled.
    place_child(*inner, {inner->position(), full});
    const Vec2 most = limits();
    offset_ = {std::min(offset_.x, most.x), std::min(offset_.y, most.y)};
    place_content();
}

Rect ScrollBox::window() const {
    // Across the way it scrolls, shadows may fall beyond its edge.
    constexpr float SHADOWS = 16.0f;
    const Vec2 spill{across_ == Bar::OFF ? SHADOWS : 0.0f, down_ == Bar::OFF ? SHADOWS : 0.0f};
    return {-spill, size() + spill * 2.0f};
}

void ScrollBox::entered() {
    Control::entered();
    hear_input();
}

bool ScrollBox::touched_at(Vec2 point) const {
    if (!holds(point))
        return false;
    CanvasStage* stage = CanvasStage::of(*this);
    if (!stage)
        return true;
    stage->settle();
    // The topmost control at the point must be this box or lie somewhere below it in the tree;
    // otherwise something covers the box there.
    const Control* top = stage->control_at(point);
    while (top && top != this)
        top = top->parent_control();
    return top == this;
}

void ScrollBox::input(InputEvent& event) {
    if (event.handled || !visible_in_tree() || dead_zone_ > 1e5f)
        return;
    const auto pointer = pointer_of(event);
    if (!pointer || pointer->finger < 0)
        return;
    if (pointer->phase == Pointer::Phase::PRESS) {
        if (!drag_ && touched_at(pointer->point)) {
            // Only remembered, not handled: the controls inside still hear the press, and it may
            // yet turn out to be a tap. Clearing the speed lets a touch stop content that coasts.
            drag_ = Drag{pointer->finger, pointer->point, offset_, false, false};
            speed_ = {};
        }
        return;
    }
    if (!drag_ || drag_->finger != pointer->finger || drag_->on_bar)
        return;
    if (pointer->phase != Pointer::Phase::MOVE) {
        // speed_ keeps the value of the last move, and with the drag gone process() coasts on from
        // it.
        drag_.reset();
        return;
    }
    const Vec2 ways{across_ == Bar::OFF ? 0.0f : 1.0f, down_ == Bar::OFF ? 0.0f : 1.0f};
    const Vec2 moved = way_to_local(pointer->point - drag_->from), along = moved * ways;
    if (!drag_->dragging) {
        // In a box that scrolls down with a dead zone of 10, a move of (3, 11) starts the drag,
        // (6, 6) still waits, and (12, 3) gives it up, leaving the finger to others.
        if (along.length() < dead_zone_) {
            if (moved.length() >= dead_zone_)
                drag_.reset();  // it goes another way
            return;
        }
        drag_->dragging = true;
        // The buttons are disarmed with the point of the press, so this comes before from is
        // moved. Counting anew from the present point keeps the content from jumping by the dead
        // zone.
        disarm_buttons(*this, drag_->from);
        drag_->from = pointer->point;
        event.handled = true;
        return;
    }
    set_offset(drag_->start - along);
    speed_ = -way_to_local(pointer->velocity) * ways;
    event.handled = true;
}

void ScrollBox::process(double dt) {
    const auto seconds = static_cast<float>(dt);
    bar_seen_ = std::max(0.0f, bar_seen_ - seconds);
    if (glide_ != Vec2{}) {
        glide_ = glide_.length() < 0.3f ? Vec2{} : lerp(glide_, Vec2{}, smooth_weight(GLIDE, dt));
        place_content();
    }
    if (drag_ || speed_ == Vec2{})
        return;
    const Vec2 before = offset_;
    set_offset(offset_ + speed_ * seconds);
    // An edge ends the coasting, and so does a step lost in rounding: at 60 frames a second and
    // one pixel a unit, that is any speed below 30 units a second.
    speed_ = offset_ == before ? Vec2{} : speed_ * std::exp(-FRICTION * seconds);
}

void ScrollBox::pointer(InputEvent& event) {
    if (event.kind == InputEvent::Kind::wheel || event.kind == InputEvent::Kind::pan) {
        const Vec2 before = offset_;
        Vec2 step = event.relative * -(event.kind == InputEvent::Kind::wheel ? WHEEL_STEP : 1.0f);
        // Shift, or a box that cannot scroll down, turns an upright wheel sideways; a step that is
        // sideways already is kept.
        if (event.shift || down_ == Bar::OFF)
            step = {step.x != 0.0f ? step.x : step.y, 0.0f};
        speed_ = {};
        set_offset(offset_ + step);
        event.handled = offset_ != before;  // at its end the one around it goes on
        return;
    }
    // The mouse takes the bar by its handle.
    const auto pointer = pointer_of(event);
    if (!pointer || pointer->finger != Pointer::MOUSE)
        return;
    if (pointer->phase == Pointer::Phase::PRESS) {
        const Rect handle = bar(true);
        if (handle.size.y > 0.0f && handle.grown(8.0f).contains(to_local(pointer->point)))
            drag_ = Drag{pointer->finger, pointer->point, offset_, true, true};
    } else if (drag_ && drag_->on_bar) {
        // The handle has less way to go than the content, so its movement is scaled up: with 160
        // units of travel for 800 hidden ones, 10 units of the mouse scroll 50.
        const float travel = size().y - bar(true).size.y;
        if (travel > 0.0f)
            set_offset({offset_.x, drag_->start.y + way_to_local(pointer->point - drag_->from).y *
                                                        limits().y / travel});
        if (pointer->phase != Pointer::Phase::MOVE)
            drag_.reset();
    }
}

Rect ScrollBox::bar(bool down) const {
    const Vec2 most = limits();
    const float room = down ? size().y : size().x, hidden = down ? most.y : most.x;
    const bool shown = (down ? down_ : across_) == Bar::AUTO;
    if (!shown || hidden <= 0.0f || room <= 0.0f)
        return {};
    const float width = theme().scroll_bar_width;
    // The handle takes the share of the bar that the window has of the content: 200 of 1000 gives
    // 40 of 200. It never gets shorter than eight times its width, and the position below allows
    // for that, so it still meets both ends.
    const float length = std::max(width * 8.0f, room * room / (room + hidden));
    const float at = (room - length) * (down ? offset_.y : offset_.x) / hidden;
    const float side = (down ? size().x : size().y) - width;
    return down ? Rect{{side, at}, {width, length}} : Rect{{at, side}, {length, width}};
}

void ScrollBox::draw_over(Canvas& canvas) {
    const bool held = drag_ && (drag_->dragging || drag_->on_bar);
    // Full while held or hovered; otherwise it fades over the last 0.3 seconds of its stay.
    const float strength = held || hovered() ? 1.0f : std::min(1.0f, bar_seen_ / 0.3f);
    if (strength <= 0.0f)
        return;
    for (const bool down : {false, true}) {
        const Rect handle = bar(down);
        Color color = theme().scroll_bar;
        color.a *= strength;
        if (handle.size.x > 0.0f)
            canvas.round_rect(handle, theme().scroll_bar_width * 0.5f, color);
    }
}
