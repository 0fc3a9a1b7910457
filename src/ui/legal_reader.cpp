/*
 * Shows one titled text over the whole screen, with controls that are built anew rather than
 * adjusted. open() copies the heading and the text, shows the layer and calls build(); a resize
 * while it is visible calls build() again from those copies. The back button and a cancel input
 * both end in close(), which hides the layer and frees the controls.
 */
#include "ui/legal_reader.h"

#include <algorithm>

#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "platform/tree/scene_tree.h"
#include "ui/tokens.h"
#include "ui/touch_scroll.h"

namespace {

constexpr float WIDEST_PT = 640.0f;
constexpr float SIDE_PT = 22.0f;
constexpr float TOP_PT = 16.0f;
constexpr float BACK_PT = 44.0f;
constexpr float TEXT_DOWN_PT = 56.0f;  // from the title's top

}  // namespace

LegalReader::LegalReader() : CanvasLayer(Tokens::LAYERS.panel + 2, Unit::READING) {
    set_visible(false);
}

void LegalReader::ready() {
    hear_unhandled_input();
    // A hidden reader has nothing to lay out, and open() measures the screen afresh.
    tree()->resized.connect(this, [this] {
        if (visible())
            build();
    });
}

void LegalReader::open(std::string_view heading, std::string_view text) {
    heading_ = heading;
    text_ = text;
    set_visible(true);
    build();
}

void LegalReader::close() {
    set_visible(false);
    free_children();
}

void LegalReader::unhandled_input(InputEvent& event) {
    // While hidden, the reader leaves a cancel unmarked, so it does not claim input meant for
    // others.
    if (visible() && event.is_cancel()) {
        close();
        event.handled = true;
    }
}

void LegalReader::build() {
    free_children();
    const Vec2 view = room();
    const Sides safe = Tokens::safe_insets(*this);
    const float side = std::max({SIDE_PT, safe.left, safe.right});
    const float top = std::max(TOP_PT, safe.top + 6);
    // The column stops growing at 640 points and stays centred: with no side insets a view 390
    // wide gives width 346 at left 22, one 1000 wide gives 640 at 180.
    const float width = std::min(view.x - 2 * side, WIDEST_PT);
    const float left = (view.x - width) / 2;

    auto& page = make<Panel>("LegalReader");
    page.set_theme(Tokens::make_theme(*this));
    StyleBox paper;
    paper.fill = Tokens::DIALOG_BG;
    page.set_style(paper);
    page.fill_parent();

    // Beside the panel's own content, which would otherwise lay them out.
    auto& desk = page.make<Control>("Desk");
    desk.set_pointer_mode(PointerMode::PASS);

    auto& title = desk.make<Label>("Title", heading_);
    title.set_font_size(Tokens::TYPE.title);
    title.set_color(Tokens::PANEL_INK);
    title.set_align(Align::CENTER, Align::CENTER);
    title.set_rect({{left, top}, {width, BACK_PT}});

    auto& back = desk.make<Button>("Back", Graphic(Icon::load("ui/icons/white/back")));
    back.set_flat(true);
    back.set_icon_size(22);
    back.set_icon_color(Tokens::PANEL_INK);
    back.set_rect({{std::max(side - 10, left - 10), top}, {BACK_PT, BACK_PT}});
    back.pressed.connect(this, &LegalReader::close);

    // The title takes 44 of these 56 points, which leaves a gap of 12. The text then reaches down
    // to the bottom inset, or to 16 points from the edge if that is more.
    const float text_top = top + TEXT_DOWN_PT;
    auto& scroll = desk.make<TouchScroll>("Text");
    scroll.set_rect({{left, text_top}, {width, view.y - text_top - std::max(TOP_PT, safe.bottom)}});
    auto& words = scroll.make<Label>("Words", text_);
    words.set_font_size(Tokens::TYPE.body);
    words.set_color(Tokens::PANEL_INK2);
    words.set_line_spacing(6);
    words.set_wrap(true);
}
