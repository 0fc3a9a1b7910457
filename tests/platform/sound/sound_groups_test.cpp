/*
 * Checks how recorded takes are grouped by file name, fetched by number and drawn at random
 * without repeating too soon.
 */
#include "platform/sound/sound_groups.h"

#include <map>
#include <set>
#include <utility>

#include <gtest/gtest.h>

#include "platform/sound/sound_system.h"

TEST(SoundGroups, TakesCountByTheirNumberAndComeAgainWhenMostOthersHaveBeenHeard) {
    const SoundSystem sounds({.pace = SoundOptions::Pace::FRAMES});
    SoundGroups harvest, crow;
    harvest.gather("features/audio/harvest/");
    crow.gather("features/audio/crow/", "crow_");

    EXPECT_TRUE(harvest.take("harvest_pod", 2).name().ends_with("harvest_pod_2.ogg"));
    EXPECT_TRUE(harvest.take("harvest_pod", 99).name().ends_with("harvest_pod_12.ogg"));
    EXPECT_TRUE(harvest.take("harvest_pop")) << "one that has no number";
    EXPECT_TRUE(crow.has("talk_normal"));
    // The prefix given to gather() is cut from the names, so the group is known as "talk_normal"
    // and the full name finds nothing.
    EXPECT_FALSE(crow.take("crow_talk_normal"));

    Random random(1);
    std::set<std::string> heard;
    std::string last;
    for (int i = 0; i < 200; ++i) {
        const std::string take = harvest.draw("harvest_grab", random).name();
        EXPECT_NE(take, last);
        heard.insert(last = take);
    }
    EXPECT_EQ(heard.size(), 3u);

    std::map<std::string, int> last_heard;
    for (int line = 0; line < 400; ++line) {
        const auto [known, fresh] =
            last_heard.try_emplace(crow.draw("talk_normal", random).name(), line);
        if (!fresh) {
            // The exchange stores this line and returns the one where the take was last heard.
            // With 24 takes, 16 lines between means that two thirds of the group go by before one
            // returns.
            EXPECT_GE(line - std::exchange(known->second, line), 16);
        }
    }
    EXPECT_EQ(last_heard.size(), 24u) << "all of them are heard";
    EXPECT_FALSE(harvest.draw("harvest_song", random));
}
