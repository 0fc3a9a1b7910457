#pragma once

#include <cerrno>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/random.h"
#include "platform/device/file_layer.h"

// The real disk, on which now and then a call fails: it is full, worn out or somebody else's.
class FaultyDisk final : public FileLayer {
public:
    explicit FaultyDisk(std::uint64_t seed) : random_(seed) { put_before_system(this); }
    ~FaultyDisk() override { put_before_system(nullptr); }

    float chance = 0.0f;  // of each call
    bool full = false;    // nothing more can be written
    bool read_only = false;
    int dies_at = -1;   // from this call on none works, as if the app had been killed there
    std::string below;  // when set, only calls that name something there fail
    int failed = 0, calls = 0;
    std::size_t written = 0;  // bytes

    int open(const std::string& path, Open how, int& handle) override {
        const int error = how == Open::READ ? next(path) : changes(path);
        return error ? error : disk_.open(path, how, handle);
    }
    int read(int handle, char* to, std::size_t size, std::size_t& got) override {
        const int error = next();
        return error ? error : disk_.read(handle, to, size, got);
    }
    int write(int handle, const char* from, std::size_t size) override {
        const int error = full ? ENOSPC : next();
        const int result = disk_.write(handle, from, error ? size / 2 : size);
        written += size;
        return error ? error : result;
    }
    int flush(int handle) override {
        const int error = next();
        return error ? error : disk_.flush(handle);
    }
    int close(int handle) override {
        const int closed = disk_.close(handle);  // the number is free again in any case
        const int error = next();
        return error ? error : closed;
    }
    int rename(const std::string& from, const std::string& to) override {
        const int error = changes(to);
        return error ? error : disk_.rename(from, to);
    }
    int link(const std::string& from, const std::string& to) override {
        const int error = changes(to);
        return error ? error : disk_.link(from, to);
    }
    int remove(const std::string& path) override {
        const int error = changes(path);
        return error ? error : disk_.remove(path);
    }
    int make_folder(const std::string& path) override {
        const int error = changes(path);
        return error ? error : disk_.make_folder(path);
    }
    int flush_folder(const std::string& path) override {
        const int error = next(path);
        return error ? error : disk_.flush_folder(path);
    }
    int facts(const std::string& path, FileFacts& facts) override {
        const int error = next(path);
        return error ? error : disk_.facts(path, facts);
    }
    int list(const std::string& path, std::vector<std::string>& names) override {
        const int error = next(path);
        return error ? error : disk_.list(path, names);
    }

private:
    int changes(std::string_view path) { return read_only ? EROFS : next(path); }
    int next(std::string_view path = "") {
        const std::scoped_lock one_at_a_time(mutex_);
        if (calls++ >= dies_at && dies_at >= 0)
            return EIO;
        if (!path.starts_with(below) || !random_.chance(chance))
            return 0;
        ++failed;
        return random_.pick(ERRORS);
    }

    static inline const std::vector<int> ERRORS{ENOSPC, EIO, EACCES, EDQUOT, EROFS, EMFILE};
    FileLayer& disk_ = system();  // before this one stands before it
    std::mutex mutex_;
    Random random_;
};
