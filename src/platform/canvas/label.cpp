/*
 * Shows text by way of two stored layouts, which measuring, line queries and drawing all share
 * through layout(). Values not set on the label come from the theme each time they are needed.
 * Vertical alignment, colours and the number of characters shown are applied only when drawing, so
 * they need no new layout.
 */
#include "platform/canvas/label.h"

#include <algorithm>

#include "platform/base/text.h"

Label::Label(std::string_view text) : text_(text) {
    set_pointer_mode(PointerMode::IGNORE);
    paint_.outline_color = BLACK;
}

void Label::set_text(std::string_view text) {
    if (text == text_)
        return;
    text_ = text;
    content_changed();
}

void Label::set_outline(float width, Color color) {
    paint_.outline = width;
    paint_.outline_color = color;
}

void Label::set_shadow(Color color, Vec2 offset, float outline, float blur) {
    paint_.shadow = color;
    paint_.shadow_offset = offset;
    paint_.shadow_outline = outline;
    paint_.shadow_blur = blur;
}

// The key of a stored layout does not hold the alignment, so both are dropped here.
void Label::set_align(Align across, Align down) {
    flow_.align = across;
    down_ = down;
    kept_ = {};
}

FontPtr Label::font() const {
    if (font_)
        return font_;
    const Theme& t = theme();
    return t.label.font ? t.label.font : t.font;
}

// A size of 0 in the theme's label part means unset and falls through to the general one.
float Label::font_size() const {
    const Theme& t = theme();
    return font_size_.value_or(t.label.font_size > 0.0f ? t.label.font_size : t.font_size);
}

// The reference points into one of the two slots and may be overwritten by the next call that
// finds no match.
const TextLayout& Label::layout(float width) const {
    const float size = font_size();
    Set set{text_, font(), size, width, line_spacing_.value_or(theme().label.spacing_for(size))};
    for (const Kept& kept : kept_)
        if (kept.set == set)
            return kept.layout;
    TextFlow flow = flow_;
    flow.width = width;
    flow.line_spacing = set.spacing;
    // The slots are filled in turn, so a layout for the real width and one without a limit can
    // stay side by side.
    Kept& kept = kept_[next_kept_];
    next_kept_ = 1 - next_kept_;
    kept.layout = TextLayout(text_, set.font, set.size, flow);
    kept.set = std::move(set);
    return kept.layout;
}

int Label::character_count() const {
    return static_cast<int>(code_point_count(text_));
}

// Before the label has a width, lines are counted as if there were no limit.
int Label::line_count() const {
    return static_cast<int>(layout(size().x > 0.0f ? size().x : ANY).lines().size());
}

float Label::one_line_width() const {
    return text_width(text_, font(), font_size());
}

// Text that neither wraps nor shortens ignores the width. Rounding up keeps a width of 40.2 from
// being cut to 40, where the last word might no longer fit.
Vec2 Label::measure(float width) const {
    const bool gives_way = flow_.wrap || flow_.ellipsis;
    const Vec2 size = layout(gives_way ? width : ANY).size();
    return {std::ceil(size.x), std::ceil(size.y)};
}

// Text that can give way asks for two font sizes at most: 32 at size 16.
float Label::measure_narrow() const {
    const float all = natural_size().x;
    return flow_.wrap || flow_.ellipsis ? std::min(all, 2.0f * font_size()) : all;
}

// With 100 high and 40 of text, CENTER starts at 30 and END at 60. Text taller than the label
// gives a negative start for both.
float Label::text_top() const {
    const float spare = size().y - layout(size().x).size().y;
    return down_ == Align::END ? spare : down_ == Align::CENTER ? spare * 0.5f : 0.0f;
}

Rect Label::written() const {
    const std::vector<TextLayout::Line>& lines = layout(size().x).lines();
    if (lines.empty())
        return {};
    const auto box = [](const TextLayout::Line& line) {
        return Rect{{line.left, line.top}, {line.width, line.height}};
    };
    Rect all = box(lines.front());
    for (const TextLayout::Line& line : lines)
        all = all.merged(box(line));
    return {all.position + Vec2{0.0f, text_top()}, all.size};
}

void Label::draw(Canvas& canvas) {
    const TextLayout& text = layout(size().x);
    TextPaint paint = paint_;
    paint.color = color_.value_or(theme().label.color);
    paint.first_characters = shown_;
    canvas.text(text, {0.0f, text_top()}, paint);
}
