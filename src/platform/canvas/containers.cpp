/*
 * Lays out children in lines, grids, wrapped rows and margins. measure() tells how large a
 * container wants to be at a given width, and arrange() hands each child a rectangle within the
 * size the container got. In all but Margin both go through one helper, shared_out(), plan() or
 * flow(), so they share out the room by the same rules. A width that is not finite means no limit.
 * fitted() turns the room meant for a child into its own rectangle, by its fit in each direction.
 */
#include "platform/canvas/containers.h"

#include <algorithm>
#include <cmath>

namespace {

Rect fitted(const Control& child, const Rect& room) {
    const Vec2 natural = child.natural_size(room.size.x);
    // Gives start and length in one direction. Centred, 40 in a room of 100 starts at 30. A child
    // longer than its room is not cut but sticks out, at both ends if centred and past the end if
    // it fills.
    const auto along = [](Fit fit, float from, float all, float own) {
        const float length = fit == Fit::FILL ? std::max(all, own) : own;
        const float shift = fit == Fit::CENTER ? 0.5f : fit == Fit::END ? 1.0f : 0.0f;
        return Vec2{from + (all - length) * shift, length};
    };
    // Text that wraps takes its natural width at most, when it need not fill.
    const Vec2 x = along(child.fit_across(), room.position.x, room.size.x,
                         std::min(natural.x, std::max(room.size.x, child.narrowest())));
    const Vec2 y = along(child.fit_down(), room.position.y, room.size.y, natural.y);
    return {{x.x, y.x}, {x.y, y.y}};
}

}  // namespace

// Row children can shrink from their natural width to their narrowest. In a column least equals
// the natural height, so nothing there gets shorter than that and what is too much runs over.
std::vector<LineBox::Part> LineBox::shared_out(float room, float across) const {
    std::vector<Part> parts;
    for_each_control(*this, [&](Control& child) {
        if (down_) {
            const float height = child.natural_size(across).y;
            parts.push_back({&child, height, height, child.stretch().y});
        } else {
            parts.push_back({&child, child.natural_size().x, child.narrowest(), child.stretch().x});
        }
    });
    if (!std::isfinite(room) || parts.empty())
        return parts;
    room -= gap_ * static_cast<float>(parts.size() - 1);

    // Those that stretch share what the others leave by their weights, none below its least.
    float fixed = 0.0f, weights = 0.0f, stretched = 0.0f;
    for (const Part& part : parts) {
        (part.stretch > 0.0f ? stretched : fixed) += part.stretch > 0.0f ? part.least : part.length;
        weights += part.stretch;
    }
    if (fixed + stretched > room) {
        // Too little: everything that can get narrower does, each by the same share.
        float spare = 0.0f, length = 0.0f;
        for (Part& part : parts) {
            if (part.stretch > 0.0f)
                part.length = part.least;
            length += part.length;
            spare += part.length - part.least;
        }
        // Stretching children are already at their least and give nothing. Lengths of 80 and 60
        // with leasts of 40 and 20 in a room of 100 have 80 to spare and are 40 too long, so each
        // gives up half its spare: 60 and 40 remain. The cap at 1 holds everyone at its least,
        // even if the line then overflows.
        const float share = spare > 0.0f ? std::min(1.0f, (length - room) / spare) : 0.0f;
        for (Part& part : parts)
            part.length -= (part.length - part.least) * share;
        return parts;
    }
    float left = room - fixed;
    std::vector<Part*> open;
    for (Part& part : parts)
        if (part.stretch > 0.0f)
            open.push_back(&part);
    // Whoever would fall below its least is fixed there and leaves the sharing, which shrinks the
    // others' shares, so rounds go on until nobody drops out. With 100 left, equal weights and
    // leasts of 70 and 10, the first takes 70 and the second gets 30.
    for (bool settled = false; !settled;) {
        settled = true;
        for (Part*& part : open) {
            if (part && left * part->stretch / weights < part->least) {
                part->length = part->least;
                left -= part->least;
                weights -= part->stretch;
                part = nullptr;
                settled = false;
            }
        }
        std::erase(open, nullptr);
    }
    for (Part* part : open)
        part->length = left * part->stretch / weights;
    return parts;
}

