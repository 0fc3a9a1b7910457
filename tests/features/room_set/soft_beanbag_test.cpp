/*
 * Loads the real beanbag model, hands it to a SoftBeanbag and reads the result from the mesh: its
 * material parameters and its shape weights. The tests let a weight rest and leave, play the named
 * movements, and change the colour. They also check that the node stops processing once it has
 * come to rest.
 */
#include "features/room_set/soft_beanbag.h"

#include <gtest/gtest.h>

#include "platform/space/model_node.h"
#include "platform/tree/scene_tree.h"

class SoftBeanbagTest : public testing::Test {
protected:
    SoftBeanbagTest() {
        SpaceNode& piece =
            tree.root().add(make_model(std::string("assets/generated/room_set/beanbag_01")));
        // The same mesh that the bag deforms after setup, so the tests see what is drawn.
        mesh = piece.find_below<MeshNode>("Bag*");
        bag.setup(piece);
    }
    void run(float seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60.0f); ++frame)
            tree.frame(1.0 / 60.0);
    }
    [[nodiscard]] float number(std::string_view name) const {
        return mesh->active_material(0)->parameters().number(name);
    }
    SceneTree tree;
    SoftBeanbag& bag = tree.root().make<SoftBeanbag>("Beanbag");
    MeshNode* mesh;
};

TEST_F(SoftBeanbagTest, HoldsTheCrowUntilItLeaves) {
    bag.rest_at(bag.seat_point(), 1.0f);
    run(3.0f);
    EXPECT_NEAR(number("rest_depth"), 0.0278f, 0.001f);
    EXPECT_FALSE(bag.processing()) << "nothing moves any more";
    bag.rest_release();
    run(6.0f);
    EXPECT_NEAR(number("rest_depth"), 0.0f, 0.001f);
    EXPECT_FALSE(bag.processing());
}

TEST_F(SoftBeanbagTest, SettlesInStepWithTheCrow) {
    bag.play("beanbag_idle");
    EXPECT_FALSE(bag.processing()) << "no movement of its own";
    bag.play("beanbag_settle");
    // 25 frames, close to the deepest squash of the movement; a shift in its timing shows up here.
    run(0.42f);
    EXPECT_NEAR(mesh->shape("Squash"), 0.95f, 0.08f);
    run(2.0f);
    EXPECT_FLOAT_EQ(mesh->shape("Sit"), 1.0f);
    bag.play("beanbag_rise");
    run(4.0f);
    // Rising leaves a slight dent of 0.12 instead of returning to zero.
    EXPECT_NEAR(mesh->shape("Sit"), 0.12f, 1e-4f);
}

TEST_F(SoftBeanbagTest, ItsShadeFollowsTheColour) {
    bag.set_colour({0.5f, 1.0f, 0.2f, 1.0f});
    const Color shade = mesh->active_material(0)->parameters().color("shade_color");
    // The channels darken by different factors, 0.8, 0.74 and 0.7: red 0.5 gives 0.4, blue 0.2
    // gives 0.14.
    EXPECT_NEAR(shade.r, 0.4f, 1e-5f);
    EXPECT_NEAR(shade.g, 0.74f, 1e-5f);
    EXPECT_NEAR(shade.b, 0.14f, 1e-5f);
}
