#pragma once

#include <functional>
#include <set>

#include "platform/canvas/control.h"
#include "platform/canvas/label.h"

// The words at the lower edge that end the hour: a finger rests anywhere on the room until the bar
// has filled. It watches every touch and keeps none.
class FocusHold final : public Control {
public:
    static constexpr float WAIT_S = 0.3f,
                           HOLD_S = 1.4f;  // before the bar begins, and while it fills

    FocusHold();

    void lay_out();
    void set_words_shown(bool on) { label_->set_visible(on); }
    [[nodiscard]] bool on_words(Vec2 point) const;  // or so near that they are meant

    // Whether a finger that rests here means the hour, and whether a tap here is on nothing.
    std::function<bool(Vec2 point)> may_hold, on_nothing;
    float over_buttons = -1.0f;  // points; above 0 the words end there

    Signal<> begun;  // the bar has begun to fill
    Signal<> ended;  // it is full
    Signal<Vec2> tapped_empty;

protected:
    void entered() override;
    void process(double dt) override;
    void input(InputEvent& event) override;
    void visible_set() override;
    void draw(Canvas& canvas) override;

private:
    void press(Vec2 point);
    void move(Vec2 point);
    void lift(Vec2 point);
    void give_up();
    [[nodiscard]] float away(Vec2 from, Vec2 to) const;  // points

    Label* label_;
    std::set<int> down_;  // fingers
    bool touch_seen_ = false;
    bool holding_ = false;
    float held_s_ = 0.0f, pressed_s_ = 0.0f;
    Vec2 start_, still_at_;
};