Vec2 LineBox::measure(float width) const {
    float along = 0.0f, across = 0.0f;
    const std::vector<Part> parts = shared_out(down_ ? ANY : width, width);
    for (const Part& part : parts) {
        along += part.length;
        across = std::max(across, down_ ? part.control->natural_size(width).x
                                        : part.control->natural_size(part.length).y);
    }
    if (!parts.empty())
        along += gap_ * static_cast<float>(parts.size() - 1);
    // Stretching children take what there is; what the row needs is less.
    if (!down_ && std::isfinite(width)) {
        // At a width of 300 with a gap of 10, a fixed child of 50 and a stretching one of natural
        // 40 that was given 240, this asks for 10 + 50 + 40 = 100.
        float needed = gap_ * static_cast<float>(parts.empty() ? 0 : parts.size() - 1);
        for (const Part& part : parts)
            needed += std::min(part.length, part.control->natural_size().x);
        along = needed;
    }
    return down_ ? Vec2{across, along} : Vec2{along, across};
}

float LineBox::measure_narrow() const {
    float result = 0.0f;
    int count = 0;
    for_each_control(*this, [&](const Control& child) {
        result = down_ ? std::max(result, child.narrowest()) : result + child.narrowest();
        ++count;
    });
    return result + (down_ || count == 0 ? 0.0f : gap_ * static_cast<float>(count - 1));
}

void LineBox::arrange() {
    const std::vector<Part> parts = shared_out(down_ ? size().y : size().x, size().x);
    float length = parts.empty() ? 0.0f : gap_ * static_cast<float>(parts.size() - 1);
    for (const Part& part : parts)
        length += part.length;
    // Not below zero: children that need too much start at 0 and run over the end, whatever the
    // alignment.
    const float spare = std::max(0.0f, (down_ ? size().y : size().x) - length);
    float at = align_ == Align::END ? spare : align_ == Align::CENTER ? spare * 0.5f : 0.0f;
    for (const Part& part : parts) {
        const Rect room = down_ ? Rect{{0.0f, at}, {size().x, part.length}}
                                : Rect{{at, 0.0f}, {part.length, size().y}};
        place_child(*part.control, fitted(*part.control, room));
        at += part.length + gap_;
    }
}

// columns_ has to be at least 1, since the index is divided by it.
Grid::Plan Grid::plan(float width) const {
    Plan plan;
    plan.widths.resize(columns_);
    std::vector<float> stretch(columns_);
    int index = 0;
    for_each_control(*this, [&](const Control& child) {
        const int column = index++ % columns_;
        plan.widths[column] = std::max(plan.widths[column], child.natural_size().x);
        stretch[column] = std::max(stretch[column], child.stretch().x);
    });
    if (std::isfinite(width)) {
        const float room = width - gaps_.x * static_cast<float>(columns_ - 1);
        float fixed = 0.0f, weights = 0.0f, natural = 0.0f;
        for (int i = 0; i < columns_; ++i) {
            weights += stretch[i];
            fixed += stretch[i] > 0.0f ? 0.0f : plan.widths[i];
            natural += plan.widths[i];
        }
        // Stretching columns split what the fixed ones leave by weight alone, regardless of their
        // natural width. If none stretches, columns that are too wide shrink in proportion: 300
        // and 100 in a room of 200 become 150 and 50.
        for (int i = 0; i < columns_; ++i) {
            if (stretch[i] > 0.0f)
                plan.widths[i] = std::max(0.0f, room - fixed) * stretch[i] / weights;
            else if (weights == 0.0f && natural > room && natural > 0.0f)
                plan.widths[i] *= room / natural;
        }
    }
    // Heights need a second walk, as a child's height depends on the final width of its column.
    index = 0;
    for_each_control(*this, [&](const Control& child) {
        const int column = index % columns_, row = index++ / columns_;
        if (row >= static_cast<int>(plan.heights.size()))
            plan.heights.push_back(0.0f);
        plan.heights[row] = std::max(plan.heights[row], child.natural_size(plan.widths[column]).y);
    });
    return plan;
}

