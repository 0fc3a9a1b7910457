/*
 * Follows one evening of the record light: cards gather at the tin, open out, and go home again.
 * Signals are counted to show that each step ends once, and the room's fill light must return to
 * its former energy.
 */
#include "features/record_player/record_light.h"

#include <gtest/gtest.h>

#include "features/room_set/tin_box.h"
#include "platform/space/light.h"
#include "platform/space/model_node.h"
#include "platform/tree/scene_tree.h"

TEST(RecordLight, CardsComeOutAndGoHomeAndTheRoomIsAsItWas) {
    SceneTree tree;
    // The light is handed only the tin, so it has to find RoomFill through the tree.
    Node& rig = tree.root().make<SpaceNode>("LightingRig");
    auto& fill = rig.make<PointLight>("RoomFill");
    fill.energy = 2.0f;
    auto tin_made = std::make_unique<TinBox>();
    tin_made->add(make_model("assets/generated/props/tin_box_01")).set_name("Model");
    TinBox& tin = tree.root().add(std::move(tin_made));
    auto& light = tree.root().make<RecordLight>("RecordLight");
    light.setup(tin);
    const auto run = [&](double seconds) {
        for (double t = 0.0; t < seconds; t += 1.0 / 30.0)
            tree.frame(1.0 / 30.0);
    };
    int gathered = 0, opened = 0, closed = 0;
    light.gathered.connect([&] { ++gathered; });
    light.opened.connect([&] { ++opened; });
    light.closed.connect([&] { ++closed; });

    light.gather({0.5f, 0.5f, 0.5f});
    light.gather({-0.5f, 0.5f, 0.5f});
    run(1.2);
    EXPECT_EQ(gathered, 2);
    const auto spots = light.default_spots(5);
    EXPECT_NEAR(spots.back().x - spots.front().x, 0.5f, 1e-4f);

    light.open();
    run(4.5);
    EXPECT_EQ(opened, 1);
    EXPECT_EQ(light.cards(), 2);
    // From 2.0 to 4.4, which is 2.2 times the energy set above.
    EXPECT_NEAR(fill.energy, 4.4f, 0.01f) << "warmer, while all eyes are on the tin";
    // Neither number fits the two cards; both calls must pass without harm to the closing that
    // follows.
    light.focus(7);
    light.set_face(-1, nullptr);

    light.close();
    run(3.0);
    EXPECT_EQ(closed, 1);
    EXPECT_EQ(light.cards(), 0);
    EXPECT_FLOAT_EQ(fill.energy, 2.0f);
}
