#pragma once

#include <string>

#include "platform/tree/signal.h"

// Who can fill the room with music, and what gives way to it. Each may be missing.

// `TempRecordPlayer`
class RecordMusic {
public:
    virtual ~RecordMusic() = default;
    [[nodiscard]] virtual bool playing() const = 0;
    [[nodiscard]] virtual bool busy() const = 0;
    virtual void wind_down() = 0;                        // stops as a record does
    virtual void set_music_selected(bool selected) = 0;  // unselected it makes no sound
    virtual void set_dialogue_gain(float gain) = 0;
};

// The music of a focus session.
class CompanionMusic {
public:
    virtual ~CompanionMusic() = default;
    [[nodiscard]] virtual bool has_music() const = 0;
    virtual void stop_at_once() = 0;

    Signal<const std::string&> mode_changed;  // "" when it has stopped
};

// `AmbienceAudio`
class DuckedSound {
public:
    virtual ~DuckedSound() = default;
    virtual void set_duck(float level) = 0;  // eases to it by itself
    virtual void set_talk(bool on) = 0;      // rain makes room for words
};
