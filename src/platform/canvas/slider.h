#pragma once

#include "platform/canvas/control.h"

// A line with the crow's eye at its end; the eye looks where the finger goes.
class Slider : public Control {
public:
    Signal<double> changed;  // by the player, or by set_value
    Signal<> released;       // the finger has left it

    void set_range(double from, double to, double step = 0.0);  // 0: any value between
    void set_value(double value);
    void show_value(double value);  // without a signal
    [[nodiscard]] double value() const { return value_; }
    void set_disabled(bool on) { disabled_ = on; }
    [[nodiscard]] bool held() const { return finger_.has_value(); }

protected:
    void draw(Canvas& canvas) override;
    void process(double dt) override;
    [[nodiscard]] Vec2 measure(float width) const override;
    void pointer(InputEvent& event) override;
    void key(InputEvent& event) override;
    [[nodiscard]] bool follows_finger() const override { return finger_ && began_ == Vec2::none(); }

private:
    [[nodiscard]] double fitting(double value) const;
    [[nodiscard]] float share() const;
    void follow(Vec2 point);

    double from_ = 0.0, to_ = 1.0, step_ = 0.0, value_ = 0.0;
    bool disabled_ = false;
    std::optional<int> finger_;
    Vec2 began_;
    float lead_ = 0.0f;  // the eye is under the finger, the value on a step: the share between them
    float gaze_ = 0.0f, glance_ = 0.0f;  // -1 to 1: where the eye looks, and where it wants to
};
