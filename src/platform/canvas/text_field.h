#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/canvas/control.h"

// A line to write in. While it has the focus the device sends typed text, and a phone shows its
// keyboard; whatever scrolls around it keeps the line being written in sight.
class TextField : public Control {
public:
    TextField() : TextField(false) {}

    Signal<const std::string&> changed;    // by the player
    Signal<const std::string&> submitted;  // Enter, in a single line

    void set_text(std::string_view text);
    [[nodiscard]] std::string text() const;
    void set_placeholder(std::string_view text);
    void set_max_length(int characters) { max_length_ = characters; }  // 0: any
    void set_read_only(bool on) { read_only_ = on; }
    void set_align(Align align);
    [[nodiscard]] int caret() const { return caret_; }
    [[nodiscard]] Rect caret_rect() const;  // of no width, as high as its line
    void select_all();
    [[nodiscard]] std::string selected() const;
    void copy() const;
    void cut();
    void paste();

    // A finger rests on a field: phones offer copying and pasting then. The app's own menu is set
    // here.
    static std::function<void(TextField&)> held;

    // Instead of the theme's.
    void set_style(const StyleBox& style) { style_ = style, content_changed(); }
    void set_text_color(Color color) { text_color_ = color; }
    void set_placeholder_color(Color color) { placeholder_color_ = color; }
    void set_caret_color(Color color) { caret_color_ = color; }
    void set_font_size(float size) { font_size_ = size, content_changed(); }
    void set_font(FontPtr font) { font_ = std::move(font), content_changed(); }
    void set_line_spacing(float spacing) { line_spacing_ = spacing, content_changed(); }

protected:
    explicit TextField(bool lines);

    void draw(Canvas& canvas) override;
    void process(double dt) override;
    [[nodiscard]] Vec2 measure(float width) const override;
    void pointer(InputEvent& event) override;
    void key(InputEvent& event) override;
    void focus_moved(bool has_it) override;

private:
    struct Moment {
        std::u32string text;
        int caret;
    };
    [[nodiscard]] const FieldTheme& look() const {
        return lines_ ? theme().text_area : theme().line_field;
    }
    [[nodiscard]] const StyleBox& style() const;
    [[nodiscard]] float font_size() const;
    [[nodiscard]] FontPtr font() const;
    [[nodiscard]] Rect room() const { return style().margin.inside({{}, size()}); }
    [[nodiscard]] const TextLayout& layout(float width) const;
    [[nodiscard]] std::u32string seen_text() const;  // with what the input method composes
    [[nodiscard]] Vec2 text_corner() const;
    [[nodiscard]] int character_at(Vec2 point) const;  // on the screen
    void insert(std::string_view typed);
    void replace(int from, int to, std::u32string_view with);
    void move_caret(int to, bool select);
    void select_tapped(int taps);
    void command(InputEvent& event);
    void keep_caret_in_sight();
    void show_caret_around();

    const bool lines_;
    std::u32string text_, composed_;
    std::string placeholder_;
    int caret_ = 0, anchor_ = 0;  // the selection lies between them
    int max_length_ = 0;
    std::size_t refused_ = 0;  // signs before the caret that found no room
    bool read_only_ = false;
    Align align_ = Align::START;
    Vec2 scroll_;
    float blink_ = 0.0f;
    std::optional<int> finger_;
    Vec2 press_;
    float rests_s_ = -1.0f;  // how long the finger has rested; below 0: not counted
    std::vector<Moment> past_;
    struct Sight {  // the caret, and the window that was last scrolled to it
        Rect caret;
        Vec2 window;
        bool operator==(const Sight&) const = default;
    };
    std::optional<Sight> shown_;

    std::optional<StyleBox> style_;
    std::optional<Color> text_color_, placeholder_color_, caret_color_;
    std::optional<float> font_size_;
    FontPtr font_;
    float line_spacing_ = 0.0f;

    struct Kept {
        std::u32string text;
        FontPtr font;
        float size = 0.0f, width = 0.0f, spacing = 0.0f;
        TextLayout layout;
    };
    mutable Kept kept_;
};

// Several lines, wrapped at its edge. Enter begins a new one.
class TextArea final : public TextField {
public:
    TextArea() : TextField(true) {}
};
