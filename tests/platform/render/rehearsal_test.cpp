/*
 * Runs a rehearsal over lists of first uses and checks which programs the cache then holds. A mark
 * file left from an earlier run makes the next rehearsal hold back once; the one after it works
 * through its list and leaves no mark.
 */
#include "platform/render/rehearsal.h"

#include <gtest/gtest.h>

#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/window.h"
#include "platform/render/canvas_program.h"
#include "platform/render/program_cache.h"

namespace {

constexpr const char* PLAIN = "materials/shaders/plain";

// Returns only when the rehearsal is no longer busy, so callers can look at the cache at once. A
// failed ASSERT here leaves this helper, not the test that called it.
void rehearse(const std::string& list) {
    const std::string file = user_path("first_uses.txt");
    ASSERT_TRUE(Files().write(file, list));
    Rehearsal rehearsal({}, {39, 83}, file);
    rehearsal.begin();
    while (rehearsal.busy())
        std::this_thread::yield();
}

}  // namespace

TEST(Rehearsal, LeavesProgramsForTheWindowAndOutlivesADriverThatCrashed) {
    Window window;
    ASSERT_EQ(window.open("test", {39, 83}, true), "");
    ProgramCache::open(user_path("cache/programs"), "1.0");
    if (!ProgramCache::keeps())
        GTEST_SKIP() << "this driver gives no programs away";
    ProgramStore programs;
    programs.set_options(ProgramStore::Options{});
    ProgramSource source;

    const std::string mark = user_path("cache/rehearsing");
    ASSERT_TRUE(Files().write(mark, ""));  // as it lies there after a crash
    rehearse("at_once materials/shaders/plain BARE\n");
    EXPECT_FALSE(programs.kept(PLAIN, USE_BARE)) << "not tried again at once";

    // The line for a feature that no longer exists stands before the canvas line, which shows that
    // it does not stop the rest.
    rehearse(
        "# a remark\n"
        "at_once materials/shaders/plain BARE\n"
        "at_once materials/shaders/plain SHADOW\n"
        "at_once features/that/has/left :3lsmr\n"
        "at_once screen canvas :-\n");
    EXPECT_TRUE(programs.kept(PLAIN, USE_BARE));
    EXPECT_TRUE(programs.kept(PLAIN, USE_SHADOW));
    EXPECT_FALSE(programs.kept(PLAIN, 0)) << "nobody asked for it";
    EXPECT_TRUE(canvas_program_kept("", source));
    EXPECT_FALSE(Files().exists(mark));
}
