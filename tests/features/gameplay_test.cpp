#include "features/gameplay/gameplay.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "platform/tree/scene_tree.h"

TEST(Gameplay, KeepsPreferencesWithinTheirLimits) {
    SceneTree tree;
    Node& world = tree.root().make<Node>("Room");
    world.make<GameSession>("GameSession");
    auto& gameplay = world.add(std::make_unique<Gameplay>());

    const struct {
        const char* key;
        Json given, kept;  // null: refused
    } cases[]{
        {"sfx_volume", 1.7, 1.0},          {"crow_volume", "loud", nullptr},
        {"companion_segment_min", 2.0, 5}, {"companion_segment_min", 24.5, 25},
        {"companion_rest_min", 31, 30},    {"companion_count_up", 1, nullptr},
        {"sound_enabled", false, false},   {"favourite_colour", "green", nullptr},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.key);
        const Json before = gameplay.preference(c.key, "none");
        EXPECT_EQ(gameplay.set_preference(c.key, c.given), !c.kept.is_null());
        EXPECT_EQ(gameplay.preference(c.key, "none"), c.kept.is_null() ? before : c.kept);
    }
}
