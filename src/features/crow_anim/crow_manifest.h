#pragma once

#include <array>
#include <limits>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/base/json.h"
#include "platform/base/vec.h"

// What the file says about one clip of the crow. Times in seconds, distances in metres of the
// model (times the crow's scale in the room).
struct CrowClip {
    struct Event {
        std::string name;
        std::vector<int> frames;
    };
    struct LookKey {
        float at_s, weight;
    };
    struct Span {
        float from_s, to_s;
    };
    struct Step {
        float from_s, to_s, forward_m, right_m;
    };
    enum class Pose { STANDS, SITS, LIES, NODS_OFF, SLEEPS, RISES };
    // CALM: it waits, and anything else may begin. TALKS: a gesture beside its words.
    enum class Manner { ACTS, CALM, TALKS, PETTED };

    std::string id;
    float seconds = 0.0f;
    bool loop = false;
    std::string layer = "base";      // anything else is played on top of the body's clip
    std::vector<std::string> bones;  // that a layer may move
    std::string next;                // follows unless it loops; none: the default clip
    Pose pose = Pose::STANDS;
    Manner manner = Manner::ACTS;
    std::string rise;        // how it gets up from here; none: it stands, or gets up by itself
    std::string leave_by;    // the clip that any other one has to wait for
    std::string peek;        // asleep: how it sees who comes
    bool soft = false;       // its weight rests in whatever is below it
    bool one_sided = false;  // from its right one sees a ball of feathers
    std::optional<float> fade_out_s;
    float look_weight = 1.0f;  // how much of its gaze the head obeys
    std::vector<LookKey> look_keys;
    std::optional<float> breath_rate;
    std::vector<Event> events;

    std::vector<std::string> inserts;  // clips, "@peek" and "@wag"
    Span insert_every{8.0f, 25.0f};

    bool always_closed = false;  // the eyes
    std::vector<Span> eyes_closed;
    std::string eyes_expression = "smile";  // while they are
    bool blush = false;
    bool music_notes = false;
    std::string tears;  // file of a tear track

    float forward_m = 0.0f;  // covered by a start or a stop
    float speed_mps = 0.0f;
    float stride_m = 0.22f;
    float max_distance_m = 0.0f, max_height_m = 0.0f;  // of one hop
    std::vector<Step> step_travel;

    [[nodiscard]] const Event* event(std::string_view name) const;
    [[nodiscard]] bool closes_eyes_at(float position_s) const;
};

// All that the app knows about the crow's clips. It is written together with the model, so that
// lengths and events cannot drift apart.
struct CrowManifest {
    template <typename Value>
    using Table = std::map<std::string, Value, std::less<>>;

    static constexpr const char* FILE = "assets/generated/crow_actions.json";

    float fps = 24.0f;  // of the frame numbers in events
    std::vector<CrowClip> clips;
    Table<std::string> dialogue_actions;
    Table<std::vector<std::string>> sequences;
    Table<std::vector<std::string>> variants;
    Table<std::string> cue_words;

    // Tuning of the body; angles in degrees.
    struct Runtime {
        std::optional<Vec3> beak_tip_rest;  // in the skeleton's space
        float look_yaw_deg = 70.0f, look_pitch_deg = 35.0f;
        struct Pupil {
            float up_deg, down_deg, front_deg, back_deg;
        };
        std::array<std::optional<Pupil>, 2> pupils;  // left, right
        std::map<std::string, float> neck;           // shares of the head's motion
        float neck_front = 0.7f;
        float signature_tilt_deg = 12.5f;
        float tilt_deg = 18.0f;
        float side_offset_deg = 40.0f, side_tilt_deg = 8.0f, body_share = 0.35f;
    } runtime;

    [[nodiscard]] const CrowClip* clip(std::string_view id) const;  // null: unknown
    [[nodiscard]] float seconds(std::string_view id) const;         // 0 when unknown
    [[nodiscard]] float event_seconds(int frame) const { return static_cast<float>(frame) / fps; }

    static CrowManifest from(const Json& file);
    static CrowManifest load();  // an empty one with a line in the log when it cannot be read

private:
    Table<std::size_t> places_;
};
