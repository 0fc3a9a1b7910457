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
