/*
 * Plays records to the crow and follows how it takes the music. The record player is started by
 * the test, and the reaction then claims the crow, brings it closer and lets it enjoy the music or
 * dance. One test compares the dance with the beat that is heard; the other lets different owners
 * claim the crow in between, for which the reaction has to wait and after which it has to come
 * back by itself.
 */
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/record_player/crow_music_reaction.h"
#include "features/record_player/record_player.h"
#include "features/tea_time/tea_time.h"
#include "living_room.h"

namespace {

using Phase = CrowMusicReaction::Phase;
using Mood = CrowMusicReaction::Mood;

class CrowDances : public LivingRoom {
protected:
    [[nodiscard]] bool dances() const {
        return gameplay->animator->current().starts_with("dance_swing_jazz");
    }

    RecordPlayer* record = tree->root().find_below<RecordPlayer>(RecordPlayer::NODE);
    CrowMusicReaction* reaction = tree->root().find_below<CrowMusicReaction>("CrowMusicReaction");
};

}  // namespace

TEST_F(CrowDances, InTheStyleAndOnTheBeatAsLongAsTheRecordPlays) {
    record->select_style("swing_jazz");
    ASSERT_TRUE(until([&] { return dances(); }, 90.0));
    EXPECT_LT(distance(gameplay->behavior->position().flat(), record->global_position().flat()),
              0.5f)
        << "it has come closer";
    run(1.5);
    ASSERT_TRUE(dances());
    const float round_s = gameplay->behavior->locomotion->seconds("dance_swing_jazz");
    // One round of the clip is eight beats long, so its position becomes a beat: 2 s into a round
    // of 4 s is beat 4.
    const float danced = gameplay->animator->clip_position() / round_s * 8.0f;
    const auto heard = static_cast<float>(record->beat()->at);
    // Only the place within a beat counts, not which beat it is. If 13.05 is heard and 4.98
    // danced, the difference of 8.07 leaves 0.07.
    EXPECT_NEAR(std::remainder(heard - danced, 1.0f), 0.0f, 0.12f);

    record->stop();
    run(0.1);
    EXPECT_EQ(reaction->phase(), Phase::OFF);
    // An empty holder means that the reaction has given the crow back and did not just stop moving
    // it.
    EXPECT_EQ(gameplay->behavior->holder(), "");
}

TEST_F(CrowDances, ButNeverOutOfAGameAndItTakesNothingFromOthers) {
    using Kind = CrowBehavior::Kind;
    CrowBehavior& crow = *gameplay->behavior;
    record->start();
    ASSERT_TRUE(until([&] { return reaction->phase() == Phase::ENJOYING; }, 30.0));
    EXPECT_TRUE(gameplay->find<TeaTime>(TeaTime::NODE)->can_run()) << "there may be tea to music";
    crow.claim("toy", CrowBehavior::PRIORITY_OBSERVE, Kind::OBSERVE, true);
    run(0.1);
    EXPECT_EQ(reaction->phase(), Phase::WAITING);
    EXPECT_TRUE(crow.holds("toy"));
    crow.release("toy");
    crow.claim("game", CrowBehavior::PRIORITY_PLAY, Kind::STAGED);
    // Long enough for the reaction to try again while the record goes on; the game must still have
    // the crow afterwards.
    run(8.0);
    EXPECT_EQ(reaction->phase(), Phase::WAITING);
    EXPECT_TRUE(crow.holds("game"));
    crow.release("game");
    // Nobody starts the record again: the reaction has to notice by itself that the crow is free.
    EXPECT_TRUE(until([&] { return reaction->phase() == Phase::ENJOYING; }, 20.0));
}
