/*
 * Shows the diary as either a list of days or a single record to read or edit. selected_ decides
 * which: build looks that id up afresh and falls back to the list when the record is gone. open
 * and leaf change the selection and then have ui_ turn the page, while editing_ turns the record's
 * page into an editor. draft_ holds the unfinished words of the selected record and is replaced
 * with the selection. Changes go through the collection service or the cork board, and a failure
 * is told to the player through ui_.
 */
#include "features/collection/diary_page.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "core/game_session.h"
#include "features/collection/blank_print.h"
#include "features/collection/cork_board.h"
#include "features/collection/diary_paper.h"
#include "features/collection/pending_photos.h"
#include "features/collection/photo_import_queue.h"
#include "features/collection/photo_picking.h"
#include "features/collection/printed_photo.h"
#include "features/household/household.h"
#include "features/room_set/tin_box.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/canvas/picture_box.h"
#include "platform/canvas/text_field.h"
#include "platform/device/clock.h"
#include "ui/pop_card.h"

namespace {

constexpr float TIME_WIDTH = 44;
constexpr float BETWEEN = 16;  // two records of a day
constexpr Sides LEAF{14, 12, 16, 16};
constexpr int CARD_LINES = 4;
constexpr float WIDE = 600;  // a screen on which words stand beside their photo
constexpr float MENU_WIDTH = 220;
constexpr const char* WEEKDAYS[]{"星期日", "星期一", "星期二", "星期三",
                                 "星期四", "星期五", "星期六"};

// With its year, unless that is this one.
std::string day_name(const DateTime& date, const DateTime& now) {
    // In 2026 the last day of May reads 5月31日, while that of the year before reads 2025年5月31日.
    const std::string day = format("%d月%d日", date.month, date.day);
    return date.year == now.year ? day : format("%d年", date.year) + day;
}

// A day's name between two hairlines.
void day_rule(PageSpace& page, Node& leaf, const std::string& name) {
    auto& row = leaf.make<Row>("Rule");
    row.set_gap(Tokens::SPACE.md);
    const auto hairline = [&row] {
        auto& line = row.make<ColorBox>("Line", Tokens::INK.with_alpha(0.16f));
        line.set_min_size({0, 1});
        // Both lines stretch alike and the name does not, which keeps it in the middle.
        line.set_stretch(1, 0);
        line.set_fit(Fit::FILL, Fit::CENTER);
    };
    hairline();
    page.text(row, name, Tokens::TYPE.caption, Tokens::INK_SOFT).set_wrap(false);
    hairline();
}

// Its content fills it; a touch anywhere on that presses it.
class WideButton final : public Button {
public:
    WideButton() : content(&make<Column>("Content")) {
        set_style(StyleBox{});
        StyleBox pressed_look;
        pressed_look.fill = Tokens::INK.with_alpha(0.05f);
        set_style(ControlState::PRESSED, pressed_look.set_radius(12));
        // Otherwise the words and the photo inside could take the touch before the button does.
        content->set_pointer_mode(PointerMode::IGNORE);
    }
    Column* content;

protected:
    [[nodiscard]] Vec2 measure(float width) const override { return content->natural_size(width); }
    void arrange() override { place_child(*content, {{}, size()}); }
    // A single line is lower than a finger: half of each gap belongs to it.
    [[nodiscard]] bool covers(Vec2 local) const override {
        // 8 more on each side, so two records 16 apart meet in the middle of the gap without
        // overlapping.
        return Rect{{}, size()}.grown(BETWEEN / 2).contains(local);
    }
};

}  // namespace

DiaryPage::DiaryPage(Household& gameplay, WorldUi& ui)
    : gameplay_(gameplay), ui_(ui), collection_(*gameplay.collection) {
    // frame_target names either a record, marked by the RECORD prefix, or a frame. A record is
    // opened at once; a frame is left for frame() to hand out.
    if (ui.frame_target.starts_with(RECORD))
        select(ui.frame_target.substr(RECORD.size()));
}

