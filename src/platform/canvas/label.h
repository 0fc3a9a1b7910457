#pragma once

#include "platform/canvas/control.h"

// Text to read.
class Label : public Control {
public:
    explicit Label(std::string_view text = {});

    void set_text(std::string_view text);
    [[nodiscard]] const std::string& text() const { return text_; }

    void set_font(FontPtr font) { font_ = std::move(font), content_changed(); }
    void set_font_size(float size) { font_size_ = size, content_changed(); }
    void set_color(Color color) { color_ = color; }
    void set_line_spacing(float spacing) { line_spacing_ = spacing, content_changed(); }
    void set_outline(float width, Color color);
    // Without an offset it glows.
    void set_shadow(Color color, Vec2 offset, float outline = 0.0f, float blur = 0.0f);

    void set_align(Align across, Align down = Align::START);
    void set_wrap(bool on) { flow_.wrap = on, content_changed(); }
    void set_ellipsis(bool on) { flow_.ellipsis = on, content_changed(); }
    void set_max_lines(int lines) { flow_.max_lines = lines, content_changed(); }
    // Shows the first so many characters where they will stand in the end; -1: all.
    void show_characters(int count) { shown_ = count; }

    // As it is set now.
    [[nodiscard]] int character_count() const;
    [[nodiscard]] int line_count() const;
    [[nodiscard]] float one_line_width() const;
    [[nodiscard]] Rect written() const;  // what its lines cover of it
    [[nodiscard]] bool cut_short() const { return layout(size().x).cut_short(); }
    [[nodiscard]] FontPtr font() const;
    [[nodiscard]] float font_size() const;

protected:
    void draw(Canvas& canvas) override;
    [[nodiscard]] Vec2 measure(float width) const override;
    [[nodiscard]] float measure_narrow() const override;

private:
    [[nodiscard]] const TextLayout& layout(float width) const;
    [[nodiscard]] float text_top() const;

    std::string text_;
    FontPtr font_;
    std::optional<float> font_size_, line_spacing_;
    std::optional<Color> color_;
    TextPaint paint_;
    TextFlow flow_;
    Align down_ = Align::START;
    int shown_ = -1;

    struct Set {
        std::string text;
        FontPtr font;
        float size = 0.0f, width = 0.0f, spacing = 0.0f;
        bool operator==(const Set&) const = default;
    };
    struct Kept {
        Set set;
        TextLayout layout;
    };
    mutable std::array<Kept, 2> kept_;  // for its width, and for as much as it likes
    mutable int next_kept_ = 0;
};
