#pragma once

#include <cstdint>
#include <string>

#include "features/dialogue/dialogue_conditions.h"

namespace dialogue {

// The player's profile and the game's clock, as the dialogue needs them.
class ProfileAccess {
public:
    virtual ~ProfileAccess() = default;

    [[nodiscard]] virtual Json snapshot() const = 0;
    // Replaces whole sections as one step, or changes nothing. An expected revision of 0 or more
    // must still be the profile's.
    virtual bool commit_sections(const Json& sections, std::int64_t expected_revision = -1) = 0;
    [[nodiscard]] virtual std::string last_error() const = 0;

    [[nodiscard]] virtual std::int64_t now_unix() const = 0;
    [[nodiscard]] virtual LocalTime local_time() const = 0;
};

}  // namespace dialogue
