// Kills a saving process at random moments, then fails calls and cuts the power of a disk in
// memory, again and again on the same profile. Each restart must find a valid profile that holds
// every commit that had reported success.
//
//     save_killer [times] [seed]

#include <algorithm>
#include <string>

#include "core/game_session.h"
#include "save/killed.h"
#include "support/profiles.h"
#include "support/test_disk.h"

namespace {

// What the profile holds after commit `revision`, in two sections that must never disagree.
Json events_of(std::int64_t revision) {
    // The note grows by one letter with each revision, up to 4999, and is empty again at 5000. So
    // files of many lengths are written, and sometimes a much shorter one follows a long one.
    return Json::object({{"toy_plays", revision}, {"note", std::string(revision % 5000, 'n')}});
}

// One revision more than was reported is allowed, since a process can die between the commit and
// the word about it. After 7 was reported, 7 and 8 are fine, 6 has lost a commit and 9 cannot have
// come about.
void check(const Json& profile, const std::string& status, std::int64_t reported) {
    const std::int64_t revision = profile["revision"].to_int();
    const std::string found =
        format("revision %lld (%s) after %lld was saved", static_cast<long long>(revision),
               status.c_str(), static_cast<long long>(reported));
    if (status == "blocked" || revision < reported || revision > reported + 1)
        give_up(found);
    // Revision 0 has no commit behind it yet, so there is nothing to compare.
    if (revision > 0 &&
        (profile["wallet"]["peanuts"] != revision || profile["events"] != events_of(revision)))
        give_up(found + ", with sections of different commits");
}

// Commits until it is killed, and tells the pipe of each success.
[[noreturn]] void keep_saving(const std::string& path, int pipe) {
    GameSession session;
    session.initialize(path);
    for (;;) {
        // Counts on from what was loaded and not from a number of its own, as each new process has
        // to continue the profile that the last one left.
        const std::int64_t next = session.snapshot()["revision"].to_int() + 1;
        Json wallet = session.section("wallet");
        wallet.set("peanuts", next);
        // An exit is no death by SIGKILL, so Doomed::kill_after() gives up on it: a refused commit
        // fails the whole run.
        if (!session.commit_sections({{"wallet", wallet}, {"events", events_of(next)}}))
            ::_exit(1);
        // Told only once the commit has succeeded, which makes each number in the pipe a promise
        // that check() can insist on.
        if (::write(pipe, &next, sizeof next) != sizeof next)
            ::_exit(1);
    }
}

void kill_saves(int times, Random& random) {
    const std::string folder = temporary_folder("mossglade_killer");
    const std::string path = folder + "/profiles/player/profile_v1.json";

    Killer killer(random, [&](int pipe) { keep_saving(path, pipe); });
    std::int64_t reported = 0;
    int in_time = 0;
    for (int i = 0; i < times; ++i) {
        reported = killer.run(reported);
        // The writing process has been waited for by now, so nothing changes the file while it is
        // read.
        ProfileStore store(path);
        const Json found = store.load_profile();
        check(found, store.last_load_status, reported);
        in_time += found["revision"].to_int() > reported;
        // A commit that was found counts as reported from here on. If 8 was found after 7 and this
        // stayed at 7, a next process could rightly leave 9, and check() would refuse it.
        reported = std::max(reported, found["revision"].to_int());
    }
    Files().remove_all(folder);
    std::printf("killed %d times during %lld commits, %d of them saved but not yet reported\n",
                times, static_cast<long long>(reported), in_time);
}

void cut_the_power(int times, Random& random) {
    TestDisk disk;
    const std::string path = "profiles/player/profile_v1.json";
    std::int64_t reported = 0;
    int failures = 0;
    for (int i = 0; i < times; ++i) {
        // A new store on the same disk stands for the restart.
        ProfileStore store(path, Files(disk));
        Json profile = store.load_profile();
        check(profile, store.last_load_status, reported);
        if (profile.is_null())
            profile = Schema::empty_profile();
        // A save that was refused may have reached the disk all the same; what was loaded is what
        // the next saves build on.
        reported = profile["revision"].to_int();

        // Set back after loading, so that the calls of this round's saves are counted from zero.
        disk.calls = 0;
        disk.cut = random.chance(0.7f);
        disk.fail_with = random.chance(0.5f) ? ENOSPC : EIO;
        disk.fail_at = random.whole(0, 40);
        for (int saves = random.whole(1, 5); saves > 0; --saves) {
            // A refused save leaves `reported` alone, so the next try uses the same number.
            // However many fail in a row, the disk is never more than one ahead, as check()
            // demands.
            const std::int64_t next = reported + 1;
            profile.set("revision", next);
            profile.edit("wallet").set("peanuts", next);
            profile.set("events", events_of(next));
            if (store.save_profile(profile))
                reported = next;
            else
                ++failures;
        }
        if (disk.cut)
            disk.restart(random.chance(0.5f) ? TestDisk::Names::AS_FLUSHED
                                             : TestDisk::Names::AS_LAST_SEEN);
        // No call may fail from here on, or the loading at the start of the next round could be
        // hit.
        disk.fail_at = -1;
    }
    std::printf("cut the power or failed a call %d times during %lld commits, %d were refused\n",
                times, static_cast<long long>(reported), failures);
}

}  // namespace

int main(int count, char** words) {
    const KillerWords given(count, words);
    Random random(static_cast<std::uint64_t>(given.seed));
    kill_saves(given.times, random);
    // Ten times as many rounds, as these need neither a process nor a wait. The same random
    // numbers run on, so a seed repeats the failures drawn here only with the same number of kills
    // before.
    cut_the_power(given.times * 10, random);
}
