#include <gtest/gtest.h>

#include "platform/device/window.h"
#include "platform/render/screen_image.h"
#include "platform/render/space_renderer.h"
#include "platform/space/mesh_shapes.h"
#include "platform/tree/scene_tree.h"

// A picture that keeps what did not change must be the one that is drawn from scratch.
TEST(PartlyDrawn, LooksLikeAWholePicture) {
    constexpr int SIDE = 256;
    Window window;
    ASSERT_EQ(window.open("test", {SIDE, SIDE}, true), "");
    TextureStore textures;
    SpaceRenderer renderer(textures);
    SceneTree tree;
    SpaceWorld& world = SpaceWorld::main(tree);
    const auto make = [&](MeshRef mesh, Vec3 at) -> MeshNode& {
        auto& node = tree.root().make<MeshNode>("Thing");
        node.set_mesh(std::move(mesh));
        node.set_position(at);
        return node;
    };
    auto& camera = tree.root().make<Camera>("Camera");
    camera.set_position({0, 1.5f, 2.5f});
    camera.look_at({0, 0.8f, 0});
    auto& sun = tree.root().make<SunLight>("Sun");
    sun.look_at({0.5f, -1, 0.6f});
    auto& lamp = tree.root().make<PointLight>("Lamp");
    lamp.set_position({-0.8f, 1.2f, 0});
    lamp.range = 0.4f;
    make(make_box({3, 0.1f, 2}, Material::plain({0.9f, 0.8f, 0.7f})), {0, 0.5f, 0});
    const MeshRef cube = make_box(Vec3::all(0.12f), Material::plain({0.2f, 0.3f, 0.6f}));
    auto& crow = make(cube, {0.2f, 0.7f, 0});
    auto& cup = make(make_box(Vec3::all(0.1f), Material::plain({1, 1, 1})), {-0.6f, 0.62f, 0.3f});
    auto& toy = make(cube, {0.7f, 0.62f, 0.2f});
    make(make_quad({0.3f, 0.3f}, Material::plain({1, 1, 1, 0.4f}, {.blend = Blend::ALPHA})),
         {0.3f, 0.75f, 0.4f});

    const auto expect_alike = [&](const char* what, float most) {
        tree.frame(1.0 / 30.0);
        const ScenePicture::Output target{.width = SIDE, .height = SIDE};
        renderer.draw(world, target, tree.time());
        EXPECT_LE(world.counts.redrawn, most) << what;
        const Image partly = read_screen(SIDE, SIDE);
        world.draw_whole = true;
        renderer.draw(world, target, tree.time());
        world.draw_whole = false;
        EXPECT_TRUE(partly.pixels == read_screen(SIDE, SIDE).pixels) << what;
    };
    for (int i = 0; i < 100; ++i) {  // until all is gathered
        tree.frame(1.0 / 30.0);
        renderer.draw(world, {.width = SIDE, .height = SIDE}, tree.time());
    }
    expect_alike("nothing", 0.0f);
    for (int i = 0; i < 8; ++i) {
        crow.set_position({0.2f - 0.04f * static_cast<float>(i), 0.7f, 0});
        expect_alike("moving", i < 3 ? 1.0f : 0.5f);
    }
    cup.mesh()->surfaces[0].material->set_color({1, 0, 0});
    expect_alike("painted", 0.5f);
    toy.set_visible(false);
    expect_alike("hidden", 1.0f);
    cup.free_later();
    expect_alike("leaving", 1.0f);
    expect_alike("left", 1.0f);
    lamp.energy = 3.0f;
    expect_alike("lit", 1.0f);
    camera.set_position({0.1f, 1.5f, 2.5f});
    expect_alike("seen from elsewhere", 1.0f);
    expect_alike("still again", 0.0f);

    // Its light spreads beyond what is drawn again, and pictures build on each other.
    auto& sparkle = make(make_box(Vec3::all(0.05f), Material::plain({5, 5, 4}, {.unshaded = true})),
                         {-0.7f, 0.9f, 0});
    const auto move_on = [&] {
        for (int i = 0; i < 6; ++i) {
            sparkle.set_position(sparkle.position() + Vec3{0.01f, 0.02f, 0});
            crow.set_position(crow.position() + Vec3{0, 0.01f, 0});
            tree.frame(1.0 / 30.0);
            renderer.draw(world, {.width = SIDE, .height = SIDE}, tree.time());
        }
    };
    move_on();
    expect_alike("glowing", 0.5f);
    make(make_quad({0.2f, 0.3f}, std::make_shared<Material>("features/back_portal/film")),
         {0.7f, 0.9f, 0.3f});
    move_on();
    expect_alike("through a film", 0.6f);

    // What never rests for long does not have the whole room's shadows drawn each time it does.
    int draws = 0;
    for (int rest = 0; rest < 4; ++rest) {
        crow.set_position({0.1f, 0.7f, 0.02f * static_cast<float>(rest)});
        for (int i = 0; i < 60; ++i) {
            tree.frame(1.0 / 30.0);
            const bool changed =
                renderer.renew(world, {.width = SIDE, .height = SIDE}, tree.time());
            if (rest == 3 && !changed)
                draws += world.counts.draw_calls;
        }
    }
    EXPECT_EQ(draws, 0);
}
