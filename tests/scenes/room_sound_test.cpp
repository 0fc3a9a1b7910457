#include <algorithm>

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/crow_anim/crow_animator.h"
#include "features/gameplay/gameplay.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/sound/sound_system.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"

namespace {

const PlayedSound* last_from(const SoundSystem& sound, std::string_view folder) {
    const auto& log = sound.log();
    const auto found = std::find_if(log.rbegin(), log.rend(), [&](const PlayedSound& played) {
        return played.name.starts_with(folder);
    });
    return found != log.rend() ? &*found : nullptr;
}

}  // namespace

TEST(RoomSound, TheCrowIsHeardInTheRoomAsLoudAsThePlayerLikes) {
    Files().remove_all(user_path("profiles"));  // a new player has not changed the volume yet
    SoundSystem sound({.pace = SoundOptions::Pace::FRAMES});
    sound.keep_log(true);
    SceneTree tree;
    tree.root().add(make_main_scene());
    tree.frame(1.0 / 60.0);
    const auto* gameplay = tree.root().find_below<Gameplay>("Gameplay");
    ASSERT_TRUE(gameplay && gameplay->initialized);

    Json metadata = gameplay->session->section("metadata");
    metadata.edit("preferences").set("crow_volume", 0.25);
    ASSERT_TRUE(gameplay->session->commit_sections({{"metadata", metadata}}));
    gameplay->animator->play("tail_startle");
    tree.frame(1.0 / 60.0);
    const PlayedSound* crow = last_from(sound, "features/audio/crow/");
    ASSERT_TRUE(crow);
    EXPECT_FLOAT_EQ(crow->gain, 0.25f);
    EXPECT_GT(crow->heard, 0.1f) << "from the seat";
    EXPECT_TRUE(last_from(sound, "features/audio/ambience/")) << "and the room has air";
}
