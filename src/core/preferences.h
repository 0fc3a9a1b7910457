#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/base/json.h"

// The player's own choices, as the room hands them out. `core/preference_rows.h` lists them.
class Preferences {
public:
    virtual ~Preferences() = default;
    // What was stored under the key, unchecked, or the fallback.
    [[nodiscard]] virtual Json preference(std::string_view key, const Json& fallback) const = 0;

    // Somebody may sleep beside the open room: only the air sounds, until it is touched.
    bool hushed = false;

    [[nodiscard]] bool reduce_motion() const {
        return preference("reduce_motion", false).to_bool();
    }

    // What may be stored under a key; nothing when the value cannot stand there.
    [[nodiscard]] static std::optional<Json> checked(std::string_view key, const Json& value);
    // What is wrong with stored ones, "" when all is well. Unknown keys are let be.
    [[nodiscard]] static std::string error(const Json& stored);
};
