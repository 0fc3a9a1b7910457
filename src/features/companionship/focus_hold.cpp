/*
 * Tells a long hold from a short tap, for one finger at a time, and draws the bar that fills
 * meanwhile. input() sorts the events into press(), move() and lift(); process() lets the time run
 * and emits begun and ended, while a tap is emitted by lift(). They share held_s_: up to WAIT_S no
 * bar shows, and from there to WAIT_S + HOLD_S it fills. The owner has to set may_hold, or no
 * press counts, and to set over_buttons before it calls lay_out().
 */
#include "features/companionship/focus_hold.h"

#include <algorithm>

#include "platform/canvas/canvas_stage.h"
#include "platform/device/device.h"
#include "ui/tokens.h"

namespace {

// Points.
constexpr float SLOP = 12, STILL = 3;
constexpr float TRACK = 120, TRACK_HIGH = 2.5f, TRACK_ABOVE = 8;
constexpr float BELOW = 22, LEAST_EDGE = 12;
constexpr float CROWDED = 750;
constexpr float TAP_S = 0.35f;
constexpr float DRAINS = 3.0f;  // times as quick as it fills
constexpr int PULSE_MS = 30;
constexpr float PULSE = 0.5f;

const Color SHADE = Color::hex(0x4a2c12);

}  // namespace

FocusHold::FocusHold() {
    set_pointer_mode(PointerMode::IGNORE);
    label_ = &make<Label>("Words", "长按结束");
    label_->set_pointer_mode(PointerMode::IGNORE);
    label_->set_color(WHITE);
    label_->set_outline(1.0f, SHADE.with_alpha(0.55f));
    label_->set_shadow(SHADE.with_alpha(0.7f), {0, 0.5f}, 2, 2.5f);
    label_->set_wrap(false);
}

void FocusHold::entered() {
    Control::entered();
    hear_input();
}

void FocusHold::lay_out() {
    const CanvasLayer* layer = CanvasLayer::of(*this);
    const Vec2 view = layer->room();
    const float edge = std::max(LEAST_EDGE, Tokens::safe_insets(*this).bottom);
    Tokens::set_size_on_room(*label_, Tokens::TYPE.caption);
    const Vec2 words = label_->natural_size();
    // A small phone that lies has the clock's caption beside the buttons.
    const bool crowded = view.x > view.y && view.x < CROWDED;
    // TRACK_ABOVE keeps room for the bar over the words: without an inset they begin at 20 points,
    // and the bar lies from 9.5 to 12.
    const float top = std::max(LEAST_EDGE, Tokens::safe_insets(*this).top) + TRACK_ABOVE;
    const float bottom = over_buttons <= 0.0f ? view.y - edge - BELOW
                         : crowded            ? top + words.y
                                              : over_buttons;
    label_->set_rect({{(view.x - words.x) / 2, bottom - words.y}, words});
}

bool FocusHold::on_words(Vec2 point) const {
    return label_->visible() &&
           label_->rect().grown(SLOP).contains(CanvasLayer::of(*this)->from_screen(point));
}

void FocusHold::visible_set() {
    if (!visible())
        give_up();
}

float FocusHold::away(Vec2 from, Vec2 to) const {
    // Divided by the layer's scale, so that SLOP and STILL are compared in points.
    return distance(from, to) / CanvasLayer::of(*this)->scale();
}

void FocusHold::give_up() {
    holding_ = false;
    held_s_ = 0.0f;
}

void FocusHold::input(InputEvent& event) {
    const auto pointer = pointer_of(event);
    if (!pointer)
        return;
    if (!visible_in_tree()) {  // fingers that lift now are not missed later
        down_.clear();
        return;
    }
    const bool touch = pointer->finger >= 0;
    // From the first touch on, mouse events are no longer heard, so a touch that also arrives as a
    // mouse event cannot count twice.
    touch_seen_ = touch_seen_ || touch;
    if (!touch && (touch_seen_ || pointer->finger != Pointer::MOUSE))
        return;
    using enum Pointer::Phase;
    switch (pointer->phase) {
        case PRESS:
            // A second finger ends the hold, and lifting one of the two does not revive it:
            // holding_ stays false until a press comes while no other finger is down.
            down_.insert(pointer->finger);
            if (down_.size() > 1)
                give_up();
            else
                press(pointer->point);
            return;
        case MOVE:
            if (down_.size() > 1)
                give_up();
            else
                move(pointer->point);
            return;
        case LIFT:
            down_.erase(pointer->finger);
            if (down_.empty())
                lift(pointer->point);
            return;
        case CANCEL:
            down_.erase(pointer->finger);
            give_up();
            return;
    }
}

void FocusHold::press(Vec2 point) {
    start_ = still_at_ = point;
    held_s_ = pressed_s_ = 0.0f;
    holding_ = may_hold && may_hold(point);
}

void FocusHold::move(Vec2 point) {
    if (!holding_)
        return;
    if (away(start_, point) > SLOP) {
        give_up();
    } else if (held_s_ <= WAIT_S && away(still_at_, point) > STILL) {
        // Until the bar begins, the wait starts over whenever the finger has strayed past STILL,
        // so one that keeps dragging begins nothing. Once the bar fills, only the distance from
        // the first point counts.
        held_s_ = 0.0f;
        still_at_ = point;
    }
}

void FocusHold::lift(Vec2 point) {
    if (!std::exchange(holding_, false))
        return;
    // A bar that had begun is left to process(), which drains it; a full one takes 1.4 / 3, about
    // 0.47 s.
    if (held_s_ <= WAIT_S)
        held_s_ = 0.0f;
    if (pressed_s_ < TAP_S && away(start_, point) <= SLOP && on_nothing && on_nothing(point))
        tapped_empty.emit(point);
}

void FocusHold::process(double dt) {
    const auto step = static_cast<float>(dt);
    const float before = held_s_;
    pressed_s_ += step;
    held_s_ = holding_ ? held_s_ + step : std::max(0.0f, held_s_ - DRAINS * step);
    if (holding_ && before <= WAIT_S && held_s_ > WAIT_S)
        begun.emit();
    if (holding_ && held_s_ >= WAIT_S + HOLD_S) {
        // Cleared before the listeners run, so ended comes once for a press, even if the finger
        // stays down.
        give_up();
        device().vibrate(PULSE_MS, PULSE);
        ended.emit();
    }
}

void FocusHold::draw(Canvas& canvas) {
    const Rect words{label_->position(), label_->size()};
    if (label_->visible()) {
        const auto shade = [](float alpha) { return SHADE.with_alpha(alpha); };
        canvas.glow(words.center(), words.size * Vec2{0.9f, 1.4f},
                    {{0.0f, shade(0.5f)}, {0.5f, shade(0.32f)}, {1.0f, shade(0.0f)}});
    }
    if (held_s_ <= WAIT_S)
        return;
    const Vec2 at{words.center().x - TRACK / 2, words.position.y - TRACK_ABOVE - TRACK_HIGH};
    canvas.rect({at - Vec2{1, 1}, {TRACK + 2, TRACK_HIGH + 2}}, SHADE.with_alpha(0.25f));
    canvas.rect({at, {TRACK, TRACK_HIGH}}, WHITE.with_alpha(0.28f));
    // With held_s_ at 1.0 this is 0.7 / 1.4 = 0.5, a bar of 60 points.
    const float full = std::clamp((held_s_ - WAIT_S) / HOLD_S, 0.0f, 1.0f);
    canvas.rect({at, {TRACK * full, TRACK_HIGH}}, WHITE);
}
