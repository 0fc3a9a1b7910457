/*
 * Makes the parts of a page: each call creates a control under its parent, styles it and returns
 * it for further changes. Those that take an action connect it to the button's pressed signal and
 * pass the button to keep(), which files it by id in a map that the caller owns and that must
 * outlive the kit. Sections, tabs, cards and lists go straight into the kit's column. TileGrid
 * measures and places its cells with one shared walk, flow(), so that the height it asks for
 * matches the layout it makes.
 */
#include "ui/page_kit.h"

#include <algorithm>
#include <cmath>

#include "platform/canvas/picture_box.h"
#include "ui/sliding_tabs.h"

namespace {

constexpr float CARD_MARGIN = 16, ROW_HEIGHT = 46, SWITCH_HEIGHT = 52, BUTTON_HEIGHT = 52;
constexpr float SECTION_GAP = 10;
constexpr float ROUND = 48;
constexpr Vec2 TILE_GAPS{12, 14};

}  // namespace

Graphic PageKit::icon(std::string_view name) {
    return Icon::load("ui/icons/" + std::string(name));
}

// --- Words ---

Label& PageKit::text(Node& parent, std::string_view words, float size, Color color) {
    auto& label = parent.make<Label>("Text", words);
    label.set_font_size(size);
    label.set_color(color);
    label.set_wrap(true);
    return label;
}

Label& PageKit::heading(Node& parent, std::string_view words) {
    Label& label = text(parent, words);
    label.set_font(Tokens::bold_font());
    return label;
}

Row& PageKit::section(std::string_view words, std::string_view count) {
    auto& row = column.make<Row>("Section");
    row.set_gap(SECTION_GAP);
    // Neither the words nor the count may wrap: the rule is the one part that stretches, and it
    // takes the width they leave.
    text(row, words, Tokens::TYPE.caption, Tokens::PANEL_INK2).set_wrap(false);
    if (!count.empty())
        text(row, count, Tokens::TYPE.caption, Tokens::PANEL_INK3).set_wrap(false);
    auto& rule = row.make<ColorBox>("Rule", Tokens::PANEL_LINE);
    rule.set_min_size({0, 0.5f});
    rule.set_fit(Fit::FILL, Fit::CENTER);
    rule.set_stretch(1, 0);
    return row;
}

SlidingTabs& PageKit::tabs(const std::vector<std::string>& words, int chosen) {
    // The negative margin lets the tabs reach 16 points past the column on both sides.
    auto& wider = column.make<Margin>("Tabs", Sides::wide_high(-16, 0));
    return wider.make<SlidingTabs>("Words", words, chosen);
}

// --- Lists ---

Column& PageKit::card(std::string_view name) {
    auto& ground = column.make<Panel>(name);
    ground.set_style(Tokens::card(ground, Tokens::PANEL_TILE, Tokens::RADIUS.md, CARD_MARGIN));
    ground.set_pointer_mode(PointerMode::PASS);
    return ground.make<Column>("Rows");
}

Column& PageKit::list(std::string_view name) {
    auto& ground = column.make<Panel>(name);
    // No inner margin, unlike card(), so a lit row reaches the edges. ListButton fills a plain
    // rectangle, and the clip below, with the same radius as the ground, keeps its corners from
    // sticking out.
    ground.set_style(Tokens::card(ground, Tokens::PANEL_TILE, Tokens::RADIUS.md, 0));
    ground.set_pointer_mode(PointerMode::PASS);
    ground.set_clip(true, Tokens::RADIUS.md);
    return ground.make<Column>("Rows");
}

void PageKit::hairline(Column& list) {
    // A line belongs between two rows, so the first row gets none. This works only if the call
    // comes before the new row is made; afterwards the list would never be empty.
    if (list.children().empty())
        return;
    auto& inset = list.make<Margin>("Line", Sides::wide_high(CARD_MARGIN, 0));
    inset.make<ColorBox>("Rule", Tokens::PANEL_LINE.with_alpha(0.18f)).set_min_size({0, 0.5f});
}

ListButton& PageKit::row(Column& list, std::string_view id, std::string_view title, Action action,
                         std::string_view extra) {
    hairline(list);
    auto& button = list.make<ListButton>(id);
    button.set_min_size({0, ROW_HEIGHT});
    const auto stand = [](Label& label) { label.set_fit(Fit::FILL, Fit::CENTER); };
    Label& name = text(button.inside, title);
    // The title takes the spare width and may wrap, while the extra words and the arrow keep to
    // one line at the end.
    name.set_stretch(1, 0);
    stand(name);
    if (!extra.empty()) {
        Label& more = text(button.inside, extra, Tokens::TYPE.caption, Tokens::PANEL_INK3);
        more.set_wrap(false);
        stand(more);
    }
    Label& onward = text(button.inside, "›", Tokens::TYPE.body, Tokens::PANEL_INK3);
    onward.set_wrap(false);
    stand(onward);
    button.pressed.connect(std::move(action));
    keep(id, button);
    return button;
}

