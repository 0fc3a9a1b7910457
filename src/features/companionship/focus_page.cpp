/*
 * Draws either the list of the player's focus timers or an editor for one of them. editing_
 * decides which: with an empty id the list shows, otherwise the editor, whose controls change that
 * copy until save() puts it into the stored timers. Opened as focus_now, the page starts in the
 * editor with the current timer, and saving during a focus hour also passes the changes on to that
 * hour. take_up() has to run before the editor is built, because it creates the name draft that
 * editor() and save() use without a check.
 */
#include "features/companionship/focus_page.h"

#include <algorithm>

#include "features/companionship/companion_session.h"
#include "features/companionship/focus_hud.h"
#include "features/household/household.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/canvas/picture_box.h"
#include "platform/canvas/text_field.h"
#include "ui/sliding_tabs.h"

namespace {

using How = FocusTimer::How;

constexpr int LONGEST_NAME = 12;
constexpr const char* NO_NAME = "计时";
// OTHERS_SEEN is the opacity of tiles that are not chosen and of sound sliders that the timer does
// not hold.
constexpr float KIND_ICON = 34, OTHERS_SEEN = 0.45f;
// LEVEL_USUAL is only where the slider of a sound without a level stands. It enters the mix when
// the player moves the slider, not before.
constexpr double LEVEL_STEP = 0.05, LEVEL_USUAL = 0.5;

// Keeps the order of the rows, so the index that a tab reports is also the index into the table.
template <typename Words>
std::vector<std::string> words_of(const Words& rows) {
    std::vector<std::string> words;
    for (const focus_timers::Word& row : rows)
        words.emplace_back(row.word);
    return words;
}

// An unknown id gives 0, so the first tab looks chosen. The timer itself keeps its old value until
// the player picks a tab.
template <typename Words>
int place_of(const Words& rows, std::string_view id) {
    const auto* found =
        std::ranges::find_if(rows, [&](const focus_timers::Word& row) { return row.id == id; });
    return found == std::end(rows) ? 0 : static_cast<int>(found - std::begin(rows));
}

}  // namespace

FocusPage::FocusPage(Household& gameplay, WorldUi& ui)
    : gameplay_(gameplay), ui_(ui), live_(ui.page == "focus_now") {
    if (!live_)
        return;
    // A current id that is empty or no longer stored gives a timer without an id. The first of the
    // list stands in then; all() falls back to the built-in timers, so there is one.
    const FocusTimer now = focus_timers::find(focus_timers::current_id());
    take_up(now.id.empty() ? focus_timers::all().front() : now, false);
}

Page::Look FocusPage::look() const {
    return {.title = editing_.id.empty() ? "专注" : editing_.name,
            .tall = true,
            .tint = Tokens::SETTINGS_BG};
}

void FocusPage::build(PageSpace& page) {
    if (editing_.id.empty())
        list(page);
    else
        editor(page);
}

// The list.

void FocusPage::list(PageSpace& page) {
    Column& rows = page.list("Timers");
    for (const FocusTimer& timer : focus_timers::all())
        timer_row(page, rows, timer);
    // The new timer exists only in editing_ until it is saved, so going back leaves nothing in the
    // list.
    page.row(rows, "Add", "新的计时", [this] { edit(focus_timers::fresh(), true); });
}

