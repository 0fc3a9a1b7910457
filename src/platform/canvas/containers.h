#pragma once

#include "platform/canvas/control.h"

// Puts its children one after the other.
class LineBox : public Control {
public:
    void set_gap(float gap) { gap_ = gap, content_changed(); }
    [[nodiscard]] float gap() const { return gap_; }
    // Where the children stand when nobody takes the room left over.
    void set_align(Align align) { align_ = align, content_changed(); }

protected:
    explicit LineBox(bool down) : down_(down) { set_pointer_mode(PointerMode::PASS); }
    [[nodiscard]] Vec2 measure(float width) const override;
    [[nodiscard]] float measure_narrow() const override;
    void arrange() override;

private:
    struct Part {
        Control* control;
        float length, least, stretch;
    };
    // The widths of a row, or the heights of a column, that fill `room`.
    [[nodiscard]] std::vector<Part> shared_out(float room, float across) const;

    bool down_;
    float gap_ = 0.0f;
    Align align_ = Align::START;
};

class Row : public LineBox {
public:
    Row() : LineBox(false) {}
};

class Column : public LineBox {
public:
    Column() : LineBox(true) {}
};

// Cells in columns of equal purpose: each as wide as its widest child, or sharing the room when
// one of them stretches.
class Grid : public Control {
public:
    explicit Grid(int columns = 2) : columns_(columns) { set_pointer_mode(PointerMode::PASS); }

    void set_columns(int columns) { columns_ = columns, content_changed(); }
    void set_gaps(Vec2 gaps) { gaps_ = gaps, content_changed(); }

protected:
    [[nodiscard]] Vec2 measure(float width) const override;
    void arrange() override;

private:
    struct Plan {
        std::vector<float> widths, heights;
    };
    [[nodiscard]] Plan plan(float width) const;

    int columns_;
    Vec2 gaps_;
};

// A row that goes on below when it is full.
class WrapRow : public Control {
public:
    WrapRow() { set_pointer_mode(PointerMode::PASS); }

    void set_gaps(Vec2 gaps) { gaps_ = gaps, content_changed(); }
    void set_align(Align align) { align_ = align, content_changed(); }

protected:
    [[nodiscard]] Vec2 measure(float width) const override;
    [[nodiscard]] float measure_narrow() const override;
    void arrange() override;

private:
    template <typename Place>
    Vec2 flow(float width, Place place) const;

    Vec2 gaps_;
    Align align_ = Align::START;
};

// Room around whatever it holds.
class Margin : public Control {
public:
    explicit Margin(const Sides& sides = {}) : sides_(sides) {
        set_pointer_mode(PointerMode::PASS);
    }
    void set_sides(const Sides& sides) { sides_ = sides, content_changed(); }

protected:
    [[nodiscard]] Vec2 measure(float width) const override;
    [[nodiscard]] float measure_narrow() const override;
    void arrange() override;
    [[nodiscard]] virtual const Sides& inset() const { return sides_; }

private:
    Sides sides_;
};

// A background with its content on it.
class Panel : public Margin {
public:
    Panel() {
        set_pointer_mode(PointerMode::STOP);
        set_fades_as_one(true);
    }
    void set_style(const StyleBox& style) { style_ = style, content_changed(); }
    [[nodiscard]] const StyleBox& style() const { return style_ ? *style_ : theme().panel; }

protected:
    void draw(Canvas& canvas) override { canvas.style(style(), {{}, size()}); }
    [[nodiscard]] const Sides& inset() const override { return style().margin; }

private:
    std::optional<StyleBox> style_;
};

// Empty room that takes its share.
class Spacer : public Control {
public:
    explicit Spacer(float stretch = 1.0f) {
        set_pointer_mode(PointerMode::IGNORE);
        set_stretch(stretch, stretch);
    }
};
