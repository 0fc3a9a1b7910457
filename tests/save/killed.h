#pragma once

#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <string>
#include <thread>

#include "platform/base/random.h"
#include "platform/device/files.h"

// What the programs share that kill a process while it saves.

[[noreturn]] inline void give_up(const std::string& why) {
    std::fprintf(stderr, "lost: %s\n", why.c_str());
    std::exit(1);
}

inline std::string temporary_folder(const char* name) {
    const char* place = std::getenv("TMPDIR");
    std::string folder = join_path(place ? place : "/tmp", std::string(name) + "_XXXXXX");
    if (!::mkdtemp(folder.data()))
        give_up("no temporary folder");
    return folder;
}

// How often to try, and by which seed: the program's words.
struct KillerWords {
    KillerWords(int count, char** words)
        : times(count > 1 ? std::atoi(words[1]) : 2000),
          seed(count > 2 ? std::atoi(words[2]) : static_cast<int>(std::time(nullptr))) {
        std::printf("seed %d\n", seed);
    }
    int times, seed;
};

// Lets a process do its work over and over and kills it at a random moment.
class Killer {
public:
    using Work = std::function<void(int pipe)>;  // never returns; writes the number of each success
    Killer(Random& random, Work work) : random_(random), work_(std::move(work)) {}

    // The last success that was told, or `before`.
    std::int64_t run(std::int64_t before) {
        int ends[2];
        if (::pipe(ends) != 0)
            give_up("no pipe");
        const pid_t child = ::fork();
        if (child == 0) {
            ::close(ends[0]);
            work_(ends[1]);
        }
        ::close(ends[1]);
        // Some die while they open, most somewhere in their second or third turn.
        std::int64_t told = before, next = 0;
        const auto start = std::chrono::steady_clock::now();
        if (random_.chance(0.9f) && ::read(ends[0], &next, sizeof next) == sizeof next) {
            told = next;
            turn_takes_ = std::chrono::steady_clock::now() - start;
        }
        std::this_thread::sleep_for(turn_takes_ * random_.range(0.0f, 2.0f));
        ::kill(child, SIGKILL);
        int how = 0;
        ::waitpid(child, &how, 0);
        if (!WIFSIGNALED(how))
            give_up("the work was refused");
        while (::read(ends[0], &next, sizeof next) == sizeof next)
            told = next;
        ::close(ends[0]);
        return told;
    }

private:
    Random& random_;
    Work work_;
    std::chrono::duration<double> turn_takes_{0.01};
};
