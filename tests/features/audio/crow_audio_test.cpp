/*
 * Drives CrowAudio by clips, clip events, spoken lines and written cues, and checks which groups
 * of sounds reach the log, how loud and when. hear() moves tree and sound on, and heard() hands
 * out what was logged since its last call, so a bare heard() in a test throws away earlier sounds
 * before the part that counts. Many checks hang on what happened just before: a busy voice, a
 * recent waking or a playing record changes the answer.
 */
#include "features/audio/crow_audio.h"

#include <gmock/gmock.h>

#include "../crow_anim/crow_stage.h"
#include "platform/base/text.h"
#include "platform/sound/sound_player.h"
#include "platform/sound/sound_system.h"
#include "sound_stage.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The real crow with its real sounds, in a room whose time moves only when asked.
class CrowAudioTest : public CrowStage {
protected:
    // Binds before the DialogueDirector exists, so the tests with spoken lines also show that the
    // audio finds it afterwards.
    CrowAudioTest() {
        sound.keep_log(true);
        gameplay = &tree.root().make<StageGameplay>("Gameplay");
        audio = &gameplay->make<CrowAudio>("CrowAudio");
        audio->bind(*gameplay);
        words = &tree.root().make<StageWords>("DialogueDirector");  // comes late
    }

    void hear(double seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60.0); ++frame) {
            tree.frame(1.0 / 60.0);
            sound.update(1.0 / 60.0);
        }
    }
    // The groups of all sounds since the last call.
    std::vector<std::string> heard() {
        std::vector<std::string> groups;
        // Example: a name ending in crow_talk_normal_2.ogg loses its folder and prefix, is cut at
        // the first digit or dot to talk_normal_, and then loses the last underscore. Names must
        // begin with the prefix, because only its length is used to remove it.
        for (; seen_ < sound.log().size(); ++seen_) {
            std::string_view name = sound.log()[seen_].name;
            name.remove_prefix(std::string_view("features/audio/crow/crow_").size());
            name = name.substr(0, name.find_first_of("123456789."));
            groups.emplace_back(name.ends_with("_") ? name.substr(0, name.size() - 1) : name);
        }
        return groups;
    }
    float gain_of_last() { return sound.log().back().gain; }

    SoundSystem sound{{.pace = SoundOptions::Pace::FRAMES}};
    StageGameplay* gameplay;
    CrowAudio* audio;
    StageWords* words;

private:
    std::size_t seen_ = 0;
};

}  // namespace

TEST_F(CrowAudioTest, AClipIsHeardThroughItsVoiceItsBodyAndItsLoop) {
    animator->play("cushion_sleep");
    hear(0.1);
    EXPECT_THAT(heard(), ElementsAre("sleep_loop"));
    animator->play("wing_flail");
    hear(0.05);
    EXPECT_THAT(heard(), ElementsAre("startle", "flap"));
    animator->play("idle_message");
    hear(0.05);
    EXPECT_THAT(heard(), IsEmpty()) << "it has just spoken";
    animator->play("tail_startle");
    hear(0.05);
    EXPECT_THAT(heard(), ElementsAre("startle")) << "a fright does not wait";
}

TEST_F(CrowAudioTest, EachEventOfAClipHasItsSound) {
    struct Case {
        const char* clip;
        const char* event;
        const char* group;
        float gain;
    };
    const Case cases[] = {
        {"walk", "foot_down.L", "step", 0.9f},
        {"stomp_small", "foot_down", "stomp", 0.9f},
        {"placed_wobble", "foot_down", "step", 0.5f},
        {"belly_paddle", "foot_down", "step", 0.22f},
        {"count", "tap", "peanut_set", 1.0f},
        {"book_summon", "tap", "peck", 0.5f},
        {"look_around", "tap", "", 0.0f},
        {"carried_drop", "touchdown", "plop", 2.0f},
        {"hop", "touchdown", "hop", 1.0f},
        {"flying", "wing_flap", "flap", 0.5f},
        {"beanbag_settle", "foot_down", "", 0.0f},
        {"book_summon", "book_appear", "", 0.0f},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(std::string(c.clip) + " " + c.event);
        heard();
        // The event is emitted without playing the clip, so no other sound of the clip gets into
        // the count. The clip's name still matters: the same foot_down is a step at 0.5 under
        // placed_wobble and at 0.22 under belly_paddle.
        animator->clip_event.emit(c.clip, c.event);
        const std::vector<std::string> groups = heard();
        ASSERT_EQ(groups.size(), *c.group ? 1u : 0u);
        if (*c.group) {
            EXPECT_EQ(groups[0], c.group);
            EXPECT_FLOAT_EQ(gain_of_last(), c.gain);
        }
        hear(1.0);
    }
}

