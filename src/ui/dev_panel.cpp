/*
 * Shows the pages and buttons held by the DevTools registry in a sheet under a small chip.
 * `rebuild` brings tabs, quick buttons and built pages in line with the registry, `show_page`
 * picks one page and hides the others, and `page_for` builds a page the first time it is asked
 * for. Buttons are only lent to the panel: they move from the registry into the quick row and back
 * again in `leaving`. `process` keeps checking whether the chip may be seen at all, and closes the
 * sheet when it may not.
 */
#include "ui/dev_panel.h"

#include <algorithm>
#include <cmath>

#include "platform/base/text.h"
#include "platform/canvas/label.h"
#include "platform/tree/scene_tree.h"
#include "ui/tokens.h"

namespace {

constexpr float PADDING = 12.0f;

StyleBox chip(float alpha) {
    StyleBox box;
    box.fill = Tokens::DEV_PANEL_BG.with_alpha(alpha);
    box.margin = Sides::wide_high(12, 5);
    return box.set_radius(13);
}

// Developers write whole sentences on their buttons: on a narrow phone these take several lines.
void break_lines(Button& button, float width) {
    const Theme& theme = button.theme();
    // A size set for buttons wins; zero means that the theme's general size applies.
    const float font_size =
        theme.button.font_size > 0.0f ? theme.button.font_size : theme.font_size;
    const float whole = button.natural_size().x;
    if (whole <= width)
        return;
    // What the button adds around its words. If it is 300 wide and its words 276, 24 remain, so
    // for a width of 200 the words are broken at 176.
    const float around = whole - TextLayout(button.text(), theme.font, font_size).size().x;
    const TextLayout broken(button.text(), theme.font, font_size,
                            {.width = width - around, .wrap = true});
    // The layout counts characters, not bytes, and a Chinese one takes three bytes in UTF-8;
    // cutting the UTF-8 string by these numbers would split characters.
    const std::u32string text = to_code_points(button.text());
    std::string lines;
    for (const TextLayout::Line& line : broken.lines()) {
        const auto first = static_cast<std::size_t>(line.first_character);
        const auto count = static_cast<std::size_t>(line.end_character) - first;
        lines += (lines.empty() ? "" : "\n") + to_utf8(text.substr(first, count));
    }
    button.set_text(lines);
}
void fit_words(Control& page, float width) {
    constexpr float GAP = 6.0f;  // between two columns of a grid
    page.visit([&](Node& part) {
        if (auto* button = as<Button>(&part)) {
            // A stretched button in a grid is taken to fill one of two columns: of 320 points it
            // gets (320 - 6) / 2 = 157.
            const bool cell = as<Grid>(button->parent()) && button->stretch().x > 0.0f;
            break_lines(*button, cell ? (width - GAP) * 0.5f : width);
        } else if (auto* words = as<Label>(&part); words && as<Column>(words->parent())) {
            words->set_wrap(true);
        }
    });
}

}  // namespace

DevPanel::DevPanel(std::function<bool()> visible_when)
    : CanvasLayer(LAYER, Unit::POINTS), visible_when_(std::move(visible_when)) {}

void DevPanel::entered() {
    CanvasLayer::entered();
    // The controls are made once and kept if the panel enters a tree again.
    if (!entry_)
        build_controls();
    tree()->resized.connect(this, [this] { layout(); });
    // Goes before `rebuild`, which may build a page, and `page_for` fits its words to the width
    // the sheet has by then.
    layout();
    rebuild();
}

