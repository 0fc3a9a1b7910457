#include "features/collection/diary_page.h"

#include <algorithm>
#include <functional>

#include "core/game_session.h"
#include "features/collection/cork_board.h"
#include "features/collection/photo_import_queue.h"
#include "features/collection/photo_picking.h"
#include "features/collection/printed_photo.h"
#include "features/gameplay/gameplay.h"
#include "features/room_set/tin_box.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/canvas/text_field.h"
#include "platform/device/clock.h"

namespace {

constexpr float TIME_WIDTH = 44, WORDS_SIZE = 18.5f;
constexpr int CARD_LINES = 4;
constexpr PrintedPhoto::Look LARGE{
    .widest = 540, .wide = {1.0f, 0.75f}, .upright = {0.84f, 1.12f}, .rim = 7, .ink = 0.4f};
constexpr const char* WEEKDAYS[]{"星期日", "星期一", "星期二", "星期三",
                                 "星期四", "星期五", "星期六"};

DateTime local(const GameSession& session, std::int64_t at) {
    return date_time(static_cast<double>(at), session.clock.local_datetime().utc_offset_minutes);
}

std::string month_day(const DateTime& date) {
    return format("%d月%d日", date.month, date.day);
}

int weekday(std::int64_t at, int zone_minutes) {
    const std::int64_t days = (at + zone_minutes * 60) / 86400;
    return static_cast<int>((days + 4) % 7);  // the first of 1970 was a Thursday
}

// Its content fills it; a touch anywhere on that presses it.
class WideButton final : public Button {
public:
    WideButton() : content(&make<Column>("Content")) {
        set_style(StyleBox{});
        StyleBox pressed_look;
        pressed_look.fill = Tokens::PANEL_INK.with_alpha(0.05f);
        set_style(ControlState::PRESSED, pressed_look.set_radius(12));
        content->set_pointer_mode(PointerMode::IGNORE);
    }
    Column* content;

protected:
    [[nodiscard]] Vec2 measure(float width) const override { return content->natural_size(width); }
    void arrange() override { place_child(*content, {{}, size()}); }
};

}  // namespace

DiaryPage::DiaryPage(Gameplay& gameplay, WorldUi& ui)
    : gameplay_(gameplay), ui_(ui), collection_(*gameplay.collection) {
    if (ui.frame_target.starts_with(RECORD))
        selected_ = ui.frame_target.substr(RECORD.size());
}

Page::Look DiaryPage::look() const {
    return {.whole_screen = true, .tint = Tokens::LOG_BG};
}

void DiaryPage::closed() {
    if (gameplay_.tin)
        gameplay_.tin->shut();
}

std::string DiaryPage::frame() const {
    return ui_.frame_target.starts_with(RECORD) ? "" : ui_.frame_target;
}

void DiaryPage::open(const std::string& id) {
    const int way = id.empty() ? -1 : 1;
    selected_ = id;
    editing_ = menu_open_ = false;
    ui_.turn_page(way);
}

void DiaryPage::build(PageSpace& page) {
    const std::vector<Record> records = collection_.records();
    const auto selected = std::ranges::find(records, selected_, &Record::id);
    if (selected != records.end()) {
        page.add_back("record_back", [this] { open(""); });
        show_record(page, *selected);
        return;
    }
    selected_.clear();
    page.icon_button(page.header, "timeline_add", "plus", 22, [this] { ui_.open_panel("record"); });
    page.header.move_child(*page.header.children().back(), page.header.children().size() - 2);
    pending_imports(page);
    const Json& framed = gameplay_.session->view("collection")["frame_bindings"];
    if (!frame().empty() && !framed[frame()].to_text().empty())
        page.button(page.column, "clear_frame", "从相框里取出照片", [this] {
            const auto result = collection_.bind_frame(frame(), "");
            if (!result.ok)
                return ui_.show_result(result);
            ui_.toast("照片取出来了。");
            ui_.refresh_page();
        });
    if (!CollectionService::records_enabled())
        tin(page);
    days(page);
}

