#include "platform/sound/sound_groups.h"

#include <set>

#include <gtest/gtest.h>

#include "platform/sound/sound_system.h"

TEST(SoundGroups, TakesCountByTheirNumberAndNeverComeTwiceRunning) {
    const SoundSystem sounds({.pace = SoundOptions::Pace::FRAMES});
    SoundGroups harvest, crow;
    harvest.gather("features/audio/harvest/");
    crow.gather("features/audio/crow/", "crow_");

    EXPECT_TRUE(harvest.take("harvest_pod", 2).name().ends_with("harvest_pod_2.ogg"));
    EXPECT_TRUE(harvest.take("harvest_pod", 99).name().ends_with("harvest_pod_12.ogg"));
    EXPECT_TRUE(harvest.take("harvest_pop")) << "one that has no number";
    EXPECT_TRUE(crow.has("talk_normal"));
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
    EXPECT_FALSE(harvest.draw("harvest_song", random));
}
