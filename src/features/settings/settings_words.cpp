/*
 * Shows the words the player has taught as a grid of cards, where each can be changed and all but
 * names can be forgotten. The open card is remembered by its ref and its unsaved text by a draft;
 * both are members, so they outlast the rebuild that follows a refresh. A tap on a card sets the
 * two and refreshes, and the card is then built with a text field in place of its row. Saving or
 * cancelling ends the edit first and refreshes after, so that the card is built closed again.
 */
#include <algorithm>

#include "features/dialogue/word_store.h"
#include "features/household/household.h"
#include "features/settings/settings_page.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/text_field.h"
#include "ui/about_info.h"

using dialogue::WordStore;

namespace {

// In characters. The toast in save_word() names the 8 in its text, so the two must change
// together.
constexpr int LONGEST_NAME = 8, LONGEST_WORD = 24;
constexpr double SEEN_AFTER_S = 0.05;  // the keyboard has begun to come

// What each word is the player's own word for.
struct Taught {
    std::string_view kind, label, words;
};
// Kind and label together are the key: "object" alone has many rows, and only "object" with "lamp"
// gives "台灯的名字".
constexpr Taught TAUGHT[]{
    {"greeting", "greeting", "打招呼"},
    {"nickname", "nickname", "它这样叫你"},
    {"farewell", "farewell", "说再见"},
    {"object", "lamp", "台灯的名字"},
    {"object", "blanket", "垫子的名字"},
    {"object", "window", "窗户的名字"},
    {"object", "planter", "花盆的名字"},
    {"object", "tin", "铁盒的名字"},
    {"object", "hill", "山上那家"},
    {"object", "carousel", "转圈的"},
    {"object", "peanut", "花生那户"},
    {"object", "cup", "杯子"},
    {"favorite", "weather", "你喜欢的天气"},
    {"favorite", "food", "你喜欢的吃的"},
    {"favorite", "season", "你喜欢的季节"},
    {"favorite", "sound", "喜欢的声音"},
    {"favorite", "place", "常坐的地方"},
    {"favorite", "song", "哼的那首"},
    {"word", "activity", "你们一起呼吸的叫法"},
    {"word", "heavy", "重的那个"},
    {"word", "light", "轻的那个"},
    {"word", "rain", "这种雨"},
    {"word", "snow", "这种雪"},
    {"word", "off", "不用出门的那天"},
    {"word", "monday", "星期一"},
};

// A name shows its own label. Other words are looked up by kind and label, and one that is not in
// the table falls back on its kind: an "object" with an unlisted label becomes "一样东西的名字".
std::string kind_label(const WordStore::Entry& word) {
    if (word.kind == "name")
        return word.label;
    for (const Taught& taught : TAUGHT)
        if (taught.kind == word.kind && taught.label == word.label)
            return std::string(taught.words);
    return word.kind == "object"     ? "一样东西的名字"
           : word.kind == "favorite" ? "你喜欢的"
                                     : "一个词";
}

}  // namespace

void SettingsPage::words(PageSpace& page) {
    const Json& profile = gameplay_.session->snapshot();
    const std::vector<WordStore::Entry> words = WordStore::entries(profile);
    const int count = static_cast<int>(words.size());
    const auto* content = gameplay_.director ? gameplay_.director->content.get() : nullptr;
    // Without a director or its content the limit is asked with an empty config, so the page can
    // still be built.
    const int limit = WordStore::limit(content ? content->config : Json::object());
    // The full text starts at the limit itself: with a limit of 20, 19 words give "19 个，最多 20 个"
    // and 20 give the full one. It prints the limit and not the count, so the number stays right
    // for a profile that holds more.
    page.text(page.column,
              count < limit ? format("它记着 %d 个，最多 %d 个。", count, limit)
                            : format("它记满了 %d 个。想教新的，先让它忘掉一个。", limit),
              Tokens::TYPE.caption, Tokens::PANEL_INK2);
    const CanvasLayer* layer = CanvasLayer::of(page.column);
    // Two columns only where the layer is wider than high; a square one gets a single column.
    auto& grid = page.column.make<Grid>("WordGrid", layer->room().x > layer->room().y ? 2 : 1);
    grid.set_gaps({10, 8});
    for (const WordStore::Entry& word : words)
        word_card(page, grid, word);
}