// Without the diary, the photos themselves lie there.
void DiaryPage::tin(PageSpace& page) {
    const Json& wallet = gameplay_.session->view("wallet");
    page.text(
        page.column,
        format("%lld 颗花生　·　%lld 滴金雨滴", static_cast<long long>(wallet["peanuts"].to_int()),
               static_cast<long long>(wallet["golden_drops"].to_int())),
        Tokens::TYPE.secondary, Tokens::PANEL_INK2);
    std::vector<std::pair<std::int64_t, std::string>> photos;
    for (const auto& [id, photo] : gameplay_.session->view("collection")["photos"].entries())
        photos.emplace_back(photo["added_at"].to_int(), id);
    std::ranges::sort(photos);
    const std::size_t older = photos.size() - std::min<std::size_t>(photos.size(), TinCards::MOST);
    std::vector<TinCards::Photo> shown;
    for (std::size_t i = older; i < photos.size(); ++i)
        shown.push_back(
            {photos[i].second, collection_.texture(photos[i].second, CollectionService::Size::THUMB,
                                                   CollectionService::Where::ROOM)});
    page.column.make<TinCards>("TinCards", shown, static_cast<int>(older), lying_);
    page.button(
        page.column, "import_photo", "收进一张照片", [this] { gameplay_.photos->pick_photo(); },
        true);
    page.text(page.column, "照片只留在这台设备，不分析或上传。", Tokens::TYPE.caption,
              Tokens::PANEL_INK3);
}

void DiaryPage::pending_imports(PageSpace& page) {
    PhotoImportQueue& queue = *gameplay_.photos->queue;
    for (const PhotoImportQueue::Item& item : queue.pending()) {
        page.text(page.column, "有一张照片还没收好。");
        auto& row = page.column.make<Row>("Pending");
        row.set_gap(Tokens::SPACE.md);
        page.button(
            row, "retry_" + item.id, "重试收好",
            [this, &queue, id = item.id] {
                queue.retry(id, [this](const auto& result) { ui_.show_result(result); });
            },
            true);
        page.button(row, "", "不收这张", [this, &queue, id = item.id] {
            ui_.ask("放下这张尚未收好的照片？原相册里的照片不会改变。", [this, &queue, id] {
                if (queue.discard(id))
                    ui_.refresh_page();
                else
                    ui_.toast("这次没有完成，请再试一次。");
            });
        });
    }
}

void DiaryPage::days(PageSpace& page) {
    const std::vector<CollectionService::Day> all = collection_.records_by_date();
    if (all.empty()) {
        auto& line = page.text(page.column, "还没有记录。点右上角的 ＋ 记下第一条。",
                               Tokens::TYPE.secondary, Tokens::PANEL_INK2);
        line.set_align(Align::CENTER, Align::CENTER);
        line.set_min_size({0, 220});
        return;
    }
    const std::int64_t now = gameplay_.session->clock.now_unix();
    const std::string today = collection_.date_of(now),
                      yesterday = collection_.date_of(now - 86400);
    for (const CollectionService::Day& day : all) {
        const std::string title = day.date == today ? "今天"
                                  : day.date == yesterday
                                      ? "昨天"
                                      : month_day(local(*gameplay_.session, day.records[0].at));
        page.section(title);
        for (const Record& record : day.records)
            card(page, page.column, record);
    }
}

void DiaryPage::card(PageSpace& page, Node& list, const Record& record) {
    auto& button = list.make<WideButton>("Record");
    page.keep("record_" + record.id, button);
    button.pressed.connect([this, id = record.id] { open(id); });
    auto& row = button.content->make<Row>("Row");
    const DateTime at = local(*gameplay_.session, record.at);
    auto& time = page.text(row, format("%02d:%02d", at.hour, at.minute), Tokens::TYPE.caption,
                           Tokens::PANEL_INK3);
    time.set_wrap(false);
    time.set_min_size({TIME_WIDTH, 0});
    time.set_fit(Fit::START, Fit::START);
    auto& content = row.make<Column>("Kept");
    content.set_stretch(1, 0);
    content.set_gap(13);
    if (!record.photo_id.empty())
        content.make<PrintedPhoto>(
            "Photo",
            collection_.texture(record.photo_id, CollectionService::Size::THUMB,
                                CollectionService::Where::ROOM),
            PrintedPhoto::Look{}, std::hash<std::string>()(record.photo_id));
    if (!record.text.empty()) {
        auto& words = page.text(content, record.text, WORDS_SIZE);
        words.set_max_lines(CARD_LINES);
        words.set_ellipsis(true);
    }
}

