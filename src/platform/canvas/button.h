#pragma once

#include "platform/canvas/control.h"
#include "platform/canvas/text_layout.h"

// Looks pressed in the frame of the touch and acts when the finger lifts on it. Switching it off
// and on again forgets a press.
class Button : public Control {
public:
    explicit Button(std::string_view text = {}) : text_(text) {}
    explicit Button(Graphic icon) : icon_(std::move(icon)) {}

    Signal<> pressed;
    Signal<bool> toggled;
    Signal<bool> held_changed;  // a finger came down on it, and left it again

    void set_text(std::string_view text);
    [[nodiscard]] const std::string& text() const { return text_; }
    void set_icon(Graphic icon) { icon_ = std::move(icon), content_changed(); }
    [[nodiscard]] const Graphic& icon() const { return icon_; }
    // 0: as high as the text.
    void set_icon_size(float side) { icon_size_ = side, content_changed(); }
    void set_align(Align align) { align_ = align; }

    // Stays down until it is pressed again.
    void set_toggle(bool on) { toggle_ = on; }
    void set_on(bool on);  // without a signal
    [[nodiscard]] bool is_on() const { return on_; }

    void set_disabled(bool disabled);
    [[nodiscard]] bool disabled() const { return disabled_; }
    [[nodiscard]] bool held() const { return held_; }
    void press();  // as if a finger had

    // Instead of the theme's. Without a state: in all of them.
    void set_flat(bool on) { flat_ = on; }  // no background
    void set_style(const StyleBox& style);
    void set_style(ControlState state, const StyleBox& style);
    void set_text_color(Color color);  // when it can be pressed
    void set_text_color(ControlState state, Color color) { text_colors_[state] = color; }
    void set_icon_color(Color color);
    void set_icon_color(ControlState state, Color color) { icon_colors_[state] = color; }
    void set_font(FontPtr font) { font_ = std::move(font), content_changed(); }
    void set_font_size(float size) { font_size_ = size, content_changed(); }
    void set_gap(float gap) { gap_ = gap, content_changed(); }
    void set_outline(float width, Color color);
    // Behind the icon: its own shape with a fatter pen, softened.
    void set_icon_shade(const IconShade& shade) { icon_shades_ = {shade}; }
    void add_icon_shade(const IconShade& shade) { icon_shades_.push_back(shade); }
    void set_icon_material(MaterialRef material) { icon_material_ = std::move(material); }

    [[nodiscard]] ControlState state() const;

protected:
    void draw(Canvas& canvas) override;
    [[nodiscard]] Vec2 measure(float width) const override;
    void pointer(InputEvent& event) override;
    void key(InputEvent& event) override;
    void leaving() override;
    [[nodiscard]] bool keeps_focus() const override { return true; }

    [[nodiscard]] virtual const ButtonTheme& look() const { return theme().button; }
    [[nodiscard]] const StyleBox& style(ControlState state) const;
    [[nodiscard]] Color text_color(ControlState state) const;
    [[nodiscard]] const TextLayout& label() const;
    void draw_content(Canvas& canvas, const Rect& room, ControlState state) const;

private:
    void let_go();
    void hold(bool on);
    [[nodiscard]] Vec2 icon_box() const;

    std::string text_;
    Graphic icon_;
    float icon_size_ = 0.0f;
    Align align_ = Align::CENTER;
    bool toggle_ = false, on_ = false, disabled_ = false, flat_ = false;
    std::optional<int> finger_;
    bool held_ = false;
    float icon_scale_ = 1.0f;
    Ticket squeeze_;

    PerState<std::optional<StyleBox>> styles_;
    PerState<std::optional<Color>> text_colors_, icon_colors_;
    FontPtr font_;
    std::optional<float> font_size_, gap_;
    TextPaint paint_;
    std::vector<IconShade> icon_shades_;
    MaterialRef icon_material_;

    struct Kept {
        std::string text;
        FontPtr font;
        float size = 0.0f;
        TextLayout layout;
    };
    mutable Kept kept_;
};

// Every button of a branch under this point of the screen forgets its press: the finger drags.
void disarm_buttons(Node& branch, Vec2 point);

// A line of text with a switch at its end.
class Toggle : public Button {
public:
    explicit Toggle(std::string_view text = {}) : Button(text) {
        set_toggle(true);
        set_align(Align::START);
    }

protected:
    void draw(Canvas& canvas) override;
    [[nodiscard]] Vec2 measure(float width) const override;
    [[nodiscard]] const ButtonTheme& look() const override { return theme().check; }

private:
    [[nodiscard]] const Graphic& mark() const;
};
