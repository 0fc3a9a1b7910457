/*
 * Turns pointer events into one finger's place and pace, and draws the wetness bar with its hint
 * and buttons. Events only add up the distance moved; once a frame process() turns that into a
 * pace and eases the bar toward the last wetness it was given. The owner calls begin() for a fresh
 * run, switches listening on and off, and places the bar, which draw() then uses as it stands.
 */
#include "features/garden/watering_pad.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "platform/canvas/canvas_stage.h"
#include "ui/room_button.h"
#include "ui/tokens.h"

namespace {

// Points and seconds.
constexpr float EDGE = 24, TOUCH = 52;
constexpr float BAR_HIGH = 14, BAR_LEAST = 220, BAR_MOST = 440, BAR_OF_BED = 0.6f, BAR_ABOVE = 40;
constexpr float INSET = 3, TICK = 2, HINT_HIGH = 40, HINT_ABOVE = 12;
constexpr float HINT_FADE_S = 0.4f, HINT_WAIT_S = 0.6f;
constexpr float GLOW_FADES = 3.0f, FOLLOWS = 10.0f;  // per second

}  // namespace

WateringPad::WateringPad() {
    back_ = &make<RoomButton>("water_back", "back", 30);
    back_->set_drawn_size(30, TOUCH);
    back_->pressed.connect([this] { left.emit(); });
    retry_ = &make<RoomButton>("water_retry", "restore", 30);
    retry_->set_caption("再试一次");
    retry_->pressed.connect([this] { again.emit(); });
    hint_ = &make<Label>("Hint", "用手指划过泥土，浇一浇");
    hint_->set_pointer_mode(PointerMode::IGNORE);
    hint_->set_font_size(Tokens::TYPE.title);
    hint_->set_color(Tokens::SPEECH);
    hint_->set_outline(3, Tokens::SPEECH_OUTLINE);
    hint_->set_wrap(false);
}

// Full opacity has to be restored, as the last run ended by fading the pad out. A finger held
// since before this call is forgotten, and its moves count only after a new press.
void WateringPad::begin() {
    wetness_ = shown_ = glow_ = 0.0f;
    has_moved_ = false;
    down_.clear();
    hint_->set_opacity(0.0f);
    show_retry(false);
    set_opacity(1.0f);
    set_visible(true);
}

// Fingers are followed even while this is off, so one pressed early starts to water as soon as
// listening begins.
void WateringPad::listen(bool on) {
    listens_ = on;
    if (on && !has_moved_)
        show_hint(true);
}

void WateringPad::show_hint(bool on) {
    if (hint_fades_)
        hint_fades_->stop();  // it may still wait to show
    hint_fades_ = hint_->fade_to(on ? 1.0f : 0.0f, HINT_FADE_S);
    if (on)
        hint_fades_->delay(HINT_WAIT_S);
}

void WateringPad::show_retry(bool on) {
    retry_->set_visible(on);
}

void WateringPad::brighten() {
    glow_ = 1.0f;
}

std::optional<Vec2> WateringPad::finger() const {
    // Two fingers give none, so point_ never has to say which of them it belongs to.
    return listens_ && down_.size() == 1 ? std::optional(point_) : std::nullopt;
}

void WateringPad::pointer(InputEvent& event) {
    const auto pointer = pointer_of(event);
    if (!pointer || pointer->finger < Pointer::MOUSE)
        return;
    event.handled = true;
    using enum Pointer::Phase;
    if (pointer->phase == LIFT || pointer->phase == CANCEL) {
        down_.erase(pointer->finger);
    } else if (pointer->phase == PRESS) {  // it may come before the view is there
        down_.insert(pointer->finger);
        // Starting from the new point keeps the jump from the last finger's place out of the pace.
        point_ = pointer->point;
        pace_ = moved_ = 0.0f;
        if (listens_ && down_.size() > 1)
            left.emit();
    } else if (down_.contains(pointer->finger)) {
        // The distance is kept in points, so pace does not depend on the screen's density, while
        // point_ stays in screen units for the camera's ray.
        moved_ += distance(pointer->point, point_) / CanvasLayer::of(*this)->scale();
        point_ = pointer->point;
        // The first move heard hides the hint, once. Moves made before listening leave has_moved_
        // alone, so the hint still comes.
        if (listens_ && !std::exchange(has_moved_, true))
            show_hint(false);
    }
}

