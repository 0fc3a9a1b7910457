/*
 * Plays the room's ambience against a staged sky and window and reads the levels back from the
 * players and the mixer. A test puts the sky into the tree, opens a room and changes weather,
 * window or held levels; hear() then runs tree and sound in step so that the change can arrive.
 * Thunder is read from the sound log right after its signal. Clock and sound system both go by
 * frames, which keeps the numbers repeatable.
 */
#include "features/audio/ambience_audio.h"

#include <gtest/gtest.h>

#include "core/device_settings.h"
#include "features/window/opened_window.h"
#include "platform/device/clock.h"
#include "platform/device/folders.h"
#include "platform/sound/sound_player.h"
#include "platform/sound/sound_system.h"
#include "platform/space/space_node.h"
#include "platform/tree/scene_tree.h"
#include "sound_stage.h"

namespace {

struct StageWindow final : Node, OpenedWindow {
    [[nodiscard]] float open_amount() const override { return amount; }
    float amount = 0.0f;
};

// A room whose wall clock starts at 23:00 and moves only when asked.
class AmbienceTest : public testing::Test {
protected:
    void SetUp() override {
        // The zone is fixed at 480 minutes, UTC+8, both for the start time and for the clock, so
        // 23:00 is local whatever machine runs this, and one hour more reaches the next day.
        Clock::start({.by_frames = true,
                      .set_start = true,
                      .start_unix = unix_time_of({2026, 5, 31, 23}, 480),
                      .set_zone = true,
                      .zone_minutes = 480});
        sound.keep_log(true);
    }

    AmbienceAudio& open_room() {
        auto& gameplay = tree.root().make<StageGameplay>("Gameplay");
        auto& ambience = gameplay.make<AmbienceAudio>("AmbienceAudio");
        ambience.bind(gameplay);
        return ambience;
    }
    // Rounds to whole frames of 1/30 s: 3.5 s are 105 frames. The sound is updated after the tree,
    // so it works with what the nodes have just set.
    void hear(double seconds) {
        for (int frame = 0; frame < std::lround(seconds * 30.0); ++frame) {
            tree.frame(1.0 / 30.0);
            sound.update(1.0 / 30.0);
        }
    }
    static float heard(const AmbienceAudio& ambience, const char* layer) {
        const auto* player = ambience.find<SoundPlayer>(layer);
        return player->playing() ? player->gain() : 0.0f;
    }

    // Declared before the tree and so destroyed after it: the players in the tree go first.
    SoundSystem sound{{.pace = SoundOptions::Pace::FRAMES}};
    SceneTree tree;
};

}  // namespace

TEST_F(AmbienceTest, FollowsTheWeatherAndTheWindow) {
    auto& sky = tree.root().make<StageSky>("OutsideVista");
    auto& window = tree.root().make<StageWindow>("Window");
    window.join_group("mossglade_window");
    const AmbienceAudio& ambience = open_room();

    struct Case {
        const char* what;
        const char* preset;
        Weather word;
        float rain, heavy, open;
        float layers[6];  // rain, rain outside, leaves, night, wind, room
        float cutoff_hz;
    };
    // The products show the factors: on the shut clear day the wind is 0.25 * 0.3 * 0.45 =
    // 0.03375, while the open night drops the 0.45 and doubles the rest to 0.15.
    const Case cases[] = {
        {"a clear day, shut",
         "Sunny",
         Weather::CLEAR_SKY,
         0,
         0,
         0,
         {0, 0, 0.12f, 0, 0.25f * 0.3f * 0.45f, 0.5f * 0.25f},
         4200},
        {"a clear night, wide open",
         "Night",
         Weather::CLEAR_SKY,
         0,
         0,
         1,
         {0, 0, 0, 2 * 0.17f, 2 * 0.25f * 0.3f, 2 * 0.5f * 0.25f * 0.6f},
         18000},
        {"heavy rain comes through the panes",
         "Rain",
         Weather::RAIN,
         1,
         1,
         0,
         {2 * 0.65f, 2 * 0.55f * 0.55f, 0, 0, 0.5f * 0.3f * 0.45f, 0.5f * 0.25f},
         4200},
        {"rain, wide open",
         "Rain",
         Weather::RAIN,
         1,
         0,
         1,
         {0, 2 * 0.55f, 0, 0, 2 * 0.5f * 0.3f, 2 * 0.5f * 0.25f * 0.6f},
         18000},
        {"snow swallows everything", "Snow", Weather::SNOW, 0, 0, 0, {0, 0, 0, 0, 0, 0}, 4200},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        sky.preset = c.preset, sky.word = c.word, sky.rain = c.rain, sky.heavy = c.heavy;
        // The signal carries the amount; window.amount itself stays 0. The room is kept between
        // cases, so every layer has 3.5 s to get from the last case's level to the new one.
        window.open_changed.emit(c.open);
        hear(3.5);
        const char* names[] = {"Rain", "RainOpen", "Leaves", "Night", "Wind", "Room"};
        for (int layer = 0; layer < 6; ++layer)
            EXPECT_NEAR(heard(ambience, names[layer]), c.layers[layer], 1e-4f) << names[layer];
        const Mixer& mixer = sound.mixer();
        EXPECT_NEAR(mixer.cutoff(mixer.find_bus("Ambience"), 0), c.cutoff_hz, 1.0f);
    }
}