Vec2 Grid::measure(float width) const {
    const Plan cells = plan(width);
    Vec2 size;
    for (const float w : cells.widths)
        size.x += w;
    for (const float h : cells.heights)
        size.y += h;
    size.x += gaps_.x * static_cast<float>(columns_ - 1);
    size.y += gaps_.y * std::max(0.0f, static_cast<float>(cells.heights.size()) - 1.0f);
    return size;
}

void Grid::arrange() {
    const Plan cells = plan(size().x);
    int index = 0;
    Vec2 at;
    for_each_control(*this, [&](Control& child) {
        const int column = index % columns_, row = index / columns_;
        if (column == 0 && row > 0)
            at = {0.0f, at.y + cells.heights[row - 1] + gaps_.y};
        place_child(child, fitted(child, {at, {cells.widths[column], cells.heights[row]}}));
        at.x += cells.widths[column] + gaps_.x;
        ++index;
    });
}

// Breaks the lines for both measure() and arrange(). A child is placed only when its line ends,
// because the line's height and spare length are not known before.
template <typename Place>
Vec2 WrapRow::flow(float width, Place place) const {
    struct Item {
        Control* control;
        Vec2 size;
    };
    std::vector<Item> line;
    Vec2 all, at;
    float high = 0.0f;
    const auto end_line = [&] {
        const float length = at.x - gaps_.x;
        const float spare = std::isfinite(width) ? width - length : 0.0f;
        float x = align_ == Align::END ? spare : align_ == Align::CENTER ? spare * 0.5f : 0.0f;
        for (const Item& item : line) {
            place(*item.control, Rect{{x, at.y}, {item.size.x, high}});
            x += item.size.x + gaps_.x;
        }
        all = {std::max(all.x, length), at.y + high};
        at = {0.0f, at.y + high + gaps_.y};
        high = 0.0f;
        line.clear();
    };
    for_each_control(*this, [&](Control& child) {
        Vec2 natural = child.natural_size();
        if (natural.x > width)
            natural = {width, child.natural_size(width).y};
        // The tolerance keeps small rounding errors from breaking a line that just fits. With a
        // width of 100 and gaps of 10, children of 40 and 40 reach 90; a third of 30 would end at
        // 130 and starts the next line. A line takes its first child in any case.
        if (!line.empty() && at.x + natural.x > width + 0.01f)
            end_line();
        line.push_back({&child, natural});
        at.x += natural.x + gaps_.x;
        high = std::max(high, natural.y);
    });
    if (!line.empty())
        end_line();
    return all;
}

Vec2 WrapRow::measure(float width) const {
    return flow(width, [](Control&, const Rect&) {});
}

float WrapRow::measure_narrow() const {
    float widest = 0.0f;
    for_each_control(*this,
                     [&](const Control& child) { widest = std::max(widest, child.narrowest()); });
    return widest;
}

void WrapRow::arrange() {
    flow(size().x,
         [this](Control& child, const Rect& room) { place_child(child, fitted(child, room)); });
}

// All children lie over each other in the same room, so the largest in each direction counts, not
// the sum. inset() is virtual: a Panel puts its style's margin here.
Vec2 Margin::measure(float width) const {
    const Vec2 around = inset().size();
    Vec2 inner;
    for_each_control(*this, [&](const Control& child) {
        inner = max(inner, child.natural_size(width - around.x));
    });
    return inner + around;
}

float Margin::measure_narrow() const {
    float inner = 0.0f;
    for_each_control(*this,
                     [&](const Control& child) { inner = std::max(inner, child.narrowest()); });
    return inner + inset().size().x;
}

void Margin::arrange() {
    const Rect room = inset().inside({{}, size()});
    for_each_control(*this, [&](Control& child) { place_child(child, fitted(child, room)); });
}
