/*
 * Builds a pop-up from whichever parts of a card are filled in: date, photo, words and a button
 * into the collection. Empty parts leave no gap, and a card without a record ends before the
 * button. The pop-up is found by its name, which keeps a second one from being stacked on the
 * first.
 */
#include "features/collection/board_card.h"

#include "features/collection/collection_service.h"
#include "features/collection/cork_board.h"
#include "features/collection/diary_page.h"
#include "features/collection/printed_photo.h"
#include "features/household/household.h"
#include "features/ui/world_ui.h"
#include "room/inspection.h"
#include "ui/pop_card.h"

void show_board_card(Household& gameplay, const BoardCard& card) {
    constexpr const char* NAME = "BoardCard";
    constexpr float WORDS_SIZE = 18.5f;
    WorldUi& ui = *gameplay.ui;
    if (auto* open = ui.find<PopCard>(NAME))
        open->close();
    PopCard::Look look;
    if (card.record_id.empty())
        look.width = 0;  // a few words
    auto& pop = ui.add(std::make_unique<PopCard>(look));
    pop.set_name(NAME);
    // Asked again later, so the lambda holds the household, which must outlive the pop-up.
    pop.stays = [&gameplay] { return gameplay.inspection->in_close_up(CorkBoard::PIECE); };
    PageKit kit(pop.column(), ui.buttons);
    if (!card.date.empty())
        kit.text(pop.column(), card.date, Tokens::TYPE.caption, Tokens::PANEL_INK2);
    if (!card.photo_id.empty())
        pop.column().make<PrintedPhoto>(
            "Photo",
            gameplay.collection->texture(card.photo_id, CollectionService::Size::FULL,
                                         CollectionService::Where::ROOM),
            PrintedPhoto::Look{.wide = {1.0f, 0.75f}, .upright = {0.7f, 0.9f}, .ink = 0.4f},
            std::hash<std::string>()(card.photo_id));
    if (!card.words.empty())
        kit.text(pop.column(), card.words, WORDS_SIZE).set_line_spacing(6);
    if (card.record_id.empty())
        return;
    auto& open = pop.column().make<Button>("Open", "在铁盒里看");
    open.set_flat(true);
    open.set_min_size({0, 44});
    open.set_text_color(Tokens::ACCENT);
    open.set_fit(Fit::END, Fit::START);
    // The record id is copied, since `card` is only borrowed for this call and the press comes
    // later. The pop-up closes before the panel opens.
    open.pressed.connect([&pop, &ui, id = card.record_id] {
        pop.close();
        ui.open_panel("collection", std::string(DiaryPage::RECORD) + id);
    });
    kit.keep("board_open_record", open);
}
