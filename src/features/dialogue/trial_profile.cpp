/*
 * Keeps a profile in a Json value, where a commit replaces whole sections after a check of the
 * revision and then raises it by one.
 */
#include "features/dialogue/trial_profile.h"

namespace dialogue {

Json TrialProfile::fresh() {
    Json state = Json::object({{"revision", 0}});
    for (const char* section : {"identity", "events", "dialogue", "memories", "metadata", "garden",
                                "inventory", "layout", "collection", "wallet"})
        state.set(section, Json::object());
    state.set("identity", Json::object({{"crow_name", ""}, {"player_name", ""}}));
    return state;
}

bool TrialProfile::commit_sections(const Json& sections, std::int64_t expected_revision) {
    const std::int64_t revision = state["revision"].to_int();
    // A refusal goes before the revision check, and a negative expected_revision skips that check.
    // With revision 4 stored, expecting 3 fails, while 4 or -1 passes and leaves 5.
    error = refuse ? "Profile is not writable; original files preserved"
            : expected_revision >= 0 && expected_revision != revision
                ? "Profile changed before this operation completed"
                : "";
    if (!error.empty())
        return false;
    for (const auto& [name, section] : sections.entries())
        state.set(name, section);
    state.set("revision", revision + 1);
    return true;
}

LocalTime TrialProfile::local_time() const {
    return {date_time(static_cast<double>(now), utc_offset_minutes), utc_offset_minutes};
}

}  // namespace dialogue
