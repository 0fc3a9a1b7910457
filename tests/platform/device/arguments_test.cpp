/*
 * Reads command lines made of platform and game options, and checks that the first become fields,
 * the second stay searchable words, and unusable values yield a one-line message.
 */
#include "platform/device/arguments.h"

#include <gtest/gtest.h>

#include "platform/device/clock.h"

TEST(Arguments, SplitsThePlatformsFromTheGames) {
    Arguments a;
    // The empty string means success. The list holds the awkward forms: --weather twice, where the
    // last one wins, a value with an equals sign of its own, a value as a separate word, and
    // --low, whose next word is another option and so no value.
    ASSERT_EQ(read_arguments({"--offscreen", "--qa", "--window=900x1950", "--weather=rain",
                              "--start-time=2026-02-28T18:30", "--zone=480", "--weather=snow",
                              "--lookdev-request=a=b", "--boost", "2", "--low", "--qa"},
                             a),
              "");
    EXPECT_TRUE(a.offscreen);
    EXPECT_EQ(a.window->height, 1950);
    EXPECT_EQ(date_time(*a.start_time, 0).hour, 18);
    EXPECT_TRUE(a.has("--qa") && a.has_beginning("--lookdev") && !a.has("--window=900x1950"));
    EXPECT_EQ(a.value("--weather"), "snow");
    EXPECT_EQ(a.value("--lookdev-request"), "a=b");
    EXPECT_EQ(a.value("--boost"), "2");
    EXPECT_EQ(a.value("--low"), std::nullopt);
}

TEST(Arguments, NamesAValueItCannotUse) {
    for (const char* word :
         {"--window=900", "--window=900x", "--window=0x5", "--fixed-fps=fast", "--fixed-fps=0",
          "--start-time=2026-02-30T10:00", "--start-time=yesterday", "--zone=900",
          "--every=", "--user-dir", "--quit-after=-1", "--quit-after=nan", "--headless=yes"}) {
        // Starts afresh for each word, so no earlier value can hide a refusal.
        Arguments a;
        const std::string problem = read_arguments({word}, a);
        EXPECT_NE(problem, "") << word;
        EXPECT_EQ(problem.find('\n'), std::string::npos);
    }
    Arguments a;
    EXPECT_EQ(read_arguments({"--zone=x"}, a),
              "--zone= wants minutes east of UTC, -840 to 840, not \"x\"");
}
