#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/crow_anim/crow_animator.h"
#include "features/gameplay/gameplay.h"
#include "platform/sound/sound_system.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"

TEST(RoomSound, TheCrowIsHeardInTheRoomAsLoudAsThePlayerLikes) {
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
    ASSERT_FALSE(sound.log().empty());
    EXPECT_FLOAT_EQ(sound.log().back().gain, 0.25f);
    EXPECT_GT(sound.log().back().heard, 0.1f) << "from the seat";
}
