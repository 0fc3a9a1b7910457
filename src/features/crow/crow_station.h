#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/setting.h"
#include "platform/base/json.h"
#include "platform/base/random.h"

// One place of work or rest of the crow, as data/features/companionship/companion_stations.json
// describes it: beside what, for how long, and what it does there.
struct CrowStation {
    static constexpr Setting<bool> FOCUS_WITHOUT{"companion", "focus_without", true};

    enum class Kind {
        STAND,     // beside a thing
        ON,        // on top of it
        PERCH,     // at an anchor of it
        NEST,      // in the cushion
        SLEEP,     // ... for good
        SIT_READ,  // on the cushion, with a book from the bag
        SEAT,      // on the first of a group
        SUMMON,    // at a book that it calls onto the desk
        SILL,      // on the window sill
        OTHER,     // as `STAND`, and never mind who sees it
    };

    using Span = Between;

    struct Step {
        std::vector<std::string> clips;  // the first that the crow knows
        Span seconds{0.0f, 0.0f};        // to: 0 means as long as the clip
        std::string look;                // look, view, contact, viewer, outside, outside_far
        bool once = false;               // only in the first round
        bool use = false;                // the thing does what it does
        float chance = 1.0f;
        float tilt_deg = 0.0f;
        float speed = 1.0f;
        std::vector<std::string> times;  // of day; none: always

        [[nodiscard]] bool timed() const { return seconds.to > 0.0f; }
    };
    using Loop = std::vector<Step>;
    using Factors = std::vector<std::pair<std::string, float>>;

    // What the sky is like now; "" where there is none.
    struct Sky {
        std::string time, weather;
    };

    std::string id;
    Kind kind = Kind::STAND;
    std::vector<std::string> props;  // tried in this order
    std::string group;
    std::string anchor = "PerchAnchor";

    float weight = 0.0f;
    float after_min = 0.0f;  // of the session
    float every_min = 0.0f;  // its turn comes each so many minutes; 0: by chance
    float fatigue = 0.0f;    // how much it gains in half an hour
    std::string needs;       // "music"
    bool focus = true;       // false: only stands in for one of these
    std::vector<std::string> focus_without;
    Factors by_time, by_weather;

    Span stay_s{60.0f, 120.0f};
    std::vector<std::string> exit;
    Loop loop, loop_standing;
    std::vector<std::pair<std::string, Loop>> loop_by_weather;

    [[nodiscard]] float sky_factor(const Sky& sky) const;
    [[nodiscard]] const Loop& loop_in(const Sky& sky) const;

    static CrowStation from(std::string_view id, const Json& json);
};

// All stations of one kind of company, "study" or "relax", and how the crow chooses among them.
struct CrowStations {
    struct Interlude {
        float chance = 0.0f, fatigue = 0.0f;
        std::vector<std::string> clips;
    };

    std::vector<CrowStation> stations;  // in the order of the file
    std::vector<std::string> first, signature;
    float signature_boost = 1.0f;
    float station_cooldown_s = 120.0f;
    CrowStation::Span glance_s{120.0f, 300.0f};
    std::vector<Interlude> interludes;

    [[nodiscard]] const CrowStation* find(std::string_view id) const;

    static CrowStations from(const Json& json);
    // Empty, with a line in the log, when the file cannot be read.
    static CrowStations load(std::string_view mode);
};
