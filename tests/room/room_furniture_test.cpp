/*
 * Furnishes a room from the arrangement that the game reads, then checks that the models can be
 * found by path and that the shadows at their feet keep count of what stands there.
 */
#include "room/room_furniture.h"

#include <algorithm>

#include <gtest/gtest.h>

#include "platform/space/visual.h"
#include "platform/tree/scene_tree.h"
#include "sky/lighting_rig.h"

TEST(RoomFurniture, StandsUnderItsNamesAndDarkensWhatItStandsOn) {
    SceneTree tree;
    auto built = std::make_unique<SpaceNode>("Room");
    SpaceNode& room = *built;
    room.add(std::make_unique<LightingRig>());
    const RoomArrangement plan = RoomArrangement::read();
    furnish(room, plan);
    tree.root().add(std::move(built));

    for (const char* path :
         {"Desk/Model", "ActivityBlanket/Model", "Lamp/Model", "TinBox/Model",
          "PeanutPlanter/Model", "WindowUnit/Model", "WindowUnit/Curtains/Model"})
        EXPECT_TRUE(room.find(path)) << path;

    // A frame has to pass before the mesh reflects a change. Four corners make one shadow, so the
    // number of positions is divided by four.
    const auto quads = [&] {
        tree.frame(1.0 / 60.0);
        return room.find<MeshNode>("FootShadows")->mesh()->surfaces[0].positions.size() / 4;
    };
    const auto standing = static_cast<std::size_t>(std::ranges::count_if(
        plan.objects, [](const auto& object) { return object.stands && object.shown; }));
    EXPECT_EQ(quads(), standing);
    room.find("TinBox")->set_visible(false);
    EXPECT_EQ(quads(), standing - 1);
}
