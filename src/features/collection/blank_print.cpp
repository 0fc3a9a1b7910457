/*
 * Paints a small still life of paper: a darker sheet under a lighter one, a blank picture area, a
 * date and a trail of footprints. draw() works around the middle of the control and scales
 * everything there, so the constants stay in unscaled units. The footprints are a free function
 * taking their own middle and strength, so they can be drawn on other paper too.
 */
#include "features/collection/blank_print.h"

#include <cmath>

#include "platform/canvas/canvas.h"
#include "ui/tokens.h"

namespace {

constexpr Vec2 PAPER{176, 212}, ROOM{230, 270};
constexpr Rect PICTURE{{-77, -95}, {154, 146}};
constexpr Color BELOW = Color::hex(0xc6bba8), SHEET = Color::hex(0xfbf6ec),
                BLANK = Color::hex(0xece2d3), DATE = Color::hex(0x8d7a6a),
                INK = Color::hex(0x5d5560, 0.55f);

void sheet(Canvas& canvas, Vec2 shift, float angle, Color paper) {
    canvas.push(Transform2D::at(shift, angle));
    const Rect box = Rect::around({}, PAPER);
    // Three faint layers add up, darkest near the sheet. With spread 7 the shadow starts 0.5 above
    // the paper but ends 10.5 below it, so it seems to fall downwards.
    for (const float spread : {7.0f, 4.0f, 1.5f})
        canvas.round_rect(
            {box.position + Vec2{-spread, 3 - spread / 2}, box.size + Vec2{2 * spread, spread + 4}},
            4 + spread, BLACK.with_alpha(0.07f));
    canvas.round_rect(box, 2, paper);
    canvas.pop();
}

// Three toes forward and one back, seen from above.
void footprint(Canvas& canvas, Vec2 at, float heading, Color ink) {
    constexpr float SCALE = 0.82f, TOE = 14 * SCALE, BACK = 7 * SCALE, PEN = 2.3f * SCALE;
    const auto line = [&](float angle, float length) {
        canvas.line(at, at + Vec2{std::sin(angle), -std::cos(angle)} * length, PEN, ink);
    };
    for (const float toe : {-0.55f, 0.0f, 0.55f})
        line(heading + toe, TOE);
    // The negative length turns the line round, so the back toe points away from the heading.
    line(heading, -BACK);
}

}  // namespace

BlankPrint::BlankPrint(std::string date, float scale) : date_(std::move(date)), scale_(scale) {
    set_pointer_mode(PointerMode::IGNORE);
}

Vec2 BlankPrint::measure(float) const {
    // Larger than PAPER, because the tilted sheets, the shift of the lower one and the shadows
    // need the margin.
    return ROOM * scale_;
}

void BlankPrint::draw(Canvas& canvas) {
    canvas.push(Transform2D::at(size() / 2, 0.0f, {scale_, scale_}));
    sheet(canvas, {10, 4}, 0.075f, BELOW);
    sheet(canvas, {}, -0.035f, SHEET);
    // The same tilt as the upper sheet, or picture and date would lie askew on it.
    canvas.push(Transform2D::at({}, -0.035f));
    canvas.rect(PICTURE, BLANK);
    canvas.text(TextLayout(date_, Font::load(Tokens::FONT_HAND), 19), {-76, 62}, {.color = DATE});
    draw_footprints(canvas, {});
    canvas.pop();
    canvas.pop();
}

void draw_footprints(Canvas& canvas, Vec2 middle, float strength) {
    constexpr struct {
        Vec2 at;
        float heading;
    } STEPS[]{{{-52, 54}, 0.80f}, {{-24, 18}, 0.92f}, {{-8, 38}, 1.04f},
              {{22, -8}, 0.80f},  {{36, 12}, 0.92f},  {{66, -42}, 1.04f}};
    for (const auto& step : STEPS)
        footprint(canvas, middle + step.at, step.heading, INK.with_alpha(INK.a * strength));
}
