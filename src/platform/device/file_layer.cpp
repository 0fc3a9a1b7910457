/*
 * Carries out the calls of FileLayer with their POSIX counterparts and hands a failure back as an
 * errno value. One object without fields of its own serves the whole process; a handle is the
 * plain file descriptor, which the caller has to close. system() looks at before_system on each
 * call, while a Files object keeps the layer that it was given when it was made.
 */
#include "platform/device/file_layer.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstring>

namespace {

class SystemFileLayer final : public FileLayer {
public:
    // A limit on the size of files is a full disk to the app, and does not end it.
    SystemFileLayer() { std::signal(SIGXFSZ, SIG_IGN); }

    int open(const std::string& path, Open how, int& handle) override {
        int flags = O_RDONLY;
        if (how == Open::WRITE)
            flags = O_WRONLY | O_CREAT | O_TRUNC;
        if (how == Open::APPEND)
            flags = O_WRONLY | O_CREAT | O_APPEND;
        // A signal can interrupt the call before anything is open; that is no failure, so it
        // starts again.
        do
            handle = ::open(path.c_str(), flags | O_CLOEXEC, 0644);
        while (handle < 0 && errno == EINTR);
        return handle < 0 ? errno : 0;
    }

    int read(int handle, char* to, std::size_t size, std::size_t& got) override {
        ssize_t count = 0;
        do
            count = ::read(handle, to, size);
        while (count < 0 && errno == EINTR);
        // 0 bytes with error 0 are the end of the file. A failure leaves `got` at 0 too, so the
        // returned error has to be looked at first.
        got = count > 0 ? static_cast<std::size_t>(count) : 0;
        return count < 0 ? errno : 0;
    }

    int write(int handle, const char* from, std::size_t size) override {
        // The system may take fewer bytes than offered: of 10 it may take 6, and the next round
        // offers the other 4.
        while (size > 0) {
            const ssize_t count = ::write(handle, from, size);
            if (count < 0 && errno == EINTR)
                continue;
            // Taking nothing sets no errno, and trying on could last for ever, so it counts as
            // EIO. EFBIG, whose signal the constructor ignores, becomes ENOSPC, so that
            // Files::makes_room() sees a full disk.
            if (count <= 0)
                return count == 0 ? EIO : errno == EFBIG ? ENOSPC : errno;
            from += count;
            size -= static_cast<std::size_t>(count);
        }
        return 0;
    }

    int flush(int handle) override { return ::fsync(handle) == 0 ? 0 : errno; }
    int close(int handle) override { return ::close(handle) == 0 ? 0 : errno; }

    int rename(const std::string& from, const std::string& to) override {
        return std::rename(from.c_str(), to.c_str()) == 0 ? 0 : errno;
    }
    int link(const std::string& from, const std::string& to) override {
        return ::link(from.c_str(), to.c_str()) == 0 ? 0 : errno;
    }
    int remove(const std::string& path) override {
        return std::remove(path.c_str()) == 0 ? 0 : errno;
    }
    int make_folder(const std::string& path) override {
        return ::mkdir(path.c_str(), 0755) == 0 ? 0 : errno;
    }

    int flush_folder(const std::string& path) override {
        // The outcome of the flush is stored before the handle is closed, since close() may change
        // errno.
        const int handle = ::open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
        if (handle < 0)
            return errno;
        // Some file systems cannot flush a folder; they say so with EINVAL.
        const int error = ::fsync(handle) == 0 || errno == EINVAL ? 0 : errno;
        ::close(handle);
        return error;
    }

    int facts(const std::string& path, FileFacts& facts) override {
        facts = {};
        struct stat found{};
        // ENOTDIR means that a file stands where the path needs a folder, so nothing can lie there
        // either.
        if (::stat(path.c_str(), &found) != 0)
            return errno == ENOENT || errno == ENOTDIR ? 0 : errno;
        facts.exists = true;
        facts.folder = S_ISDIR(found.st_mode);
        // Who may read it only as one of its group is not asked here: they are never refused.
        const bool own = found.st_uid == ::geteuid();
        facts.barred = (found.st_mode & (own ? S_IRUSR : S_IROTH)) == 0;
        facts.size = facts.folder ? 0 : static_cast<std::uint64_t>(found.st_size);
#ifdef __APPLE__
        const timespec& modified = found.st_mtimespec;
#else
        const timespec& modified = found.st_mtim;
#endif
        facts.modified_unix =
            static_cast<double>(modified.tv_sec) + static_cast<double>(modified.tv_nsec) * 1e-9;
        return 0;
    }

    int list(const std::string& path, std::vector<std::string>& names) override {
        DIR* folder = ::opendir(path.c_str());
        if (!folder)
            return errno;
        // readdir() returns null at the end and on failure alike; only errno tells them apart, so
        // it has to be 0 before the loop.
        errno = 0;
        while (const dirent* entry = ::readdir(folder)) {
            if (std::strcmp(entry->d_name, ".") != 0 && std::strcmp(entry->d_name, "..") != 0)
                names.emplace_back(entry->d_name);
        }
        const int error = errno;
        ::closedir(folder);
        return error;
    }
};

// Not owned: a layer put here has to outlive its stay and each Files that took it.
FileLayer* before_system = nullptr;

}  // namespace

FileLayer& FileLayer::system() {
    static SystemFileLayer layer;
    return before_system ? *before_system : layer;
}

void FileLayer::put_before_system(FileLayer* layer) {
    before_system = layer;
}
