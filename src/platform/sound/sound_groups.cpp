/*
 * Sorts the files of a folder into groups of numbered takes and hands them out at random or by
 * place. `gather` does all the reading of names; `draw` and `take` only look a group up and answer
 * an unknown or empty one with an empty sound.
 */
#include "platform/sound/sound_groups.h"

#include <algorithm>
#include <charconv>

#include "platform/sound/sound_system.h"

namespace {

// A name without a number keeps 0 and so sorts before take 1.
struct TakeName {
    std::string_view group;
    int number = 0;
};

// "harvest_pod_12" is take 12 of "harvest_pod"; "comb_54_a" stands for itself.
TakeName read_name(std::string_view name) {
    const std::size_t line = name.rfind('_');
    if (line == std::string_view::npos || line == 0)
        return {name};
    const std::string_view tail = name.substr(line + 1);
    int number = 0;
    const auto [end, error] = std::from_chars(tail.data(), tail.data() + tail.size(), number);
    // The number must reach to the end of the name: "plop_2b" stops at the b and stays a group of
    // its own.
    if (error != std::errc() || end != tail.data() + tail.size())
        return {name};
    return {name.substr(0, line), number};
}

}  // namespace

void SoundGroups::gather(const std::string& folder, std::string_view prefix) {
    constexpr std::string_view KIND = ".ogg";
    SoundSystem* const sounds = SoundSystem::current();
    if (!sounds)
        return;
    // By number, so that take 2 comes before take 10.
    std::map<std::string, std::map<int, Sound>> found;
    for (const std::string& file : sounds->list(folder)) {
        std::string_view name = file;
        if (!name.starts_with(prefix) || !name.ends_with(KIND))
            continue;
        name.remove_prefix(prefix.size());
        name.remove_suffix(KIND.size());
        const TakeName take = read_name(name);
        // The same group and number twice keeps the later file, as with "plop_1" and "plop_01".
        // `file` still has its prefix, which loading needs.
        found[std::string(take.group)][take.number] = sounds->load(folder + file);
    }
    for (auto& [group, takes] : found) {
        for (auto& [number, sound] : takes)
            groups_[group].add(std::move(sound));
    }
}

Sound SoundGroups::draw(std::string_view group, Random& random) {
    const auto found = groups_.find(group);
    return found != groups_.end() && !found->second.empty() ? found->second.draw(random) : Sound();
}

Sound SoundGroups::take(std::string_view group, int number) const {
    const auto found = groups_.find(group);
    if (found == groups_.end() || found->second.empty())
        return {};
    // Counts places, not the numbers in file names: with takes 2, 5 and 7, number 2 gives take 5.
    // The check for an empty group must come first, as `clamp` needs an upper bound of at least 1.
    return found->second[std::clamp(number, 1, found->second.count()) - 1];
}
