/*
 * Styles a reply button as a sheet of paper and draws the small tail below it. The button gets its
 * styles, text colour and font size from dress, and draw adds the tail in the paper colour that
 * fits the pressed state. The same paper, tail and font size are free functions, so other controls
 * can share them.
 */
#include "features/dialogue/reply_bubble.h"

#include <algorithm>
#include <cmath>

#include "ui/tokens.h"

namespace dialogue {

namespace {

constexpr Color SHADE{40 / 255.0f, 28 / 255.0f, 20 / 255.0f};

constexpr float HAIRLINE = 1;

}  // namespace

StyleBox reply_paper(bool pressed) {
    StyleBox box;
    box.fill = pressed ? Tokens::PAPER_DEEP : Tokens::PAPER;
    box.set_radius(Tokens::RADIUS.lg);
    box.set_border(HAIRLINE, Tokens::LINE);
    box.margin = Sides::wide_high(22, 12);
    box.shadow = SHADE.with_alpha(0.16f);
    box.shadow_size = 10;
    box.shadow_offset = {0.0f, 4};
    return box;
}

void draw_reply_tail(const Control& bubble, Canvas& canvas, Color paper) {
    // Starts one hairline above the bottom edge, so that the fill covers the border there. The tip
    // ends 13 below the control, outside its own size.
    const Vec2 corner = bubble.size() - Vec2{40, HAIRLINE};
    const float w = 22, h = 13 + HAIRLINE;
    const Vec2 left = corner, right = corner + Vec2{0.6f * w, 0.0f},
               tip = corner + Vec2{0.92f * w, h};
    const Vec2 below{0.0f, 2.0f};
    canvas.polygon({left + below, right + below, tip + below}, SHADE.with_alpha(0.07f));
    canvas.polygon({left, right, tip}, paper);
    // Left open at the top, where the tail runs into the paper.
    canvas.polyline({left, tip, right}, HAIRLINE, Tokens::LINE);
}

float reply_font_size(const Node& node) {
    return Tokens::regular(node) ? 20 : 18;
}

void ReplyBubble::dress(float widest, Fold fold) {
    const bool flat = fold == Fold::FLAT;
    const float size = reply_font_size(*this);
    // A closing sign is half empty: without its share of the margin the text stands in the middle.
    const bool closed = text().ends_with("。") || text().ends_with("？");
    const auto paper = [&](bool down) {
        StyleBox box = reply_paper(down);
        box.margin.right -= closed ? 0.36f * size : 0.0f;
        if (flat)
            box.margin.top = box.margin.bottom = 8;
        return box;
    };
    for (const ControlState one :
         {ControlState::NORMAL, ControlState::HOVER, ControlState::PRESSED,
          ControlState::HOVER_PRESSED, ControlState::FOCUS, ControlState::DISABLED})
        set_style(one, paper(one == ControlState::PRESSED || one == ControlState::HOVER_PRESSED));
    for (const ControlState one : {ControlState::NORMAL, ControlState::DISABLED})
        set_text_color(one, Tokens::INK);
    set_text_color(Tokens::INK);
    set_font_size(size);
    const float edges = paper(false).margin.size().x, wide = natural_size().x;
    // Only the text shrinks, not the edges, so both widths are compared without them. With edges
    // of 44, a natural width of 344 and `widest` 300, size 20 becomes 20 * 256 / 300, about 17.
    if (wide > widest)
        set_font_size(size * (widest - edges) / (wide - edges));
    set_min_size({0.0f, flat ? 44.0f : 56.0f});
}

void ReplyBubble::draw(Canvas& canvas) {
    Button::draw(canvas);
    draw_reply_tail(*this, canvas, held() ? Tokens::PAPER_DEEP : Tokens::PAPER);
}

}  // namespace dialogue
