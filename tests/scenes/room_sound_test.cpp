/*
 * Turns the crow's volume down in the preferences, starts one clip and reads the sound log to see
 * that the sound came out at that gain.
 */
#include <algorithm>

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/crow_anim/crow_animator.h"
#include "platform/sound/sound_system.h"
#include "support/played_room.h"

namespace {

struct Ears {
    Ears() { sound.keep_log(true); }
    // Searches from the newest entry back, so an earlier sound from the same folder does not hide
    // the latest; null when the folder has not sounded.
    [[nodiscard]] const PlayedSound* last_from(std::string_view folder) const {
        const auto& log = sound.log();
        const auto found = std::find_if(log.rbegin(), log.rend(), [&](const PlayedSound& played) {
            return played.name.starts_with(folder);
        });
        return found != log.rend() ? &*found : nullptr;
    }

    SoundSystem sound{{.pace = SoundOptions::Pace::FRAMES}};
};

// The ears come first: the room sounds from its first frame on.
class RoomSound : public testing::Test, protected Ears, protected PlayedRoom {
protected:
    RoomSound() : PlayedRoom({.tool_run = true, .start_unix = 1781064000}) {}
};

}  // namespace

TEST_F(RoomSound, TheCrowIsHeardInTheRoomAsLoudAsThePlayerLikes) {
    ASSERT_TRUE(gameplay && gameplay->initialized);
    Json metadata = gameplay->session->section("metadata");
    metadata.edit("preferences").set("crow_volume", 0.25);
    ASSERT_TRUE(gameplay->session->commit_sections({{"metadata", metadata}}));
    gameplay->animator->play("tail_startle");
    run(1.0 / 60);
    const PlayedSound* crow = last_from("features/audio/crow/");
    ASSERT_TRUE(crow);
    // The gain must be the preference itself, while `heard`, the loudness at the listener, only
    // has to pass a lower bound.
    EXPECT_FLOAT_EQ(crow->gain, 0.25f);
    EXPECT_GT(crow->heard, 0.1f) << "from the seat";
    EXPECT_TRUE(last_from("features/audio/ambience/")) << "and the room has air";
}