void SettingsPage::word_card(PageSpace& page, Grid& grid, const WordStore::Entry& word) {
    std::string name = "Word_" + word.ref;
    // Node names carry no colon here: the ref "name:player" gives "Word_name_player". The ref
    // itself stays as it is for lookups.
    std::ranges::replace(name, ':', '_');
    auto& card = grid.make<Panel>(name);
    card.set_stretch(1, 0);
    card.set_style(Tokens::card(card, Tokens::PANEL_TILE, Tokens::RADIUS.md, 0));
    card.set_clip(true, Tokens::RADIUS.md);
    // One ref is held at a time, so a second tap elsewhere moves the edit to that card.
    if (word_editing_ == word.ref)
        return edit_word(page, card, word);

    auto& row = card.make<Row>("Row");
    auto& text = row.make<ListButton>("WordText");
    text.set_stretch(1, 0);
    auto& lines = text.inside.make<Column>("Lines");
    lines.set_stretch(1, 0);
    const std::string used =
        word.used > 0 ? format(" · 用过 %d 回", static_cast<int>(word.used)) : std::string();
    // Both lines are cut to one with an ellipsis, so a long word does not make its card higher
    // than the others.
    for (Label* line :
         {&page.text(lines, kind_label(word) + used, Tokens::TYPE.caption, Tokens::PANEL_INK2),
          &page.text(lines, word.text)}) {
        line->set_max_lines(1);
        line->set_ellipsis(true);
    }
    // The ref is copied because `word` belongs to a list that ends with words(). The draft must
    // exist before the refresh, as edit_word() uses it unchecked.
    text.pressed.connect([this, ref = word.ref] {
        word_editing_ = ref;
        word_draft_.emplace("word." + ref);
        ui_.refresh_page();
    });
    page.keep("word_" + word.ref, text);
    if (word.kind == "name") {  // can be changed, not forgotten
        // As wide as the forget button of the other cards, so that the texts end at the same
        // place.
        row.make<Spacer>("Room", 0.0f).set_min_size({56, 0});
        return;
    }
    auto& forget = row.make<Button>("Forget", "忘掉");
    forget.set_flat(true);
    forget.set_min_size({56, 44});
    forget.set_font_size(Tokens::TYPE.secondary);
    forget.set_text_color(Tokens::PANEL_INK2);
    forget.pressed.connect([this, word] {
        const Question::Words what{
            .question = format("让它忘掉“%s”？以后还可以再教它。", word.text.c_str()),
            .yes = "忘掉",
            .warns = true};
        ui_.ask(what, [this, word] {
            // The draft is dropped only once the word is gone, under the same key that opening the
            // card uses. After a failure an unfinished text is kept.
            const bool gone = WordStore::remove(*gameplay_.session, word.ref);
            if (gone)
                Draft("word." + word.ref).clear();
            ui_.toast(gone ? "它忘掉了。" : "这次没有完成，请再试一次。");
            ui_.refresh_page();
        });
    });
    page.keep("forget_" + word.ref, forget);
}

// Builds the open card. `word_draft_` must hold a draft here; the tap that sets `word_editing_`
// makes it.
void SettingsPage::edit_word(PageSpace& page, Panel& card, const WordStore::Entry& word) {
    auto& room = card.make<Margin>("Room", Sides::wide_high(16, 12));
    auto& column = room.make<Column>("Column");
    column.set_gap(Tokens::SPACE.sm);
    page.text(column, kind_label(word), Tokens::TYPE.caption, Tokens::PANEL_INK2);
    auto& field = column.make<TextField>("WordEdit");
    field.set_min_size({0, 48});
    field.set_max_length(word.kind == "name" ? LONGEST_NAME : LONGEST_WORD);
    word_draft_->write_in(field, word.text);
    // The field's own submit and the save button below both end in save_word(), so the checks
    // stand in one place.
    field.submitted.connect([this, word](const std::string& text) { save_word(word, text); });
    field.after(SEEN_AFTER_S, [&field] { field.take_focus(); });
    auto& answers = column.make<Row>("Answers");
    answers.set_gap(Tokens::SPACE.md);
    page.button(answers, "word_cancel", "不改了", [this] {
        end_word();
        ui_.refresh_page();
    });
    // The button keeps a checked reference to the field, and a press after the field is gone saves
    // nothing.
    page.button(
        answers, "word_save", "就这样",
        [this, word, written = Ref<TextField>(&field)] {
            if (written)
                save_word(word, std::string(written->text()));
        },
        true);
}

// Needs a draft in hand. It does not refresh, so callers do that themselves once they have nothing
// more to change.
void SettingsPage::end_word() {
    word_editing_.clear();
    word_draft_->clear();
}

// Takes copies, so word and text stay valid whatever the refresh does to the card they came from.
// The checks run from the text's content to its length to the store, and the edit ends only when
// the text is refused for its content or has been saved.
void SettingsPage::save_word(WordStore::Entry word, std::string text) {
    const bool is_name = word.kind == "name";
    const std::string_view name = trim(text);
    // Counted in code points and not in bytes, so eight Chinese characters fit. The spaces around
    // a name do not count, but a line break inside makes it unfit. Words of other kinds pass here;
    // their length is held by the field alone.
    const bool fits = !is_name || (code_point_count(name) <= std::size_t{LONGEST_NAME} &&
                                   name.find('\n') == name.npos);
    // The director knows the player's name by another field than the store does; other refs are
    // passed on unchanged.
    const std::string field = word.ref == "name:player" ? "player_name" : word.ref;
    // Such a text is not stored and its draft is cleared too. The toast with help appears only if
    // there is a help text. Without a director this check is left out.
    if (gameplay_.director && !gameplay_.director->runner->speakable(field, text)) {
        end_word();
        if (const std::string help = AboutInfo::help(); !help.empty())
            ui_.toast("想找人说说：" + help);
        return ui_.refresh_page();
    }
    // No refresh on this way out or the next, so the card stays open with what was typed.
    if (!fits || trim_typed(text).empty())
        return ui_.toast(is_name ? "写一个 1 到 8 个字的名字吧。" : "写点什么再保存吧。");
    if (!WordStore::edit(*gameplay_.session, word.ref, text))
        return ui_.toast("没有保存成功，请再试一次。");
    // Only after the store has taken the text, since this clears the draft.
    end_word();
    ui_.toast("记住啦。");
    if (is_name && gameplay_.director)
        gameplay_.director->queue_bark("name_changed");
    ui_.refresh_page();
}
