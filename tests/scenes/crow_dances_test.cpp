#include <cmath>

#include <gtest/gtest.h>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/gameplay/gameplay.h"
#include "features/record_player/crow_music_reaction.h"
#include "features/record_player/record_player.h"
#include "platform/device/arguments.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/sound/sound_system.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"

namespace {

using Phase = CrowMusicReaction::Phase;
using Mood = CrowMusicReaction::Mood;

class CrowDances : public testing::Test {
protected:
    CrowDances() {
        Files().remove_all(user_path("profiles"));
        set_arguments({.headless = true, .tool_run = true});  // nobody asks it to talk
        tree.root().add(make_main_scene());
        run(0.1);
        gameplay = tree.root().find_below<Gameplay>("Gameplay");
        record = tree.root().find_below<RecordPlayer>(RecordPlayer::NODE);
        reaction = tree.root().find_below<CrowMusicReaction>("CrowMusicReaction");
        tree.root().find_below("CrowAnchor")->find("Crow")->set_visible(true);
    }
    ~CrowDances() override { set_arguments({}); }
    void run(double seconds) {
        for (int frame = 0; frame < std::lround(seconds * 30.0); ++frame) {
            tree.frame(1.0 / 30.0);
            sound.update(1.0 / 30.0);
        }
    }
    template <typename Condition>
    bool within(double seconds, Condition condition) {
        for (double t = 0.0; t < seconds; t += 0.1) {
            if (condition())
                return true;
            run(0.1);
        }
        return condition();
    }
    [[nodiscard]] bool dances() const {
        return gameplay->animator->current().starts_with("dance_swing_jazz");
    }

    SoundSystem sound{{.pace = SoundOptions::Pace::FRAMES}};
    SceneTree tree;
    Gameplay* gameplay;
    RecordPlayer* record;
    CrowMusicReaction* reaction;
};

}  // namespace

TEST_F(CrowDances, InTheStyleAndOnTheBeatAsLongAsTheRecordPlays) {
    record->select_style("swing_jazz");
    ASSERT_TRUE(within(90.0, [&] { return dances(); }));
    EXPECT_LT(distance(gameplay->behavior->position().flat(), record->global_position().flat()),
              0.5f)
        << "it has come closer";
    run(1.5);
    ASSERT_TRUE(dances());
    const float round_s = gameplay->behavior->locomotion->seconds("dance_swing_jazz");
    const float danced = gameplay->animator->clip_position() / round_s * 8.0f;
    const auto heard = static_cast<float>(record->beat()->at);
    EXPECT_NEAR(std::remainder(heard - danced, 1.0f), 0.0f, 0.12f);

    record->stop();
    run(0.1);
    EXPECT_EQ(reaction->phase(), Phase::OFF);
    EXPECT_EQ(gameplay->behavior->holder(), "");
}

TEST_F(CrowDances, ButNeverOutOfAGameAndItTakesNothingFromOthers) {
    using Kind = CrowBehavior::Kind;
    CrowBehavior& crow = *gameplay->behavior;
    record->start();
    ASSERT_TRUE(within(30.0, [&] { return reaction->phase() == Phase::ENJOYING; }));
    crow.claim("toy", CrowBehavior::PRIORITY_OBSERVE, Kind::OBSERVE, true);
    run(0.1);
    EXPECT_EQ(reaction->phase(), Phase::WAITING);
    EXPECT_TRUE(crow.holds("toy"));
    crow.release("toy");
    crow.claim("game", CrowBehavior::PRIORITY_PLAY, Kind::STAGED);
    run(8.0);
    EXPECT_EQ(reaction->phase(), Phase::WAITING);
    EXPECT_TRUE(crow.holds("game"));
    crow.release("game");
    EXPECT_TRUE(within(20.0, [&] { return reaction->phase() == Phase::ENJOYING; }));
}
