// Opens damaged and made-up profiles, settings and economy tables by the thousand. Whatever is in a
// file, the game starts, loses nothing that was readable and can save again. Meant for
// BUILD=sanitize; the same seed gives the same files.
//
//     file_fuzzer [times] [seed]

#include <cstdio>
#include <cstdlib>
#include <string>

#include "core/economy.h"
#include "core/profile_store.h"
#include "platform/device/settings_file.h"
#include "save/damage.h"
#include "support/profiles.h"
#include "support/test_disk.h"

namespace {

constexpr const char* PATH = "profile_v1.json";

// The backup beside the spoiled profile is good, so each way a load can end has a known right
// answer: refused, recovered from the backup, or opened.
void try_profile(Random& random) {
    static const Json good = Schema::normalize(full_profile());
    Json changed = good;
    disturb(changed, random);
    const std::string error = Schema::validate(changed);
    // The second form is also given the good profile; both must come to the same message, not just
    // both fail.
    if (Schema::validate(changed, good) != error)
        give_up("a commit and a start disagree", changed.dump(2));
    std::string text = changed.dump(random.whole(0, 2));
    const bool damage = random.chance(0.4f);
    if (damage)
        text = damaged(std::move(text), random);

    TestDisk disk;
    const Files files(disk);
    files.write(PATH, text);
    files.write(std::string(PATH) + ".bak", good.dump());
    ProfileStore store(PATH, files);
    const Json found = store.load_profile();
    // Here the store must refuse to save and say why in last_error. The later checks need an
    // opened profile, so the attempt ends.
    if (store.last_load_status == "blocked") {
        if (store.save_profile(good) || store.last_error.empty())
            give_up("a newer profile was overwritten", text);
        return;
    }
    // Only an undamaged text that passed validation has to come back exactly; after damage the
    // store may rightly open something else.
    if (!damage && error.empty() && found != changed)
        give_up("a valid profile came back changed", text);
    if (store.last_load_status == "recovered" && found != good)
        give_up("the backup came back changed", text);
    if (!Schema::validate(found).empty() || !Schema::normalize(found).shares_with(found))
        give_up("an invalid profile was opened", text);
    // The second store reads the files anew, so the change must have reached them and not just the
    // first store's memory.
    Json next = found;
    next.edit("wallet").set("peanuts", 7);
    if (!store.save_profile(next) || ProfileStore(PATH, files).load_profile() != next)
        give_up("saving failed (" + store.last_error + ")", text);
}

void try_settings(Random& random) {
    static const std::string good =
        "[launch]\nprofile=\"player\"\n\n[ui]\nfocus_timers=[{\"min\":25}]\n\"a=b\"=1.5\n; note\n"
        "[sound_mix]\nrain_v=0.5\nrain_pin=true\n";
    TestDisk disk;
    const Files files(disk);
    const std::string text = damaged(good, random);
    files.write("settings", text);
    SettingsFile settings("settings", files);
    // Damaged text has no expected result. What the first object made of it is the measure, and a
    // second one must read the same from the saved file.
    if (!settings.save() || SettingsFile("settings", files).sections() != settings.sections())
        give_up("settings came back changed", text);
}

void try_economy(Random& random) {
    // Taken once, before this function has put any spoiled table into use.
    static const Json good = [] {
        Json table = Economy::data();
        table.set("room_items", Json::object({{"items", Json::array()}}));
        return table;
    }();
    Json table = good;
    for (int i = random.whole(1, 3); i > 0; --i)
        disturb(table, random);
    // Whatever value a failed parse leaves is put into use too, since `ok` is not asked.
    Economy::use(random.chance(0.3f) ? Json::parse(damaged(table.dump(), random)).value : table);
    for (const int nth : {-1, 0, 1, 3, 1000000}) {
        if (Economy::stone_cost(nth) < 1 || Economy::stone_speed(nth) < 1 ||
            Economy::stone_speed(nth) > 3)
            give_up("a stone that costs nothing", table.dump());
    }
    if (Economy::max_stones() < 0 || Economy::price("little_cup", 10) < 0 ||
        Economy::day_key({2026, 3, 1, 0, 30}).size() != 10)
        give_up("an economy out of bounds", table.dump());
}

}  // namespace

int main(int count, char** words) {
    const int times = count > 1 ? std::atoi(words[1]) : 1000000;
    const int seed = count > 2 ? std::atoi(words[2]) : 1;
    stderr = std::fopen("/dev/null", "w");  // each damaged line is logged; sanitizers still speak
    for (int i = 0; i < times; ++i) {
        // Seed above, attempt number below: seed 1 and attempt 5 give 4294967301. With its own
        // generator an attempt draws the same numbers however many the ones before it used.
        Random random(static_cast<std::uint64_t>(seed) << 32 | static_cast<std::uint32_t>(i));
        // 2 and 3 both go to profiles, which get about half of the attempts.
        const int kind = random.whole(0, 3);
        if (kind == 0)
            try_settings(random);
        else if (kind == 1)
            try_economy(random);
        else
            try_profile(random);
    }
    std::printf("%d files, seed %d: all survived\n", times, seed);
}
