/*
 * Builds a panel of sliders and buttons over the room that turns the settings of a Lens. The
 * values live in the lens: controls write to it, and `refresh` reads everything back into sliders,
 * labels and button texts, then lays the panel out again. Refreshing follows the lens's signal,
 * the panel's own actions and a slow timer. Three pages share one scroll area, with one of them
 * visible at a time.
 */
#include "sky/look_panel.h"

#include "platform/base/text.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "platform/canvas/slider.h"
#include "platform/tree/scene_tree.h"
#include "sky/atmosphere.h"
#include "ui/tokens.h"
#include "ui/touch_scroll.h"

namespace {

using enum Lens::Part;

constexpr int LAYER = 12;  // above the room's buttons, below what is being placed
constexpr float NARROWEST = 380, WIDEST = 520, WIDTH_SHARE = 0.3f, EDGE_SHARE = 0.02f;
constexpr float TOP = 90, TOP_SHARE = 0.1f, BOTTOM = 16;
constexpr float GAP = 6, BUTTON_HIGH = 46, LINE_HIGH = 44, NAME_WIDE = 96, VALUE_WIDE = 58;
constexpr Color GROUND{0.95f, 0.96f, 0.9f, 0.9f}, INK{0.2f, 0.25f, 0.2f}, FAINT{0.3f, 0.34f, 0.3f};
constexpr double REFRESH_S = 5.0;

}  // namespace

LookPanel::LookPanel(Lens& lens) : CanvasLayer(LAYER), lens_(lens) {
    set_name("LookPanel");
}

void LookPanel::ready() {
    box_ = &make<Panel>("Box");
    box_->set_theme(Tokens::make_theme(*this));
    box_->set_visible(false);
    StyleBox ground;
    ground.fill = GROUND;
    ground.margin = Sides::wide_high(18, 14);
    box_->set_style(ground.set_radius(22));
    auto& column = box_->make<Column>("Column");
    column.set_gap(GAP);

    auto& tabs = column.make<Row>("Tabs");
    tabs.set_gap(GAP);
    constexpr const char* NAMES[]{"画面", "灯光", "相机"};
    // The part's number picks the name, the tab and, in `page`, the column, so the names have to
    // stand in the order of the enum.
    for (const auto part : {LOOK, LIGHT, CAMERA}) {
        const auto i = static_cast<std::size_t>(part);
        tabs_[i] = &button(tabs, NAMES[i], [this, part] { show_page(part); });
    }
    Button& close = button(tabs, "×", [this] { open(); });
    // Buttons made by `button` share the row's width; this one gives up its share and keeps to its
    // minimum.
    close.set_stretch(0, 0);
    close.set_min_size({56, BUTTON_HIGH});

    scroll_ = &column.make<TouchScroll>("Scroll");
    scroll_->set_stretch(0, 1);
    auto& pages = scroll_->make<Column>("Pages");
    pages.set_gap(GAP);
    auto& presets = pages.make<Row>("Presets");
    presets.set_gap(GAP);
    button(presets, "套用预设", [this] { lens_.apply_preset(); });
    button(presets, "存为预设", [this] { lens_.keep_preset(); });
    for (Column*& each : pages_) {
        each = &pages.make<Column>("Page");
        each->set_gap(GAP);
    }
    build_look(page(LOOK));
    build_light(page(LIGHT));
    build_camera(page(CAMERA));
    readout_ = &note(pages, 15);

    lens_.changed.connect(this, &LookPanel::refresh);
    tree()->resized.connect(this, &LookPanel::lay_out);
    // The hour and the light move on by themselves, so an open panel has to catch up now and then.
    // During a preview the hour is held by the player's choice.
    every(REFRESH_S, [this] {
        if (box_->visible() && !lens_.previewing())
            refresh();
    });
    // Ends in `refresh`, which touches nearly every control, so it must wait until all three pages
    // and the readout are built.
    show_page(LOOK);
}

Column& LookPanel::page(Lens::Part part) {
    return *pages_[static_cast<std::size_t>(part)];
}

Button& LookPanel::button(Node& parent, const char* words, std::function<void()> act) {
    auto& made = parent.make<Button>("Button", words);
    made.set_min_size({0, BUTTON_HIGH});
    made.set_font_size(19);
    made.set_text_color(INK);
    made.set_stretch(1, 0);
    made.pressed.connect(this, std::move(act));
    return made;
}

Label& LookPanel::note(Node& parent, float size) {
    auto& label = parent.make<Label>("Note");
    label.set_font_size(size);
    label.set_color(FAINT);
    label.set_wrap(true);
    return label;
}

