// Earns the rewards of a day in the real room, and is killed after each of their steps, at once or
// a little later. Whoever opens the profile then must find the wallet of that step, or already
// that of the next.
//
//     reward_killer [times] [seed]

#include "platform/device/folders.h"
#include "save/killed.h"
#include "support/played_garden.h"

namespace {

struct Day : PlayedGarden {
    using PlayedGarden::Purse;
    struct Told {
        std::int64_t step = 0, steps = 0;
        Purse now, next;
        char name[64] = "", path[256] = "";
    };
    [[noreturn]] void live(int pipe) {
        begin_day();
        const std::vector<Step> all = steps();
        Told told{.steps = static_cast<std::int64_t>(all.size())};
        std::snprintf(told.path, sizeof told.path, "%s", gameplay->session->storage->path.c_str());
        for (const Step& step : all) {
            step.act();
            if (!until(step.reached))
                std::fprintf(stderr, "never: %s\n", step.name), ::_exit(1);
            std::snprintf(told.name, sizeof told.name, "%s", step.name);
            told.now = step.purse;
            told.next = all[std::min(all.size() - 1, static_cast<std::size_t>(++told.step))].purse;
            if (::write(pipe, &told, sizeof told) != sizeof told)
                ::_exit(1);
        }
        for (;;)
            run(1.0);
    }
};

// The last step that was told before the process died.
Day::Told kill_after(std::int64_t step, double wait_s) {
    Doomed<Day::Told> process([](int pipe) { Day().live(pipe); });
    Day::Told told;
    while (told.step < step && process.hear(told)) {
    }
    process.kill_after(std::chrono::duration<double>(wait_s), told);
    return told;
}

}  // namespace

int main(int count, char** words) {
    const KillerWords given(count, words);
    Random random(static_cast<std::uint64_t>(given.seed));
    Arguments own = arguments();
    own.user_dir = temporary_folder("mossglade_rewards");
    set_arguments(own);
    std::int64_t steps = 1;
    for (int i = 0; i < given.times; ++i) {
        const bool at_once = random.chance(0.5f);
        const Day::Told told = kill_after(1 + i % steps, at_once ? 0.0 : random.range(0.0f, 0.1f));
        steps = told.steps;
        ProfileStore store(told.path);
        const Day::Purse found = Day::Purse::of(store.load_profile());
        std::printf("%-28s %2d peanuts, %d drops, %d to be formed\n", told.name,
                    static_cast<int>(found.peanuts), static_cast<int>(found.drops),
                    static_cast<int>(found.unformed));
        std::fflush(stdout);  // or the next process says it again
        if (found != told.now && found != told.next)
            give_up(std::string("the wallet after: ") + told.name);
    }
    Files().remove_all(own.user_dir);
}
