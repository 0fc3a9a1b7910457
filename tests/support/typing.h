#pragma once

#include <string>

#include "platform/tree/scene_tree.h"

// A keyboard, as the system tells of it. False when nobody had a use for the key.
inline bool press_key(SceneTree& tree, Key which) {
    InputEvent event{.kind = InputEvent::Kind::key, .pressed = true};
    event.key = which;
    tree.dispatch(event);
    const bool used = event.handled;
    event.pressed = event.handled = false;
    tree.dispatch(event);
    return used;
}

inline void type_text(SceneTree& tree, const std::string& text) {
    InputEvent typed{.kind = InputEvent::Kind::text};
    typed.text = text;
    tree.dispatch(typed);
}
