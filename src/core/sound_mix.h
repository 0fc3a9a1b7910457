#pragma once

#include <string_view>

class Preferences;

// How loud a group of sounds is, 0 to 1, by the player's preferences. Every sound of the room
// multiplies its own gain by it.
//
//     "background"   ambience, record player
//     "crow"         everything that the crow utters and does
//     "effects"      all others
namespace sound_mix {

// Without preferences everything sounds in full.
[[nodiscard]] float level(const Preferences* preferences, std::string_view group = "effects");

}  // namespace sound_mix
