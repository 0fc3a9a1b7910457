#pragma once

#include "platform/canvas/control.h"

// A print with nothing on it but today's date. Somebody has already walked over it.
class BlankPrint final : public Control {
public:
    explicit BlankPrint(std::string date, float scale = 1.0f);

protected:
    void draw(Canvas& canvas) override;
    [[nodiscard]] Vec2 measure(float width) const override;

private:
    std::string date_;
    float scale_;
};

// Somebody has walked over the paper, towards the upper right. `strength` from 0 to 1.
void draw_footprints(Canvas& canvas, Vec2 middle, float strength = 1.0f);
