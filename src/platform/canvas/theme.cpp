/*
 * Sets the looks that controls have by default. One plain box comes first; copies of it, lighter
 * or darker, give buttons, fields and the panel theirs. The order counts, because each assignment
 * copies the values as they stand at that moment. A single shared instance is made at the first
 * request.
 */
#include "platform/canvas/theme.h"

Theme::Theme() {
    const Color ink = Color::hex(0xf4efe9);
    StyleBox box;
    box.fill = Color::hex(0x4a423e);
    box.set_radius(8.0f);
    box.margin = Sides::wide_high(12.0f, 6.0f);
    StyleBox lighter = box, darker = box;
    lighter.fill = box.fill.lightened(0.08f);
    darker.fill = box.fill.darkened(0.2f);

    button.text.set_enabled(ink);
    button.text[ControlState::DISABLED] = ink.with_alpha(0.5f);
    button.icon = button.text;
    button.box.set_all(box);
    button.box[ControlState::HOVER] = lighter;
    button.box[ControlState::PRESSED] = button.box[ControlState::HOVER_PRESSED] = darker;
    static_cast<ButtonTheme&>(check) = button;
    // Has to come after the copy from the button, which would bring the button's boxes back.
    check.box.set_all(StyleBox{});

    label.color = ink;
    line_field.text = line_field.caret = ink;
    line_field.placeholder = ink.with_alpha(0.5f);
    line_field.selection = Color::hex(0xd9a84e, 0.4f);
    line_field.box.set_all(darker);
    text_area = line_field;

    slider.line = ink.with_alpha(0.22f);
    slider.filled = Color::hex(0xd9a84e);
    slider.ring = Color::hex(0xfffbf5);
    slider.pupil = Color::hex(0x241d22);
    panel = box;
    panel.fill = Color::hex(0x2c2421, 0.97f);
    panel.margin = Sides::all(12.0f);
}

const ThemeRef& plain_theme() {
    static const ThemeRef theme = std::make_shared<Theme>();
    return theme;
}
