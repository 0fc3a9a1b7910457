#pragma once

#include <optional>

#include "features/dialogue/word_store.h"
#include "features/ui/page.h"
#include "ui/draft.h"

// The player's own choices: a list of sections, each of which takes the list's place.
class SettingsPage final : public Page {
public:
    SettingsPage(Household& gameplay, WorldUi& ui) : gameplay_(gameplay), ui_(ui) {}

    [[nodiscard]] Look look() const override;
    void build(PageSpace& page) override;
    void closed() override;

private:
    enum class PhotoPlace { TIN, ALBUM };
    struct Section {
        const char *id, *title;
        void (SettingsPage::*build)(PageSpace&);  // none: a text of law, opened at once
    };
    static const Section SECTIONS[], LETTER, USAGE;

    void home(PageSpace& page);
    void words(PageSpace& page);
    void sound(PageSpace& page);
    void screen(PageSpace& page);
    void photo(PageSpace& page);
    void choose_photo_place(PhotoPlace place);
    void booklet(PageSpace& page);
    void about(PageSpace& page);

    void feedback_card(PageSpace& page);
    void send_feedback();
    void letter(PageSpace& page);
    void copy_letter();
    void consent_card(PageSpace& page);
    void usage(PageSpace& page);
    void share_usage();
    void developer_row(PageSpace& page);
    void foot(PageSpace& page, const std::string& more = {});
    void erase_all();

    void word_card(PageSpace& page, Grid& grid, const dialogue::WordStore::Entry& word);
    void edit_word(PageSpace& page, Panel& card, const dialogue::WordStore::Entry& word);
    void end_word();
    void save_word(dialogue::WordStore::Entry word, std::string text);

    void go_to(const Section* section);
    void read(const std::string& title, const std::string& text);

    Household& gameplay_;
    WorldUi& ui_;
    const Section* section_ = nullptr;  // none: the list of sections
    std::string word_editing_;          // the word in hand, by its `ref`
    std::optional<Draft> word_draft_;
    Draft letter_{"letter"};
};
