#pragma once

#include <limits>

#include "platform/canvas/scroll_box.h"

// Scrolls its content along one way as phones do: it follows the finger, stretches beyond its
// ends, keeps moving after a flick and bounces. A drag that began on a button presses nothing.
class TouchScroll : public ScrollBox {
public:
    static constexpr float SLOP = 10.0f;     // points before a touch counts as a drag
    static constexpr float STRETCH = 0.4f;   // share of the travel that is followed beyond an end
    static constexpr float FRICTION = 4.0f;  // per second

    explicit TouchScroll(bool vertical = true);

    void set_vertical(bool vertical);
    [[nodiscard]] bool vertical() const { return vertical_; }

    [[nodiscard]] float position_now() const { return axis(offset()); }
    [[nodiscard]] float limit() const { return axis(limits()); }
    void apply(float value);  // scrolls there, stretched beyond the ends

    // As a page's list does: a drag counts from the press on, and the mouse drags as well.
    void set_counts_from_press(bool on) { counts_from_press_ = on; }

    [[nodiscard]] bool dragging() const { return dragging_; }
    [[nodiscard]] float velocity() const { return velocity_; }  // units per second, toward the end
    [[nodiscard]] float overscroll() const { return overscroll_; }  // positive beyond the start

protected:
    void process(double dt) override;
    void input(InputEvent& event) override;
    [[nodiscard]] Vec2 shift() const override;

private:
    static constexpr int NONE = std::numeric_limits<int>::min();

    [[nodiscard]] float axis(Vec2 v) const { return vertical_ ? v.y : v.x; }
    [[nodiscard]] float across(Vec2 v) const { return vertical_ ? v.x : v.y; }
    void drag_to(const Pointer& pointer, InputEvent& event);

    bool vertical_ = true;
    int touch_index_ = NONE;
    Vec2 press_;         // where the finger went down, later where its drag began
    float from_ = 0.0f;  // the position at that moment
    bool dragging_ = false;
    bool caught_ = false;   // this touch stopped a list that rolled
    bool gave_up_ = false;  // this touch runs across and is left to others
    bool counts_from_press_ = false;
    float rested_s_ = 0.0f;  // since the finger moved
    float velocity_ = 0.0f;
    float overscroll_ = 0.0f;
};
