// Kills a saving process at random moments, then fails calls and cuts the power of a disk in
// memory, again and again on the same profile. Each restart must find a valid profile that holds
// every commit that had reported success.
//
//     save_killer [times] [seed]

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <thread>

#include "core/game_session.h"
#include "platform/base/random.h"
#include "support/profiles.h"
#include "support/test_disk.h"

namespace {

using Seconds = std::chrono::duration<double>;

[[noreturn]] void give_up(const std::string& why) {
    std::fprintf(stderr, "lost: %s\n", why.c_str());
    std::exit(1);
}

// What the profile holds after commit `revision`, in two sections that must never disagree.
Json events_of(std::int64_t revision) {
    return Json::object({{"toy_plays", revision}, {"note", std::string(revision % 5000, 'n')}});
}

void check(const Json& profile, const std::string& status, std::int64_t reported) {
    const std::int64_t revision = profile["revision"].to_int();
    const std::string found =
        format("revision %lld (%s) after %lld was saved", static_cast<long long>(revision),
               status.c_str(), static_cast<long long>(reported));
    if (status == "blocked" || revision < reported || revision > reported + 1)
        give_up(found);
    if (revision > 0 &&
        (profile["wallet"]["peanuts"] != revision || profile["events"] != events_of(revision)))
        give_up(found + ", with sections of different commits");
}

// Commits until it is killed, and tells the pipe of each success.
[[noreturn]] void keep_saving(const std::string& path, int pipe) {
    GameSession session;
    session.initialize(path);
    for (;;) {
        const std::int64_t next = session.snapshot()["revision"].to_int() + 1;
        Json wallet = session.section("wallet");
        wallet.set("peanuts", next);
        if (!session.commit_sections({{"wallet", wallet}, {"events", events_of(next)}}))
            ::_exit(1);
        if (::write(pipe, &next, sizeof next) != sizeof next)
            ::_exit(1);
    }
}

void kill_saves(int times, Random& random) {
    const char* temporary = std::getenv("TMPDIR");
    std::string folder = join_path(temporary ? temporary : "/tmp", "mossglade_killer_XXXXXX");
    if (!::mkdtemp(folder.data()))
        give_up("no temporary folder");
    const std::string path = folder + "/profiles/player/profile_v1.json";

    std::int64_t reported = 0;
    int in_time = 0;
    Seconds commit_takes(0.01);
    for (int i = 0; i < times; ++i) {
        int ends[2];
        if (::pipe(ends) != 0)
            give_up("no pipe");
        const pid_t child = ::fork();
        if (child == 0) {
            ::close(ends[0]);
            keep_saving(path, ends[1]);
        }
        ::close(ends[1]);
        // Some die while they open the profile, most somewhere in their second or third commit.
        std::int64_t next = 0;
        const auto start = std::chrono::steady_clock::now();
        if (random.chance(0.9f) && ::read(ends[0], &next, sizeof next) == sizeof next) {
            reported = next;
            commit_takes = std::chrono::steady_clock::now() - start;
        }
        std::this_thread::sleep_for(commit_takes * random.range(0.0f, 2.0f));
        ::kill(child, SIGKILL);
        int how = 0;
        ::waitpid(child, &how, 0);
        if (!WIFSIGNALED(how))
            give_up("a commit was refused");
        while (::read(ends[0], &next, sizeof next) == sizeof next)
            reported = next;
        ::close(ends[0]);

        ProfileStore store(path);
        const Json found = store.load_profile();
        check(found, store.last_load_status, reported);
        in_time += found["revision"].to_int() > reported;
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
        ProfileStore store(path, Files(disk));
        Json profile = store.load_profile();
        check(profile, store.last_load_status, reported);
        if (profile.is_null())
            profile = Schema::empty_profile();
        reported = profile["revision"].to_int();

        disk.calls = 0;
        disk.cut = random.chance(0.7f);
        disk.fail_with = random.chance(0.5f) ? ENOSPC : EIO;
        disk.fail_at = random.whole(0, 40);
        for (int saves = random.whole(1, 5); saves > 0; --saves) {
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
        disk.fail_at = -1;
    }
    std::printf("cut the power or failed a call %d times during %lld commits, %d were refused\n",
                times, static_cast<long long>(reported), failures);
}

}  // namespace

int main(int count, char** words) {
    const int times = count > 1 ? std::atoi(words[1]) : 2000;
    const int seed = count > 2 ? std::atoi(words[2]) : static_cast<int>(std::time(nullptr));
    std::printf("seed %d\n", seed);
    Random random(static_cast<std::uint64_t>(seed));
    kill_saves(times, random);
    cut_the_power(times * 10, random);
}