void FocusPage::timer_row(PageSpace& page, Column& list, const FocusTimer& timer) {
    auto& row = list.make<Row>("Timer_" + timer.id);
    auto& play = row.make<ListButton>("Play");
    play.set_stretch(1, 0);
    play.set_min_size({0, 84});
    play.set_end_margin(0);
    play.inside.set_gap(Tokens::SPACE.sm);
    auto& kind = play.inside.make<PictureBox>("Kind", PageKit::icon("white/" + timer.icon));
    kind.set_min_size({KIND_ICON, KIND_ICON});
    kind.set_fit(Fit::CENTER, Fit::CENTER);
    auto& lines = play.inside.make<Column>("Lines");
    lines.set_stretch(1, 0);
    lines.set_fit(Fit::FILL, Fit::CENTER);
    lines.set_gap(2);
    Label& name = page.text(lines, timer.name);
    name.set_max_lines(1);
    name.set_ellipsis(true);
    page.text(lines, timer.summary(), Tokens::TYPE.secondary, Tokens::PANEL_INK2);
    page.text(lines, timer.crow_line(), Tokens::TYPE.caption, Tokens::PANEL_INK3);
    auto& start_icon = play.inside.make<PictureBox>("Start", PageKit::icon("white/play"));
    start_icon.set_min_size({28, 28});
    start_icon.set_fit(Fit::CENTER, Fit::CENTER);
    // The handlers of this row hold copies of the timer, because list() walks over a temporary
    // vector that is gone by the time the player presses.
    play.pressed.connect([this, timer] { start(timer); });
    page.keep("play_" + timer.id, play);
    Button& change = page.icon_button(row, "edit_" + timer.id, "white/edit", 20,
                                      [this, timer] { edit(timer, false); });
    change.set_min_size({44, 44});
    change.set_opacity(0.7f);
}

void FocusPage::take_up(const FocusTimer& timer, bool is_new) {
    editing_ = timer;
    new_ = is_new;
    given_name_ = is_new ? "" : timer.name;  // nobody has to delete 新的计时 first
    // New timers share one key. Their ids are made afresh at each press, so a key with the id in
    // it would not lead back to a name that was begun earlier.
    name_.emplace(is_new ? "timer.new" : "timer." + timer.id);
    // Words that the draft already holds replace the stored name at once, so the title and a save
    // without further typing use them too.
    if (name_->begun())
        give_name(name_->words());
}

void FocusPage::edit(const FocusTimer& timer, bool is_new) {
    take_up(timer, is_new);
    ui_.turn_page(1);
}

// A name with nothing left after trimming becomes 计时, so the title, the placeholder and the saved
// timer have something to show.
void FocusPage::give_name(std::string_view typed) {
    const std::string_view name = trim_typed(typed);
    editing_.name = name.empty() ? NO_NAME : name;
}

void FocusPage::start(const FocusTimer& timer) {
    Household& gameplay = gameplay_;
    ui_.close_panel();  // the room is free again
    gameplay.companion_session->hud->begin(timer);
}

// One of them.

void FocusPage::back() {
    // The live page opened straight in the editor, so leaving it closes the panel instead of
    // turning to the list.
    if (live_) {
        ui_.close_panel();
        return;
    }
    // The empty id makes build() draw the list. Other unsaved changes are lost here, but the name
    // draft is not cleared; only saving and deleting do that.
    editing_ = {};
    ui_.turn_page(-1);
}

void FocusPage::save() {
    // This must be read before put(), which overwrites the stored mix that it is compared with.
    const bool same_sounds = focus_timers::find(editing_.id).mix == editing_.mix;
    if (!focus_timers::put(editing_)) {
        ui_.toast("没有保存成功，请再试一次。");
        if (!live_)
            return;  // the running hour changes all the same
    }
    name_->clear();
    if (live_ && gameplay_.in_focus()) {
        focus_timers::use_plan(gameplay_, editing_);
        gameplay_.companion_session->hud->read_timer();
        gameplay_.companion_session->change_mode(editing_.mode);
        if (!same_sounds)  // or what the player has moved since would leap back
            focus_timers::apply_mix(gameplay_, editing_.mix);
        ui_.close_panel();
        return;
    }
    editing_ = {};
    ui_.turn_page(-1);
}

// Stores the choice first and then rebuilds the page, since a choice can add or remove what stands
// below: counting up, for example, takes the minutes away.
template <typename Chosen>
void FocusPage::words(PageSpace& page, const char* name, const std::vector<std::string>& all,
                      int chosen, Chosen choose) {
    SlidingTabs& tabs = page.tabs(all, chosen);
    tabs.set_name(name);
    tabs.chosen.connect([this, choose](int index) {
        choose(index);
        ui_.refresh_page();
    });
}

