#pragma once

#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"

// What lies in a list lights up a moment after the touch: a finger that only scrolls leaves it
// dark.
class PressLight {
public:
    void flash() { light_ = 1.0f; }  // a short tap is seen as well
    void step(bool held, double dt);
    [[nodiscard]] Color over(Color ground) const;

private:
    float held_s_ = 0.0f, light_ = 0.0f;
};

// A button as wide as its list, with whatever lies on it.
class ListButton : public Button {
public:
    ListButton();
    void set_end_margin(float points);  // where another button follows
    Row& inside;

protected:
    void process(double dt) override;
    void draw(Canvas& canvas) override;
    [[nodiscard]] Vec2 measure(float width) const override;
    [[nodiscard]] float measure_narrow() const override;

private:
    float end_;
    PressLight light_;
};

// A line of text with a switch whose knob slides.
class SwitchRow final : public Toggle {
public:
    explicit SwitchRow(std::string_view text, bool on);

protected:
    void process(double dt) override;
    void draw(Canvas& canvas) override;
    [[nodiscard]] Vec2 measure(float width) const override;

private:
    float knob_;         // 0: off, 1: on
    float grip_ = 0.0f;  // of a finger
};

// A square for a thing to choose, with a pool of light below it. Its name and price, which share
// its cell, belong to it.
class TileButton final : public Button {
public:
    static constexpr float LEAST = 64;

    TileButton();

    bool chosen = false;  // framed

protected:
    void process(double dt) override { light_.step(held(), dt); }
    void draw(Canvas& canvas) override;
    [[nodiscard]] bool covers(Vec2 local) const override;
    [[nodiscard]] Vec2 measure(float width) const override;
    [[nodiscard]] float measure_narrow() const override { return LEAST; }

private:
    PressLight light_;
};
