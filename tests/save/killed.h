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

// A process at work, until it is killed. Now and then it writes a `Told` into the pipe.
template <typename Told>
class Doomed {
public:
    using Work = std::function<void(int pipe)>;  // never returns
    explicit Doomed(const Work& work) {
        int ends[2];
        if (::pipe(ends) != 0)
            give_up("no pipe");
        process_ = ::fork();
        if (process_ < 0)
            give_up("no process");
        if (process_ == 0) {
            ::close(ends[0]);
            work(ends[1]);
        }
        ::close(ends[1]);
        pipe_ = ends[0];
    }

    // Waits for its next word. False: it has said the last.
    bool hear(Told& told) {
        Told next;
        if (::read(pipe_, &next, sizeof next) != sizeof next)
            return false;
        told = next;
        return true;
    }

    // `told` becomes its last word, if there is one that was not heard yet.
    void kill_after(std::chrono::duration<double> wait, Told& told) {
        std::this_thread::sleep_for(wait);
        ::kill(process_, SIGKILL);
        int how = 0;
        ::waitpid(process_, &how, 0);
        if (!WIFSIGNALED(how) || WTERMSIG(how) != SIGKILL)
            give_up("the work was refused, or ended in a crash");
        while (hear(told)) {
        }
        ::close(pipe_);
    }

private:
    pid_t process_;
    int pipe_;
};

// Lets a process do its work over and over and kills it at a random moment.
class Killer {
public:
    using Work = Doomed<std::int64_t>::Work;  // writes the number of each success
    Killer(Random& random, Work work) : random_(random), work_(std::move(work)) {}

    // The last success that was told, or `before`.
    std::int64_t run(std::int64_t before) {
        Doomed<std::int64_t> process(work_);
        // Some die while they open, most somewhere in their second or third turn.
        std::int64_t told = before;
        const auto start = std::chrono::steady_clock::now();
        if (random_.chance(0.9f) && process.hear(told))
            turn_takes_ = std::chrono::steady_clock::now() - start;
        process.kill_after(turn_takes_ * random_.range(0.0f, 2.0f), told);
        return told;
    }

private:
    Random& random_;
    Work work_;
    std::chrono::duration<double> turn_takes_{0.01};
};
