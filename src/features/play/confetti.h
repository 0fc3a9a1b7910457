#pragma once

#include <vector>

#include "platform/base/random.h"
#include "platform/canvas/control.h"

// Petals, stars and paper that burst in from both sides and float down. One piece is a small black
// feather: somebody has clapped too hard. Lies on a layer in points and frees itself.
class Confetti final : public Control {
public:
    static constexpr float LIFE_S = 3.4f;

    Confetti(Vec2 screen, bool calm);

protected:
    void process(double dt) override;
    void draw(Canvas& canvas) override;

private:
    enum class Shape { PETAL, STAR, PAPER };
    struct Piece {
        Shape shape;
        Color color;
        Vec2 at, speed;
        float size, turn, spin, phase, delay_s;
    };
    void throw_from(float side, int pieces);
    void draw_piece(Canvas& canvas, const Piece& piece, float fade) const;
    void draw_feather(Canvas& canvas, float fade) const;

    Vec2 screen_;
    std::vector<Piece> pieces_;
    float age_s_ = 0.0f;
    float feather_x_;
    Random random_;
};
