/*
 * Points the shader cache at a temporary folder and checks that filling it reserves real disk
 * blocks, not just a file length.
 */
#include "platform/device/driver_cache.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>

#include <gtest/gtest.h>

#include "platform/device/files.h"

TEST(DriverCache, HasItsRoomBeforeTheDiskIsFull) {
    char place[] = "/tmp/driver_cache_XXXXXX";
    ASSERT_NE(::mkdtemp(place), nullptr);
    ::setenv("MESA_SHADER_CACHE_DIR", place, 1);
    EXPECT_TRUE(DriverCache::fill()) << "there is none yet";

    const std::string list = std::string(place) + "/mesa_shader_cache/index";
    constexpr off_t SIZE = 1 << 20;
    ASSERT_TRUE(Files().make_folder(folder_of(list)) && Files().write(list, ""));
    // Truncating upwards gives the length without the blocks, a file that is all hole.
    ASSERT_EQ(::truncate(list.c_str(), SIZE), 0);
    EXPECT_TRUE(DriverCache::fill());
    struct stat facts{};
    ASSERT_EQ(::stat(list.c_str(), &facts), 0);
    EXPECT_EQ(facts.st_size, SIZE);
    // Blocks are counted in units of 512 bytes, so this compares the space really taken with the
    // length.
    EXPECT_GE(facts.st_blocks * 512, SIZE) << "a hole is left";

    ::unsetenv("MESA_SHADER_CACHE_DIR");
    Files().remove_all(place);
}
