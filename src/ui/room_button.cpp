/*
 * Draws an icon button whose caption lies outside its own rectangle. The setters keep the state
 * and refresh what depends on it: shade() the layers behind the icon, fit_caption() the size of
 * the words. arrange() then places the caption, and covers() adds its place to the touch area.
 */
#include "ui/room_button.h"

#include <algorithm>

#include "ui/tokens.h"

namespace {

constexpr float GLASS_SHADE = 0.5f;  // clear glass casts less of it

}  // namespace

RoomButton::RoomButton(std::string_view icon, float side) {
    set_flat(true);
    set_icon_color(Tokens::ON_ROOM);
    set_icon_color(ControlState::PRESSED, Tokens::ON_ROOM.with_alpha(0.7f));
    set_icon_color(ControlState::DISABLED, Tokens::ON_ROOM_DISABLED);
    set_drawing(icon);
    set_drawn_size(side);
    shade();
}

void RoomButton::set_drawing(std::string_view icon) {
    set_icon(Graphic(Icon::load("ui/icons/white/" + std::string(icon))));
}

void RoomButton::set_drawn_size(float icon, float touch) {
    // The touch area is independent of the drawing: an icon of 30 still gets 44 by 44, and a
    // smaller touch is raised to that.
    const float side = std::max(LEAST_TOUCH, touch);
    set_icon_size(icon);
    set_size({side, side});
    fit_caption();
}

void RoomButton::set_glass(const MaterialRef& glass) {
    glass_ = bool(glass);
    set_icon_material(glass);
    shade();
}

void RoomButton::shade() {
    // Glass halves both browns, 0.62 to 0.31 and 0.42 to 0.21. The glow replaces the wider brown
    // and keeps its full strength.
    const float strength = glass_ ? GLASS_SHADE : 1.0f;
    const auto brown = [&](float alpha) {
        return Tokens::SPEECH_OUTLINE.with_alpha(alpha * strength);
    };
    set_icon_shade({brown(0.62f), {0, 0.5f}, 0.9f, 0.5f});
    if (glows_)
        add_icon_shade({Tokens::GLOW.with_alpha(0.45f), {0, 0}, 2.0f, 4.0f});
    else
        add_icon_shade({brown(0.42f), {0, 1.0f}, 2.0f, 4.0f});
}

Label& RoomButton::set_caption(std::string_view words, Caption where) {
    // Kept first, because fit_caption() picks the type size by it.
    where_ = where;
    if (!caption_) {
        caption_ = &make<Label>("Caption");
        caption_->set_color(Tokens::ON_ROOM);
        caption_->set_outline(1.0f, Tokens::SPEECH_OUTLINE.with_alpha(0.55f));
        caption_->set_shadow(Tokens::SPEECH_OUTLINE.with_alpha(0.7f), {0, 0.5f}, 2.0f, 2.5f);
    }
    caption_->set_text(words);
    fit_caption();
    return *caption_;
}

void RoomButton::fit_caption() const {
    if (!caption_)
        return;
    Tokens::set_size_on_room(*caption_,
                             where_ == Caption::BELOW ? Tokens::TYPE.small : Tokens::TYPE.body);
}

float RoomButton::caption_width() const {
    // The width depends on the type size, so that is brought up to date before measuring.
    fit_caption();
    return caption_ ? caption_->natural_size().x : 0.0f;
}

void RoomButton::draw(Canvas& canvas) {
    if (dusk_) {
        constexpr float REACHES = 1.5f;  // of its size; so softly that a clear sky shows no disc
        const Color brown = Tokens::SPEECH_OUTLINE;
        // Painted before the button itself, so the shade lies under the icon. On a 44 point button
        // its middle is at 22, 33.
        canvas.glow(size() * Vec2{0.5f, 0.75f}, size() * REACHES,
                    {{0.0f, brown.with_alpha(0.38f)},
                     {0.3f, brown.with_alpha(0.26f)},
                     {0.6f, brown.with_alpha(0.08f)},
                     {1.0f, brown.with_alpha(0.0f)}});
    }
    Button::draw(canvas);
}

void RoomButton::arrange() {
    if (!caption_)
        return;
    fit_caption();
    constexpr float BESIDE = 6;
    const Vec2 words = caption_->natural_size();
    // Centred both ways first, then one axis is replaced. For words of 60 by 16 on a 44 point
    // button: below gives -8, 40; left -66, 14; right 50, 14.
    Vec2 at = (size() - words) / 2;
    if (where_ == Caption::BELOW)
        at.y = size().y - 4;
    else
        at.x = where_ == Caption::LEFT ? -BESIDE - words.x : size().x + BESIDE;
    place_child(*caption_, {at, words});
}

bool RoomButton::covers(Vec2 local) const {
    return Button::covers(local) || (caption_ && caption_->rect().grown(4).contains(local));
}