// Makes one line of name, slider and value. The value starts empty and is filled by `refresh`. The
// range is cut into 200 steps, so the day's 24 hours move by 0.12 h, a little over seven minutes.
std::pair<Slider*, Label*> LookPanel::slider(Node& parent, const char* key, const char* name,
                                             float from, float to) {
    constexpr int STEPS = 200;
    auto& row = parent.make<Row>("Line");
    row.set_gap(GAP);
    const auto words = [&row](const char* text, float size, float wide, Align align) -> Label& {
        auto& label = row.make<Label>("Words", text);
        label.set_font_size(size);
        label.set_color(INK);
        label.set_wrap(false);
        label.set_align(align);
        label.set_min_size({wide, 0});
        label.set_fit(Fit::FILL, Fit::CENTER);
        return label;
    };
    words(name, 19, NAME_WIDE, Align::START);
    auto& dial = row.make<Slider>(key);
    dial.set_min_size({0, LINE_HIGH});
    dial.set_stretch(1, 0);
    dial.set_range(from, to, (to - from) / STEPS);
    return {&dial, &words("", 17, VALUE_WIDE, Align::END)};
}

// The callbacks and `lines_` keep the address of each dial, so the list from `Lens::dials` has to
// outlive the panel.
void LookPanel::add_dials(Column& page, Lens::Part part) {
    for (const Lens::Dial& dial : Lens::dials()) {
        if (dial.part != part)
            continue;
        const auto [line, value] = slider(page, dial.key, dial.name, dial.from, dial.to);
        // Each movement of the slider takes effect at once, but saving waits until it is let go.
        line->changed.connect(this, [this, &dial](double now) {
            lens_.set(dial, static_cast<float>(now));
            refresh();
        });
        line->released.connect(this, [this] { lens_.save(); });
        lines_.push_back({&dial, line, value});
    }
}

void LookPanel::build_look(Column& page) {
    auto& row = page.make<Row>("Row");
    row.set_gap(GAP);
    on_ = &button(row, "", [this] { lens_.put_on(!lens_.on()); });
    button(row, "恢复默认", [this] { lens_.reset(LOOK); });
    graphic_ = &button(page, "", [this] {
        // The amount is a number, not a switch, so anything above one half counts as on and goes
        // to 0, the rest to 1.
        if (Atmosphere* sky = lens_.sky())
            sky->set_graphic(sky->graphic() > 0.5f ? 0.0f : 1.0f);
        refresh();
    });
    add_dials(page, LOOK);
}

void LookPanel::build_light(Column& page) {
    auto& row = page.make<Row>("Row");
    row.set_gap(GAP);
    button(row, "套用灯光 v2", [this] { lens_.light_ready_made(); });
    button(row, "恢复现在", [this] { lens_.reset(LIGHT); });
    add_dials(page, LIGHT);
    note(page, 16).set_text("倍数都乘在当前时段/天气的灯光上；吊灯用墙上开关。");
}

void LookPanel::build_camera(Column& page) {
    auto& row = page.make<Row>("Row");
    row.set_gap(GAP);
    watch_ = &button(row, "看窗", [this] {
        if (WindowView* window = lens_.window())
            window->on() ? window->end() : window->begin();
    });
    button(row, "相机复位", [this] { lens_.reset(CAMERA); });
    // The texts are chosen in `refresh`; the pointer kept here requires the choices to stay where
    // they are, like the dials.
    for (const Lens::Choice& choice : Lens::choices())
        choices_.emplace_back(&choice,
                              &button(page, choice.off, [this, &choice] { lens_.flip(choice); }));
    add_dials(page, CAMERA);
    // The hour is no dial of the lens, so it has its own fields and is not in `lines_`.
    std::tie(hour_, hour_value_) = slider(page, "sun_hour", "一天里", 0, 24);
    hour_->changed.connect(this, [this](double hour) {
        lens_.show_hour(hour);
        refresh();
    });
    add_hours(page);
    auto& day = page.make<Row>("Row");
    day.set_gap(GAP);
    button(day, "换一天", [this] { lens_.show_another_day(); });
    button(day, "回到现在", [this] { lens_.show_now(); });
    day_ = &note(page, 16);
    note(page, 16).set_text(
        "看窗时：单指拖动绕着鸦转，双指捏合远近，双指一起拖动移画面。"
        "电脑上：左键转、右键移、滚轮远近。");
}

