/*
 * Plays a whole room with its sound log kept, and holds that log against what the room does: the
 * notes of the music box against an even beat, the crow's step and hop sounds against the frames
 * in which its feet come down, and the sounds of things put down or turned against the signals
 * that call for them. The fixture lets the room settle before a test begins. The tests then run
 * frames and read the log, either from where they last stopped or from an index noted beforehand.
 */
#include <gmock/gmock.h>

#include "features/audio/thing_sounds.h"
#include "features/clocks/clock_hands.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/play/music_box.h"
#include "features/play/play_toys.h"
#include "features/record_player/record_player.h"
#include "platform/figure/skeleton.h"
#include "platform/sound/sound_system.h"
#include "room/placement.h"
#include "room/room_solids.h"
#include "support/played_room.h"

using testing::Contains;
using testing::HasSubstr;

namespace {

// A base class and not a member, listed before PlayedRoom: bases are built in that order and torn
// down in reverse, so the sound system is there before the room and outlives it.
struct Ears {
    SoundSystem sound{{.pace = SoundOptions::Pace::FRAMES}};
};

// The real room on a phone that draws thirty pictures a second.
class HeardRoom : public testing::Test, private Ears, protected PlayedRoom {
protected:
    HeardRoom() : PlayedRoom({.switches = {"--qa"}, .tool_run = true, .frame_s = 1.0 / 30}) {
        sound.keep_log(true);
        settle_in();
        run(3.0);
    }
    // Gives the names logged since the last call. A call whose result is dropped therefore clears
    // the slate for the next one.
    std::vector<std::string> heard() {
        std::vector<std::string> names;
        for (; seen_ < sound.log().size(); ++seen_)
            names.push_back(sound.log()[seen_].name);
        return names;
    }
    [[nodiscard]] std::vector<PlayedSound> log() const { return sound.log(); }

private:
    std::size_t seen_ = 0;
};

}  // namespace

TEST_F(HeardRoom, TheMusicBoxKeepsTimeBetweenFrames) {
    auto& record = *room->first_below<RecordPlayer>();
    record.toggle();
    ASSERT_TRUE(until([&] { return record.playing() && !record.busy(); }, 10.0));
    record.toggle();
    run(5.0);  // then the music is the crow's again

    auto& box = *room->first_below<MusicBox>();
    ASSERT_TRUE(box.crow_use());
    run(10.5);
    std::vector<double> notes;
    // One note may be logged as several sounds. Whatever comes within 0.01 s of the last note kept
    // counts as the same note.
    for (const PlayedSound& played : log()) {
        if (played.name.find("comb_") != std::string::npos &&
            (notes.empty() || played.time_s - notes.back() > 0.01))
            notes.push_back(played.time_s);
    }
    ASSERT_GT(notes.size(), 8u);
    // A beat is about 0.789 s, so the tolerance of 0.002 beats below is about 1.6 ms. A frame
    // lasts 33 ms, so notes that could start only on a frame would fail.
    constexpr double BEAT_S = 60.0 / 76.0;
    for (std::size_t note = 1; note < 8; ++note) {
        const double beats = (notes[note] - notes[0]) / BEAT_S;
        EXPECT_NEAR(beats, std::round(beats), 0.002) << note;
    }
}

// The files themselves strike in their first milliseconds: `measure.py` tells.
TEST_F(HeardRoom, ACrowIsHeardAsItsFeetTouch) {
    constexpr float TOUCHES_M = 0.004f;
    const Skeleton& body = *gameplay->animator->skeleton_node();
    struct Foot {
        int bone;
        float stands_m = 0.0f, before_m = 0.0f;
    };
    Foot feet[]{{body.rig().find("foot.L")}, {body.rig().find("foot.R")}};
    const auto height = [&](const Foot& foot) { return body.bone_in_world(foot.bone).origin.y; };
    CrowBehavior& crow = *gameplay->behavior;
    ASSERT_TRUE(until([&] { return crow.prepare_for_dialogue(); }, 60.0));
    run(1.0);
    for (Foot& foot : feet)
        foot.stands_m = foot.before_m = height(foot);
    std::vector<double> touched_s;
    // A foot touches in the frame where it comes from the limit or above to below it. The exchange
    // stores the new height and hands back the old one, so a foot that stays down is counted once.
    after_frame = [&] {
        for (Foot& foot : feet) {
            const float now_m = height(foot), limit = foot.stands_m + TOUCHES_M;
            if (std::exchange(foot.before_m, now_m) >= limit && now_m < limit)
                touched_s.push_back(SoundSystem::current()->frame_s() - 1.0 / 30);
        }
    };
    // Steps taken while the crow made ready are left out of the count.
    const std::size_t first = log().size();
    crow.move_to(crow.position() + Vec3{0.3f, 0.0f, 0.0f});
    run(4.0);
    crow.locomotion->hop_turn_to(crow.anchor->rotation().y + 2.5f);
    run(2.0);
    int steps = 0;
    const std::vector<PlayedSound> all = log();
    for (std::size_t i = first; i < all.size(); ++i) {
        const PlayedSound& played = all[i];
        if (played.name.find("crow_step") == std::string::npos &&
            played.name.find("crow_hop") == std::string::npos)
            continue;
        // Starts far above the 0.04 s allowed, so a sound without any touch fails too. The
        // allowance is a little more than one frame.
        double off_s = 1.0;
        for (const double seen_s : touched_s)
            off_s = std::min(off_s, std::abs(played.time_s - seen_s));
        EXPECT_LE(off_s, 0.04) << played.name << " at " << played.time_s;
        ++steps;
    }
    // Without this a silent crow would pass, since the loop would have nothing to check.
    EXPECT_GE(steps, 6);
}

TEST_F(HeardRoom, WhatIsPutDownOrTurnedIsHeardAndSoIsWhatTheCrowStandsOn) {
    heard();
    auto& placement = *gameplay->placement;
    placement.placement_finished.emit("cup", true);
    EXPECT_THAT(heard(), Contains(HasSubstr("put_china")));
    placement.placement_finished.emit("cup", false);
    EXPECT_THAT(heard(), Not(Contains(HasSubstr("put_")))) << "it has never left its place";
    placement.placement_finished.emit("shop_wall_clock_01", true);
    EXPECT_THAT(heard(), Contains(HasSubstr("put_wall")));
    gameplay->first_below<ClockHands>()->hand_clicked.emit(*placement.thing("lamp")->node, true);
    EXPECT_THAT(heard(), Contains(HasSubstr("clock_hour")));

    const auto* solids = room->find<RoomSolids>("RoomSolids");
    ASSERT_TRUE(until([&] { return solids->measured(); }, 60.0));
    // The first two points lie at the same height and still get different answers, so the ground
    // is told by place and not by height alone.
    EXPECT_EQ(thing_sounds::ground_below(*room, {0.0f, 0.706f, 0.12f}), "_cloth");
    EXPECT_EQ(thing_sounds::ground_below(*room, {0.9f, 0.706f, -0.1f}), "");
    EXPECT_EQ(thing_sounds::ground_below(*room, {0.45f, 0.906f, -0.9f}), "_sill");
}
