#pragma once

#include "platform/canvas/control.h"

// Shows a texture or an icon.
class PictureBox : public Control {
public:
    enum class Fill {
        STRETCH,
        CONTAIN,  // whole, in the middle
        COVER,    // fills the box; what juts out is cut off
    };
    explicit PictureBox(Graphic what = {}, Fill fill = Fill::CONTAIN)
        : what_(std::move(what)), fill_(fill) {
        set_pointer_mode(PointerMode::IGNORE);
    }
    void set_graphic(Graphic what) { what_ = std::move(what), content_changed(); }
    [[nodiscard]] const Graphic& graphic() const { return what_; }
    void set_color(Color color) { color_ = color; }

protected:
    void draw(Canvas& canvas) override;

private:
    Graphic what_;
    Fill fill_;
    Color color_ = WHITE;
};

// A plain colour.
class ColorBox : public Control {
public:
    explicit ColorBox(Color color = WHITE) : color_(color) {}
    void set_color(Color color) { color_ = color; }
    [[nodiscard]] Color color() const { return color_; }

protected:
    void draw(Canvas& canvas) override { canvas.rect({{}, size()}, color_); }

private:
    Color color_;
};