void WateringPad::notice(Notice what) {
    Control::notice(what);
    // A lift during the pause may not arrive, and the finger would then count as down for good.
    if (what == Notice::paused)
        down_.clear();
}

void WateringPad::process(double dt) {
    // Brings the distance to a sixtieth of a second: 20 points in a frame of 1/30 s are 10.
    // Shorter frames are not scaled up, and a dt of zero cannot divide by zero.
    const float now = std::exchange(moved_, 0.0f) / std::max(1.0f, 60.0f * static_cast<float>(dt));
    // Quick to rise and slow to sink, so a short halt of the finger does not thin the water at
    // once.
    pace_ = lerp(pace_, now, smooth_weight(now > pace_ ? 40.0f : 6.0f, dt));
    shown_ = lerp(shown_, wetness_, smooth_weight(FOLLOWS, dt));
    glow_ = std::max(0.0f, glow_ - GLOW_FADES * static_cast<float>(dt));
}

void WateringPad::place_bar(Vec2 from, Vec2 to, float above) {
    const CanvasLayer& layer = *CanvasLayer::of(*this);
    const Sides safe = Tokens::safe_insets(*this);
    from = layer.from_screen(from);
    to = layer.from_screen(to);
    const Vec2 corner{std::max(EDGE, safe.left), std::max(EDGE, safe.top)};
    back_->set_rect({corner, {TOUCH, TOUCH}});

    // A bed 500 points wide gets a bar of 300; one of 300 would get 180 and is raised to 220.
    const float wide = std::clamp(BAR_OF_BED * (to.x - from.x), BAR_LEAST, BAR_MOST);
    const float highest = corner.y + HINT_HIGH + HINT_ABOVE;
    // Leaves at 150 points put the bar at 150 - 40 - 14 = 96. Tall ones cannot push it above 76,
    // with a top inset of 24 or less, where the hint still has room.
    const float top = std::max(highest, above / layer.scale() - BAR_ABOVE - BAR_HIGH);
    bar_ = {{(from.x + to.x - wide) / 2, top}, {wide, BAR_HIGH}};

    const Vec2 words = hint_->natural_size();
    hint_->set_rect({{bar_.center().x - words.x / 2, top - HINT_ABOVE - words.y}, words});
    const Vec2 button = retry_->natural_size();
    retry_->set_rect({{bar_.center().x - button.x / 2, bar_.end().y + 16}, button});
}

void WateringPad::draw(Canvas& canvas) {
    const Color light = lerp(Tokens::NO_TINT, Tokens::BRIGHTEN, glow_);
    canvas.push({}, light);
    canvas.round_rect(bar_.grown(1.5f), BAR_HIGH, Tokens::SPEECH_OUTLINE.with_alpha(0.35f));
    canvas.round_rect(bar_, BAR_HIGH / 2, Tokens::FROST.with_alpha(0.34f));
    const Rect room = bar_.grown(-INSET);
    // Below its own height the fill would be too short for its round ends, so it is left out.
    if (const float full = room.size.x * shown_; full > room.size.y)
        canvas.round_rect({room.position, {full, room.size.y}}, room.size.y / 2, Tokens::CURRENCY);
    // Drawn after the fill, so the marks stay visible on it.
    for (int quarter = 1; quarter < 4; ++quarter) {
        const float x = bar_.position.x + bar_.size.x * static_cast<float>(quarter) / 4;
        canvas.rect({{x - TICK / 2, room.position.y}, {TICK, room.size.y}},
                    Tokens::FROST.with_alpha(0.7f));
    }
    canvas.pop();
}
