#include "features/talk_scenes/stage_hint.h"

#include <algorithm>
#include <utility>

#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "ui/tokens.h"

namespace {

constexpr float ABOVE_BOTTOM = 112;  // clear of a close-up's button ...
constexpr float LOW = 500, ABOVE_LOW = 28,
                BESIDE = 16;            // ... but not over the thing itself on a phone that lies
constexpr float TOP = 16, BUTTON = 60;  // with the gap below: they stand in the upper corners

}  // namespace

StageHint::StageHint() : CanvasLayer(Tokens::LAYERS.hud, Unit::READING) {
    pill_ = &make<Panel>("Pill");
    pill_->set_pointer_mode(PointerMode::IGNORE);
    // White letters alone are lost on the pale things of a sunny room.
    StyleBox glass;
    glass.fill = Tokens::MENU_BG;
    glass.set_radius(Tokens::RADIUS.pill);
    glass.margin = Sides{16, 8, 16, 8};
    pill_->set_style(glass);
    text_ = &pill_->make<Label>("Text");
    text_->set_align(Align::CENTER, Align::CENTER);
    text_->set_color(Tokens::ON_ROOM);
    text_->set_wrap(true);
    text_->set_font_size(Tokens::TYPE.body);
    pill_->set_opacity(0.0f);
}

void StageHint::show(std::string_view text) {
    if (!text.empty())
        text_->set_text(text);
    if (std::exchange(shown_, !text.empty()) == shown_)
        return;
    if (shown_)
        high_ = false;
    fade_to(shown_ ? 1.0f : 0.0f, Tokens::MOTION.hud);
}

void StageHint::come_anew() {
    constexpr float FAINT = 0.15f, COMES_S = 0.5f;
    if (!shown_)
        return;
    pill_->set_opacity(FAINT);
    fade_to(1.0f, COMES_S);
}

void StageHint::fade_to(float opacity, float seconds) {
    if (fade_)
        fade_->stop();
    fade_ = pill_->fade_to(opacity, seconds);
}

bool StageHint::covers_crow(const Rect& place) const {
    return crow && Rect{to_screen(place.position), to_screen(place.size)}.overlaps(crow());
}

void StageHint::process(double) {
    Vec2 size = pill_->natural_size();
    if (const float widest = room().x - 2.0f * BESIDE; size.x > widest)
        size = {widest, pill_->natural_size(widest).y};
    const float grown = reading_growth(*this);
    const float above = (room().y * grown < LOW ? ABOVE_LOW : ABOVE_BOTTOM) / grown;
    const float x = (room().x - size.x) / 2.0f;
    const float below = std::max(TOP / grown, Tokens::safe_insets(*this).top) + BUTTON / grown;
    const Rect low{{x, room().y - above - size.y}, size}, high{{x, below}, size};
    // It stays where it is until the crow comes there.
    if (shown_ && covers_crow(high_ ? high : low) && !covers_crow(high_ ? low : high)) {
        high_ = !high_;
        come_anew();
    }
    pill_->set_rect(high_ ? high : low);
}
