#pragma once

#include "platform/canvas/control.h"

// Light that flies over the screen in an arc, flashes where it arrives and is gone.
class SparkleTrail final : public Control {
public:
    SparkleTrail(Vec2 from, Vec2 to);

    Signal<> arrived;

protected:
    void process(double dt) override;
    void draw(Canvas& canvas) override;

private:
    [[nodiscard]] Vec2 at(float u) const;

    Vec2 from_, bend_, to_;
    float t_ = 0.0f;       // 0 to 1
    float flash_ = -1.0f;  // 0 to 1 after the arrival
};
