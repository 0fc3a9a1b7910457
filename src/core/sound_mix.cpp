/*
 * Works out a group's gain as the overall volume times the group's own, unless a switch silences
 * it first.
 */
#include "core/sound_mix.h"

#include <algorithm>

#include "core/preferences.h"

namespace sound_mix {
namespace {

struct GroupKey {
    std::string_view group, key;
};
constexpr GroupKey GROUP_KEYS[] = {
    {"background", "background_volume"},
    {"crow", "crow_volume"},
};

}  // namespace

float level(const Preferences* preferences, std::string_view group) {
    if (!preferences)
        return 1.0f;
    if (!preferences->preference("sound_enabled", true).to_bool(true))
        return 0.0f;
    if (preferences->hushed && group != "background")
        return 0.0f;
    const auto volume = [&](std::string_view key) {
        // Clamping each factor keeps the product within 0 to 1.
        return std::clamp(preferences->preference(key, 1.0).to_float(1.0f), 0.0f, 1.0f);
    };
    float level = volume("sfx_volume");
    // A group without a row, such as "effects", keeps `sfx_volume` alone; 0.5 with a `crow_volume`
    // of 0.4 gives "crow" 0.2.
    for (const GroupKey& own : GROUP_KEYS) {
        if (own.group == group)
            level *= volume(own.key);
    }
    return level;
}

}  // namespace sound_mix
