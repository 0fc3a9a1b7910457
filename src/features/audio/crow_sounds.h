#pragma once

#include <string_view>

// Which sounds belong to which clip, clip event and stage word. Groups are named as their files.
namespace crow_sounds {

struct OfClip {
    std::string_view clip;
    std::string_view voice = "";
    float chance = 1.0f;  // that the voice is heard
    std::string_view body = "";
    float gain = 1.0f;
    std::string_view loop = "";
};
[[nodiscard]] const OfClip* of_clip(std::string_view clip);

struct OfEvent {
    std::string_view event;
    std::string_view clip = "*";  // a pattern; the first row that fits counts
    std::string_view group = "";
    float gain = 1.0f;
};
[[nodiscard]] const OfEvent* of_event(std::string_view clip, std::string_view event);

struct OfWord {
    enum class Kind { VOICE, BODY, LOOP, TEARS, STEPS };

    std::string_view word;
    Kind kind = Kind::BODY;
    std::string_view group = "";
    float gain = 1.0f;
};
[[nodiscard]] const OfWord* of_word(std::string_view word);

// The stage word for a sound that a line of dialogue asks for by its id; nothing when unknown.
[[nodiscard]] std::string_view word_of(std::string_view sound_id);

// A line that is nothing but barks and caws.
struct CallLine {
    int calls = 0;  // 0: ordinary speech
    bool asks = false;
    bool caws = false;  // with its own voice, not the one it has learnt
};
[[nodiscard]] CallLine read_call(std::string_view text);

// The group for a line that it murmurs in its usual voice: as long as the line, up at the end of a
// question, and with a swallow before what it would rather not say.
[[nodiscard]] std::string_view murmur_of(std::string_view text);

// It sleeps, yawns or has just woken: for a while it murmurs as one does then.
[[nodiscard]] bool makes_drowsy(std::string_view clip);

}  // namespace crow_sounds