// --- One record ---

void DiaryPage::show_record(PageSpace& page, const Record& record) {
    page.icon_button(page.header, "record_more", "more", 22, [this] {
        menu_open_ = !menu_open_;
        ui_.refresh_page();
    });
    page.header.move_child(*page.header.children().back(), page.header.children().size() - 2);
    if (menu_open_) {
        Column& menu = page.list("RecordMenu");
        page.row(menu, "record_edit", "改这句话", [this, text = record.text] {
            draft_ = text;
            editing_ = true;
            menu_open_ = false;
            ui_.refresh_page();
        });
        page.row(menu, "record_delete", "删掉", [this, id = record.id] { ask_delete(id); });
    }
    const DateTime at = local(*gameplay_.session, record.at);
    const int zone = gameplay_.session->clock.local_datetime().utc_offset_minutes;
    page.text(page.column,
              month_day(at) + "  " + WEEKDAYS[weekday(record.at, zone)] +
                  format("  %02d:%02d", at.hour, at.minute),
              Tokens::TYPE.caption, Tokens::PANEL_INK2);
    if (!record.photo_id.empty())
        page.column.make<PrintedPhoto>(
            "Photo",
            collection_.texture(record.photo_id, CollectionService::Size::FULL,
                                CollectionService::Where::ROOM),
            LARGE, std::hash<std::string>()(record.photo_id));
    if (editing_)
        editor(page, record);
    else if (!record.text.empty())
        page.text(page.column, record.text, WORDS_SIZE).set_line_spacing(6);
    if (!editing_)
        board_switch(page, record);
    if (!record.photo_id.empty() && !frame().empty())
        page.button(
            page.column, "bind_target", "放进这个相框",
            [this, photo = record.photo_id] {
                ui_.show_result(collection_.bind_frame(frame(), photo));
            },
            true);
}

void DiaryPage::board_switch(PageSpace& page, const Record& record) {
    auto* board = gameplay_.first_below<CorkBoard>();
    if (!board || CorkBoard::kind_of(record) == CorkBoard::Kind::NONE)
        return;
    page.toggle(page.column, "BoardSwitch", "放到纸卡板上", board->is_pinned(record.id))
        .toggled.connect([this, board, id = record.id](bool on) {
            if (const auto result = board->pin(id, on); !result.ok)
                ui_.show_result(result);
        });
}

void DiaryPage::editor(PageSpace& page, const Record& record) {
    auto& field = page.column.make<TextArea>("RecordEdit");
    field.set_text(draft_);
    field.set_max_length(static_cast<int>(CollectionService::LONGEST_TEXT));
    field.set_min_size({0, 120});
    field.set_font_size(WORDS_SIZE);
    field.changed.connect([this](const std::string& text) { draft_ = text; });
    auto& actions = page.column.make<Row>("Actions");
    actions.set_align(Align::END);
    page.icon_button(actions, "record_edit_cancel", "close", 24, [this] {
        editing_ = false;
        ui_.refresh_page();
    });
    page.icon_button(actions, "record_edit_save", "check", 24, [this, id = record.id] {
        const auto result = collection_.update_entry(id, draft_);
        if (!result.ok)
            return ui_.show_result(result);
        selected_ = result.id;
        editing_ = false;
        ui_.refresh_page();
    });
    field.take_focus();
}

void DiaryPage::ask_delete(const std::string& id) {
    menu_open_ = false;
    ui_.refresh_page();
    ui_.ask("删掉这条记录？照片也会一起删掉，相框里的展示也会清空。", [this, id] {
        const auto result = collection_.delete_entry(id);
        if (!result.ok)
            return ui_.show_result(result);
        open("");
    });
}