Page::Look DiaryPage::look() const {
    return {.whole_screen = true, .tint = Tokens::LOG_BG};
}

void DiaryPage::closed() {
    // Words in the middle of an edit are kept, so that select can take them up when the record is
    // opened again.
    if (draft_)
        draft_->keep();
    if (PopCard* menu = menu_.get())
        menu->close();
    if (gameplay_.tin)
        gameplay_.tin->shut();
}

std::string DiaryPage::frame() const {
    return ui_.frame_target.starts_with(RECORD) ? "" : ui_.frame_target;
}

// "": back to the list, where it was left.
void DiaryPage::open(const std::string& id) {
    TouchScroll& scroll = *ui_.sheet().scroll;
    // Noted only on the way out of the list. On the way back selected_ is still set, and the
    // scroll then tells of the record's page.
    if (selected_.empty())
        list_at_ = scroll.position_now();
    select(id);
    ui_.turn_page(id.empty() ? -1 : 1);
    if (id.empty()) {
        // The sheet settles before the scroll is put back, because list_at_ was measured on the
        // list and means nothing on the record's page.
        ui_.sheet().settle();
        scroll.apply(list_at_);
    }
}

void DiaryPage::leaf(int pages) {
    const std::vector<Record> records = collection_.records();  // the newest first
    // Newest first, so a page forward is a smaller index: from 1, pages = 1 leads to 0, the newer
    // record. The index is signed, so a step past the newest gives -1 and ends below instead of
    // wrapping round.
    const auto at = std::ranges::find(records, selected_, &Record::id) - records.begin() - pages;
    if (at < 0 || at >= static_cast<std::ptrdiff_t>(records.size()))
        return;
    select(records[static_cast<std::size_t>(at)].id);
    ui_.turn_page(pages);
}

// As in a book: whoever pulls the page to the left reads on.
void DiaryPage::leaf_by_finger(Control& paper) {
    constexpr float FAR = 60;  // points, and twice as far as up or down
    paper.touched.connect([this, &paper, from = Vec2()](InputEvent& event) mutable {
        const auto pointer = pointer_of(event);
        if (!pointer || pointer->phase == Pointer::Phase::MOVE)
            return;
        if (pointer->phase == Pointer::Phase::PRESS)
            from = pointer->point;
        const Vec2 way = paper.way_to_local(pointer->point - from);
        // Judged on the lift alone. A way of (-80, 30) turns one page forward; (-80, 45) does not,
        // as 80 is less than twice 45, which leaves slanting pulls to scrolling.
        if (pointer->phase == Pointer::Phase::LIFT && std::abs(way.x) > FAR &&
            std::abs(way.x) > 2 * std::abs(way.y))
            leaf(way.x < 0 ? 1 : -1);
    });
}

// Changes that were not finished go on.
void DiaryPage::select(const std::string& id) {
    selected_ = id;
    // Each record has a draft under its own key, and the list has none. Code that uses draft_
    // without asking therefore needs a selected record.
    draft_.reset();
    if (!id.empty())
        draft_.emplace("change." + id);
    editing_ = draft_ && draft_->begun();
}

void DiaryPage::build(PageSpace& page) {
    const std::vector<Record> records = collection_.records();
    const auto selected = std::ranges::find(records, selected_, &Record::id);
    if (selected != records.end()) {
        page.add_back("record_back", [this] { open(""); });
        ui_.buttons["close"]->set_visible(false);
        show_record(page, *selected);
        return;
    }
    // Nothing was selected, or the record has gone meanwhile; forgetting the id lets open note the
    // list's scroll again.
    selected_.clear();
    page.icon_button(page.header, "timeline_add", "plus", 22, [this] { ui_.open_panel("record"); });
    // The button was just added at the end; size - 2 moves it one forward, so whatever stood last
    // before stays last.
    page.header.move_child(*page.header.children().back(), page.header.children().size() - 2);
    list_pending_photos(page, gameplay_);
    const Json& framed = gameplay_.session->view("collection")["frame_bindings"];
    // Offered only when the page was opened for a frame and that frame holds a photo.
    if (!frame().empty() && !framed[frame()].to_text().empty())
        page.button(page.column, "clear_frame", "从相框里取出照片", [this] {
            const auto result = collection_.bind_frame(frame(), "");
            if (!result.ok)
                return ui_.show_result(result);
            ui_.toast("照片取出来了。");
            ui_.refresh_page();
        });
    days(page);
}

