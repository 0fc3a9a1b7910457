/*
 * Shows a small card with a cancel button while a pick waits for the phone. It keeps no state of
 * the pick itself: process() reads the picker's phase anew and sets visibility, words and place
 * from it, and a cancel goes back to the picker.
 */
#include "features/collection/photo_wait.h"

#include <algorithm>

#include "features/collection/photo_picker.h"

namespace {

constexpr float WIDEST = 340, BESIDE = 48;  // points

}  // namespace

PhotoWait::PhotoWait(PhotoPicker& picker, ButtonsById& buttons)
    : CanvasLayer(Tokens::LAYERS.system, Unit::READING), picker_(picker), buttons_(buttons) {
    set_name("PhotoWait");
}

void PhotoWait::entered() {
    CanvasLayer::entered();
    hear_unhandled_input();
    // The card is built once; entering the tree again finds it there.
    if (card_)
        return;
    card_ = &make<Panel>("Card");
    card_->set_theme(Tokens::make_theme(*this));
    card_->set_style(Tokens::card(*card_));
    card_->set_visible(false);
    auto& column = card_->make<Column>("Column");
    column.set_gap(Tokens::SPACE.lg);
    PageKit kit(column, buttons_);
    words_ = &kit.text(column, "", Tokens::TYPE.body, Tokens::TEXT);
    words_->set_align(Align::CENTER);
    auto& cancel = column.make<Button>("Cancel", "取消");
    cancel.set_min_size({0, 52});
    cancel.pressed.connect([this] { picker_.cancel(); });
    kit.keep("cancel_photo_wait", cancel);
}

void PhotoWait::process(double) {
    const bool processing = picker_.native_phase == "processing";
    // Hidden in the phase "presented", when the phone's own list is what the player sees.
    card_->set_visible(!picker_.active_id.empty() && picker_.waits_for_phone() &&
                       (processing || picker_.native_phase == "presenting"));
    if (!card_->visible())
        return;
    words_->set_text(processing ? "正在收好照片…" : "正在打开照片…");
    // A room 360 wide gives 312, one of 800 gives the full 340. The height is then asked for at
    // that width.
    const float width = std::min(room().x - BESIDE, WIDEST);
    const Vec2 size{width, card_->natural_size(width).y};
    card_->set_rect({(room() - size) / 2, size});
}

void PhotoWait::unhandled_input(InputEvent& event) {
    // While the card is hidden, a cancel is left for others to handle.
    if (!card_->visible() || !event.is_cancel())
        return;
    picker_.cancel();
    event.handled = true;
}
