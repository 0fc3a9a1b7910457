/*
 * Simulates and draws a short burst of flat pieces thrown in from the left and right edges, plus
 * one feather on a fixed path. The constructor makes both throws at once, and no pieces are added
 * later. On each step process moves the pieces by speed, pull and drag, and draw turns their place
 * and angle into polygons. Both read the same age, which also drives the late starts, the fade and
 * the feather; once it reaches LIFE_S the control frees itself.
 */
#include "features/play/confetti.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"

namespace {

constexpr std::array COLORS{Color::hex(0xF2C14E), Color::hex(0xD9694A), Color::hex(0x8DB06E),
                            Color::hex(0x7DA9C9), Color::hex(0xF4AFA0)};
constexpr Color BACK = Color::hex(0x8A5560);  // of a piece that shows its other side
constexpr float BACK_SHARE = 0.22f;

constexpr Vec2 PHONE{390.0f, 844.0f};
constexpr int A_SIDE = 34;  // pieces, on a screen of that size
constexpr float TABLET = 600.0f;

// Points and seconds.
constexpr float PULL = 430.0f, DRAG = 2.2f, WOBBLE = 42.0f;
constexpr float FEATHER = 34.0f, FEATHER_WIDTH = 10.4f, FEATHER_FALLS = 58.0f,
                FEATHER_SWAYS = 30.0f;
constexpr float FEATHER_AFTER_S = 0.15f;
constexpr Color BLACK_FEATHER = Color::hex(0x332E3D), QUILL = Color::hex(0xC7B8B3);

}  // namespace

Confetti::Confetti(Vec2 screen, bool calm) : screen_(screen) {
    set_pointer_mode(PointerMode::IGNORE);
    const float area = screen.x * screen.y / (PHONE.x * PHONE.y);
    // The count is for one side and grows with the area, between one and two times. A 390 by 844
    // screen gets 34 a side, 68 in all; one of twice that area or more gets 68 a side, and a
    // smaller one still 34. Calm halves this, 34 to 17.
    int pieces = static_cast<int>(std::lround(A_SIDE * std::clamp(area, 1.0f, 2.0f)));
    if (calm)
        pieces /= 2;
    throw_from(-1.0f, pieces);
    throw_from(1.0f, pieces);
    // Right of the middle by a quarter of the width, 120 points at most: a width of 390 gives 195
    // + 97.5 = 292.5.
    feather_x_ = screen.x / 2.0f + std::min(screen.x / 4.0f, 120.0f);
}

void Confetti::throw_from(float side, int pieces) {
    // A screen wider than it is high gets flatter throws, as it has less height to rise into.
    const bool lies = screen_.x > screen_.y;
    const float large = std::min(screen_.x, screen_.y) >= TABLET ? 1.5f : 1.0f;
    for (int i = 0; i < pieces; ++i) {
        const float angle =
            radians(lies ? random_.range(10.0f, 44.0f) : random_.range(18.0f, 64.0f));
        // Under drag alone a piece travels its speed divided by DRAG in all, so this carries it
        // sideways about 0.7 to 1.25 of half the width, whatever its angle. The floor of 0.45
        // keeps the steepest throws from becoming too fast.
        const float speed =
            screen_.x / 2.0f * DRAG * random_.range(0.7f, 1.25f) / std::max(std::cos(angle), 0.45f);
        const int kind = random_.whole(0, 6);
        // Kinds 0 to 4 are petals, which favours them. A piece starts 6 points outside its edge
        // and flies inwards, hence the minus before side; y grows downwards, so a negative speed
        // rises.
        pieces_.push_back({.shape = kind < 5    ? Shape::PETAL
                                    : kind == 5 ? Shape::STAR
                                                : Shape::PAPER,
                           .color = random_.pick(COLORS),
                           .at = {side < 0.0f ? -6.0f : screen_.x + 6.0f,
                                  0.62f * screen_.y + random_.range(-14.0f, 14.0f)},
                           .speed = {-side * std::cos(angle) * speed, -std::sin(angle) * speed},
                           .size = random_.range(9.0f, 17.0f) * large,
                           .turn = random_.range(0.0f, TAU),
                           .spin = random_.range(-9.0f, 9.0f),
                           .phase = random_.range(0.0f, TAU),
                           .delay_s = random_.range(0.0f, 0.08f)});
    }
}

void Confetti::process(double dt) {
    const float step = frame_step(dt);
    age_s_ += step;
    for (Piece& piece : pieces_) {
        // Until its delay has passed a piece neither moves here nor is drawn.
        if (age_s_ < piece.delay_s)
            continue;
        piece.speed.y += PULL * step;
        // The exponential slows a piece alike at any frame rate. Together with the pull it lets a
        // fall level off near 430 / 2.2, about 195 points a second.
        piece.speed = piece.speed * std::exp(-DRAG * step);
        piece.at += piece.speed * step;
        // Added to the place and not to the speed, so drag does not wear the wobble out; it swings
        // about 42 / 5 = 8.4 points either way.
        piece.at.x += std::sin(5.0f * age_s_ + piece.phase) * WOBBLE * step;
        piece.turn += piece.spin * step;
    }
    if (age_s_ >= LIFE_S)
        free_later();
}

