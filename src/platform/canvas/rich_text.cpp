/*
 * Lays out parts as one flowing text, draws it and tells which link a pointer is on. Measuring,
 * drawing and hit testing go through layout(), which keeps its recent results. Parts are matched
 * to the laid out text by counting code points, so draw() and link_at() walk parts_ in the same
 * order in which layout() made the spans. pointer() remembers the finger and the link it pressed
 * until that finger is gone.
 */
#include "platform/canvas/rich_text.h"

#include <algorithm>
#include <cmath>

#include "platform/base/text.h"

RichText& RichText::add_part(Part part) {
    parts_.push_back(std::move(part));
    forget();
    return *this;
}

// The reference is good only until the next call with another width or size, or until forget(): a
// new entry may move or clear the kept ones.
const TextLayout& RichText::layout(float width) const {
    const float size = font_size_ > 0.0f ? font_size_ : theme().font_size;
    for (const Kept& kept : kept_)
        if (kept.width == width && kept.size == size)
            return kept.layout;
    const FontPtr& font = theme().font;
    std::vector<TextSpan> spans;
    for (const Part& part : parts_)
        spans.push_back({part.text, part.bold && font ? font->bold() : font,
                         part.size > 0.0f ? part.size : size});
    TextFlow flow;
    flow.width = width;
    flow.wrap = true;
    flow.align = align_;
    flow.line_spacing = line_spacing_.value_or(theme().label.spacing_for(size));
    // At most four layouts are kept, enough for the few widths tried while measuring and drawing;
    // a fifth starts afresh.
    if (kept_.size() > 3)
        kept_.clear();
    kept_.push_back({width, size, TextLayout(std::move(spans), flow)});
    return kept_.back().layout;
}

Vec2 RichText::measure(float width) const {
    const Vec2 size = layout(width).size();
    // Rounded up, since a box even slightly narrower than its longest line could make that line
    // wrap again.
    return {std::ceil(size.x), std::ceil(size.y)};
}

float RichText::measure_narrow() const {
    return std::min(natural_size().x, 4.0f * theme().font_size);
}

void RichText::draw(Canvas& canvas) {
    const TextLayout& text = layout(size().x);
    std::vector<Color> colors;
    int from = 0;
    for (std::size_t i = 0; i < parts_.size(); ++i) {
        const Part& part = parts_[i];
        Color color = part.color.value_or(color_.value_or(theme().label.color));
        if (held_link_ == static_cast<int>(i))
            color.a *= 0.6f;
        // One colour for each part, even an empty one: the paint finds a span's colour by its
        // place in the list.
        colors.push_back(color);
        // Code points, not bytes, because boxes() is asked for ranges of characters: a two-byte
        // letter moves the range on by one. A link that wraps can give several boxes, each
        // underlined on its own.
        const int to = from + static_cast<int>(code_point_count(part.text));
        if (!part.link.empty()) {
            const float size = part.size > 0.0f ? part.size : theme().font_size;
            const float thin = std::max(1.0f, size * 0.05f);
            for (const Rect& box : text.boxes(from, to))
                canvas.rect({{box.position.x, box.end().y - size * 0.14f}, {box.size.x, thin}},
                            color.with_alpha(color.a * 0.6f));
        }
        from = to;
    }
    TextPaint paint;
    paint.span_colors = &colors;
    canvas.text(text, {}, paint);
}

int RichText::link_at(Vec2 local) const {
    const TextLayout& text = layout(size().x);
    int from = 0;
    for (std::size_t i = 0; i < parts_.size(); ++i) {
        const int to = from + static_cast<int>(code_point_count(parts_[i].text));
        if (!parts_[i].link.empty())
            for (const Rect& box : text.boxes(from, to))
                if (box.grown(6.0f).contains(local))  // a finger is no needle
                    return static_cast<int>(i);
        from = to;
    }
    return -1;
}

void RichText::pointer(InputEvent& event) {
    const auto pointer = pointer_of(event);
    if (!pointer || pointer->finger < Pointer::MOUSE)
        return;
    const int link = link_at(to_local(pointer->point));
    if (pointer->phase == Pointer::Phase::PRESS) {
        // A press beside the links stays unhandled, and a second finger cannot take over from the
        // first.
        if (link < 0 || finger_)
            return;
        finger_ = pointer->finger;
        held_link_ = link;
        event.handled = true;
        return;
    }
    if (finger_ != pointer->finger)
        return;
    event.handled = true;
    if (pointer->phase == Pointer::Phase::MOVE)
        return;
    // Both fields are cleared before the signal, so a listener finds no link held. The link counts
    // only if the finger lifts on the part where it pressed.
    const int held = std::exchange(held_link_, -1);
    finger_.reset();
    if (pointer->phase == Pointer::Phase::LIFT && link == held) {
        // A copy, since a listener may change the parts while the signal still hands the text
        // over.
        const std::string target = parts_[held].link;
        link_pressed.emit(target);
    }
}
