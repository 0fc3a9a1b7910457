/*
 * Drives the record player frame by frame and judges it by its state, the pose of its arm and the
 * log of sounds. The tree and the sound system advance together, so an album of half an hour is
 * over as soon as its frames are computed. Style and volume are saved in the device settings, and
 * a newly made player shows whether they were remembered. The last test mixes touches and pauses
 * at random and checks that everything agrees once it has come to rest.
 */
#include "features/record_player/record_player.h"

#include <gmock/gmock.h>

#include "core/device_settings.h"
#include "features/gameplay/gameplay.h"
#include "features/record_player/record_visual.h"
#include "platform/device/folders.h"
#include "platform/sound/sound_player.h"
#include "platform/space/model_node.h"
#include "platform/tree/scene_tree.h"

using testing::ElementsAre;

namespace {

constexpr const char* MODEL = "assets/generated/props/record_player_01";

class RecordPlayerTest : public testing::Test {
protected:
    void SetUp() override { sound.keep_log(true); }

    // May be called several times in a test: each call adds one more player, which starts from
    // what is saved, while the earlier ones stay in the tree.
    RecordPlayer& open_room() {
        auto& player = tree.root().make<RecordPlayer>(RecordPlayer::NODE);
        player.add(make_model(MODEL)).set_name("Model");
        player.bind(gameplay);
        return player;
    }
    void run(double seconds) {
        // Rounds to whole frames, so 1.3 seconds are 39 frames and less than half a frame is none.
        // Sound is updated after the tree, by the same step.
        for (int frame = 0; frame < std::lround(seconds * 30.0); ++frame) {
            tree.frame(1.0 / 30.0);
            sound.update(1.0 / 30.0);
        }
    }
    // The names of all sounds since the last call, without folder and ending.
    std::vector<std::string> heard() {
        std::vector<std::string> names;
        // seen_ stays where the last call ended, so each sound is reported once. Calling heard()
        // and dropping the result clears what came before.
        for (; seen_ < sound.log().size(); ++seen_) {
            std::string name = sound.log()[seen_].name;
            // A name without a slash stays whole, since npos plus one wraps round to 0.
            name = name.substr(name.rfind('/') + 1);
            names.push_back(name.substr(0, name.find('.')));
        }
        return names;
    }

    // Paced by frames, so music moves on with update() and not with real time. Being declared
    // before the tree, it outlives the players in it.
    SoundSystem sound{{.pace = SoundOptions::Pace::FRAMES}};
    SceneTree tree;
    Gameplay gameplay;

private:
    std::size_t seen_ = 0;
};

}  // namespace

TEST_F(RecordPlayerTest, AnAlbumPlaysToItsEndAndTheArmGoesHome) {
    RecordPlayer& player = open_room();
    player.toggle();
    player.toggle();  // in the middle of it: nothing
    run(1.3);
    EXPECT_THAT(heard(), ElementsAre("record_switch_on", "record_needle_drop", "page_three",
                                     "record_crackle_loop"));
    EXPECT_TRUE(player.playing() && !player.busy());
    // Swing is 1 with the arm on the record and 0 when it is home.
    EXPECT_FLOAT_EQ(player.visual().arm_pose().swing, 1.0f);

    player.press_play_pause();
    // While paused there is no position to be heard; after the second press it goes on close to
    // the start.
    EXPECT_FALSE(player.heard_at());
    player.press_play_pause();
    EXPECT_NEAR(*player.heard_at(), 0.1, 0.1);

    // Adds up the last bar of each track and six seconds for its ending, with two seconds to spare
    // for the arm.
    double album_s = 2.0;
    for (const RecordCatalog::Track* track : player.catalog().tracks_of("jazz_1920s"))
        album_s += track->bars.back() + 6.0;  // and its last note
    run(album_s);
    EXPECT_FALSE(player.playing() || player.busy());
    EXPECT_FLOAT_EQ(player.visual().arm_pose().swing, 0.0f);
    EXPECT_EQ(player.track()->id, "page_three") << "the next start is the first one's";
}

TEST(RecordCatalog, AnAlbumLastsForHalfAnHourAndBeginsWithItsOwnRecords) {
    const RecordCatalog records = RecordCatalog::load();
    for (const RecordCatalog::Style& style : records.styles) {
        SCOPED_TRACE(style.id);
        const auto album = records.tracks_of(style.id);
        EXPECT_EQ(album.front()->style, style.id);
        float seconds = 0.0f;
        for (const RecordCatalog::Track* track : album) {
            seconds += track->bars.back();
            // Compares pointers, so it finds a track that stands twice in the same album.
            EXPECT_EQ(std::ranges::count(album, track), 1) << track->id;
        }
        EXPECT_GT(seconds, 28 * 60);
    }
}

