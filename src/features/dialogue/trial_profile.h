#pragma once

#include "features/dialogue/profile_access.h"

namespace dialogue {

// A profile in memory, with a clock that stands until it is set: for playing talk where nothing
// may be saved.
class TrialProfile final : public ProfileAccess {
public:
    static Json fresh();  // as a new player has it

    explicit TrialProfile(Json profile = fresh()) : state(std::move(profile)) {}

    [[nodiscard]] Json snapshot() const override { return state; }
    bool commit_sections(const Json& sections, std::int64_t expected_revision = -1) override;
    [[nodiscard]] std::string last_error() const override { return error; }
    [[nodiscard]] std::int64_t now_unix() const override { return now; }
    [[nodiscard]] LocalTime local_time() const override;

    Json state;
    std::int64_t now = 1772870400;  // 2026-03-07 16:00, a Saturday, in China
    int utc_offset_minutes = 480;
    bool refuse = false;  // every commit fails, like on a full disk
    std::string error;
};

}  // namespace dialogue