void FocusPage::editor(PageSpace& page) {
    page.add_back("focus_back", [this] { back(); });
    // Runs once for each button, delete before save, so that both stand ahead of the close button.
    // Without a close button they stay where they were added.
    const auto before_close = [&page](Button& button) {
        if (const Node* close = page.header.find("close"))
            page.header.move_child(button, close->place());
    };
    // The last timer cannot be deleted: with an empty list all() would bring the built-in ones
    // back. A new timer is not stored yet, and the live one belongs to the current hour.
    if (!new_ && !live_ && focus_timers::all().size() > 1) {
        Button& away = page.button(page.header, "focus_delete", "删掉", [this] {
            // The id is needed before back(), which empties editing_.
            focus_timers::remove(editing_.id);
            name_->clear();
            back();
        });
        away.set_flat(true);
        away.set_text_color(Tokens::PANEL_DANGER);
        away.set_min_size({58, 44});  // it does not ask: nobody may hit it beside 保存
        before_close(away);
    }
    before_close(page.button(page.header, "focus_save", "保存", [this] { save(); }, true));

    page.section("类别");
    kinds(page);
    page.section("名字");
    auto& name = page.column.make<TextField>("Name");
    name.set_min_size({0, 48});
    name.set_max_length(LONGEST_NAME);
    // Shows the name that a save would store while the field is empty: 新的计时 for a new timer that
    // was not touched, 计时 once something was typed and deleted again.
    name.set_placeholder(editing_.name);
    name_->write_in(name, given_name_);
    // Changes the title and the placeholder in place, because rebuilding the page would replace
    // the field during typing. The title is checked first, as it is not owned here.
    name.changed.connect([this, &name, title = Ref(&page.title)](const std::string& text) {
        give_name(text);
        name.set_placeholder(editing_.name);
        if (title)
            title->set_text(editing_.name);
    });

    page.section("怎么计时");
    // The index is cast to How and back, so the rows of HOW must stand in the order of the enum.
    words(page, "How", words_of(focus_timers::HOW), static_cast<int>(editing_.how),
          [this](int index) { editing_.how = static_cast<How>(index); });
    // Minutes that do not apply are only hidden. Their values stay in editing_ and return when the
    // player switches back.
    if (editing_.how != How::COUNTUP)
        minutes(page, "专心", editing_.focus_min, 5, 120, 5);
    if (editing_.how == How::POMODORO)
        minutes(page, "歇一会", editing_.rest_min, 1, 30, 1);

    page.section("这段时间乌鸦");
    // These labels are written out here, yet the index picks a row of CROW, so both must keep the
    // same order.
    words(page, "Crow", {"在大书上读书", "在窗台打盹"}, place_of(focus_timers::CROW, editing_.mode),
          [this](int index) { editing_.mode = focus_timers::CROW[index].id; });
    breath(page);
    sounds(page);
}

void FocusPage::kinds(PageSpace& page) {
    TileGrid& tiles = page.tiles(page.column);
    for (const focus_timers::Word& kind : focus_timers::KINDS) {
        Button& tile = page.tile(tiles,
                                 {.id = kind.id,
                                  .name = kind.word,
                                  .picture = PageKit::icon(std::string("white/") + kind.id)},
                                 [this, &kind] {
                                     // The id of a kind is also the name of its picture, which is
                                     // why it can be stored as the icon.
                                     editing_.icon = kind.id;
                                     ui_.refresh_page();
                                 });
        tile.set_opacity(editing_.icon == kind.id ? 1.0f : OTHERS_SEEN);
    }
}

// The slider writes straight into value, which must therefore outlive it; the callers pass fields
// of editing_. Only the label is renewed, so the slider stays in place during a drag.
void FocusPage::minutes(PageSpace& page, const char* title, int& value, int from, int to,
                        int step) {
    const auto words = [title](int now) { return format("%s  %d 分", title, now); };
    Label& line = page.text(page.column, words(value));
    auto& slider = page.column.make<Slider>(title);
    slider.set_min_size({0, 44});
    slider.set_range(from, to, step);
    slider.show_value(value);
    slider.changed.connect([&value, &line, words](double now) {
        value = static_cast<int>(now);
        line.set_text(words(value));
    });
}