TEST_F(RecordPlayerTest, AnotherStyleIsPutOnAndRemembered) {
    RecordPlayer& player = open_room();
    // An unknown style must be ignored and not start a change.
    player.select_style("no_such_style");
    EXPECT_FALSE(player.busy());
    player.select_style("rain_tape");
    run(2.0);
    EXPECT_EQ(player.track()->id, "not_the_crow");
    EXPECT_TRUE(player.playing());
    player.select_style("rain_tape");
    EXPECT_FALSE(player.busy()) << "it is on already";

    EXPECT_EQ(open_room().style_id(), "rain_tape");
    // Pressed on the first player, which has rain_tape on. That is the last style, so next goes
    // round to the first.
    player.press_next();
    run(3.0);
    EXPECT_EQ(player.style_id(), "jazz_1920s") << "behind the last one stands the first";

    struct Case {
        Json saved;
        const char* style;
    };
    // What is saved may also be a number: 2 gives swing_jazz. A number beyond the list, like 9, or
    // an unknown name falls back to the first style.
    for (const Case& c :
         {Case{2, "swing_jazz"}, Case{9, "jazz_1920s"}, Case{"gone", "jazz_1920s"}}) {
        DeviceSettings::shared().set_value("record", "style", c.saved);
        EXPECT_EQ(open_room().style_id(), c.style);
    }
}

TEST_F(RecordPlayerTest, StoppedItRunsDownAudibly) {
    RecordPlayer& player = open_room();
    player.start();
    run(2.0);
    player.stop();
    // The player counts as stopped at once, while its music still runs down. After 0.6 seconds it
    // is slower and quieter; after 1.4 in all it is silent and the player is free again.
    EXPECT_FALSE(player.playing());
    run(0.6);
    const auto* music = player.find_below<PlacedSoundPlayer>("Music");
    EXPECT_TRUE(music->playing());
    EXPECT_LT(music->pitch(), 0.9f);
    EXPECT_NEAR(music->gain(), 0.35f, 0.05f);
    run(0.8);
    EXPECT_FALSE(music->playing() || player.busy());
}

TEST_F(RecordPlayerTest, TheKnobIsWhereTheFingerPutsIt) {
    RecordPlayer& player = open_room();
    const SpaceNode& slot = *player.visual().anchor("VolumeSlider");
    for (const float volume : {0.0f, 0.25f, 1.0f}) {
        // The slot runs from 0.118 at silence to -0.118 at full volume, so 0.25 lies at 0.059. The
        // ray looks straight down on that point.
        const Vec3 finger = slot.to_global({0.0f, 0.0f, (1.0f - 2.0f * volume) * 0.118f});
        const Ray ray{finger + UP, -UP};
        EXPECT_EQ(player.visual().part_at(ray), RecordVisual::Part::VOLUME);
        EXPECT_NEAR(player.visual().volume_at(ray), volume, 1e-4f);
    }
    // Drops whatever was logged before, so that only the slider's sounds are compared.
    heard();
    player.set_volume(0.5f);
    player.set_volume(0.55f);
    player.set_volume(0.6f);
    player.set_volume(0.0f);
    // Four settings but three sounds: not every change of volume is to be heard.
    EXPECT_THAT(heard(), ElementsAre("record_slide", "record_slide", "record_slide"));
    // Zero must come back as zero, not as if nothing had been saved.
    EXPECT_EQ(open_room().volume(), 0.0f);
}

TEST_F(RecordPlayerTest, NoHasteLeavesItHalfWay) {
    RecordPlayer& player = open_room();
    const auto* music = player.find_below<PlacedSoundPlayer>("Music");
    // The fixed seed gives the same touches in every run, so a failing round can be repeated.
    Random random(7);
    for (int round = 0; round < 25; ++round) {
        for (int touch = 0; touch < 8; ++touch) {
            switch (random.whole(0, 7)) {
                case 0:
                    player.toggle();
                    break;
                case 1:
                    player.press_play_pause();
                    break;
                case 2:
                    player.press_next();
                    break;
                case 3:
                    player.select_style("bossa_nova");
                    break;
                case 4:
                    player.stop();
                    break;
                case 5:
                    player.set_volume(random.range(0.0f, 1.0f));
                    break;
                case 6:
                    tree.notify(Notice::paused);
                    break;
                case 7:
                    tree.notify(Notice::resumed);
                    break;
            }
            // Up to 0.9 seconds, so touches often fall while the arm or a record is still moving.
            run(random.range(0.0f, 0.9f));
        }
        // The last touch may have been a pause, so the game is resumed first and then gets three
        // seconds to settle.
        tree.notify(Notice::resumed);
        run(3.0);
        ASSERT_FALSE(player.busy()) << round;
        ASSERT_EQ(player.visual().arm_pose().swing, player.playing() ? 1.0f : 0.0f) << round;
        ASSERT_EQ(player.visual().anchor("Vinyl")->scale().x, 1.0f) << round;
        // Music and player must agree even if the player was left paused; only heard_at tells a
        // pause apart, by being empty.
        ASSERT_EQ(music->playing(), player.playing()) << round;
        ASSERT_EQ(player.heard_at().has_value(), player.playing() && !player.paused()) << round;
    }
}
