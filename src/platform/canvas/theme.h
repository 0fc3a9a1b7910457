#pragma once

#include <array>
#include <memory>

#include "platform/canvas/font.h"
#include "platform/canvas/icon.h"
#include "platform/canvas/style_box.h"

// What a control is going through, as far as its looks are concerned.
enum class ControlState { NORMAL, HOVER, PRESSED, HOVER_PRESSED, FOCUS, DISABLED };
inline constexpr std::size_t CONTROL_STATES = 6;

template <typename T>
struct PerState {
    std::array<T, CONTROL_STATES> values{};

    T& operator[](ControlState state) { return values[static_cast<std::size_t>(state)]; }
    const T& operator[](ControlState state) const {
        return values[static_cast<std::size_t>(state)];
    }
    void set_all(const T& value) { values.fill(value); }
    // All but the disabled one.
    void set_enabled(const T& value) {
        for (std::size_t i = 0; i + 1 < CONTROL_STATES; ++i)
            values[i] = value;
    }
};

struct ButtonTheme {
    FontPtr font;            // none: the theme's own
    float font_size = 0.0f;  // 0: the theme's own
    PerState<Color> text, icon;
    PerState<StyleBox> box;
    float gap = 6.0f;  // between icon and text
};

// A switch or check box shows one of these beside its text.
struct CheckTheme : ButtonTheme {
    Graphic checked, unchecked, checked_disabled, unchecked_disabled;
};

struct LabelTheme {
    FontPtr font;
    float font_size = 0.0f;
    Color color = WHITE;
    // Added between lines: so much, and this share of the font size. Large text wants more air.
    float line_spacing = 0.0f, line_spacing_em = 0.0f;
    [[nodiscard]] float spacing_for(float size) const {
        return line_spacing + line_spacing_em * size;
    }
};

struct FieldTheme {
    FontPtr font;
    float font_size = 0.0f;
    Color text = WHITE, placeholder, caret = WHITE, selection;
    PerState<StyleBox> box;
};

struct SliderTheme {
    float track = 3.0f;  // thickness
    float knob = 22.0f;
    Color line, filled, ring, pupil, glint = WHITE;
};

// How controls look where nothing else is said. A plain value: copy it, change it, hand it on.
struct Theme {
    FontPtr font = Font::standard();
    float font_size = 16.0f;
    ButtonTheme button;
    CheckTheme check;
    LabelTheme label;
    FieldTheme line_field, text_area;
    SliderTheme slider;
    StyleBox panel;
    Color scroll_bar{1.0f, 1.0f, 1.0f, 0.3f};
    float scroll_bar_width = 4.0f;

    Theme();
};
using ThemeRef = std::shared_ptr<const Theme>;

// The one where no control above brings its own.
const ThemeRef& plain_theme();
