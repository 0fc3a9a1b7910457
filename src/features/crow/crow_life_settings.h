#pragma once

#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/base/json.h"
#include "platform/base/random.h"
#include "platform/base/vec.h"

// The rhythm of the crow's own life. data/content/configs/crow_life.json may change any of it.
struct CrowLifeSettings {
    struct Range {
        float from, to;
        // Short times come more often.
        [[nodiscard]] float draw(Random& random) const;
    };
    struct Weight {
        std::string activity;
        float weight;
    };
    struct Perch {  // a spot of the crow that nobody else brings
        std::string id, under, object, surface;
        Vec3 at;
        std::vector<std::string> activities;
    };

    // Seconds.
    Range action_gap{0.8f, 2.8f};  // after an activity and after an arrival
    Range first_action_delay{3.0f, 6.0f};
    Range idle_duration{8.0f, 22.0f};
    Range calm_idle_duration{12.0f, 30.0f};
    Range nap_duration{60.0f, 240.0f};
    Range night_duration{1800.0f, 5400.0f};  // of a sleep while it is dark
    Range stay_duration{180.0f, 900.0f};     // in one place before it goes to another, in calm life
    float nap_gap = 2400.0f;                 // between two naps
    float awake_s = 600.0f;                  // at night, after the player has touched it
    Range attention_gap{4.0f, 8.0f};         // between glances
    Range attention_duration{1.5f, 3.5f};    // of a glance
    float activity_cooldown = 35.0f;         // until it may be chosen again
    float calm_cooldown = 2400.0f;           // ... in calm life, for all but resting
    float visit_cooldown = 70.0f;            // until it may go back to a spot
    float save_interval_s = 10.0f;           // between savings of where it rests
    float lives_on_s = 900.0f;    // away for longer, the player finds it wherever its day has led
    float prepare_move_s = 0.4f;  // it looks where it will go first

    float flight_lift_m = 0.12f;  // straight up before and straight down after a flight
    float flight_arc_m = 0.2f;

    std::pair<int, int> calm_small{2, 3};  // small activities between two long stays

    std::vector<Weight> weights{
        {"idle", 1.0f},  {"sit", 0.65f},  {"wander", 0.7f}, {"visit", 0.25f}, {"sorting", 0.4f},
        {"stare", 0.6f}, {"preen", 0.4f}, {"shake", 0.2f},  {"peck", 0.25f},  {"tend", 0.55f}};
    std::vector<Weight> calm_weights{
        {"idle", 1.0f}, {"sit", 0.75f},    {"stare", 0.55f}, {"preen", 0.5f}, {"shake", 0.25f},
        {"peck", 0.2f}, {"sorting", 0.2f}, {"wander", 0.1f}, {"visit", 0.0f}, {"tend", 0.0f}};
    std::vector<Perch> perches;
    // How much it likes a place at a time of day, against 1 for all others: `likes["dawn"][spot]`.
    // Stays have an "afternoon" of their own.
    std::map<std::string, std::map<std::string, float>, std::less<>> likes;
    [[nodiscard]] float liking(std::string_view time, const std::string& spot) const;

    static CrowLifeSettings from(const Json& file);
    static CrowLifeSettings load();
};
