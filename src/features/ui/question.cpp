/*
 * Lays a card with a question and two answers over a scrim. ask() builds the card anew, and
 * process() measures, places and fades it in each frame while it is shown. The scrim's visibility
 * alone tells whether a question is open: dismiss() only hides it, and the old card stays until
 * the next ask() frees it.
 */
#include "features/ui/question.h"

#include <algorithm>

#include "platform/canvas/picture_box.h"

namespace {

constexpr float WIDEST = 400, WIDEST_SHARE = 0.8f, TITLED_SHARE = 0.86f, MARGIN = 24;
constexpr float LEAST_BESIDE = 8;
constexpr float COMES_S = 0.16f;

}  // namespace

Question::Question(ButtonsById& buttons)
    : CanvasLayer(Tokens::LAYERS.confirmation, Unit::READING),
      buttons_(buttons),
      scrim_(&make<ColorBox>("Scrim", Tokens::SCRIM)) {
    scrim_->fill_parent();
    scrim_->set_visible(false);
    hear_input();
}

void Question::ask(const Words& words, std::function<void()> yes) {
    scrim_->free_children();
    scrim_->set_theme(Tokens::make_panel_theme(*this));
    auto& card = scrim_->make<Panel>("Card");
    card.set_style(Tokens::card(card, Tokens::DIALOG_BG, Tokens::RADIUS.sm, MARGIN));
    card.set_pivot({0.5f, 0.5f});
    auto& column = card.make<Column>("Column");
    column.set_gap(Tokens::SPACE.lg);
    PageKit kit(column, buttons_);
    if (!words.title.empty())
        kit.heading(column, words.title);
    kit.text(column, words.question, Tokens::TYPE.body,
             words.title.empty() ? Tokens::PANEL_INK : Tokens::PANEL_INK2);
    auto& answers = column.make<Row>("Answers");
    answers.set_gap(Tokens::SPACE.md);
    kit.button(answers, words.no_id, words.no, [this] { dismiss(); });
    Button& agree = kit.button(
        answers, words.yes_id, words.yes,
        [this, yes = std::move(yes)] {
            // A new ask() frees this button, so the action runs from a copy that does not depend
            // on it.
            const auto act = yes;  // what it does may ask again
            dismiss();
            act();
        },
        !words.warns);
    if (words.warns)
        agree.set_text_color(Tokens::PANEL_DANGER);
    card_ = &card;
    titled_ = !words.title.empty();
    seen_ = 0.0f;
    scrim_->set_visible(true);
    // Gives the card its place and no opacity at once, without waiting for the next frame.
    process(0.0);
}

void Question::dismiss() {
    scrim_->set_visible(false);
}

// Back is an answer to it, whatever else below would take a step back.
void Question::input(InputEvent& event) {
    if (!shown() || !event.is_cancel())
        return;
    dismiss();
    event.handled = true;
}

void Question::process(double dt) {
    if (!shown() || !card_)
        return;
    const Vec2 view = room();
    // With a title, a view 360 wide gives 309.6, and from about 466 on the card stays at 400.
    const float width = std::min(view.x * (titled_ ? TITLED_SHARE : WIDEST_SHARE), WIDEST);
    const Vec2 size{width, card_->natural_size(width).y};
    card_->set_rect({(view - size) / 2, size});
    seen_ = std::min(1.0f, seen_ + static_cast<float>(dt) / COMES_S);
    scrim_->set_opacity(seen_);
    // With the largest text on a phone that lies, both answers stay in sight.
    const float fits = std::min(1.0f, (view.y - 2 * LEAST_BESIDE) / size.y);
    // A card 400 high in a view of 320 gets (320 - 16) / 400 = 0.76, and grows to that from 96
    // percent of it.
    card_->set_scale(fits * lerp(0.96f, 1.0f, ease(Ease::cubic_out, seen_)));
}
