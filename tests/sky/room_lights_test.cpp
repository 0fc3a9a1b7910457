/*
 * Checks the switch of the room's lights: how its level fades over the frames, and that the choice
 * outlives the tree. The settings file is shared by both trees, so it is removed at the start and
 * again at the end.
 */
#include "sky/room_lights.h"

#include <gtest/gtest.h>

#include "platform/device/files.h"
#include "platform/tree/scene_tree.h"
#include "sky/lighting_rig.h"

namespace {

RoomLights& open_room(SceneTree& tree) {
    auto room = std::make_unique<SpaceNode>("Room");
    auto& rig = room->add(std::make_unique<LightingRig>());
    room->make<SpaceNode>("sconce_left").make<SpaceNode>("Model");
    // The tree takes the room over, so the returned reference lives no longer than `tree`.
    tree.root().add(std::move(room));
    return *rig.room_lights;
}

}  // namespace

TEST(RoomLights, TurnBackInMidFadeAndRememberTheChoice) {
    Files().remove(RoomLights::settings_path());
    SceneTree tree;
    RoomLights& lights = open_room(tree);
    EXPECT_FALSE(lights.is_on());
    EXPECT_FALSE(lights.lights()[0].light->visible());

    lights.toggle();
    for (int i = 0; i < 10; ++i)
        tree.frame(0.01);
    const float reached = lights.level();
    EXPECT_NEAR(reached, 0.19f, 0.03f);
    lights.toggle();
    tree.frame(0.001);
    EXPECT_NEAR(lights.level(), reached, 0.01f) << "it goes on from there";
    tree.frame(0.3);
    EXPECT_EQ(lights.level(), 0.0f);

    // This third turn switches the lights on and keeps that choice. The next tree finds it on
    // opening and starts at the full level, without a fade.
    lights.toggle();
    SceneTree next_start;
    RoomLights& again = open_room(next_start);
    EXPECT_TRUE(again.is_on());
    EXPECT_EQ(again.level(), 1.0f);

    // A sconce in the player's hand gives no light.
    Node& sconce = *next_start.root().find("Room/sconce_left/Model");
    const PointLight& light = *again.lights().back().light;
    EXPECT_TRUE(light.visible());
    sconce.set_visible(false);
    next_start.frame(0.01);
    EXPECT_FALSE(light.visible());
    Files().remove(RoomLights::settings_path());
}
