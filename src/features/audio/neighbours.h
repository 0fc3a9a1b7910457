#pragma once

#include <string>

#include "platform/tree/signal.h"

// What the sounds of the room ask of the features around them. Each may be missing.

// The one who speaks for the crow: `DialogueDirector`.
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
};

// First of the group `mossglade_window`.
class OpenedWindow {
public:
    virtual ~OpenedWindow() = default;
    [[nodiscard]] virtual float open_amount() const = 0;  // of the wider sash, 0 to 1
    Signal<float> open_changed;
};

// Sound modules that others reach through their groups, `beanbag_audio` and `stone_audio`.
// Strengths and gains run from 0 to 1.
class BeanbagSounds {
public:
    virtual ~BeanbagSounds() = default;
    virtual void on_press(float strength) = 0;
    virtual void on_squeeze(float amount, float speed) = 0;
    virtual void on_release(float from_amount) = 0;
    virtual void on_rustle(float strength) = 0;
    virtual void on_push(float strength) = 0;
};
#include "features/sparkle/stone_sounds.h"
