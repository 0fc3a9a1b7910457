/*
 * Holds a list of styled parts and turns them into a wrapped layout when one is needed. Whatever
 * changes the shape of the text goes through forget(), which drops the kept layouts and reports
 * the change; the next measure or draw builds a new one.
 */
#pragma once

#include <string>
#include <vector>

#include "platform/canvas/control.h"

// Wrapped text whose parts differ in colour, size and weight; some of them can be pressed.
class RichText : public Control {
public:
    struct Part {
        std::string text;
        std::optional<Color> color;
        float size = 0.0f;  // 0: the theme's
        bool bold = false;
        std::string link;  // what `link_pressed` hands over; such parts are underlined
    };

    RichText() { set_pointer_mode(PointerMode::PASS); }

    Signal<const std::string&> link_pressed;

    RichText& add_text(std::string_view text) {
        return add_part({std::string(text), {}, 0.0f, false, {}});
    }
    RichText& add_part(Part part);
    void set_align(Align align) { align_ = align, forget(); }
    void set_line_spacing(float spacing) { line_spacing_ = spacing, forget(); }
    void set_font_size(float size) { font_size_ = size, forget(); }
    // Needs no forget(): colours are looked up at each draw and are no part of a layout.
    void set_color(Color color) { color_ = color; }

protected:
    void draw(Canvas& canvas) override;
    [[nodiscard]] Vec2 measure(float width) const override;
    [[nodiscard]] float measure_narrow() const override;
    void pointer(InputEvent& event) override;

private:
    void forget() { kept_.clear(), content_changed(); }
    [[nodiscard]] const TextLayout& layout(float width) const;
    [[nodiscard]] int link_at(Vec2 local) const;  // part, or -1

    std::vector<Part> parts_;
    Align align_ = Align::START;
    std::optional<float> line_spacing_;
    float font_size_ = 0.0f;
    std::optional<Color> color_;
    std::optional<int> finger_;
    // Index into parts_ of the pressed link, drawn fainter meanwhile; -1 for none.
    int held_link_ = -1;
    struct Kept {
        float width, size;
        TextLayout layout;
    };
    // Mutable because the const measuring methods fill it through layout().
    mutable std::vector<Kept> kept_;
};
