#pragma once

#include "platform/canvas/control.h"

// A window on something larger: its first child. The wheel, its bar and, unless that is switched
// off, a finger move it.
class ScrollBox : public Control {
public:
    enum class Bar {
        OFF,     // no scrolling this way: the content gets the window's own size
        HIDDEN,  // scrolls without a bar
        AUTO,    // shows one while there is something to scroll
    };

    ScrollBox() { set_clip(true); }

    void set_bars(Bar across, Bar down);
    // How far a finger travels before it drags; far above the screen's size: never.
    void set_dead_zone(float units) { dead_zone_ = units; }

    // The scrolled distance, in whole units of the screen.
    [[nodiscard]] Vec2 offset() const { return offset_; }
    void set_offset(Vec2 offset);
    [[nodiscard]] Vec2 limits() const;
    [[nodiscard]] Control* content() const;
    // Scrolls no further than needed to see it, or a part of it.
    void show(const Control& control, float margin = 0.0f) {
        show(control, {{}, control.size()}, margin);
    }
    void show(const Control& control, const Rect& part, float margin);
    // The same, with a short glide: whoever writes sees where the line went.
    void show_gently(const Control& control, const Rect& part, float margin);

    Signal<> scrolled;

protected:
    void entered() override;
    void process(double dt) override;
    void input(InputEvent& event) override;  // before the controls hear of it
    void pointer(InputEvent& event) override;
    void draw_over(Canvas& canvas) override;
    [[nodiscard]] Vec2 measure(float width) const override;
    [[nodiscard]] float measure_narrow() const override;
    void arrange() override;

    [[nodiscard]] Rect window() const override;

    // Drawn so far from where the offset puts it.
    [[nodiscard]] virtual Vec2 shift() const { return {}; }
    void place_content();
    // The touch is on it, and on nothing that lies above it.
    [[nodiscard]] bool touched_at(Vec2 point) const;

private:
    [[nodiscard]] Rect bar(bool down) const;

    Bar across_ = Bar::OFF, down_ = Bar::AUTO;
    float dead_zone_ = 10.0f;
    Vec2 offset_;
    Vec2 glide_;  // still to go to where the offset puts the content

    struct Drag {
        int finger = 0;
        Vec2 from, start;  // the touch and the offset when it began
        bool dragging = false;
        bool on_bar = false;
    };
    std::optional<Drag> drag_;
    Vec2 speed_;
    float bar_seen_ = 0.0f;  // seconds that the bar stays
};
