#include "crow_stage.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST_F(CrowStage, KnowsEveryClipOfItsManifest) {
    for (const CrowClip& clip : animator->manifest.clips) {
        SCOPED_TRACE(clip.id);
        EXPECT_TRUE(clip.layer != "base" || animator->has_clip(clip.id));
        EXPECT_TRUE(clip.next.empty() || animator->has_clip(clip.next));
        for (const CrowClip::Event& event : clip.events)
            for (const int frame : event.frames) {
                const float ends = clip.seconds - (clip.loop ? 0.0f : clip.fade_out_s.value_or(0.25f));
                EXPECT_LT(animator->manifest.event_seconds(frame), ends) << event.name;
            }
    }
}

TEST_F(CrowStage, AClipHandsOverToWhatFollowsIt) {
    std::vector<std::string> finished;
    animator->clip_finished.connect([&](const std::string& clip) {
        finished.push_back(clip + " > " + animator->current());
    });
    ASSERT_TRUE(animator->play("sit_down"));
    run(animator->manifest.seconds("sit_down") - 0.3f);
    EXPECT_EQ(animator->current(), "sit_down");
    run(0.1f);
    EXPECT_EQ(animator->current(), "sit_idle");
    run(12.0f);
    EXPECT_THAT(finished, ElementsAre("sit_down > sit_idle")) << "a loop goes on";
    EXPECT_FALSE(animator->play("moonwalk"));
    EXPECT_EQ(animator->current(), "sit_idle");
}