ListButton& PageKit::choice(Column& list, const Choice& choice, Action action) {
    hairline(list);
    auto& button = list.make<ListButton>(choice.id);
    button.set_min_size({0, 56});
    auto& words = button.inside.make<Column>("Words");
    words.set_stretch(1, 0);
    words.set_fit(Fit::FILL, Fit::CENTER);
    words.set_gap(2);
    text(words, choice.name);
    if (!choice.line.empty())
        text(words, choice.line, Tokens::TYPE.caption,
             choice.warns ? Tokens::PANEL_DANGER : Tokens::PANEL_INK3);
    auto& tick = button.inside.make<PictureBox>("Tick", icon("white/check"));
    // The tick is made even when the choice is off, only in a clear colour, so its 20 points stay
    // taken and the words do not shift between on and off.
    tick.set_color(choice.on ? Tokens::ACCENT : CLEAR);
    tick.set_min_size({20, 20});
    button.pressed.connect(std::move(action));
    keep(choice.id, button);
    return button;
}

SwitchRow& PageKit::toggle(Node& parent, std::string_view name, std::string_view title, bool on) {
    auto& row = parent.make<SwitchRow>(name, title, on);
    row.set_min_size({0, SWITCH_HEIGHT});
    return row;
}

Slider& PageKit::slider(Node& parent, std::string_view name, std::string_view title, double value) {
    auto& both = parent.make<Column>("SliderRow");
    text(both, title);
    auto& line = both.make<Slider>(name);
    line.set_min_size({0, 48});
    line.show_value(value);
    // The caller gets the slider itself; the column that holds it and its title is reached through
    // its parent.
    return line;
}

// --- Buttons ---

void PageKit::keep(std::string_view id, Button& button) {
    // An empty id means that nobody will look the button up. A repeated id replaces the earlier
    // entry, so after a page is built anew the id leads to the new button.
    if (!id.empty())
        buttons_.insert_or_assign(std::string(id), Ref<Button>(&button));
}

Button& PageKit::button(Node& parent, std::string_view id, std::string_view words, Action action,
                        bool primary) {
    auto& button = parent.make<Button>(id, words);
    Tokens::style_button(button, button,
                         primary ? Tokens::Kind::panel_primary : Tokens::Kind::panel);
    button.set_min_size({0, BUTTON_HEIGHT});
    // Buttons that stand in one row share its width through this stretch.
    button.set_stretch(1, 0);
    button.pressed.connect(std::move(action));
    keep(id, button);
    return button;
}

Button& PageKit::paper_button(Node& parent, std::string_view id, std::string_view words,
                              Action action) {
    auto& button = parent.make<Button>(id, words);
    Tokens::make_white_button(button, button, Tokens::TYPE.body);
    button.pressed.connect(std::move(action));
    keep(id, button);
    return button;
}

Button& PageKit::icon_button(Node& parent, std::string_view id, const char* icon, float size,
                             Action action) {
    // The parameter hides the static function of the same name, hence the qualified call.
    auto& button = parent.make<Button>(id, PageKit::icon(icon));
    button.set_icon_size(size);
    // The area to touch is at least 44 by 44 however small the icon is, and the pressed ground
    // below, with radius 22, is a full circle at that size.
    button.set_min_size({44, 44});
    button.set_fit(Fit::CENTER, Fit::CENTER);
    button.set_style(StyleBox{});
    StyleBox touched;
    touched.fill = Tokens::PANEL_INK.with_alpha(0.12f);
    button.set_style(ControlState::PRESSED, touched.set_radius(22));
    button.pressed.connect(std::move(action));
    keep(id, button);
    return button;
}

Button& PageKit::round_button(Node& parent, std::string_view id, const char* icon, Action action,
                              bool primary) {
    // Starts from the plain icon button, which also connects the action and files the id, and then
    // overrides its size and styles. The icon is 24 in a disc of 48.
    Button& button = icon_button(parent, id, icon, ROUND / 2, std::move(action));
    button.set_min_size({ROUND, ROUND});
    StyleBox disc;
    disc.set_radius(ROUND / 2).set_border(1.0f, Tokens::PANEL_LINE);
    // The first style has no fill and leaves just the ring. The same box is then filled and
    // reused, so the ring stays in the pressed and gold states too.
    button.set_style(disc);
    disc.fill = primary ? Tokens::ACCENT_PRESSED : Tokens::PANEL_TILE_ON;
    button.set_style(ControlState::PRESSED, disc);
    if (!primary)
        return button;
    disc.fill = Tokens::ACCENT;
    // DISABLED is left out of the gold, and its icon gets a fainter ink below, so a disabled
    // primary button does not look ready to press.
    for (const ControlState state : {ControlState::NORMAL, ControlState::HOVER})
        button.set_style(state, disc);
    button.set_icon_color(Tokens::INK);
    button.set_icon_color(ControlState::DISABLED, Tokens::PANEL_INK3);
    return button;
}

