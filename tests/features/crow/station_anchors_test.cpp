/*
 * Checks two ways of fitting things to the crow: marks put on an object according to its size, and
 * a prop that can hang from a beak and go back. Each test builds a small scene tree of its own and
 * compares world positions. The scales differ from 1 on purpose, so that mixing up local and world
 * measures shows.
 */
#include "features/crow/station_anchors.h"

#include <gtest/gtest.h>

#include "features/crow/carry_prop.h"
#include "platform/base/numbers.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/visual.h"
#include "platform/tree/scene_tree.h"

namespace {

// 0.2 m wide and deep, 0.1 m high, standing on its origin.
SpaceNode& add_box(SceneTree& tree, const char* name) {
    auto& prop = tree.root().make<SpaceNode>(name);
    auto& mesh = prop.make<SpaceNode>("Model").make<MeshNode>("Body");
    mesh.set_mesh(make_box({0.2f, 0.1f, 0.2f}));
    mesh.set_position({0.0f, 0.05f, 0.0f});
    return prop;
}

}  // namespace

TEST(StationAnchors, MarksWhatAThingLacksByItsSizeAndOnlyOnce) {
    SceneTree tree;
    SpaceNode& pot = add_box(tree, "pot");
    // The box is now 0.4 m deep and 0.2 m high, so its front lies at z = 0.2 and the approach mark
    // at 0.2 + 0.12 = 0.32.
    pot.set_scale(2.0f);
    // Set before install, which must keep it; 0.02 under a scale of 2 gives 0.04 in the world.
    pot.find("Model")->make<SpaceNode>("StudyContact").set_position({0.0f, 0.02f, 0.0f});

    station_anchors::install(pot, "teapot_01");
    station_anchors::install(pot, "teapot_01");

    const auto at = [&](const char* name) {
        return station_anchors::find(pot, name)->global_position();
    };
    EXPECT_LT(distance(at("CrowApproach"), {0.0f, 0.0f, 0.32f}), 1e-5f) << "12 cm before it";
    EXPECT_LT(distance(at("StudyLookAt"), {0.0f, 0.14f, 0.0f}), 1e-5f);
    EXPECT_LT(distance(at("StudyContact"), {0.0f, 0.04f, 0.0f}), 1e-5f) << "its own counts";
    // StudyContact lies below Model and so is not among these direct children.
    EXPECT_EQ(pot.children().size(), 4u) << "model, two marks, one spot";
    const auto* spot = pot.find<ActivitySpot>("CrowSpot");
    ASSERT_TRUE(spot);
    EXPECT_EQ(spot->activities, (std::vector<std::string>{"study.sip", "relax.tea"}));

    SpaceNode& stone = add_box(tree, "stone");
    station_anchors::install(stone, "stone_01");
    EXPECT_EQ(stone.children().size(), 1u) << "nothing to do with it";
}

TEST(CarryProp, HangsByItsGripAndFindsHome) {
    SceneTree tree;
    auto& shelf = tree.root().make<SpaceNode>("Shelf");
    shelf.set_position({1.0f, 0.0f, 0.0f});
    auto& ring = shelf.make<CarryProp>("Ring");
    ring.set_scale(0.5f);
    auto& grip = ring.make<SpaceNode>("Model").make<SpaceNode>("BeakGrip");
    grip.set_position({0.0f, 0.2f, 0.0f});
    grip.set_yaw(1.0f);
    auto& beak = tree.root().make<SpaceNode>("Beak");
    // Turned and three times as large, yet the ring must keep its own world scale of 0.5 while its
    // grip takes the beak's place and heading.
    beak.set_transform({Quat::axis_angle(UP, 0.4f), {0.0f, 2.0f, 0.0f}, Vec3::all(3.0f)});
    auto& other = tree.root().make<SpaceNode>("Other");
    std::vector<bool> told;
    ring.carried_changed.connect([&](bool carried) { told.push_back(carried); });

    EXPECT_FALSE(ring.return_home());
    EXPECT_FALSE(ring.attach_to(&grip)) << "it cannot hang on itself";
    ASSERT_TRUE(ring.attach_to(&beak));
    EXPECT_LT(distance(grip.global_position(), beak.global_position()), 1e-5f);
    EXPECT_NEAR(grip.global_transform().basis.rotation().y,
                beak.global_transform().basis.rotation().y, 1e-4f);
    EXPECT_NEAR(ring.global_transform().basis.scale().x, 0.5f, 1e-5f);
    // Passing from one holder to another sends no signal, and home stays the shelf, hence only
    // true and false in told.
    ASSERT_TRUE(ring.attach_to(&other));
    ASSERT_TRUE(ring.return_home());
    EXPECT_EQ(ring.parent(), &shelf);
    EXPECT_EQ(ring.position(), Vec3{});
    EXPECT_EQ(told, (std::vector{true, false}));

    ASSERT_TRUE(ring.attach_to(&beak));
    // With its home out of the tree the ring has to stay where it hangs.
    tree.root().take(shelf);
    EXPECT_FALSE(ring.return_home());
    EXPECT_EQ(ring.parent(), &beak);
}