void DevPanel::build_controls() {
    const auto theme = Tokens::make_theme(*this);
    theme->label.color = Tokens::DEV_PANEL_TEXT;
    theme->check = Tokens::make_panel_theme(*this)->check;  // switches for a dark ground

    entry_ = &make<Button>("DevEntry", "开发");
    entry_->set_theme(theme);
    entry_->set_font_size(Tokens::TYPE.caption);
    entry_->set_text_color(Tokens::DEV_PANEL_TEXT);
    entry_->set_style(chip(0.5f));
    entry_->set_style(ControlState::NORMAL, chip(0.34f));
    entry_->pressed.connect([this] { is_open_ ? close() : open(); });

    sheet_ = &make<Panel>("DevSheet");
    sheet_->set_theme(theme);
    sheet_->set_visible(false);
    StyleBox back;
    back.fill = Tokens::DEV_PANEL_BG;
    back.margin = Sides::all(PADDING);
    sheet_->set_style(back.set_radius(16));

    auto& column = sheet_->make<Column>("Column");
    column.set_gap(10);
    auto& head = column.make<Row>("Head");
    head.set_gap(6);
    auto& strip = head.make<TouchScroll>("TabStrip", false);
    strip.set_stretch(1.0f, 0.0f);
    tabs_ = &strip.make<Row>("Tabs");
    tabs_->set_gap(6);

    auto& close_button = head.make<Button>("DevClose", Graphic(Icon::load("ui/icons/white/close")));
    close_button.set_flat(true);
    close_button.set_icon_size(18);
    close_button.set_icon_color(WHITE);
    close_button.set_min_size({36, 36});
    close_button.set_fit(Fit::FILL, Fit::CENTER);
    close_button.pressed.connect([this] { close(); });

    body_ = &column.make<TouchScroll>("Body");
    body_->set_stretch(0.0f, 1.0f);

    pages_ = &body_->make<Column>("Pages");

    auto& quick = pages_->make<WrapRow>("Quick");
    quick.set_gaps({8, 8});
    quick.set_visible(false);
    quick_ = &quick;
    // Listed like a built page, so `page_for` finds it and does not look for a builder.
    built_.push_back({DevTools::QUICK, &quick});
}

void DevPanel::layout() {
    const Vec2 view = room();
    const Vec2 entry = entry_->natural_size();
    const float top = Tokens::safe_insets(*this).top + 10;
    entry_->set_rect({{(view.x - entry.x) * 0.5f, top}, entry});
    // A view 390 wide and 700 high gives a sheet of 358 by 420, with 16 points free on either
    // side; larger views stop at 420 by 460.
    const Vec2 size{std::min(view.x - 32.0f, 420.0f), std::min(0.6f * view.y, 460.0f)};
    sheet_->set_rect({{(view.x - size.x) * 0.5f, top + entry.y + 8}, size});
}

// Prunes first, so the registry may shrink here and entries of owners that are gone get no tab.
// Pointers are sorted rather than the entries, which leaves the registry's own order alone; pages
// of equal order stay as they were registered.
std::vector<std::string> DevPanel::titles() const {
    DevTools::prune();
    const DevTools::Registry& all = DevTools::registry();
    std::vector<const DevTools::PageEntry*> pages;
    for (const DevTools::PageEntry& page : all.pages)
        pages.push_back(&page);
    std::ranges::stable_sort(pages, {}, &DevTools::PageEntry::order);
    std::vector<std::string> result;
    if (!all.buttons.empty())
        result.push_back(DevTools::QUICK);
    for (const DevTools::PageEntry* page : pages)
        result.push_back(page->title);
    return result;
}

void DevPanel::rebuild() {
    const std::vector<std::string> all = titles();
    tabs_->free_children();
    for (const std::string& title : all) {
        auto& tab = tabs_->make<Button>("Tab_" + title, title);
        tab.set_toggle(true);
        tab.set_on(title == current_);
        tab.pressed.connect([this, title] { show_page(title); });
    }

    // `titles` has just pruned entries without a button, so each pointer below can be used
    // unchecked.
    std::vector<DevTools::ButtonEntry*> buttons;
    for (DevTools::ButtonEntry& entry : DevTools::registry().buttons)
        buttons.push_back(&entry);
    std::ranges::stable_sort(buttons, {}, &DevTools::ButtonEntry::order);
    for (DevTools::ButtonEntry* entry : buttons) {
        if (entry->button->parent() == quick_.get())
            continue;
        // A new button has no parent and already lies in `stored`. One that hangs elsewhere is
        // taken from there first, since the row must be given ownership.
        if (Node* parent = entry->button->parent())
            entry->stored = parent->take(*entry->button);
        quick_->add(std::move(entry->stored));
    }

    for (Page& page : built_) {
        const bool known = std::ranges::find(all, page.title) != all.end();
        // The quick page stays even without buttons: `quick_` is filled again when one is
        // registered.
        if (known || page.title == DevTools::QUICK)
            continue;
        if (page.control && page.control->inside_tree())
            page.control->free_later();
        // An empty title marks the entry for removal below, once the loop is over.
        page.title.clear();
    }
    std::erase_if(built_, [](const Page& page) { return page.title.empty(); });

    // The page in view has lost its entry: the first tab takes over, or no page at all.
    if (is_open_ && std::ranges::find(all, current_) == all.end())
        show_page(all.empty() ? std::string() : all.front());
    entry_->set_visible(wanted() && !all.empty());
}

