#pragma once

#include <string>

#include "platform/tree/signal.h"

// The one who speaks for the crow, as its voice and the music hear it: `DialogueDirector`.
class SpokenWords {
public:
    struct Line {
        std::string text;  // as the bubble shows it
        bool big = false, small = false;
    };

    virtual ~SpokenWords() = default;
    [[nodiscard]] virtual Line shown_line() const = 0;
    [[nodiscard]] virtual bool saying() const = 0;  // a topic stands at a line of the crow

    Signal<const std::string&, bool> line_spoken;  // tone, ambient; the bubble shows it already
    Signal<const std::string&> sound_requested;    // sound id
    Signal<bool> listening_changed;                // a talk has the player's attention
};