// Under the slider's line, each hour where it lies.
void LookPanel::add_hours(Column& page) {
    constexpr float HIGH = 20, SIZE = 13, WIDE = 48;
    auto& strip = page.make<Control>("Hours");
    strip.set_pointer_mode(PointerMode::IGNORE);
    strip.set_min_size({0, HIGH});
    std::vector<Label*> marks;
    for (int hour = 0; hour <= 24; hour += 6) {
        auto& mark = strip.make<Label>("Hour", format("%d:00", hour));
        mark.set_font_size(SIZE);
        mark.set_color(FAINT);
        mark.set_wrap(false);
        mark.set_align(Align::CENTER);
        marks.push_back(&mark);
    }
    // The knob's centre travels from half a knob inside the left end to half a knob inside the
    // right, and the marks must follow that, not the full width. For a slider at 102, 300 wide
    // with a knob of 20, `way` is 280 and `from` 88; 12:00 then starts at 228 and is centred on
    // 252, the slider's middle.
    hour_->resized.connect(this, [this, marks] {
        const float knob = hour_->theme().slider.knob, way = hour_->size().x - knob;
        const float from = hour_->rect().position.x + knob * 0.5f - WIDE * 0.5f;
        for (std::size_t i = 0; i < marks.size(); ++i) {
            const float share = static_cast<float>(i) / static_cast<float>(marks.size() - 1);
            marks[i]->set_rect({{from + way * share, 0}, {WIDE, HIGH}});
        }
    });
}

// Opens and closes alike; the × button calls it too.
void LookPanel::open() {
    box_->set_visible(!box_->visible());
    // The window's own part joins later than the sky.
    if (WindowView* window = lens_.window(); window && watch_) {
        // Disconnecting first keeps a single connection however often the panel is opened.
        window->watching_changed.disconnect(this);
        window->watching_changed.connect(this, [this](bool) { refresh(); });
    }
    refresh();
}

void LookPanel::show_page(Lens::Part part) {
    for (std::size_t i = 0; i < pages_.size(); ++i) {
        const bool shown = i == static_cast<std::size_t>(part);
        pages_[i]->set_visible(shown);
        tabs_[i]->set_opacity(shown ? 1.0f : 0.55f);
    }
    // The pages share one scroll area, so a new page would otherwise begin where the last was
    // left.
    scroll_->set_offset({});
    refresh();
}

// Sliders under the finger are left alone, so that the drag is not pulled back to the value read
// from the lens; their numbers still follow.
void LookPanel::refresh() {
    for (const Line& line : lines_) {
        const float value = lens_.value(*line.dial);
        if (!line.slider->held())
            line.slider->show_value(value);
        line.value->set_text(format(line.dial->part == CAMERA ? "%.0f" : "%.2f", value));
    }
    if (!hour_->held())
        hour_->show_value(lens_.hour());
    hour_value_->set_text(lens_.previewing() ? Lens::clock_words(lens_.hour()) : "现在");
    on_->set_text(lens_.on() ? "随拍 · 开" : "随拍 · 关（原画）");
    const Atmosphere* sky = lens_.sky();
    graphic_->set_text(sky && sky->graphic() > 0.5f ? "窗外点线面 · 开" : "窗外点线面 · 关");
    const WindowView* window = lens_.window();
    watch_->set_text(window && window->on() ? "回座" : "看窗");
    for (const auto& [choice, button] : choices_)
        button->set_text(lens_.chosen(*choice) ? choice->on : choice->off);
    day_->set_text(lens_.day_words());
    readout_->set_text(lens_.summary());
    // New words may wrap onto more lines or fewer and change the height needed.
    lay_out();
}

// As high as its page, and it scrolls where the screen is lower.
void LookPanel::lay_out() {
    // The width is 30 percent of the screen within its limits, but never more than fits between
    // the edges: 1280 gives 384, while 390 would give 380 and is cut to 374.4.
    const Vec2 view = room();
    const float edge = EDGE_SHARE * view.x,
                wide = std::min(std::clamp(WIDTH_SHARE * view.x, NARROWEST, WIDEST),
                                view.x - 2 * edge);
    const float top = std::max(TOP, TOP_SHARE * view.y);
    const float inner = wide - box_->style().margin.left - box_->style().margin.right;
    // Clears any minimum height, so that the scroll area's own size does not count towards `rest`.
    scroll_->set_min_size({});
    // What the box needs besides the scroll area: tabs, gaps and margins. Adding the content's
    // full height gives the size without scrolling. If that is more than the screen has below
    // `top`, the box stops 16 short of the bottom and the scroll area takes the loss.
    const float rest = box_->natural_size(wide).y - scroll_->natural_size(inner).y;
    const float needs = rest + scroll_->content()->natural_size(inner).y;
    box_->set_rect({{view.x - wide - edge, top}, {wide, std::min(needs, view.y - top - BOTTOM)}});
}