Control& DevPanel::page_for(const std::string& title) {
    for (const Page& page : built_)
        if (page.title == title && page.control)
            return *page.control;
    // An entry left with this title has lost its control; the new page takes its place.
    std::erase_if(built_, [&](const Page& page) { return page.title == title; });
    // Built where it stands, and hidden rather than taken out: its timers go on.
    auto& page = pages_->make<Column>("Page_" + title);
    page.set_gap(8);
    page.set_visible(false);
    // Listed before the builder runs, so a call for the same title from within it finds this page
    // instead of building a second one.
    built_.push_back({title, &page});
    const auto& entries = DevTools::registry().pages;
    const auto entry = std::ranges::find(entries, title, &DevTools::PageEntry::title);
    if (entry != entries.end() && !entry->owner.gone()) {
        // Registering may move the entries in memory, so the function that runs has to be a copy.
        const DevTools::Build build = entry->build;  // it may register more pages
        build(page);
        fit_words(page, sheet_->size().x - PADDING * 2.0f);
    }
    return page;
}

void DevPanel::show_page(const std::string& title) {
    const std::string wanted_title = title;  // `title` may belong to a tab that goes
    current_ = wanted_title;
    for (const auto& child : tabs_->children())
        if (auto* tab = as<Button>(child.get()))
            tab->set_on(tab->text() == wanted_title);
    // May add to `built_`, so it has to come before the loop over it. An empty title gives null,
    // which hides every page.
    const Control* shown = wanted_title.empty() ? nullptr : &page_for(wanted_title);
    for (const Page& page : built_)
        if (page.control)
            page.control->set_visible(page.control.get() == shown);
    body_->settle();
    body_->set_offset({});
}

// Prefers the title asked for, then the page shown last, then the first tab. `opened` therefore
// carries the title really shown, which may not be the one passed in.
void DevPanel::open(const std::string& title) {
    const std::vector<std::string> all = titles();
    if (all.empty())
        return;
    is_open_ = true;
    sheet_->set_visible(true);
    const auto known = [&](const std::string& t) { return std::ranges::find(all, t) != all.end(); };
    show_page(known(title) ? title : known(current_) ? current_ : all.front());
    layout();
    opened.emit(current_);
}

void DevPanel::close() {
    // Keeps `closed` to one signal for each opening.
    if (!is_open_)
        return;
    is_open_ = false;
    sheet_->set_visible(false);
    closed.emit();
}

bool DevPanel::wanted() const {
    return DevTools::shown() && (!visible_when_ || visible_when_());
}

bool DevPanel::has_entries() const {
    const DevTools::Registry& all = DevTools::registry();
    return !all.pages.empty() || !all.buttons.empty();
}

// The condition passed in is a plain function that announces no change, so it is asked again each
// time.
void DevPanel::process(double) {
    const bool there = wanted() && has_entries();
    entry_->set_visible(there);
    if (is_open_ && !there)
        close();
}

void DevPanel::leaving() {
    // The buttons outlive the panel.
    DevTools::Registry& all = DevTools::registry();
    // Goes back to `stored`, or the button would be destroyed with the row. The next panel's
    // `rebuild` hangs it up again.
    for (DevTools::ButtonEntry& entry : all.buttons)
        if (entry.button && quick_ && entry.button->parent() == quick_.get())
            entry.stored = quick_->take(*entry.button);
    // Another panel may have been registered since; that one stays.
    if (all.panel == this)
        all.panel = nullptr;
}
