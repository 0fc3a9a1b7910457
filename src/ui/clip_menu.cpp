/*
 * Sets the handler that text fields share for a held finger, which opens a card of clipboard
 * actions at the caret. What the card offers depends on the selection, the text and the clipboard
 * at the moment it opens.
 */
#include "ui/clip_menu.h"

#include "platform/canvas/text_field.h"
#include "platform/device/device.h"
#include "ui/pop_card.h"

namespace {

void open_menu(TextField& field) {
    // With no text and nothing to paste, the card would be empty.
    if (field.text().empty() && device().clipboard().empty())
        return;
    auto& spot = field.make<Control>("ClipSpot");  // the card hangs from the line in hand
    spot.set_pointer_mode(PointerMode::IGNORE);
    spot.set_rect(field.caret_rect());
    auto& card = CanvasStage::of(field)->add(
        std::make_unique<PopCard>(PopCard::Look{.width = 0, .margin = 4, .veil = CLEAR}));
    card.set_name("ClipMenu");
    card.hang_from(spot);
    auto& choices = card.column().make<Row>("Choices");
    const auto offer = [&](const char* words, auto act) {
        auto& button = choices.make<Button>("Clip", words);
        button.set_flat(true);
        button.set_min_size({64, 44});
        // The field may go while the card is open, so the button holds a Ref and checks it before
        // acting.
        button.pressed.connect([&card, field = Ref<TextField>(&field), act] {
            card.close();
            if (field)
                act(*field);
        });
    };
    if (!field.selected().empty()) {
        offer("剪切", [](TextField& written) { written.cut(); });
        offer("拷贝", [](TextField& written) { written.copy(); });
    } else if (!field.text().empty()) {
        // Opens the menu afresh: now that there is a selection, it offers to cut and copy.
        offer("全选", [](TextField& written) {
            written.select_all();
            open_menu(written);
        });
    }
    if (!device().clipboard().empty())
        offer("粘贴", [](TextField& written) { written.paste(); });
}

}  // namespace

void offer_clip_menu() {
    TextField::held = open_menu;
}
