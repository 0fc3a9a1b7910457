#pragma once

#include <string>

#include "features/dialogue/speech_view.h"
#include "platform/canvas/font.h"

namespace dialogue {

// Breaks a line that needs two rows where both are about as long, best after a comma. Everything
// else stays as it is.
[[nodiscard]] std::string balanced(const std::string& text, const FontPtr& font, float size,
                                   float width);

// Where a line stands that floats over the crow's head.
struct MutterPlace {
    Vec2 position;
    bool pinned = false;  // the crow is out of sight: at the edge, with an arrow towards it
    float tail_x = 0.0f;  // of the tail that points at the head
    Vec2 toward;          // the arrow's direction, of length 1
};
[[nodiscard]] MutterPlace mutter_layout(Vec2 view, Vec2 size, const HeadPoint& head, float margin,
                                        float gap);

}  // namespace dialogue
