/*
 * Places four buttons along the lower edge of the room, draws a shade behind them and shows those
 * that have both an action and leave to be there. The constructor makes them all, hidden;
 * set_action() and allow() change what is known of a place, and both lead to show(), which decides
 * what is seen. lay_out() has to run again when the view changes, since positions are worked out
 * from the layer's size and safe edges.
 */
#include "features/ui/room_buttons.h"

#include <algorithm>

#include "core/setting.h"
#include "platform/base/numbers.h"
#include "platform/canvas/canvas_stage.h"
#include "ui/sheet.h"

namespace {

constexpr Setting<std::string_view> MAIN_LAYOUT{"ui", "main_layout", "B"};

struct Look {
    const char *id, *icon, *caption;
};
// In the order of Place, since the constructor gives LOOKS[i] to row_[i]; a new place needs its
// look at the same index.
constexpr Look LOOKS[]{
    {"collect", "record", "记录"},
    {"shop", "shop", "小店"},
    {"activities", "star", "一起"},
    {"focus", "timer", "专注"},
};

// Design points.
constexpr float TOUCH = 44, EDGE = 28, BELOW = 24, BELOW_LOW = 12, CAPTION = 16;
constexpr float SHADE_ABOVE = 28;  // it begins so far above them
constexpr float GREETS = 1.14f, BRIGHTENS_S = 0.45f, CALMS_S = 0.55f;

}  // namespace

RoomButtons::RoomButtons(ButtonsById& buttons) {
    set_name("RoomButtons");
    set_pointer_mode(PointerMode::IGNORE);
    // On an upright phone the captions stand among the brass of the drawers.
    on_draw = [this](Canvas& canvas) {
        if (std::ranges::none_of(row_, [](const Stand& stand) { return stand.button->visible(); }))
            return;
        const auto shade = [](float alpha) { return Tokens::ROOM_SHADE.with_alpha(alpha); };
        const float top = button(RECORD).position().y - SHADE_ABOVE;
        canvas.gradient({{0, top}, size() - Vec2{0, top}},
                        {{0.0f, shade(0)}, {0.6f, shade(0.3f)}, {1.0f, shade(0.4f)}});
    };
    for (std::size_t i = 0; i < row_.size(); ++i) {
        const Look& look = LOOKS[i];
        auto& button = make<RoomButton>(look.id, look.icon, 34);
        button.set_caption(look.caption);
        button.set_glow(i == FOCUS);
        button.set_visible(false);
        // It keeps the index, not the action, so that whatever set_action() stores later is what
        // runs. An empty action cannot be tapped, for show() hides its button.
        button.pressed.connect([this, i] { row_[i].action(); });
        buttons.insert_or_assign(look.id, Ref<Button>(&button));
        row_[i].button = &button;
    }
}

// The whole row is laid out again because, with buttons at both sides, SHOP and ACTIVITIES move to
// the edge when RECORD or FOCUS has no action.
void RoomButtons::set_action(Place place, std::function<void()> pressed) {
    row_[place].action = std::move(pressed);
    lay_out();
}

void RoomButtons::allow(Place place, bool on) {
    if (std::exchange(row_[place].allowed, on) != on)
        show();
}

void RoomButtons::show() {
    for (const Stand& stand : row_)
        stand.button->set_visible(stand.action && stand.allowed);
    if (in_the_middle())
        button(FOCUS).set_visible(false);
}

bool RoomButtons::in_the_middle() {
    return MAIN_LAYOUT.get() == "D";
}

void RoomButtons::lay_out() {
    const Vec2 view = CanvasLayer::of(*this)->room();
    const Sides safe = Tokens::safe_insets(*this);
    const bool low = view.y < Sheet::SHORT;
    const bool phone = low || view.x < 500;
    const float icon = phone ? 26 : 34;
    const float bottom = view.y - std::max(low ? BELOW_LOW : BELOW, safe.bottom) - CAPTION;
    const float line = bottom - TOUCH - 2;
    for (const Stand& stand : row_)
        stand.button->set_drawn_size(icon);

    if (in_the_middle()) {
        const float touch = phone ? 44 : 60;
        const float gap = view.x > view.y ? 40 : 26;
        button(RECORD).set_drawn_size(phone ? 34 : 46, touch);
        const float left = (view.x - touch) / 2;
        button(RECORD).set_position({left, bottom - touch});
        button(SHOP).set_position({left + touch + gap, line});
        button(ACTIVITIES).set_position({left - gap - TOUCH, line});
    } else {
        // Half the icon's width is kept free here because the loop below widens the buttons by
        // that much on both sides. With an icon of 26 and no safe edge, RECORD starts at 28 - 13 =
        // 15 and is 44 + 26 = 70 wide; SHOP starts at 98 - 13 = 85, just where it ends.
        const float left = std::max(EDGE, safe.left + icon / 2);
        const float right = view.x - std::max(EDGE, safe.right + icon / 2) - TOUCH;
        button(RECORD).set_position({left, line});
        button(SHOP).set_position({left + (row_[RECORD].action ? TOUCH + icon : 0.0f), line});
        button(FOCUS).set_position({right, line});
        button(ACTIVITIES).set_position({right - (row_[FOCUS].action ? TOUCH + icon : 0.0f), line});
        // They meet half-way: a tap between them would reach the room and put them all away.
        for (const Stand& stand : row_) {
            stand.button->set_position(stand.button->position() - Vec2{icon / 2, 0});
            stand.button->set_size({TOUCH + icon, TOUCH});
        }
    }
    show();
}

void RoomButtons::greet(Place place, bool calm) {
    RoomButton* const button = row_[place].button;
    button->set_pivot({0.5f, 0.5f});
    if (greeting_)
        greeting_->stop();
    greeting_ = button->tween();
    const auto show = [button, calm](float t) {
        button->set_tint(lerp(Tokens::NO_TINT, Tokens::BRIGHTEN, t));
        button->set_scale(calm ? 1.0f : lerp(1.0f, GREETS, t));
    };
    // A round takes 0.45 s up and 0.55 s back to no tint and a scale of 1; calm gets a single one,
    // without growing.
    for (int times = calm ? 1 : 2; times > 0; --times) {
        greeting_->run(BRIGHTENS_S, Ease::sine_in_out, show);
        greeting_->run(CALMS_S, Ease::sine_in_out, [show](float t) { show(1.0f - t); });
    }
}
