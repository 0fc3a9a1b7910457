#pragma once

#include <string>

#include "features/dialogue/speech_view.h"
#include "platform/canvas/font.h"

namespace dialogue {

// Breaks a line that needs two rows where both are about as long, best after a sentence or a comma
// and never within a word. A longer one is broken only where a word would be torn.
[[nodiscard]] std::string balanced(const std::string& text, const FontPtr& font, float size,
                                   float width, int most_rows = 3);

// The size at which a text keeps to so many rows: the wanted one, or as much smaller as it must be.
[[nodiscard]] float fitting_size(const std::string& text, const FontPtr& font, float size,
                                 float width, int rows);

// Where a line stands that floats over the crow's head.
struct MutterPlace {
    Vec2 position;
    bool pinned = false;  // the crow is out of sight: at the edge, with an arrow towards it
    bool below = false;   // its face, when there is no room over the head
    float tail_x = 0.0f;  // of the tail that points at the head
    Vec2 toward;          // the arrow's direction, of length 1
};
[[nodiscard]] MutterPlace mutter_layout(Vec2 view, Vec2 size, const HeadPoint& head, float margin,
                                        float gap);

}  // namespace dialogue
