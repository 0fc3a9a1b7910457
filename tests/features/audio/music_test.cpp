/*
 * Tests how volumes are worked out and who may play music. sound_mix::level() is checked by
 * itself; the coordinator runs in a tree with a staged record, companion and ambience, which show
 * what it told them. Requests and signals can change the owner at once, while the end of a playing
 * record and the ducking of sound need frames, so those checks come after run().
 */
#include "features/audio/music_coordinator.h"

#include <gtest/gtest.h>

#include "core/sound_mix.h"
#include "platform/tree/scene_tree.h"
#include "sound_stage.h"

TEST(SoundMix, FollowsThePlayersVolumes) {
    struct Case {
        const char* what;
        bool on;
        double sfx, background, crow;
        float effects_level, background_level, crow_level;
    };
    // Each volume is limited to 0..1 before it is multiplied: in the last case the crow gets 1.0 *
    // 0.3 = 0.3 and not 1.7 * 0.3 = 0.51.
    const Case cases[] = {
        {"halves multiply", true, 0.5, 0.5, 1.0, 0.5f, 0.25f, 0.5f},
        {"off is off", false, 1.0, 1.0, 1.0, 0.0f, 0.0f, 0.0f},
        {"out of range", true, 1.7, -0.2, 0.3, 1.0f, 0.0f, 0.3f},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        StageGameplay player;
        player.chosen = {{"sound_enabled", c.on},
                         {"sfx_volume", c.sfx},
                         {"background_volume", c.background},
                         {"crow_volume", c.crow}};
        EXPECT_FLOAT_EQ(sound_mix::level(&player), c.effects_level);
        EXPECT_FLOAT_EQ(sound_mix::level(&player, "background"), c.background_level);
        EXPECT_FLOAT_EQ(sound_mix::level(&player, "crow"), c.crow_level);
    }
    EXPECT_FLOAT_EQ(sound_mix::level(nullptr, "crow"), 1.0f);
}

namespace {

struct StageCompanion final : Node, CompanionMusic {
    [[nodiscard]] bool has_music() const override { return music; }
    void stop_at_once() override { music = false; }
    bool music = false;
};
struct StageAmbience final : Node, DuckedSound {
    void set_duck(float level) override { duck = level; }
    void set_talk(bool on) override { talk = on; }
    float duck = 0.0f;
    bool talk = false;
};

class MusicTest : public testing::Test {
protected:
    MusicTest() {
        Node& gameplay = tree.root().make<StageGameplay>("Gameplay");
        record = &tree.root().make<StageRecord>("TempRecordPlayer");
        words = &tree.root().make<StageWords>("DialogueDirector");
        companion = &gameplay.make<StageCompanion>("");
        ambience = &gameplay.make<StageAmbience>("AmbienceAudio");
        music = &gameplay.make<MusicCoordinator>("MusicCoordinator");
        // Bound only when record, companion and ambience are in the tree; with no request made
        // yet, the record is selected.
        music->bind(gameplay);
        EXPECT_TRUE(record->selected);
    }
    void run(int frames) {
        for (int i = 0; i < frames; ++i)
            tree.frame(1.0 / 60.0);
    }

    SceneTree tree;
    StageRecord* record;
    StageWords* words;
    StageCompanion* companion;
    StageAmbience* ambience;
    MusicCoordinator* music;
};

}  // namespace

TEST_F(MusicTest, TheRecordIsHeardWindingDownBeforeAnotherSourceSilencesIt) {
    music->request("record");
    record->is_playing = true;
    run(1);
    EXPECT_FLOAT_EQ(ambience->duck, 0.63f);

    music->request("carousel");
    run(30);
    // The record is still busy winding down, so it keeps its selection through 30 frames, while
    // the ambience is already back at 1.0.
    EXPECT_TRUE(record->is_busy);
    EXPECT_TRUE(record->selected);
    EXPECT_FLOAT_EQ(ambience->duck, 1.0f);
    record->is_busy = false;
    run(1);
    EXPECT_FALSE(record->selected);

    music->release("record");
    EXPECT_EQ(music->selected, "carousel") << "only the owner can give it back";
    music->release("carousel");
    EXPECT_EQ(music->selected, "");
}

TEST_F(MusicTest, TheLatestSourceHasTheMusic) {
    companion->music = true;
    companion->mode_changed.emit("study");
    EXPECT_EQ(music->selected, "companion");
    EXPECT_FALSE(record->selected);
    music->request("music_box");
    EXPECT_EQ(music->selected, "companion") << "the box does not come this way";
    music->request("record");
    // The companion is stopped by the request itself, with no frame run.
    EXPECT_FALSE(companion->music);
    EXPECT_TRUE(record->selected);
    // The mode ends after the companion has lost the music, and must not take the record's place
    // away.
    companion->mode_changed.emit("");
    EXPECT_EQ(music->selected, "record");
}

TEST_F(MusicTest, RecordAndRainStepBackWhileTheCrowSpeaks) {
    words->is_saying = true;
    run(5);
    EXPECT_TRUE(ambience->talk);
    EXPECT_GT(record->gain, 0.7f);
    run(6);
    EXPECT_NEAR(record->gain, 0.501f, 0.001f);
    words->is_saying = false;
    // Saying ends and listening begins with no frame between, so the record has no chance to rise.
    words->listening_changed.emit(true);
    run(6);
    EXPECT_NEAR(record->gain, 0.501f, 0.001f);
    words->listening_changed.emit(false);
    run(11);
    EXPECT_FLOAT_EQ(record->gain, 1.0f);
    EXPECT_FALSE(ambience->talk);
    words->speak({"下雨了。"});
    run(5);
    EXPECT_TRUE(ambience->talk) << "also for a remark";
    // The test sends no end for a remark; the hush must lift by itself within 85 frames, about 1.4
    // s.
    run(80);
    EXPECT_FALSE(ambience->talk);
}