void FocusPage::breath(PageSpace& page) {
    const FocusTimer::Breath now = editing_.breath_of();
    const auto change = [this, now](const char* key, const Json& value) {
        // Writes all three values, not just the changed one, so the first change turns defaults
        // into stored settings, and switching off keeps the kind and length for later.
        Json breath = Json::object({{"on", now.on}, {"kind", now.kind}, {"amount", now.amount}});
        breath.set(key, value);
        // Without an amount breath_of() picks the default of the new kind. Otherwise 3 minutes of
        // box would turn into 3 rounds of sigh, since 3 is a valid length for both.
        if (key == std::string_view("kind"))
            breath.erase("amount");  // each kind begins with its own
        editing_.breath = breath;
        ui_.refresh_page();
    };
    page.section("开始前先一起呼吸");
    page.toggle(page.column, "Breathe", now.on ? "开着 · 做完接着开始" : "关着", now.on)
        .toggled.connect([change](bool on) { change("on", on); });
    if (!now.on)
        return;
    words(page, "BreathKind", words_of(focus_timers::BREATHS),
          place_of(focus_timers::BREATHS, now.kind),
          [change](int index) { change("kind", focus_timers::BREATHS[index].id); });
    const std::vector<int>& lengths = focus_timers::breath_lengths(now.kind);
    std::vector<std::string> texts;
    for (const int length : lengths)
        texts.push_back(format(focus_timers::in_rounds(now.kind) ? "%d 轮" : "%d 分钟", length));
    // breath_of() only gives an amount from this same list, so the search finds it.
    words(page, "BreathLength", texts,
          static_cast<int>(std::ranges::find(lengths, now.amount) - lengths.begin()),
          [change, &lengths](int index) { change("amount", lengths[index]); });
}

void FocusPage::sounds(PageSpace& page) {
    page.section("声音 · 不动就跟着天气");
    for (const focus_timers::Word& layer : focus_timers::LAYERS) {
        // Looks the layer up again at each use, because adding or erasing another layer can
        // invalidate an iterator that was kept. A layer missing from the mix follows the weather.
        const auto level_of = [this, &layer] {
            return std::ranges::find(editing_.mix, layer.id,
                                     &std::pair<std::string, double>::first);
        };
        const bool held = level_of() != editing_.mix.end();
        auto& row = page.column.make<Row>(layer.id);
        row.set_gap(Tokens::SPACE.md);
        Label& name = page.text(row, layer.word);
        name.set_min_size({40, 0});
        name.set_fit(Fit::FILL, Fit::CENTER);
        auto& slider = row.make<Slider>("Level");
        slider.set_stretch(1, 0);
        slider.set_min_size({0, 44});
        slider.set_range(0.0, 1.0, LEVEL_STEP);
        slider.show_value(held ? level_of()->second : LEVEL_USUAL);
        slider.set_opacity(held ? 1.0f : OTHERS_SEEN);
        Button& follow = page.button(row, std::string("follow_") + layer.id,
                                     held ? "回到天气" : "跟着天气", [this, level_of] {
                                         // The button is disabled while the layer is not held, so
                                         // there is an entry to erase.
                                         editing_.mix.erase(level_of());
                                         ui_.refresh_page();
                                     });
        follow.set_flat(true);
        follow.set_disabled(!held);
        slider.changed.connect([this, &layer, &slider, &follow, level_of](double now) {
            if (const auto level = level_of(); level != editing_.mix.end()) {
                level->second = now;
                return;
            }
            // The first move takes the layer over from the weather. The row is changed by hand,
            // since a rebuilt page would replace the slider in the middle of the drag.
            editing_.mix.emplace_back(layer.id, now);
            slider.set_opacity(1.0f);
            follow.set_text("回到天气");
            follow.set_disabled(false);
        });
    }
}
