/*
 * Runs the whole path from a player node in the scene tree through the sound system to its log, a
 * WAV file or an audio device. Most tests use the pace FRAMES, where sound advances only with
 * update(), so results do not depend on the machine's speed. The last one lets the system run by
 * the real clock and therefore polls with a time limit. In each case the sound system is declared
 * before the tree, so the players go first when both are destroyed.
 */
#include "platform/sound/sound_system.h"

#include <chrono>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <thread>
#include <utility>

#include <SDL.h>
#include <gtest/gtest.h>

#include "platform/sound/sound_player.h"
#include "platform/sound/voice_pool.h"
#include "platform/space/camera.h"
#include "platform/tree/scene_tree.h"

namespace {

constexpr const char* WANG = "features/audio/crow/crow_wang_1.ogg";     // 0.5 s
constexpr const char* PURR = "features/audio/crow/crow_purr_loop.ogg";  // 11.5 s

// A room whose time, and with it the sound, moves only when asked.
class SoundRoom : public testing::Test {
protected:
    SoundRoom() { sound_.keep_log(true); }

    void run(double seconds) {
        // Adding 1/60 over and over gathers rounding errors. The small margin keeps a sum that
        // lands just under the end from causing one frame too many.
        for (double t = 0.0; t < seconds - 1e-9; t += 1.0 / 60.0) {
            tree_.frame(1.0 / 60.0);
            sound_.update(1.0 / 60.0);
        }
    }

