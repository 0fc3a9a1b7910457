/*
 * Puts one piece of help at a time on a layer of its own: a full page of cards or a small bubble
 * under a button. Both ways of opening go through toggles() first, which takes away what is shown
 * and says whether that was the same card. help_ points to the current one and is emptied as soon
 * as it begins to fade, so shown() is false while the old one is still to be seen.
 */
#include "features/ui/help/help_layer.h"

#include <algorithm>

#include "features/ui/help/help_page.h"
#include "platform/canvas/picture_box.h"
#include "ui/page_kit.h"

namespace {

// Points.
constexpr float EDGE = 12, BELOW = 8, PADDING = 14, ROW_GAP = 10, CORNER = 14, LEFT_OF_ANCHOR = 28;
constexpr Vec2 POINTER{16, 8};
constexpr float GOES_S = 0.15f;

}  // namespace

HelpLayer::HelpLayer() : CanvasLayer(Tokens::LAYERS.confirmation, Unit::READING) {
    set_name("HelpLayer");
}

// True means the same card was up and is now closing, so the caller must not open it again. After
// a dismissal help_ is empty, and the same card opens anew.
bool HelpLayer::toggles(std::string_view card) {
    const bool same = help_ && card_ == card;
    dismiss();
    card_ = card;
    return same;
}

bool HelpLayer::dismiss() {
    Control* help = help_.get();
    if (!help)
        return false;
    help_ = nullptr;
    // While it fades out it must not catch touches meant for what lies below or for its successor.
    help->set_pointer_mode(PointerMode::IGNORE);
    help->fade_to(0.0f, GOES_S)->call([help] { help->free_later(); });
    return true;
}

void HelpLayer::open_page(std::string_view card, const std::vector<std::string>& more) {
    if (toggles(card))
        return;
    // The first card goes in even if it was not found, because the page relies on having at least
    // one. Further ones are left out if unknown or the same as the first.
    std::vector<HelpCard> cards{HelpCard::find(card)};
    for (const std::string& id : more)
        if (HelpCard further = HelpCard::find(id); id != card && !further.id.empty())
            cards.push_back(std::move(further));
    auto& page = add(std::make_unique<HelpPage>(std::move(cards)));
    page.closed.connect(this, [this] { dismiss(); });
    // open_page() dismisses the very page that is sending this signal, so it waits until the
    // signal is done. The id is copied for that.
    page.next_requested.connect(
        this, [this](const std::string& next) { defer([this, next] { open_page(next); }); });
    help_ = &page;
}

void HelpLayer::open_bubble(std::string_view card, Button& anchor) {
    if (toggles(card))
        return;
    auto& catcher = make<Control>("HelpBubble");
    catcher.fill_parent();
    catcher.set_theme(Tokens::make_panel_theme(catcher));
    catcher.touched.connect([this](InputEvent& event) {
        const auto pointer = pointer_of(event);
        if (pointer && pointer->phase == Pointer::Phase::PRESS)
            dismiss();
        // Swallows every event, so the tap that closes the bubble does nothing else underneath.
        event.handled = true;
    });
    fill_bubble(catcher, anchor, card);
    help_ = &catcher;
}

void HelpLayer::fill_bubble(Control& catcher, const Control& anchor, std::string_view card) {
    auto& bubble = catcher.make<Panel>("Bubble");
    bubble.set_pointer_mode(PointerMode::IGNORE);
    bubble.set_style(Tokens::card(bubble, Tokens::DIALOG_BG, CORNER, PADDING));
    auto& rows = bubble.make<Column>("Rows");
    rows.set_gap(ROW_GAP);
    for (const HelpCard::Step& step : HelpCard::find(card).steps) {
        auto& row = rows.make<Row>("Mark_" + step.mark);
        row.set_gap(Tokens::SPACE.sm);
        auto& mark = row.make<PictureBox>("Icon", PageKit::icon(HelpCard::icon_of(step.mark)));
        mark.set_min_size({Tokens::ICON.small, Tokens::ICON.small});
        mark.set_fit(Fit::CENTER, Fit::CENTER);
        auto& title = row.make<Label>("Title", step.title);
        title.set_font_size(Tokens::TYPE.secondary);
        title.set_color(Tokens::PANEL_INK);
    }
    const Rect at = anchor.screen_rect();
    // The anchor lies on another canvas perhaps with another scale, so its place is brought from
    // screen to this layer's units.
    const Vec2 below = from_screen({at.center().x, at.end().y});
    // Measured only now that the rows are in.
    const Vec2 size = bubble.natural_size();
    // In a room 390 wide, a bubble of 200 under an anchor at 380 would start at 352 and is held at
    // 390 - 200 - 12 = 178. The inner max keeps the bounds in order when the bubble is wider than
    // the room.
    const float left =
        std::clamp(below.x - LEFT_OF_ANCHOR, EDGE, std::max(EDGE, room().x - size.x - EDGE));
    bubble.set_rect({{left, below.y + BELOW}, size});
    // The tip stays under the anchor's middle even when the bubble was pushed aside. It starts 1
    // point below the anchor and its base ends at 9, one point inside the bubble that begins at 8,
    // so no gap shows.
    catcher.on_draw = [tip = below + Vec2{0, BELOW + 1 - POINTER.y}](Canvas& canvas) {
        canvas.polygon(
            {tip, tip + Vec2{POINTER.x / 2, POINTER.y}, tip + Vec2{-POINTER.x / 2, POINTER.y}},
            Tokens::DIALOG_BG);
    };
}
