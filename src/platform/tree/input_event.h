#pragma once

#include <string>

#include "platform/base/vec.h"

enum class MouseButton { none, left, right, middle };

// Letters and digits are their own capital ASCII code.
enum class Key {
    none = 0,
    space = ' ',
    enter = 256,
    escape,
    back,  // a phone's own back gesture or button
    tab,
    backspace,
    del,
    left,
    right,
    up,
    down,
    home,
    end,
    page_up,
    page_down,
    f1,
    f2,
    f3,
    f4,
    f5,
    f6,
    f7,
    f8,
    f9,
    f10,
    f11,
    f12,
    other,
};

// What a player does. Positions are in content units, y down. A touch never shows up as a mouse
// event as well.
struct InputEvent {
    enum class Kind {
        touch,         // index, position, pressed, cancelled, taps
        drag,          // index, position, relative, velocity
        mouse_button,  // button, position, pressed, taps
        mouse_motion,  // position, relative, button: the one held down
        wheel,         // position, relative: notches, y up is positive
        pan,           // position, relative: two fingers on a trackpad
        magnify,       // position, factor: above 1 is wider apart
        key,           // key, pressed, repeated
        text,          // text: typed characters
        composition,   // text: what an input method shows before it is typed
    };

    Kind kind = Kind::touch;
    Vec2 position;
    Vec2 relative;
    Vec2 velocity;  // units per second
    int index = 0;  // which finger
    int taps = 1;   // 2 for the second of two quick ones
    float factor = 1.0f;
    MouseButton button = MouseButton::none;
    Key key = Key::none;
    bool pressed = false;
    bool cancelled = false;  // the system took the touch away: undo, do not act
    bool repeated = false;
    bool shift = false;
    bool control = false;  // the platform's own command key
    std::string text;

    // Set by whoever took it; later stages then leave it alone.
    bool handled = false;

    // One step back, however long the key is held.
    [[nodiscard]] bool is_cancel() const {
        return kind == Kind::key && pressed && !repeated &&
               (key == Key::escape || key == Key::back);
    }
};
