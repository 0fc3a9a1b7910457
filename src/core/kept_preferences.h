#pragma once

#include <map>
#include <string>
#include <string_view>

#include "core/preferences.h"

class GameSession;

// The player's choices in the profile of `session`.
class KeptPreferences : public Preferences {
public:
    [[nodiscard]] Json preference(std::string_view key, const Json& fallback) const override;
    // Only known keys are stored, numbers within their limits; false when the value is refused or
    // cannot be saved.
    bool set_preference(std::string_view key, const Json& value);
    // Counts at once and is saved later: for a finger that still moves a slider.
    void try_preference(std::string_view key, const Json& value);
    void save_tried();

    GameSession* session = nullptr;

private:
    std::map<std::string, Json, std::less<>> tried_;
};
