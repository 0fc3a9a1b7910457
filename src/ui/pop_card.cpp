/*
 * Shows a card above a veil, either centred or hanging below an anchor. entered() builds the veil,
 * the card and its column once; process() then measures and places the card each frame, so it
 * follows changes in its content, the screen or the anchor. A press outside the card, a cancel
 * input, a failed stays() or a lost anchor leads to close().
 */
#include "ui/pop_card.h"

#include <algorithm>

#include "platform/canvas/picture_box.h"

namespace {

constexpr float LEAST_BESIDE = 20, BELOW_ANCHOR = 4;
constexpr float EDGE = 16;  // of the screen, for a card that hangs

}  // namespace

PopCard::PopCard(const Look& look)
    : CanvasLayer(Tokens::LAYERS.confirmation, Unit::READING), look_(look) {}

void PopCard::entered() {
    CanvasLayer::entered();
    hear_unhandled_input();
    // Entering the tree again keeps the card and its content, and does not connect the veil a
    // second time.
    if (card_)
        return;
    auto& veil = make<ColorBox>("Veil", look_.veil);
    veil.fill_parent();
    veil.set_theme(Tokens::make_panel_theme(*this));
    card_ = &veil.make<Panel>("Card");
    card_->set_style(Tokens::card(*card_, Tokens::DIALOG_BG, Tokens::RADIUS.sm, look_.margin));
    column_ = &card_->make<Column>("Column");
    column_->set_gap(Tokens::SPACE.md);
    veil.touched.connect([this](InputEvent& event) {
        const auto touch = pointer_of(event);
        if (touch && touch->phase == Pointer::Phase::PRESS && !card_->holds(touch->point))
            close();
    });
}

void PopCard::close() {
    // Freeing waits, because close() is called from the card's own handlers and from process(),
    // which are still running.
    free_later();
}

void PopCard::process(double) {
    // An empty stays sets no condition.
    if (stays && !stays())
        return close();
    const Vec2 view = room();
    const float most = view.x - 2 * LEAST_BESIDE;
    // A look without a width takes the content's own. Either is capped to leave 20 points on both
    // sides: 350 in a view 390 wide.
    const float width = std::min(look_.width > 0 ? look_.width : card_->natural_size().x, most);
    const Vec2 size{width, card_->natural_size(width).y};
    if (hangs_) {
        const Control* anchor = anchor_.get();
        if (!anchor || anchor->freed())  // the page was built anew, perhaps for a turned phone
            return close();
        const Vec2 corner = from_screen(anchor->screen_rect().end());
        // The card's right edge follows the anchor's but stays 16 from the screen's. In a view 390
        // wide, an anchor ending at 380 and a card of 200 give right 374 and left 174.
        const float right = std::min(corner.x, view.x - EDGE);
        card_->set_rect({{std::max(EDGE, right - width), corner.y + BELOW_ANCHOR}, size});
        return;
    }
    // On a phone that lies it grows smaller rather than be cut off.
    const float fits = std::min(1.0f, (view.y - LEAST_BESIDE) / size.y);
    card_->set_pivot({0.5f, 0.5f});
    card_->set_scale(fits);
    // The rectangle keeps the unscaled size; the central pivot keeps the shrunken card in the
    // middle. A card 400 high in a view of 360 is scaled by 340 / 400 = 0.85.
    card_->set_rect({(view - size) / 2, size});
}

void PopCard::unhandled_input(InputEvent& event) {
    if (!event.is_cancel())
        return;
    event.handled = true;
    close();
}
