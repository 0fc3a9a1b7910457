/*
 * Sets up a game session whose clock reads a field and whose store writes nothing.
 */
#include "features/dialogue/trial_session.h"

namespace dialogue {

namespace {

class NoFile final : public ProfileStore {
public:
    explicit NoFile(const bool& full) : ProfileStore(""), full_(full) {}

    bool save_profile(const Json&) override {
        last_error = full_ ? "No space left on device" : "";
        return !full_;
    }

private:
    // A reference, so that a later change of the session's disk_full counts at the next save.
    const bool& full_;
};

}  // namespace

TrialSession::TrialSession() {
    initialize(
        "", "", [this] { return static_cast<double>(now); },
        [this] { return GameClock::Zone{zone_minutes, ""}; });
    storage = std::make_unique<NoFile>(disk_full);
    profile_kind = "trial";
}

void TrialSession::begin_at(std::int64_t unix_time) {
    now = unix_time;
    // Built anew from the same sources, after now is set.
    clock = GameClock(clock.source, clock.zone_source);
}

}  // namespace dialogue
