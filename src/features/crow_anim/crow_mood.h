#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// How a mood shows in the tail, in the outline and in the face. Angles in degrees, times in
// seconds.
struct CrowMood {
    enum class Style {
        SWAY,   // slowly, never quite the same
        WAG,    // from side to side, in bursts
        LASH,   // the same when cross
        FLICK,  // rests a little to one side and flicks now and then
        JOLT,   // one kick
    };

    std::string_view name;
    float swing = 0.0f;               // to each side
    float lift = 0.0f;                // up; drooping below zero
    float breath = 0.0f;              // slow rise and fall
    float period = 1.0f;              // of one swing
    float burst = 0.0f, rest = 0.0f;  // swinging and pausing in turn; no burst: without pause
    float arc = 0.0f;                 // sinks at the ends of its swing
    float twist = 0.0f;               // rolls with it
    // The outline: all that is seen of a crow as small as a thumb.
    float crest = 0.0f;    // up; flat on the head below zero
    float head_cm = 0.0f;  // stretched up, or sunk between the shoulders
    float lean = 0.0f;     // forward
    Style style = Style::SWAY;
    std::string_view eyes;        // shape of the open eye
    std::optional<float> closed;  // shows the smile, its arcs turned so far
    bool blush = false;

    // One of the numbers above by its name; nothing where this mood has none.
    [[nodiscard]] std::optional<float> number(std::string_view key) const;
    void set_number(std::string_view key, float value);

    // A developer's own numbers for a mood, kept on the device and used in every build.
    using Tuned = std::map<std::string, std::map<std::string, float>>;
    static Tuned tuned;
    static void load_tuned();
    static void save_tuned();

    static std::span<const CrowMood> all();
    [[nodiscard]] static bool known(std::string_view name);
    [[nodiscard]] static CrowMood spec(std::string_view name);  // with what is tuned
    // Of the longest prefix in the table that begins the clip's name; otherwise calm.
    [[nodiscard]] static std::string_view for_clip(std::string_view clip);
};
