/*
 * Finds out whether the disk has room for the index of Mesa's shader cache and switches the cache
 * off through the environment if not. open_with_room() has to run before the driver reads that
 * variable.
 */
#include "platform/device/driver_cache.h"

#if defined(__linux__) && !defined(__ANDROID__)

#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <string>

#include "platform/device/files.h"

namespace {

constexpr std::uint64_t ENOUGH = 16 << 20;  // bytes, for a list that is still to come

std::string folder() {
    for (const char* name : {"MESA_SHADER_CACHE_DIR", "XDG_CACHE_HOME"})
        if (const char* set = std::getenv(name))
            return set;
    const passwd* user = ::getpwuid(::getuid());
    return join_path(user && user->pw_dir ? user->pw_dir : "/", ".cache");
}

std::uint64_t room_on_disk(std::string path) {
    struct statvfs disk{};
    // The cache's folder may not exist yet, so this climbs to the nearest parent that does.
    while (::statvfs(path.c_str(), &disk) != 0) {
        if (errno != ENOENT || path == "/" || path.empty())
            return ENOUGH;  // nobody knows
        path = folder_of(path);
    }
    return std::uint64_t{disk.f_bavail} * disk.f_frsize;
}

}  // namespace

void DriverCache::open_with_room() {
    if (!fill())
        ::setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);
}

bool DriverCache::fill() {
    const std::string list = join_path(folder(), "mesa_shader_cache/index");
    const int file = ::open(list.c_str(), O_RDWR | O_CLOEXEC);
    // Without an index that can be opened, the free space has to answer.
    if (file < 0)
        return room_on_disk(folder()) >= ENOUGH;
    struct stat facts{};
    // Mode 0 puts real blocks behind any holes in the file and keeps its length. Only a full disk
    // or a used-up quota counts as full; a file system that cannot do this passes.
    const bool full = ::fstat(file, &facts) == 0 && facts.st_size > 0 &&
                      ::fallocate(file, 0, 0, facts.st_size) != 0 &&
                      (errno == ENOSPC || errno == EDQUOT);
    ::close(file);
    return !full;
}

#else

void DriverCache::open_with_room() {}
bool DriverCache::fill() {
    return true;
}

#endif
