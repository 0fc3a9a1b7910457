#pragma once

#include "platform/canvas/control.h"

// A comet that flies over the screen in an arc and sheds small stars, rings where it arrives and is
// gone.
class SparkleTrail final : public Control {
public:
    struct Tail {
        std::size_t segments = 18;
        float length = 0.28f;  // of the way
    };
    static constexpr Tail SHORT{10, 0.18f};  // for a weak phone

    SparkleTrail(Vec2 from, Vec2 to, Tail tail);
    SparkleTrail(Vec2 from, Vec2 to) : SparkleTrail(from, to, Tail()) {}

    Signal<> arrived;

protected:
    void process(double dt) override;
    void draw(Canvas& canvas) override;

private:
    [[nodiscard]] Vec2 at(float u) const;
    [[nodiscard]] Vec2 head(float seconds) const;
    void draw_tail(Canvas& canvas, const struct TailLook& look) const;
    void draw_shed(Canvas& canvas) const;

    Vec2 from_, bend_, to_;
    Tail tail_;
    float seconds_ = 0.0f;  // since it set out
    bool landed_ = false;
};