void Confetti::draw(Canvas& canvas) {
    // Full until 2.4 s, then down evenly to nothing at 3.4 s, so the pieces are gone from sight
    // before the control is.
    const float fade = std::clamp(LIFE_S - age_s_, 0.0f, 1.0f);
    for (const Piece& piece : pieces_) {
        if (age_s_ >= piece.delay_s)
            draw_piece(canvas, piece, fade);
    }
    if (age_s_ > FEATHER_AFTER_S)
        draw_feather(canvas, fade);
}

void Confetti::draw_piece(Canvas& canvas, const Piece& piece, float fade) const {
    const float tilt = std::cos(0.7f * piece.turn);  // as a card that turns over in the air
    // Keeps a piece at least a quarter as wide when it is edge on, while the sign still mirrors
    // it: 0.1 becomes 0.25 and -0.1 becomes -0.25.
    const float squash = std::copysign(std::max(0.25f, std::abs(tilt)), tilt);
    const Color front = piece.color;
    const Color color = (tilt < 0.0f ? lerp(front, BACK, BACK_SHARE) : front).with_alpha(fade);
    const float c = std::cos(piece.turn), s = std::sin(piece.turn);
    const auto place = [&](float x, float y) {
        // Squashed before it is rotated, so it narrows across its own axis and not across the
        // screen's.
        y *= squash;
        return piece.at + Vec2{c * x - s * y, s * x + c * y};
    };
    // Room for the shape with the most corners, the petal; the count tells how many are filled.
    std::array<Vec2, 12> outline;
    std::size_t corners = 0;
    switch (piece.shape) {
        case Shape::PETAL:
            for (corners = 0; corners < 12; ++corners) {
                const float a = TAU * static_cast<float>(corners) / 12.0f;
                // The last factor runs from 0.27 at one end to 1.17 at the other, which makes an
                // oval pointed like a petal.
                outline[corners] =
                    place(0.62f * piece.size * std::cos(a),
                          0.30f * piece.size * std::sin(a) * (0.72f - 0.45f * std::cos(a)) * 2.0f);
            }
            break;
        case Shape::STAR:
            for (corners = 0; corners < 10; ++corners) {
                const float a = TAU * static_cast<float>(corners) / 10.0f;
                // Even corners reach out and odd ones stay in, so ten corners make five points.
                const float far = piece.size * (corners % 2 ? 0.27f : 0.62f);
                outline[corners] = place(far * std::cos(a), far * std::sin(a));
            }
            break;
        case Shape::PAPER:
            for (const auto& [x, y] :
                 {std::pair(-0.5f, -0.27f), {0.5f, -0.27f}, {0.5f, 0.27f}, {-0.5f, 0.27f}})
                outline[corners++] = place(x * piece.size, y * piece.size);
            break;
    }
    canvas.polygon(std::span<const Vec2>(outline.data(), corners), color);
}

void Confetti::draw_feather(Canvas& canvas, float fade) const {
    const float t = age_s_ - FEATHER_AFTER_S;
    const float sway = std::sin(2.3f * t);
    // Worked out from the age alone, with no state of its own. The squared sway lifts it by up to
    // 10 points at both ends of a swing, so it falls in arcs.
    const Vec2 at{feather_x_ + FEATHER_SWAYS * sway,
                  0.46f * screen_.y + FEATHER_FALLS * t - 10.0f * sway * sway};
    // Leans most in the middle of a swing, where it moves fastest, and lies level at the ends.
    const float turn = 0.95f * std::cos(2.3f * t);
    const float c = std::cos(turn), s = std::sin(turn);
    const auto place = [&](float x, float y) { return at + Vec2{c * x - s * y, s * x + c * y}; };
    std::array<Vec2, 16> vane;
    for (std::size_t i = 0; i < vane.size(); ++i) {
        const float a = TAU * static_cast<float>(i) / static_cast<float>(vane.size());
        const float x = std::cos(a);
        vane[i] =
            place(FEATHER / 2.0f * x, FEATHER_WIDTH / 2.0f * std::sin(a) * (0.85f - 0.35f * x));
    }
    canvas.polygon(vane, BLACK_FEATHER.with_alpha(fade));
    // The quill sticks out behind the vane, which ends at -0.5, and stops short of its tip.
    canvas.line(place(-0.62f * FEATHER, 0.0f), place(0.42f * FEATHER, 0.0f), 1.0f,
                QUILL.with_alpha(0.8f * fade));
}