TEST_F(AmbienceTest, AHeldLevelLastsForThisWeatherAndThisDay) {
    auto& sky = tree.root().make<StageSky>("OutsideVista");
    AmbienceAudio& ambience = open_room();
    int changes = 0;
    ambience.mix_changed.connect([&] { ++changes; });
    using enum AmbienceAudio::MixState;

    ambience.set_mix("leaves", 1.0f);
    ambience.release_mix("rain");
    ambience.pin_mix("wind", true);
    EXPECT_EQ(changes, 0) << "not for holding, and nothing is held";

    ambience.set_mix("wind", 0.8f);
    ambience.set_mix("room", 1.7f);
    ambience.pin_mix("room", true);
    sky.preset = "Rain", sky.word = Weather::RAIN, sky.rain = 1.0f;
    hear(1.1);
    // Two sets, one pin, and one more when the rain begins and lets go of the wind, which was held
    // but not pinned.
    EXPECT_EQ(changes, 4);
    EXPECT_EQ(ambience.mix_state("wind"), FOLLOW);
    EXPECT_FLOAT_EQ(ambience.mix_value("wind"), 0.5f);
    EXPECT_FALSE(DeviceSettings::shared().has_value("sound_mix", "wind_v"));

    ambience.set_mix("rain", 0.3f);
    // A second room in the same tree plays the next start and must find the held 0.3.
    const AmbienceAudio& next_start = open_room();
    EXPECT_EQ(next_start.mix_state("rain"), HELD);
    EXPECT_FLOAT_EQ(next_start.mix_value("rain"), 0.3f);

    Clock::advance(3600.0);  // past midnight
    hear(1.1);
    EXPECT_EQ(ambience.mix_state("rain"), FOLLOW);
    const auto rows = ambience.mix_summary();
    ASSERT_EQ(rows.size(), 3u);
    EXPECT_EQ(rows[2].name, "屋里的底噪");
    // The pin outlasts both the new weather and the new day, and the 1.7 asked for has been cut to
    // 1.0.
    EXPECT_EQ(rows[2].state, PINNED);
    EXPECT_FLOAT_EQ(rows[2].value, 1.0f);
    EXPECT_FLOAT_EQ(rows[2].automatic, 0.5f);
}

TEST_F(AmbienceTest, ThunderIsAsNearAsItsFlashAndAsLoudAsTheRainIsWanted) {
    auto& sky = tree.root().make<StageSky>("OutsideVista");
    AmbienceAudio& ambience = open_room();
    // Compares the length of the log, so that an earlier thunder is not taken for this one; a
    // strike that logs nothing counts as gain 0.
    const auto strike = [&](float strength) {
        const std::size_t before = sound.log().size();
        sky.bolt.thunder.emit(strength);
        return sound.log().size() > before ? sound.log().back() : PlayedSound{.gain = 0.0f};
    };
    for (const auto& [strength, tier] :
         {std::pair(0.5f, "_far_"), std::pair(0.55f, "_mid_"), std::pair(0.85f, "_close_")})
        EXPECT_NE(strike(strength).name.find(tier), std::string::npos) << strength;
    EXPECT_FLOAT_EQ(strike(1.0f).gain, 0.6f) << "behind a shut window";
    ambience.set_mix("rain", 0.3f);
    EXPECT_FLOAT_EQ(strike(1.0f).gain, 0.36f);
    ambience.set_mix("rain", 0.0f);
    EXPECT_EQ(strike(1.0f).gain, 0.0f);
}
