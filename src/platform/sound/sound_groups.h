#pragma once

#include <map>
#include <string>
#include <string_view>

#include "platform/sound/takes.h"

// The sounds of a folder, gathered by name: "bean_plop_1.ogg" and "bean_plop_2.ogg" are two takes
// of "bean_plop", "bean_loop.ogg" the only one of "bean_loop".
class SoundGroups {
public:
    // Only files whose name begins with `prefix`, which is then left out of the groups' names.
    // Returns at once: the files are read in the background.
    void gather(const std::string& folder, std::string_view prefix = "");

    [[nodiscard]] bool has(std::string_view group) const { return groups_.contains(group); }

    // What there is not is an empty sound, which every player takes for silence.
    Sound draw(std::string_view group, Random& random);  // never the same take twice running
    // Counted from 1; beyond the last take it is the last one.
    [[nodiscard]] Sound take(std::string_view group, int number = 1) const;

private:
    std::map<std::string, Takes, std::less<>> groups_;
};