void DiaryPage::days(PageSpace& page) {
    const std::vector<CollectionService::Day> all = collection_.records_by_date();
    if (all.empty()) {
        // build has already listed the photos that wait for import, so the page needs no
        // invitation to begin.
        if (!gameplay_.photos->queue->pending().empty())
            return;
        const DateTime now = gameplay_.session->clock.local_datetime();
        const float high = CanvasLayer::of(page.column)->room().y;
        const bool low = high < Sheet::SHORT;
        if (!low)
            page.column.make<Control>("Above").set_min_size({0, 60});
        // On a low screen the print shrinks with the height: 330 gives (330 - 150) / 300 = 0.6,
        // and from 375 up it stays at 0.75.
        page.column.make<BlankPrint>("BlankPrint", format("%d·%d", now.month, now.day),
                                     low ? std::min((high - 150.0f) / 300.0f, 0.75f) : 1.0f);
        auto& line = page.text(page.column, "还没有记录。\n点右上角的 ＋ 记下第一条。",
                               Tokens::TYPE.secondary, Tokens::PANEL_INK2);
        line.set_align(Align::CENTER, Align::CENTER);
        line.set_min_size({0, low ? 0.0f : 60.0f});
        return;
    }
    const DateTime now = gameplay_.session->clock.local_datetime();
    // Both conversions use offset 0, which moves the local date by a plain 24 hours: 2026-06-01
    // gives 2026-05-31, and a change to or from summer time cannot skip or repeat a day.
    const std::string today = date_text(now),
                      yesterday = date_text(date_time(unix_time_of(now, 0) - 86400.0, 0));
    for (const CollectionService::Day& day : all) {
        // Compared as text, so date_text has to write a day just as records_by_date does.
        // records[0] needs each day to hold at least one record.
        const std::string title = day.date == today       ? "今天"
                                  : day.date == yesterday ? "昨天"
                                                          : day_name(day.records[0].local, now);
        auto& leaf = page.column.make<PaperSheet>("Day", gameplay_, LEAF);
        auto& kept = leaf.make<Column>("Kept");
        kept.set_gap(BETWEEN);
        day_rule(page, kept, title);
        for (const Record& record : day.records)
            card(page, kept, record);
    }
}

void DiaryPage::card(PageSpace& page, Node& list, const Record& record) {
    auto& button = list.make<WideButton>("Record");
    page.keep("record_" + record.id, button);
    // The id is copied, because record belongs to a list that days drops when it returns, long
    // before the press.
    button.pressed.connect([this, id = record.id] { open(id); });
    auto& row = button.content->make<Row>("Row");
    const DateTime& at = record.local;
    auto& time = page.text(row, format("%02d:%02d", at.hour, at.minute), Tokens::TYPE.caption,
                           Tokens::INK_FAINT);
    time.set_wrap(false);
    time.set_min_size({TIME_WIDTH, 0});
    time.set_fit(Fit::START, Fit::START);
    const bool wide = CanvasLayer::of(list)->room().x >= WIDE;
    LineBox& content = wide ? static_cast<LineBox&>(row.make<Row>("Kept"))
                            : static_cast<LineBox&>(row.make<Column>("Kept"));
    content.set_stretch(1, 0);
    content.set_gap(wide ? 20 : 13);
    if (!record.photo_id.empty())
        content.make<PrintedPhoto>("Photo", photo_of(record), PrintedPhoto::Look{},
                                   std::hash<std::string>()(record.photo_id));
    if (!record.text.empty()) {
        Label& words = PaperSheet::words(content, record.text);
        words.set_max_lines(CARD_LINES);
        words.set_ellipsis(true);
        if (wide) {  // beside the print, at its foot
            words.set_stretch(1, 0);
            words.set_fit(Fit::FILL, Fit::END);
        }
    }
}

