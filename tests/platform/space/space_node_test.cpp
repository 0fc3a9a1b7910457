/*
 * Checks the geometry of the 3D scene: how transforms pass down the tree, what the world reports
 * to be redrawn, and how rays, decals, camera and built shapes agree with each other. Nodes
 * register with the world of their tree, and the tests read its list of changes or query it
 * directly. Removal and decal updates happen in tree.frame(), so those tests run frames before
 * looking.
 */
#include "platform/space/space_node.h"

#include <gtest/gtest.h>

#include "platform/base/numbers.h"
#include "platform/space/decal.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"

namespace {

void expect_near(Vec3 a, Vec3 b) {
    EXPECT_LT(distance(a, b), 1e-4f) << a.x << ' ' << a.y << ' ' << a.z;
}

TEST(SpaceNode, FollowsEverythingAboveItAndTellsWhoDraws) {
    SceneTree tree;
    auto& shelf = tree.root().make<SpaceNode>("shelf");
    auto& module = shelf.make<Node>("module");  // a plain node in between changes nothing
    auto& pot = module.make<MeshNode>("pot");
    pot.set_position({1, 0, 0});
    SpaceWorld& world = *pot.world();
    (void)world.take_changes();

    // A quarter turn about y carries the pot's (1, 0, 0) to (0, 0, -1), and the shelf's height of
    // 2 is added after it. The shelf draws nothing itself, so only the pot is reported.
    shelf.set_transform({Quat::from_euler({0, PI / 2, 0}), {0, 2, 0}});
    expect_near(pot.global_position(), {0, 2, -1});
    EXPECT_EQ(world.take_changes(), std::vector<Visual*>{&pot});

    // Two moves between readings must still report the pot once.
    shelf.set_position({0, 3, 0});
    shelf.set_position({0, 4, 0});
    EXPECT_EQ(world.take_changes(), std::vector<Visual*>{&pot});
    expect_near(pot.global_position(), {0, 4, -1});

    auto& floor = tree.root().make<SpaceNode>("floor");
    pot.move_to(floor);
    // Moving keeps the local position, not the place in the room: under a floor at the origin the
    // pot is back at (1, 0, 0).
    expect_near(pot.global_position(), {1, 0, 0});

    pot.set_top_level(true);
    floor.set_position({5, 5, 5});
    expect_near(pot.global_position(), {1, 0, 0});
    pot.free_later();
    tree.frame(0.1);
    EXPECT_TRUE(world.visuals().empty());
    // The pot still had changes waiting when it was freed, and a pointer left in the list would
    // dangle.
    EXPECT_TRUE(world.take_changes().empty());
}

TEST(SpaceNode, RaysHitTheNearestTurnedBoxThatIsAskedFor) {
    SceneTree tree;
    const auto box = [&](const char* name, Vec3 at, std::uint32_t layers) -> PickBox& {
        auto& made = tree.root().make<PickBox>(name);
        made.set_position(at);
        made.layers = layers;
        return made;
    };
    PickBox& near = box("near", {0, 0, -2}, PICK_LAYER);
    PickBox& far = box("far", {0, 0, -5}, PICK_LAYER);
    // The ray starts inside this box, which must not count as a hit.
    box("around the eye", {}, PICK_LAYER);
    box("other layer", {0, 0, -1.2f}, 32);
    near.set_yaw(PI / 4);
    const SpaceWorld& world = *near.world();
    const Ray ray{{}, {0, 0, -1}};

    const PickHit hit = world.pick(ray);
    EXPECT_EQ(hit.box, &near);
    // Turned by 45 degrees, the unit box points an edge at the eye. That edge is half a diagonal,
    // 0.707, from the centre, so the hit is at 2 - 0.707 = 1.293 and not at the flat face's 1.5.
    EXPECT_NEAR(hit.distance, 2.0f - std::sqrt(0.5f), 1e-4f);
    PickBox* const skipped[] = {&near};
    EXPECT_EQ(world.pick(ray, {.except = skipped}).box, &far);
    EXPECT_FALSE(world.pick(ray, {.reach = 1.0f, .except = {}}));
}

// A shadow over something in flight was left hanging in the air.
TEST(Decal, FollowsWhatItLiesOn) {
    SceneTree tree;
    auto& button = tree.root().make<MeshNode>("button");
    button.set_mesh(make_box(Vec3::all(0.02f)));
    auto& shade = tree.root().make<Decal>("shade", Vec3::all(0.2f));
    const auto height = [&] {
        tree.frame(0.1);
        return shade.global_bounds().max.y;
    };
    button.set_position({0, 0.05f, 0});
    // The box is 0.02 high, so its top is 0.01 above its centre: 0.05 + 0.01.
    EXPECT_NEAR(height(), 0.06f, 1e-4f);
    button.set_position({});
    EXPECT_NEAR(height(), 0.01f, 1e-4f);
    button.free_later();
    // The first frame removes the button at its end, and the second lets the decal notice that
    // nothing lies under it.
    tree.frame(0.1);
    tree.frame(0.1);
    EXPECT_TRUE(shade.mesh()->surfaces[0].indices.empty());
}

TEST(Camera, ScreenPointsAndRaysAgree) {
    SceneTree tree;
    tree.resize({900, 1950}, {450, 975});
    auto& camera = tree.root().make<Camera>("camera");
    camera.set_transform(Transform::looking_at({0.3f, 1.4f, 1.8f}, {0, 1, 0}));
    // An ortho_height of 0 means perspective.
    for (const float ortho : {0.0f, 2.0f}) {
        camera.ortho_height = ortho;
        const Vec3 point{0.2f, 0.9f, -0.4f};
        const Vec2 screen = camera.project(point);
        const Ray ray = camera.ray(screen);
        // The dot product gives the distance along the ray closest to the point, so the two agree
        // only if the ray passes through it. Depth is the negated local z because the camera looks
        // along -z.
        expect_near(ray.at(dot(point - ray.from, ray.direction)), point);
        expect_near(camera.at_depth(screen, -camera.to_local(point).z), point);
    }
    EXPECT_TRUE(camera.behind({0, 1.5f, 5}));
    EXPECT_LT(camera.project({-2, 1.5f, 5}).x, 0.0f) << "behind it, too, left is left";
    // Screen y grows downwards, so the higher point has the smaller value.
    EXPECT_LT(camera.project({0, 1.5f, 0}).y, camera.project({0, 1.0f, 0}).y);
}

TEST(MeshShapes, FaceOutward) {
    const Vec2 cup[] = {{0.2f, 0}, {0.3f, 0.2f}, {0.25f, 0.5f}};
    const MeshRef shapes[] = {make_box({1, 2, 3}),
                              make_sphere(1),
                              make_cylinder({0.5f, 0.2f, 1}),
                              make_torus(1, 0.2f),
                              make_plane({1, 1}, nullptr, 2),
                              make_quad({1, 1}),
                              make_disc(1),
                              make_turned(cup)};
    for (const MeshRef& mesh : shapes) {
        SCOPED_TRACE(&mesh - shapes);
        const Surface& s = mesh->surfaces[0];
        for (std::size_t i = 0; i < s.indices.size(); i += 3) {
            const auto a = s.indices[i], b = s.indices[i + 1], c = s.indices[i + 2];
            const Vec3 face =
                cross(s.positions[b] - s.positions[a], s.positions[c] - s.positions[a]);
            // The face's direction, from the order of its corners, must agree with the stored
            // normals. The small margin lets triangles without area pass, whose cross product is
            // about 0.
            ASSERT_GE(dot(face, s.normals[a] + s.normals[b] + s.normals[c]), -1e-6f) << i;
        }
    }
}

}  // namespace
