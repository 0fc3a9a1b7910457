#pragma once

#include <cstdint>
#include <string>

#include "features/dialogue/dialogue_runner.h"
#include "features/dialogue/trial_session.h"

namespace dialogue {

// The circumstances of a talk that is played for trial: the profile, the hour, the weather.
struct TalkWorld {
    TalkWorld();

    // Changes the world so that the condition holds, or so that it does not.
    void make(const Json& condition, bool holds, const Json& periods);
    // Names and words as long as the player may make them.
    void teach_long_words();
    void set_hour(int hour);

    // Puts session and runner into this world. False when the profile's rules refuse it.
    bool enter(TrialSession& session, Runner& runner) const;

    Json profile;  // sections by name
    Json session_memory = Json::object();
    Json objects = Json::object();
    Json facts = Json::object();
    std::string weather = "Sunny";
    std::int64_t now;  // local time is eight hours ahead

private:
    void make_number(const Json& condition, bool holds);
    void set_moods(const std::string& mood, int days);
};

}  // namespace dialogue