// --- One record ---

void DiaryPage::show_record(PageSpace& page, const Record& record) {
    Button& more = page.icon_button(page.header, "record_more", "more", 22, [] {});
    more.set_tooltip("更多");
    // Connected afterwards, because the menu hangs from the button itself, and there is no
    // reference to it until icon_button returns.
    more.pressed.connect([this, &more, record] { open_menu(more, record); });
    page.header.move_child(more, page.header.children().size() - 2);
    const DateTime& at = record.local;
    const std::string day = day_name(at, gameplay_.session->clock.local_datetime()) + "  " +
                            WEEKDAYS[at.weekday] + format("  %02d:%02d", at.hour, at.minute);
    auto& paper =
        page.column.make<DiaryPaper>("Paper", gameplay_, CanvasLayer::of(page.column)->room());
    paper.set_caption(day);
    if (!record.photo_id.empty())
        paper.add_photo(photo_of(record), LARGE_PRINT, std::hash<std::string>()(record.photo_id));
    paper.set_stretch(0, editing_ ? 1 : 0);  // to write there is all the height that is left
    if (editing_)
        editor(page, paper.write(), record);
    else if (!record.text.empty())
        paper.read(record.text);
    // Not while editing: a swipe across the field would leaf away from the words being written.
    if (!editing_) {
        leaf_by_finger(paper);
        board_switch(page, record);
    }
    if (!record.photo_id.empty() && !frame().empty())
        page.button(
            page.column, "bind_target", "放进这个相框",
            [this, photo = record.photo_id] {
                const auto result = collection_.bind_frame(frame(), photo);
                ui_.show_result(result);
                if (result.ok)  // the player stands before it
                    ui_.close_panel();
            },
            true);
}

void DiaryPage::open_menu(Button& more, const Record& record) {
    auto& menu = ui_.add(std::make_unique<PopCard>(
        PopCard::Look{.width = MENU_WIDTH, .margin = 6, .veil = Tokens::SHADOW.with_alpha(0.2f)}));
    menu.set_name("RecordMenu");
    menu.hang_from(more);
    // Remembered so that closed() can shut the menu together with the page.
    menu_ = &menu;
    PageKit kit(menu.column(), ui_.buttons);
    menu.column().set_gap(0);
    const auto row = [&](const char* id, const char* icon, const char* words, Color color,
                         PageKit::Action action) {
        auto& button = menu.column().make<Button>(id);
        button.set_flat(true);
        button.set_min_size({0, 52});
        auto& line = button.make<Row>("Row");
        line.fill_parent({14, 0, 14, 0});
        // The row lies over the whole button and has to let touches through, or the button would
        // not be pressed.
        line.set_pointer_mode(PointerMode::IGNORE);
        auto& text = kit.text(line, words, Tokens::TYPE.body, color);
        text.set_stretch(1, 0);
        text.set_fit(Fit::FILL, Fit::CENTER);
        auto& sign = line.make<PictureBox>("Icon", PageKit::icon(icon));
        sign.set_color(color);
        sign.set_min_size({22, 22});
        sign.set_fit(Fit::END, Fit::CENTER);
        button.pressed.connect([&menu, action = std::move(action)] {
            // The menu goes first, since the action may refresh the page or raise a question of
            // its own.
            menu.close();
            action();
        });
        kit.keep(id, button);
    };
    row("record_edit", "pencil", record.text.empty() ? "写几个字" : "改这句话", Tokens::PANEL_INK,
        [this] {
            editing_ = true;
            ui_.refresh_page();
        });
    menu.column().make<ColorBox>("Rule", Tokens::PANEL_LINE).set_min_size({0, 1});
    row("record_delete", "trash", "删掉", Tokens::PANEL_DANGER,
        [this, id = record.id] { ask_delete(id); });
}