// --- Tiles ---

// Calls with each tile's place; answers the height of all.
template <typename Place>
float TileGrid::flow(float width, Place place) const {
    // A row of n tiles has n - 1 gaps, so one gap is added to the width before dividing. Width 360
    // with a least of 64 gives 372 / 76, so 4 tiles with a side of 372 / 4 - 12 = 81. Width 200
    // would give 2 but is held at 3, and the side drops to about 58.7, below the least.
    const int in_a_row =
        std::max(3, static_cast<int>((width + TILE_GAPS.x) / (least_ + TILE_GAPS.x)));
    const float side = (width + TILE_GAPS.x) / static_cast<float>(in_a_row) - TILE_GAPS.x;
    Vec2 at;
    float bottom = 0.0f;
    int column = 0;
    for_each_control(*this, [&](Control& cell) {
        // The break comes before a cell is placed, not after a row fills up, so a last row that is
        // exactly full adds no empty one. The new row starts 14 below the deepest cell so far,
        // since cells with longer names may be taller.
        if (column == in_a_row) {
            column = 0;
            at = {0.0f, bottom + TILE_GAPS.y};
        }
        const Vec2 size{side, cell.natural_size(side).y};
        place(cell, Rect{at, size});
        bottom = std::max(bottom, at.y + size.y);
        at.x += side + TILE_GAPS.x;
        ++column;
    });
    return bottom;
}

Vec2 TileGrid::measure(float width) const {
    // flow() turns the width into a whole number of tiles, which an infinite width would make
    // undefined, so the narrowest width is measured instead.
    const float wide = std::isfinite(width) ? width : measure_narrow();
    return {wide, flow(wide, [](Control&, const Rect&) {})};
}

void TileGrid::arrange() {
    flow(size().x, [this](Control& cell, const Rect& place) { place_child(cell, place); });
}

float TileGrid::measure_narrow() const {
    // With a least side of 64 this comes to 3 * 64 + 2 * 12 = 216.
    return 3 * TileButton::LEAST + 2 * TILE_GAPS.x;  // three must always fit
}

TileGrid& PageKit::tiles(Node& parent, float least) {
    return parent.make<TileGrid>("Tiles", least);
}

Button& PageKit::tile(TileGrid& tiles, const Tile& tile, Action action) {
    // The square and its words share a column of their own, because TileButton::covers() takes the
    // area of its parent as part of the button.
    auto& cell = tiles.make<Column>("Cell");
    cell.set_gap(2);
    auto& button = cell.make<TileButton>(tile.id);
    button.chosen = tile.chosen;
    auto& picture = button.make<PictureBox>("Picture", tile.picture);
    // Icons stand further in from the edge than other pictures, 10 points against 4.
    picture.fill_parent(Sides::all(tile.picture.icon ? 10 : 4));
    if (tile.dim)
        picture.set_color(Tokens::PANEL_INK.with_alpha(0.35f));
    button.pressed.connect(std::move(action));
    keep(tile.id, button);
    const auto centred = [](Label& label) {
        label.set_wrap(false);
        label.set_align(Align::CENTER);
    };
    Label& name = text(cell, tile.name, Tokens::TYPE.secondary,
                       tile.dim ? Tokens::PANEL_INK3 : Tokens::PANEL_INK);
    name.set_align(Align::CENTER);
    name.set_max_lines(2);
    name.set_ellipsis(true);
    // A tile with neither a state nor a price ends after its name. When both are given the state
    // wins and the price is not shown.
    if (tile.state.empty() && tile.price == 0)
        return button;
    if (tile.state.empty()) {
        Row& row = price(cell, tile.price, Tokens::TYPE.caption,
                         tile.too_dear ? Tokens::PANEL_INK3 : Tokens::PANEL_INK2);
        row.set_fit(Fit::CENTER, Fit::START);
        // The row takes no touches itself, so that it does not stand in the way of the tile whose
        // cell it lies in.
        row.set_pointer_mode(PointerMode::IGNORE);
    } else {
        centred(text(cell, tile.state, Tokens::TYPE.caption, Tokens::PANEL_INK2));
    }
    return button;
}

Row& PageKit::price(Node& parent, int peanuts, float size, Color color) {
    auto& row = parent.make<Row>("Price");
    row.set_gap(Tokens::SPACE.xs);
    text(row, std::to_string(peanuts), size, color).set_wrap(false);
    auto& peanut = row.make<PictureBox>("Peanut", icon("peanut"));
    peanut.set_color(Tokens::PEANUT);
    // The picture is as large as the text's font size, so the two grow together.
    peanut.set_min_size({size, size});
    return row;
}
