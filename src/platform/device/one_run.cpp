/*
 * Decides by a lock on the file "running" which run owns the folder, and uses that file's length
 * as a bell. A run that finds the lock taken makes the file one byte long; the owner empties it in
 * called. follow tries for the lock until the bell is answered or time is up.
 */
#include "platform/device/one_run.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <thread>

#include "platform/device/files.h"

// The system lets go of the lock however the app ends. A disk without locks keeps nobody out.
OneRun::OneRun(const std::string& folder) {
    if (Files().make_folder(folder))
        file_ = ::open(join_path(folder, "running").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
    if (file_ < 0)
        return;
    first_ = take();
    if (!first_)
        (void)!::ftruncate(file_, 1);
}

OneRun::~OneRun() {
    if (file_ >= 0)
        ::close(file_);
}

bool OneRun::take() {
    const bool free = ::flock(file_, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
    // A call meant for the former owner must not reach the new one.
    if (free)
        (void)called();
    return free;
}

bool OneRun::called() {
    struct stat found{};
    return file_ >= 0 && ::fstat(file_, &found) == 0 && found.st_size > 0 &&
           ::ftruncate(file_, 0) == 0;
}

bool OneRun::follow(double longest_s) {
    using namespace std::chrono;
    const auto end = steady_clock::now() + duration<double>(longest_s);
    struct stat found{};
    while (!first_ && steady_clock::now() < end && ::fstat(file_, &found) == 0 &&
           found.st_size > 0) {
        std::this_thread::sleep_for(milliseconds(20));
        first_ = take();
    }
    return first_;
}