    // It has to stay above the tree: members are destroyed in reverse order, and the tree's
    // players still need it then.
    SoundSystem sound_{{.pace = SoundOptions::Pace::FRAMES}};
    SceneTree tree_;
};

std::string text_of(const std::string& file) {
    std::stringstream text;
    text << std::ifstream(file, std::ios::binary).rdbuf();
    return text.str();
}

template <typename Condition>
bool soon(Condition condition) {
    // Gives up after 400 waits of 10 ms, so about 4 s plus whatever the condition itself takes.
    for (int i = 0; i < 400; ++i) {
        if (condition())
            return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return false;
}

}  // namespace

TEST_F(SoundRoom, APlayerEndsWithItsSoundAndSaysSoOnce) {
    auto& player = tree_.root().make<SoundPlayer>("Bell");
    int ends = 0;
    player.finished.connect([&] { ++ends; });
    player.play(sound_.load(WANG));
    run(0.3);
    EXPECT_TRUE(player.playing());
    run(0.5);
    EXPECT_FALSE(player.playing());
    EXPECT_EQ(ends, 1);

    // Playing without an argument repeats the last sound. Stopping it early must not emit
    // finished, so the count stays at 1 even after its natural end has passed.
    player.play();
    run(0.1);
    player.stop();
    EXPECT_FALSE(player.playing());
    run(0.5);
    EXPECT_EQ(ends, 1) << "it was stopped, it did not end";
}

TEST_F(SoundRoom, AMissingFileIsSilence) {
    const Sound nothing = sound_.load("features/audio/crow/no_such.ogg");
    EXPECT_FALSE(nothing);
    auto& player = tree_.root().make<SoundPlayer>("Bell");
    player.play(nothing);
    run(0.1);
    EXPECT_FALSE(player.playing());
    EXPECT_TRUE(sound_.list("features/no_such_folder").empty());
}

TEST_F(SoundRoom, ALoopGoesOnWhileTheSameFileEndsElsewhere) {
    auto& once = tree_.root().make<SoundPlayer>("Once");
    auto& ever = tree_.root().make<SoundPlayer>("Ever");
    once.play(sound_.load(PURR), 11.0);
    ever.play(sound_.load(PURR).looping(), 11.0);
    run(2.0);
    EXPECT_FALSE(once.playing());
    EXPECT_TRUE(ever.playing());
    // Starting at 11.0 and running 2.0 s reaches 13.0, which is about 1.5 s into the second round
    // of an 11.5 s loop.
    EXPECT_NEAR(ever.position_s(), 1.48, 0.05);
}

TEST_F(SoundRoom, DistanceAndSideReachTheEars) {
    auto& camera = tree_.root().make<Camera>("Camera");
    camera.make_current();
    struct Case {
        Vec3 place;
        float left, right;
    };
    const Case cases[] = {
        {{0.0f, 0.0f, -1.5f}, 1.0f, 1.0f}, {{0.0f, 0.0f, -3.0f}, 0.49f, 0.49f},
        {{2.0f, 0.0f, 0.0f}, 0.33f, 1.0f}, {{-2.0f, 0.0f, 0.0f}, 1.0f, 0.33f},
        {{0.0f, 0.0f, -8.0f}, 0.0f, 0.0f}, {{0.01f, 0.0f, -0.01f}, 0.99f, 1.01f},
    };
    for (const Case& c : cases) {
        auto& player = tree_.root().make<PlacedSoundPlayer>("Crow", 1.5f, 8.0f);
        player.set_position(c.place);
        player.play(sound_.load(WANG));
        // The log holds one level per start, that of the louder ear, so the two wanted levels are
        // reduced to their maximum. It is written by play() itself, and no frame has to run first.
        EXPECT_NEAR(sound_.log().back().heard, std::max(c.left, c.right), 0.03f) << c.place.x;
    }
}

TEST_F(SoundRoom, AFullPoolDoesWhatItsModuleWants) {
    using When = VoicePool::WhenBusy;
    struct Case {
        When when;
        const char* fourth;
        const char* fifth;
    };
    const Case cases[] = {{When::CUT_OLDEST, "Voice1", "Voice2"}, {When::REFUSE, "", ""}};
    const Sound sound = sound_.load(WANG);
    for (const Case& c : cases) {
        auto& pool = tree_.root().make<VoicePool>("Pool", 3, c.when);
        for (int i = 0; i < 3; ++i)
            EXPECT_TRUE(pool.play(sound, 0.5f, 12.0f));
        // No frame runs in this test, so the three voices stay busy and the next two calls really
        // meet a full pool.
        EXPECT_EQ(sound_.log().back().player, "Voice3");
        // Twelve semitones are an octave, hence twice the speed.
        EXPECT_FLOAT_EQ(sound_.log().back().pitch, 2.0f);
        for (const char* wanted : {c.fourth, c.fifth}) {
            const std::size_t before = sound_.log().size();
            EXPECT_EQ(pool.play(sound, 0.5f), *wanted != '\0');
            // A refused call must leave no trace in the log, so an unchanged size counts as the
            // empty name. A pool that cuts takes its voices in the order they started: Voice1,
            // then Voice2.
            EXPECT_EQ(sound_.log().size() > before ? sound_.log().back().player : "", wanted);
        }
        EXPECT_FALSE(pool.play(sound, 0.00005f));
    }
}

TEST(SoundSystem, ARunWrittenTwiceIsTheSameToTheLastSample) {
    std::string files[2];
    for (std::string& written : files) {
        const std::string wav = testing::TempDir() + "sound_run.wav";
        const std::string log = testing::TempDir() + "sound_run.txt";
        {
            // The block around this ends the system before the files are read, so that they are
            // complete. Both runs use the same paths, which is why the contents are kept in
            // memory.
            SoundSystem sound(
                {.pace = SoundOptions::Pace::FRAMES, .wav_file = wav, .log_file = log});
            SceneTree tree;
            auto& player = tree.root().make<SoundPlayer>("Crow");
            player.set_volume_db(-6.0f);
            for (int frame = 0; frame < 90; ++frame) {
                if (frame == 30)
                    player.play(sound.load(WANG));
                tree.frame(1.0 / 60.0);
                sound.update(1.0 / 60.0);
            }
        }
        written = text_of(wav);
        EXPECT_NE(text_of(log).find(
                      "0.499\tfeatures/audio/crow/crow_wang_1.ogg\tCrow\t-6.0\t-6.0\t1.000"),
                  std::string::npos)
            << text_of(log);
    }
    // A plain WAV header takes 44 bytes and a frame 4, two channels of 16 bits. Ninety frames of
    // 1/60 s make 1.5 s.
    EXPECT_NEAR(static_cast<double>(files[0].size() - 44) / 4 / Mixer::RATE, 1.5, 0.01);
    EXPECT_TRUE(files[0] == files[1]);
}

// With SDL's own stand-in for a sound card.
TEST(SoundSystem, GoesOnWhenTheDeviceIsPulledOutOrMissing) {
    for (const char* driver : {"dummy", "no_such_driver"}) {
        SCOPED_TRACE(driver);
        // SDL reads the variable when its audio starts, so it must be set before the sound system
        // is built.
        setenv("SDL_AUDIODRIVER", driver, 1);
        const auto began = std::chrono::steady_clock::now();
        SoundSystem sound;
        SceneTree tree;
        auto& player = tree.root().make<SoundPlayer>("Purr");
        player.play(sound.load(PURR).looping());
        EXPECT_TRUE(soon([&] { return player.position_s() > 0.05; }));
        if (driver == std::string("dummy")) {
            ASSERT_TRUE(soon([&] { return sound.has_device(); }));
            SDL_Event pulled{};
            pulled.type = SDL_AUDIODEVICEREMOVED;
            for (Uint32 device = 2; device < 12; ++device) {  // whichever it has
                pulled.adevice.which = device;
                SDL_PushEvent(&pulled);
            }
            // The first opening counts as one, so two or more means that the system found its
            // device gone and opened one again.
            EXPECT_TRUE(soon([&] { return sound.device_openings() >= 2; }));
        }
        const double before = player.position_s();
        EXPECT_TRUE(soon([&] { return player.position_s() > before + 0.05; }));

        sound.sleep();
        double asleep = 0.0;
        EXPECT_TRUE(soon([&] {
            // Compares two readings taken at least 60 ms apart. The position counts as still once
            // both are equal, and that value stays in asleep for the check after waking.
            const double last = std::exchange(asleep, player.position_s());
            std::this_thread::sleep_for(std::chrono::milliseconds(60));
            return asleep == last;
        })) << "it never fell silent";
        sound.wake();
        EXPECT_TRUE(soon([&] { return player.position_s() > asleep; }));

        const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - began;
        // The start was noted before the system was built, so the mixer's clock may lead real time
        // by no more than the 0.3 s allowed for buffering.
        EXPECT_LT(sound.mixer().clock_s(), passed.count() + 0.3) << "it runs ahead";
    }
    unsetenv("SDL_AUDIODRIVER");
}