TEST_F(CrowAudioTest, LinesOfBarksAreCalledOutAndOthersMurmured) {
    struct Case {
        SpokenWords::Line line;
        const char* tone;
        std::vector<std::string> sounds;
    };
    // Barks are not called out one for one: the first line has four and yields three sounds. A
    // line that merely begins with a bark, 汪星人来了, is murmured like other speech.
    const Case cases[] = {
        {{"汪汪汪汪？"}, "say", {"wanglook", "wanglook", "wanglook"}},
        {{"汪，嘎。"}, "say", {"wang"}},
        {{"嘎！！", true}, "shout", {"startle"}},
        {{"汪！"}, "shout", {"wangbig"}},
        {{"汪……", false, true}, "say", {"wangsmall"}},
        {{"汪星人来了"}, "say", {"talk_normal"}},
        {{"嗯。"}, "say", {"talk_short"}},
        {{"鸦刚才把你算进家具了。"}, "say", {"talk_long"}},
        {{"……脚滑。"}, "say", {"talk_shy"}},
        {{"几位？"}, "say", {"talk_ask"}},
        {{"今天有雨。", false, true}, "say", {"talk_small"}},
        {{"……"}, "shout", {"talk_big"}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.line.text);
        heard();
        const std::size_t before = sound.log().size();
        const double start_s = sound.mixer().clock_s();
        words->speak(c.line, c.tone);
        // The third call comes at 2 * 0.55 = 1.1 s, so 1.5 s take in all of them.
        hear(1.5);
        EXPECT_EQ(heard(), c.sounds);
        for (std::size_t call = 0; call < c.sounds.size(); ++call) {
            const PlayedSound& played = sound.log()[before + call];
            EXPECT_NEAR(played.time_s - start_s, 0.55 * static_cast<double>(call), 0.03);
        }
    }
    // heard() only moves its index and leaves the log whole, so front() is still the oldest sound.
    EXPECT_FLOAT_EQ(sound.log().front().pitch, 1.0f) << "calls are in tune";
}

TEST_F(CrowAudioTest, OneBeakHasOneVoice) {
    const auto playing = [&](const char* name) {
        const auto* player = crow->find<PlacedSoundPlayer>(name);
        return player && player->playing();
    };
    animator->play("tail_startle");
    hear(0.07);
    words->speak({"没有事。"});
    bool both = false;
    // Looked at after each single frame for 1.5 s, since an overlap could be shorter than any
    // longer step.
    for (int frame = 0; frame < 90; ++frame) {
        hear(1.0 / 60.0);
        both |= playing("Voice") && playing("Talk");
    }
    EXPECT_FALSE(both);
    EXPECT_THAT(heard(), ElementsAre("startle", "land", "talk_normal"))
        << "first the fright, then the line";
    words->speak({"没有事。"});
    animator->play("wing_flail");
    hear(0.05);
    EXPECT_FALSE(playing("Talk")) << "a fright cuts it short";
}

TEST_F(CrowAudioTest, WhoHasJustWokenMurmursSo) {
    animator->play("wake");
    hear(3.0);
    heard();
    words->speak({"水开了。"});
    // Checked with no frame in between: speak() logs its murmur at once.
    EXPECT_THAT(heard(), ElementsAre("talk_sleepy"));
    animator->play("idle_breath");
    hear(40.0);
    heard();
    words->speak({"水开了。"});
    EXPECT_THAT(heard(), ElementsAre("talk_normal"));
}

TEST_F(CrowAudioTest, ItSpeaksUpOverMusicAndRain) {
    auto& record = tree.root().make<StageRecord>("TempRecordPlayer");
    auto& weather = tree.root().make<StageSky>("OutsideVista");
    record.is_playing = true;
    words->speak({"嗯。", false, true});
    EXPECT_FLOAT_EQ(gain_of_last(), 2.2f);
    // Lets the murmur end, because a beak still busy would put off the next line and leave the old
    // gain on top.
    hear(1.0);
    weather.rain = 0.8f;
    words->speak({"嗯。", false, true});
    EXPECT_FLOAT_EQ(gain_of_last(), 2.5f);
    animator->play("pickup_start");
    hear(0.05);
    EXPECT_FLOAT_EQ(gain_of_last(), 1.6f);
    record.is_playing = false;
    hear(1.0);
    words->speak({"鸦没有淋湿。"});
    EXPECT_FLOAT_EQ(gain_of_last(), 1.5f);
    record.is_playing = true;

    gameplay->chosen["sfx_volume"] = 0.5;
    gameplay->chosen["crow_volume"] = 0.5;
    hear(1.0);
    words->speak({"嗯。", true});
    // The two volumes of 0.5 multiply: 1.4 * 0.5 * 0.5 = 0.35.
    EXPECT_FLOAT_EQ(gain_of_last(), 1.4f * 0.25f);
}

TEST_F(CrowAudioTest, StageWordsAreHeardUnlessTheBodyIsQuiet) {
    heard();
    // True means the cue was taken. Brackets and spaces round the words do not matter; an unknown
    // cue and a busy voice give false.
    EXPECT_TRUE(audio->cue("（拍翅膀）"));
    EXPECT_TRUE(audio->cue(" 汪 "));
    EXPECT_FALSE(audio->cue("汪")) << "the voice is busy";
    EXPECT_FALSE(audio->cue("唱歌"));
    EXPECT_THAT(heard(), ElementsAre("flap", "wang"));

    audio->set_body_quiet(true);
    // Still true, though nothing is logged: a quiet body swallows the sound and not the cue.
    EXPECT_TRUE(audio->cue("跺脚"));
    EXPECT_THAT(heard(), IsEmpty());
    audio->set_body_quiet(false);

    heard();
    EXPECT_TRUE(audio->cue("嗒嗒嗒"));
    hear(1.2);
    EXPECT_EQ(heard().size(), 8u);

    words->sound_requested.emit("purr");
    hear(3.8);
    auto* loop = crow->find<PlacedSoundPlayer>("Loop");
    EXPECT_TRUE(loop->playing());
    // The purr has to end between 3.8 and 4.2 s after it was asked for.
    hear(0.4);
    EXPECT_FALSE(loop->playing());
}
