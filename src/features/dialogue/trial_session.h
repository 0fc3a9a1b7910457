#pragma once

#include <cstdint>

#include "core/game_session.h"

namespace dialogue {

// A session for playing talk where nothing may be saved: its profile lives in memory, and its clock
// stands until it is set. Everything else is the real thing, checks included.
class TrialSession final : public GameSession {
public:
    TrialSession();

    // Replaces a section; false when the profile's rules refuse it.
    bool put(std::string_view section, const Json& value) {
        return commit_sections({{std::string(section), value}});
    }

    // The game's clock never runs back; a trial may begin anew at an earlier hour.
    void begin_at(std::int64_t unix_time);

    std::int64_t now = 1772870400;  // 2026-03-07 16:00 in China, a Saturday
    int zone_minutes = 480;
    bool disk_full = false;  // no commit succeeds
};

}  // namespace dialogue
