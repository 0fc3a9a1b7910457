#pragma once

#include <string_view>

#include "platform/base/json.h"

// The player's own choices, as the room hands them out.
class Preferences {
public:
    virtual ~Preferences() = default;
    // What was stored under the key, unchecked, or the fallback.
    [[nodiscard]] virtual Json preference(std::string_view key, const Json& fallback) const = 0;
};
