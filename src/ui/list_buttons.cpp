/*
 * Draws pressable rows and tiles and eases how they answer a finger. process() moves the animation
 * values on by the frame's time, and draw() reads them. List buttons and tiles share PressLight:
 * holding raises it after a delay, while the pressed signal sets it to full at once and step()
 * lets it fade. The switch row eases a knob position and a grip instead.
 */
#include "ui/list_buttons.h"

#include <algorithm>
#include <cmath>

#include "ui/tokens.h"

namespace {

constexpr float MARGIN = 16, TILE_CORNER = 14, CHOSEN_LINE = 2;
constexpr Vec2 SWITCH{46, 28};
constexpr float LIGHT_AFTER_S = 0.07f;

}  // namespace

void PressLight::step(bool held, double dt) {
    // Letting go resets the count, so short touches do not add up. At 60 frames a second the count
    // passes 0.07 on the fifth held frame; the light rises at a higher rate (30) than it fades
    // (12).
    held_s_ = held ? held_s_ + static_cast<float>(dt) : 0.0f;
    const bool lit = held_s_ > LIGHT_AFTER_S;
    light_ = lerp(light_, lit ? 1.0f : 0.0f, smooth_weight(lit ? 30.0f : 12.0f, dt));
}

Color PressLight::over(Color ground) const {
    return lerp(ground, Tokens::PANEL_TILE_ON, light_);
}

ListButton::ListButton() : inside(make<Row>("Inside")), end_(MARGIN) {
    set_flat(true);
    inside.set_pointer_mode(PointerMode::IGNORE);
    inside.set_gap(Tokens::SPACE.md);
    inside.fill_parent(Sides::wide_high(MARGIN, 8));
    pressed.connect([this] { light_.flash(); });
}

void ListButton::set_end_margin(float points) {
    end_ = points;
    inside.fill_parent({MARGIN, 8, end_, 8});
}

Vec2 ListButton::measure(float width) const {
    // The row inside is measured at what the margins leave: a width of 300 with both at 16 gives
    // it 268. The 16 added to the height is the 8 above and the 8 below.
    return inside.natural_size(width - MARGIN - end_) + Vec2{MARGIN + end_, 16};
}

float ListButton::measure_narrow() const {
    return inside.narrowest() + MARGIN + end_;
}

void ListButton::process(double dt) {
    light_.step(held(), dt);
}

void ListButton::draw(Canvas& canvas) {
    canvas.rect({{}, size()}, light_.over(CLEAR));
}

SwitchRow::SwitchRow(std::string_view text, bool on) : Toggle(text), knob_(on ? 1.0f : 0.0f) {
    set_on(on);
}

Vec2 SwitchRow::measure(float width) const {
    const Vec2 words = Button::measure(width);
    return {words.x + Tokens::SPACE.md + SWITCH.x, std::max(words.y, SWITCH.y)};
}

void SwitchRow::process(double dt) {
    knob_ = lerp(knob_, is_on() ? 1.0f : 0.0f, smooth_weight(20.0f, dt));
    grip_ = lerp(grip_, held() ? 1.0f : 0.0f, smooth_weight(24.0f, dt));
}

void SwitchRow::draw(Canvas& canvas) {
    canvas.push({}, WHITE.with_alpha(disabled() ? 0.45f : 1.0f));
    draw_content(canvas, {{}, {size().x - SWITCH.x, size().y}}, ControlState::NORMAL);
    const Rect track{{size().x - SWITCH.x, (size().y - SWITCH.y) / 2}, SWITCH};
    const float half = SWITCH.y / 2;
    canvas.round_rect(track, half,
                      lerp(Tokens::PANEL_INK.with_alpha(0.22f), Tokens::ACCENT, knob_));
    // Under a finger the knob stretches towards where it will go.
    const float stretch = 4 * grip_, side = SWITCH.y - 6;
    // The travel shrinks by as much as the knob grows, which keeps 3 points free at both ends. At
    // rest the knob is 22 wide and travels 18; fully gripped it is 26 wide and travels 14, so when
    // on it still ends at 43 of 46.
    const float room = SWITCH.x - 6 - side - stretch;
    canvas.round_rect({track.position + Vec2{3 + room * knob_, 3}, {side + stretch, side}}, half,
                      Tokens::FROST);
    canvas.pop();
}

TileButton::TileButton() {
    pressed.connect([this] { light_.flash(); });
}

Vec2 TileButton::measure(float width) const {
    // An unbounded width cannot set the side of a square, so the least side is used.
    return std::isfinite(width) ? Vec2{width, width} : Vec2{LEAST, LEAST};
}

bool TileButton::covers(Vec2 local) const {
    const auto* cell = as<const Control>(parent());
    // Adding position() turns the tile's own coordinates into those of its cell, so a touch on the
    // words beside the square counts too.
    return Button::covers(local) || (cell && Rect{{}, cell->size()}.contains(local + position()));
}

void TileButton::draw(Canvas& canvas) {
    canvas.round_rect({{}, size()}, TILE_CORNER, light_.over(Tokens::PANEL_TILE));
    canvas.glow(size() / 2, size() * 0.6f,
                {{0.0f, Tokens::GLOW.with_alpha(0.2f)}, {1.0f, Tokens::GLOW.with_alpha(0.0f)}});
    if (chosen)
        canvas.style(StyleBox{}.set_border(CHOSEN_LINE, Tokens::ACCENT).set_radius(TILE_CORNER),
                     {{}, size()});
}
