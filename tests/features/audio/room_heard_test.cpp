#include <gmock/gmock.h>

#include "features/audio/thing_sounds.h"
#include "features/clocks/clock_hands.h"
#include "features/crow_anim/crow_animator.h"
#include "features/play/music_box.h"
#include "features/play/play_toys.h"
#include "platform/sound/sound_system.h"
#include "room/placement.h"
#include "room/room_solids.h"
#include "support/played_room.h"

using testing::Contains;
using testing::HasSubstr;

namespace {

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
    auto& box = *room->first_below<MusicBox>();
    ASSERT_TRUE(box.crow_use());
    run(10.5);
    std::vector<double> notes;
    for (const PlayedSound& played : log()) {
        if (played.name.find("comb_") != std::string::npos &&
            (notes.empty() || played.time_s - notes.back() > 0.01))
            notes.push_back(played.time_s);
    }
    ASSERT_GT(notes.size(), 8u);
    constexpr double BEAT_S = 60.0 / 76.0;
    for (std::size_t note = 1; note < 8; ++note) {
        const double beats = (notes[note] - notes[0]) / BEAT_S;
        EXPECT_NEAR(beats, std::round(beats), 0.002) << note;
    }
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
    EXPECT_EQ(thing_sounds::ground_below(*room, {0.0f, 0.706f, 0.12f}), "_cloth");
    EXPECT_EQ(thing_sounds::ground_below(*room, {0.9f, 0.706f, -0.1f}), "");
    EXPECT_EQ(thing_sounds::ground_below(*room, {0.45f, 0.906f, -0.9f}), "_sill");
}