void DiaryPage::board_switch(PageSpace& page, const Record& record) {
    // No switch without a board, nor for a record with neither photo nor words, which pin would
    // refuse.
    auto* board = gameplay_.modules->first_below<CorkBoard>();
    if (!board || CorkBoard::kind_of(record) == CorkBoard::Kind::NONE)
        return;
    auto& choice = page.column.make<Column>("Board");
    SwitchRow& row = page.toggle(choice, "BoardPin", "放到纸卡板上", board->is_pinned(record.id));
    row.toggled.connect([this, board, record](bool on) {
        const auto result = board->pin(record.id, on);
        if (result.ok)
            return;
        // Full means that pinned records hold all places of the kind; cards that hang merely for
        // being new do not count.
        if (result.code != "board_full")
            return ui_.show_result(result);
        const bool photo = CorkBoard::kind_of(record) == CorkBoard::Kind::PHOTO;
        ui_.toast(
            format("纸卡板上的%s位置都选满了，先在别的记录里取下一张。", photo ? "照片" : "便条"));
        // The switch has moved although nothing was pinned; building the page anew sets it from
        // is_pinned again.
        ui_.refresh_page();
    });
    page.keep("board_pin", row);
    page.text(choice, "打开的一直挂着；没选满的位置挂最新的。", Tokens::TYPE.caption,
              Tokens::PANEL_INK3);
}

void DiaryPage::editor(PageSpace& page, TextArea& field, const Record& record) {
    draft_->write_in(field, record.text);
    const auto leave = [this](const std::string& id) {
        // Cleared before select, which opens the draft again and asks whether it was begun: words
        // still kept there would put the page straight back into editing.
        draft_->clear();
        select(id);
        ui_.refresh_page();
    };
    page.round_button(page.foot, "record_edit_cancel", "close",
                      [leave, id = record.id] { leave(id); })
        .set_tooltip("不改了");
    DiaryPaper::tell_length(page.foot, field);
    const auto save = [this, leave, &field, id = record.id] {
        const auto result = collection_.update_entry(id, field.text());
        // After a failure the field and the draft stay as they are, so the player can try once
        // more.
        if (!result.ok)
            return ui_.show_result(result);
        // The id from the result, not the old one: a lone photo that gets its first words becomes
        // a record with another id, and selecting the old id would drop back to the list.
        leave(result.id);
    };
    page.round_button(page.foot, "record_edit_save", "check", save, true).set_tooltip("就这样");
    field.take_focus();
}

PrintedPhoto::Source DiaryPage::photo_of(const Record& record) const {
    // The loaders below capture the service and a copy of the photo's id, so they need neither the
    // page nor the record once they run.
    CollectionService& service = collection_;
    // load gives the small picture; sharpen later brings one fine enough for the pixels that the
    // print covers.
    return {.upright = service.upright(record.photo_id),
            .load =
                [&service, id = record.photo_id] {
                    return service.texture(id, CollectionService::Size::THUMB,
                                           CollectionService::Where::ROOM);
                },
            .sharpen = [&service, id = record.photo_id](
                           Vec2 pixels, auto done) { service.texture_later(id, pixels, done); }};
}

void DiaryPage::ask_delete(const std::string& id) {
    const Question::Words what{.question = "删掉这条记录？照片也会一起删掉，相框里的展示也会清空。",
                               .yes = "删掉",
                               .warns = true};
    ui_.ask(what, [this, id] {
        const auto result = collection_.delete_entry(id);
        if (!result.ok)
            return ui_.show_result(result);
        // Has to happen while draft_ still belongs to the deleted record. open replaces the
        // selection and drops draft_, after which its words could no longer be cleared from here.
        draft_->clear();
        open("");
    });
}
