#pragma once

#include <functional>

#include "platform/canvas/control.h"

// Takes the player from one picture into what lies behind it, through a point of it. It runs once
// and frees itself.
class EntryPortal final : public Control {
public:
    // `center` is a share of the screen's size, from the top left.
    EntryPortal(const TextureRef& picture, Vec2 center, float seconds, std::function<void()> done);

protected:
    void entered() override;
    void process(double dt) override;
    void draw(Canvas& canvas) override { canvas.rect({{}, size()}, WHITE); }

private:
    void fit();

    Vec2 center_;
    float seconds_;
    float run_s_ = 0.0f;
    MaterialRef paint_;
    std::function<void()> done_;
};
