#include "features/dialogue/reply_bubble.h"

#include <algorithm>
#include <cmath>

#include "ui/tokens.h"

using Tokens::pt;

namespace dialogue {

namespace {

constexpr Color SHADE{40 / 255.0f, 28 / 255.0f, 20 / 255.0f};

float hairline(const Node& node) {
    return std::max(1.0f, std::round(pt(node, 1)));
}

}  // namespace

StyleBox reply_paper(const Node& node, bool pressed) {
    StyleBox box;
    box.fill = pressed ? Tokens::PAPER_DEEP : Tokens::PAPER;
    box.set_radius(Tokens::pt_whole(node, Tokens::RADIUS.lg));
    box.set_border(hairline(node), Tokens::LINE);
    box.margin = Sides::wide_high(pt(node, 22), pt(node, 12));
    box.shadow = SHADE.with_alpha(0.16f);
    box.shadow_size = std::round(pt(node, 10));
    box.shadow_offset = {0.0f, pt(node, 4)};
    return box;
}

void draw_reply_tail(const Control& bubble, Canvas& canvas, Color paper) {
    const float border = hairline(bubble);
    const Vec2 corner = bubble.size() - Vec2{pt(bubble, 40), border};
    const float w = pt(bubble, 22), h = pt(bubble, 13) + border;
    const Vec2 left = corner, right = corner + Vec2{0.6f * w, 0.0f},
               tip = corner + Vec2{0.92f * w, h};
    const Vec2 below{0.0f, 2.0f};
    canvas.polygon({left + below, right + below, tip + below}, SHADE.with_alpha(0.07f));
    canvas.polygon({left, right, tip}, paper);
    canvas.polyline({left, tip, right}, border, Tokens::LINE);
}

float reply_font_size(const Node& node) {
    return Tokens::pt_whole(node, Tokens::regular(node) ? 20 : 18);
}

void ReplyBubble::dress() {
    const float size = reply_font_size(*this);
    // A closing sign is half empty: without its share of the margin the text stands in the middle.
    const bool closed = text().ends_with("。") || text().ends_with("？");
    const auto paper = [&](bool down) {
        StyleBox box = reply_paper(*this, down);
        box.margin.right -= closed ? 0.36f * size : 0.0f;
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
    set_min_size({0.0f, pt(*this, 56)});
}

void ReplyBubble::draw(Canvas& canvas) {
    Button::draw(canvas);
    draw_reply_tail(*this, canvas, held() ? Tokens::PAPER_DEEP : Tokens::PAPER);
}

}  // namespace dialogue
