/*
 * Draws small scenes with only the changed parts renewed and compares them, pixel for pixel, with
 * the same moment drawn from scratch. A test fills the scene through make(), draws many frames
 * until what stands still has settled, changes something and calls expect_alike(), which also
 * limits how much may be drawn again. Other tests count triangles, or the frames in which renew()
 * reports a new picture. They share the fixture's tree, world and renderer, so the order of frames
 * matters: each draw() moves the tree on.
 */
#include <gtest/gtest.h>

#include "platform/device/window.h"
#include "platform/render/frame_renderer.h"
#include "platform/render/screen_image.h"
#include "platform/render/space_renderer.h"
#include "platform/space/mesh_shapes.h"
#include "platform/tree/scene_tree.h"

// A picture that keeps what did not change must be the one that is drawn from scratch.
class PartlyDrawn : public testing::Test {
protected:
    static constexpr int SIDE = 256;

    void SetUp() override {
        ASSERT_EQ(window.open("test", {SIDE, SIDE}, true), "");
        // Made only here because it needs the GL context that open() brings, while members are
        // built before SetUp() runs.
        renderer = std::make_unique<SpaceRenderer>(textures);
        camera.set_position({0, 1.5f, 2.5f});
        camera.look_at({0, 0.8f, 0});
        sun.look_at({0.5f, -1, 0.6f});
        make(make_box({3, 0.1f, 2}, Material::plain({0.9f, 0.8f, 0.7f})), {0, 0.5f, 0});
    }

    MeshNode& make(MeshRef mesh, Vec3 at) {
        auto& node = tree.root().make<MeshNode>("Thing");
        node.set_mesh(std::move(mesh));
        node.set_position(at);
        return node;
    }
    // This draws one more frame, so it moves time on and replaces world.counts. Read other counts
    // before calling it.
    int triangles() {  // of a whole picture
        world.draw_whole = true;
        draw(1);
        world.draw_whole = false;
        return world.counts.triangles;
    }
    void draw(int frames) {
        for (int i = 0; i < frames; ++i) {
            tree.frame(1.0 / 30.0);
            renderer->draw(world, target, tree.time());
        }
    }
    // The partly drawn picture is read before the renew calls draw over it, and the tree is not
    // stepped in between, so both show one moment. Afterwards the renderer goes on from the whole
    // picture: faults of partial drawing cannot add up over several calls. Where that matters,
    // call draw() repeatedly first.
    void expect_alike(const char* what, float most) {
        draw(1);
        EXPECT_LE(world.counts.redrawn, most) << what;
        const Image partly = read_screen(SIDE, SIDE);
        renderer->renew_shadows(world);
        renderer->renew_whole(world, target);
        renderer->show(world, target);
        EXPECT_TRUE(partly.pixels == read_screen(SIDE, SIDE).pixels) << what;
    }

    // Members are destroyed in reverse order, so the renderer and the textures go while the window
    // still exists.
    Window window;
    TextureStore textures;
    std::unique_ptr<SpaceRenderer> renderer;
    SceneTree tree;
    SpaceWorld& world = SpaceWorld::main(tree);
    Camera& camera = tree.root().make<Camera>("Camera");
    SunLight& sun = tree.root().make<SunLight>("Sun");
    const ScenePicture::Output target{.width = SIDE, .height = SIDE};
};

TEST_F(PartlyDrawn, LooksLikeAWholePicture) {
    auto& lamp = tree.root().make<PointLight>("Lamp");
    lamp.set_position({-0.8f, 1.2f, 0});
    lamp.range = 0.4f;
    const MeshRef cube = make_box(Vec3::all(0.12f), Material::plain({0.2f, 0.3f, 0.6f}));
    auto& crow = make(cube, {0.2f, 0.7f, 0});
    auto& cup = make(make_box(Vec3::all(0.1f), Material::plain({1, 1, 1})), {-0.6f, 0.62f, 0.3f});
    auto& toy = make(cube, {0.7f, 0.62f, 0.2f});
    make(make_quad({0.3f, 0.3f}, Material::plain({1, 1, 1, 0.4f}, {.blend = Blend::ALPHA})),
         {0.3f, 0.75f, 0.4f});

    draw(100);  // until all is gathered
    expect_alike("nothing", 0.0f);
    // The first step puts the crow where it already is; the second moves it to 0.16 and the last
    // to -0.08. The early steps may cost a whole picture, the later ones at most half.
    for (int i = 0; i < 8; ++i) {
        crow.set_position({0.2f - 0.04f * static_cast<float>(i), 0.7f, 0});
        expect_alike("moving", i < 3 ? 1.0f : 0.5f);
    }
    // The colour changes inside a material that is already in use, without a call on the node or
    // the mesh, and still has to be noticed.
    cup.mesh()->surfaces[0].material->set_color({1, 0, 0});
    expect_alike("painted", 0.5f);
    toy.set_visible(false);
    expect_alike("hidden", 1.0f);
    // The node is freed later, so the next two frames are both compared.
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
    // Draws six frames without comparing, so that each partial picture rests on the one before.
    // expect_alike() would start from a whole picture each time and hide what adds up.
    const auto move_on = [&] {
        for (int i = 0; i < 6; ++i) {
            sparkle.set_position(sparkle.position() + Vec3{0.01f, 0.02f, 0});
            crow.set_position(crow.position() + Vec3{0, 0.01f, 0});
            draw(1);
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
    // The crow moves once at the start of each rest and then stands for 60 frames. Only the fourth
    // rest is judged: in its frames without a new picture, nothing at all may be drawn.
    for (int rest = 0; rest < 4; ++rest) {
        crow.set_position({0.1f, 0.7f, 0.02f * static_cast<float>(rest)});
        for (int i = 0; i < 60; ++i) {
            tree.frame(1.0 / 30.0);
            const bool changed = renderer->renew(world, target, tree.time());
            if (rest == 3 && !changed)
                draws += world.counts.draw_calls;
        }
    }
    EXPECT_EQ(draws, 0);
}

// Two blocks, each with a joint of its own.
MeshRef two_blocks() {
    const MeshRef figure = make_box(Vec3::all(0.2f), Material::plain({0.2f, 0.3f, 0.6f}));
    Surface& skin = figure->surfaces[0];
    // Both sizes are taken before the loops, because the arrays grow while they are copied.
    const std::size_t half = skin.positions.size(), triangles = skin.indices.size();
    for (std::size_t i = 0; i < half; ++i) {
        skin.positions.push_back(skin.positions[i] + Vec3{0.9f, 0, 0});
        skin.normals.push_back(skin.normals[i]);
        if (!skin.uvs.empty())
            skin.uvs.push_back(skin.uvs[i]);
        if (!skin.colors.empty())
            skin.colors.push_back(skin.colors[i]);
    }
    for (std::size_t i = 0; i < triangles; ++i)
        skin.indices.push_back(skin.indices[i] + static_cast<std::uint32_t>(half));
    for (std::size_t i = 0; i < 2 * half; ++i) {
        // The division gives 0 for the first copy and 1 for the second: with 24 points, point 23
        // follows joint 0 and point 24 joint 1.
        skin.joints.push_back({static_cast<std::uint16_t>(i / half), 0, 0, 0});
        skin.weights.push_back({1, 0, 0, 0});
    }
    figure->changed();
    return figure;
}

TEST_F(PartlyDrawn, LimbsOfAFigureFollowOneByOne) {
    auto bones = std::make_shared<BonePalette>();
    bones->joints.resize(2);
    make(two_blocks(), {-0.45f, 0.8f, 0}).set_bones(bones);
    // The joints are written in place, so each change also raises the palette's revision.
    const auto move_head = [&](float x) {
        bones->joints[1].origin = {x, 0, 0};
        ++bones->revision;
    };

    draw(100);
    move_head(0.1f);
    draw(1);
    EXPECT_GT(world.counts.redrawn, 0.0f);
    EXPECT_LT(world.counts.redrawn, 0.35f) << "the other block has not moved";
    for (int i = 0; i < 20; ++i) {
        move_head(0.1f - 0.02f * static_cast<float>(i));
        expect_alike("moving", 0.6f);
    }

    // Too slow to be seen in one frame, it still arrives.
    int redrawn = 0;
    constexpr int FRAMES = 100;
    // Steps of 0.2 mm add up to about 2 cm. Between 4 and 32 of the 100 frames may draw: none
    // would mean that it stays behind, more that each tiny step is paid for.
    for (int i = 0; i < FRAMES; ++i) {
        move_head(0.0002f * static_cast<float>(i));
        draw(1);
        redrawn += world.counts.redrawn > 0.0f;
    }
    EXPECT_GT(redrawn, 3);
    EXPECT_LT(redrawn, FRAMES / 3);
    expect_alike("creeping", 0.6f);
}

TEST_F(PartlyDrawn, AFigureSeenSmallHasFewerTriangles) {
    const MeshRef figure = two_blocks();
    const std::vector<std::uint32_t>& all = figure->surfaces[0].indices;
    const std::size_t half = all.size() / 2;
    figure->surfaces[0].material->state.faces = Faces::BOTH;  // or its back would not be drawn
    // The coarse version keeps only the first block's indices. It looks different on purpose, and
    // its use shows in the count as half / 3 triangles less.
    figure->coarser = {{.indices = {{all.begin(), all.begin() + half}}, .off_m = 0.02f}};
    auto bones = std::make_shared<BonePalette>();
    bones->joints.resize(2);
    auto& crow = make(figure, {-0.45f, 0.8f, 0});
    crow.set_bones(bones);
    sun.shadows = false;

    draw(100);
    const int whole = triangles(), coarse = whole - static_cast<int>(half) / 3;
    int changes = 0, last = whole;
    for (int i = 0; i < 20; ++i) {
        // The size shrinks in pairs, 1.0, 1.01, 0.92, 0.93, down to 0.29. Growing a little at
        // every second step tests that the choice of version does not flip back near its limit.
        crow.set_scale(1.0f - 0.04f * static_cast<float>(i) + (i % 2 ? 0.05f : 0.0f));
        expect_alike("going", 1.0f);
        changes += std::exchange(last, triangles()) != last;
    }
    EXPECT_EQ(last, coarse);
    EXPECT_EQ(changes, 1) << "it does not go to and fro";
    crow.set_scale(1.0f);
    expect_alike("coming back", 1.0f);
    EXPECT_EQ(triangles(), whole);
}

TEST_F(PartlyDrawn, AFigureNearTheEyeIsDrawnWithoutItsBack) {
    const auto skin = Material::plain({0.2f, 0.3f, 0.6f});
    skin->next_pass = std::make_shared<Material>("materials/crow_ink");
    const MeshRef ball = make_sphere(0.35f, skin, 32, 16);
    Surface& surface = ball->surfaces[0];
    for (const Vec3 point : surface.positions) {
        surface.joints.push_back({0, 1, 0, 0});
        // Points with x below 0 follow joint 0 alone, the others are shared with joint 1, so
        // turning that joint bends the ball instead of moving it whole.
        surface.weights.push_back(point.x < 0 ? Vec4{1, 0, 0, 0} : Vec4{0.5f, 0.5f, 0, 0});
    }
    ball->changed();
    auto bones = std::make_shared<BonePalette>();
    bones->joints.resize(2);
    make(ball, {0, 0.9f, 0}).set_bones(bones);
    sun.shadows = false;
    draw(100);
    for (int i = 1; i <= 4; ++i) {
        bones->joints[1] = Transform(Quat::axis_angle(UP, 0.1f * static_cast<float>(i)), {});
        ++bones->revision;
        draw(2);
    }
    world.draw_whole = true;
    draw(1);
    const int in_front = world.counts.triangles;
    const Image without_back = read_screen(SIDE, SIDE);
    const Vec3 seat = camera.position();
    // One frame from another place and back again: the first picture after the return is expected
    // to include the back, which gives the full count to compare with.
    camera.set_position(seat + Vec3{0.5f, 0, 0});
    draw(1);
    camera.set_position(seat);
    draw(1);
    const int all = world.counts.triangles, ball_twice = 2 * surface.indices.size() / 3;
    // Its own front hides all of the ink line but the rim.
    EXPECT_LT(in_front, all - ball_twice * 3 / 5);
    EXPECT_TRUE(without_back.pixels == read_screen(SIDE, SIDE).pixels);
}

TEST_F(PartlyDrawn, WhatStandsStillIsDrawnWithoutItsBackOnceTheEyeRests) {
    const MeshRef ball = make_sphere(0.12f, Material::plain({0.9f, 0.5f, 0.3f}), 32, 16);
    constexpr int BALLS = 10;
    // Two rows of five, from x -0.5 to 0.5, at z 0.3 and -0.3. The crow later passes between the
    // rows.
    for (int i = 0; i < BALLS; ++i)
        make(ball, {0.25f * static_cast<float>(i % 5) - 0.5f, 0.7f, i < 5 ? 0.3f : -0.3f});
    auto& crow = make(make_box(Vec3::all(0.1f), Material::plain({0.2f, 0.3f, 0.6f})), {0, 0.9f, 0});
    sun.shadows = false;
    draw(150);
    const int rests = triangles();
    camera.set_position(camera.position() + Vec3{0.5f, 0, 0});
    draw(1);
    const int moves = triangles();
    const int balls = BALLS * static_cast<int>(ball->surfaces[0].indices.size()) / 3;
    // At rest more than a third of the balls' triangles have to be left out, compared with the
    // frames just after the eye has moved.
    EXPECT_LT(rests, moves - balls / 3);
    for (int i = 0; i < 12; ++i) {
        crow.set_position({0.05f * static_cast<float>(i) - 0.3f, 0.75f, 0.1f});
        expect_alike("before them", 1.0f);
    }
}

TEST_F(PartlyDrawn, VapourIsDrawnAgainOnlyForWhatIsBehindIt) {
    auto& crow = make(make_box(Vec3::all(0.1f), Material::plain({0.2f, 0.3f, 0.6f})), {});
    make(make_quad({0.4f, 0.4f}, std::make_shared<Material>("features/tea/flower_floor")),
         {-0.6f, 0.8f, 0.3f});
    sun.shadows = false;
    // The vapour hangs at x -0.6 in front. A crow at 0.7 is clear of it and may cost 0.06 of the
    // picture; at -0.7 it is behind the sheet, which then has to be drawn again as well.
    for (const auto& [x, most] : {std::pair(0.7f, 0.06f), std::pair(-0.7f, 0.3f)}) {
        crow.set_position({x, 0.7f, 0});
        draw(100);
        for (int i = 0; i < 8; ++i) {
            crow.set_position({x + 0.01f * static_cast<float>(i), 0.7f, 0});
            expect_alike("moving", i < 2 ? 1.0f : most);
        }
    }
}

// Small as a claw, a joint turns its points, and with them the ink line, farther than at rest.
TEST_F(PartlyDrawn, AnInkLineIsWholeHoweverAFigureBends) {
    const auto skin = Material::plain({0.9f, 0.8f, 0.7f});
    skin->next_pass = std::make_shared<Material>("materials/crow_ink");
    const MeshRef claw = make_sphere(0.01f, skin, 32, 16);
    Surface& surface = claw->surfaces[0];
    for (const Vec3 point : surface.positions) {
        // Across the claw's 0.01 radius the share of joint 1 rises from 0 at x -0.01 over 0.5 in
        // the middle to 1 at 0.01, so the bend is smooth.
        const float share = std::clamp(0.5f + 50.0f * point.x, 0.0f, 1.0f);
        surface.joints.push_back({0, 1, 0, 0});
        surface.weights.push_back({1 - share, share, 0, 0});
    }
    claw->changed();
    auto bones = std::make_shared<BonePalette>();
    bones->joints.resize(2);
    auto& node = make(claw, {0, 0.9f, 0});
    // Brings the radius of 0.01 to 0.4 m, so that offsets measured in the mesh's own units count
    // forty times in the room.
    node.set_scale(40.0f);
    node.set_bones(bones);
    sun.shadows = false;
    draw(100);
    for (int i = 1; i <= 24; ++i) {
        const float angle = 0.1f * static_cast<float>(i);
        bones->joints[1] =
            Transform(Quat::axis_angle(Vec3{1, 1, 1}.normalized(), angle), {0.0f, 0.005f, 0});
        ++bones->revision;
        draw(1);
        expect_alike("bent", 1.0f);
    }
}

// Beside lids and in creases no ink line fills what is finer than the grid that tells what a figure
// hides of itself.
TEST_F(PartlyDrawn, AFigureShowsThroughAFineGapWithoutALine) {
    const auto skin = Material::plain({1, 1, 1}, {.unshaded = true});
    skin->next_pass = std::make_shared<Material>("materials/crow_ink");
    auto figure = std::make_shared<Mesh>();
    Surface& all = figure->surfaces.emplace_back();
    all.material = skin;
    // Adds a sheet to the one surface all three share, so they are parts of a single figure. Its
    // indices are moved up by the points already there.
    const auto add_sheet = [&](float left, float right, float ahead, float paint) {
        const MeshRef sheet = make_sheet(4, 4, [&](Vec2 uv) {
            return Vec3{lerp(left, right, uv.x), 0.02f - 0.04f * uv.y, ahead};
        });
        const Surface& from = sheet->surfaces[0];
        const auto first = static_cast<std::uint32_t>(all.positions.size());
        for (std::size_t i = 0; i < from.positions.size(); ++i) {
            all.positions.push_back(from.positions[i]);
            all.normals.push_back(from.normals[i]);
            all.colors.push_back({paint, paint, paint, 0.0f});
            all.joints.push_back({0, 0, 0, 0});
            all.weights.push_back({1, 0, 0, 0});
        }
        for (const std::uint32_t corner : from.indices)
            all.indices.push_back(first + corner);
    };
    constexpr float GAP_M = 0.0008f;
    // Two dark sheets leave a gap of 0.8 mm, with a bright one 5 mm behind it. Scaled by 20 the
    // gap is 16 mm and the bright sheet 10 cm behind.
    add_sheet(-0.02f, -GAP_M / 2, 0.0f, 0.1f);
    add_sheet(GAP_M / 2, 0.02f, 0.0f, 0.1f);
    add_sheet(-0.01f, 0.01f, -0.005f, 1.0f);
    figure->changed();
    auto bones = std::make_shared<BonePalette>();
    bones->joints.resize(1);
    auto& node = make(figure, {0, 0.9f, 0});
    node.set_scale(20.0f);
    node.set_bones(bones);
    draw(100);
    for (int i = 1; i <= 12; ++i) {
        bones->joints[0].origin.x = 0.0003f * static_cast<float>(i);
        ++bones->revision;
        expect_alike("moved", 1.0f);
    }
}

// A pupil on its eye: both come nearer, and only the eye also moves aside by enough to be seen.
TEST_F(PartlyDrawn, WhatLiesOnALimbComesAlong) {
    const auto plate = [&](float size, Color color, std::uint16_t joint) {
        const MeshRef mesh = make_quad({size, size}, Material::plain(color, {.unshaded = true}));
        Surface& skin = mesh->surfaces[0];
        for (std::size_t i = 0; i < skin.positions.size(); ++i) {
            skin.joints.push_back({joint, 0, 0, 0});
            skin.weights.push_back({1, 0, 0, 0});
        }
        mesh->changed();
        return mesh;
    };
    auto bones = std::make_shared<BonePalette>();
    bones->joints.resize(2);
    const Vec3 at{0, 0.8f, 0}, nearer = (camera.position() - at).normalized();
    make(plate(0.4f, {1, 0.9f, 0.8f}, 0), at).set_bones(bones);
    make(plate(0.2f, {0.1f, 0, 0.1f}, 1), at + Vec3{0, 0, 0.001f}).set_bones(bones);
    draw(100);
    // The pupil lies 1 mm before the eye and both come 5 mm nearer. If only the eye were drawn
    // again, it would cover the pupil's old place, and the middle pixel would turn from dark to
    // the eye's bright red value.
    bones->joints[1].origin = nearer * 0.005f;
    bones->joints[0].origin = nearer * 0.005f + Vec3{0.01f, 0, 0};
    ++bones->revision;
    draw(1);
    EXPECT_LT(*read_screen(SIDE, SIDE).at(SIDE / 2, SIDE / 2), 128) << "the pupil is there";
}

TEST_F(PartlyDrawn, WhatIsNearFollowsItsOwnShape) {
    // A frame, which fills little of its box.
    const MaterialRef blue = Material::plain({0.2f, 0.3f, 0.6f});
    const MeshRef frame = make_box({0.9f, 0.05f, 0.05f}, blue);
    // The bar's points are moved themselves, because all surfaces of the mesh share one node and
    // its position.
    const auto add_bar = [&](Vec3 size, Vec3 at) {
        Surface bar = make_box(size, blue)->surfaces[0];
        for (Vec3& point : bar.positions)
            point += at;
        frame->surfaces.push_back(std::move(bar));
    };
    add_bar({0.9f, 0.05f, 0.05f}, {0, 0.9f, 0});
    add_bar({0.05f, 0.9f, 0.05f}, {-0.45f, 0.45f, 0});
    add_bar({0.05f, 0.9f, 0.05f}, {0.45f, 0.45f, 0});
    frame->changed();
    sun.shadows = false;
    auto& bars = make(frame, {0, 0.7f, 0.8f});
    draw(100);
    for (int i = 0; i < 6; ++i) {
        bars.set_position(bars.position() + Vec3{0.01f, 0, 0});
        // The bounding box of the frame is mostly empty. Once the first two steps are over, the
        // limit of 0.4 holds only if the bars count and not the box.
        expect_alike("without shadows", i < 2 ? 1.0f : 0.4f);
    }
    sun.shadows = true;
    draw(3);
    for (int i = 0; i < 10; ++i) {
        bars.set_position(bars.position() + Vec3{-0.01f, 0.004f, 0});
        expect_alike("with shadows", 1.0f);
    }
}

TEST_F(PartlyDrawn, CloudsDriftBehindTheRoomAndItsGlass) {
    make(make_box({80, 6, 1}, Material::plain({0.3f, 0.6f, 0.3f}, {.unshaded = true})),
         {0, 1, -30});
    auto& cloud =
        make(make_quad({8, 4}, Material::plain({0.9f, 0.9f, 1, 0.7f},
                                               {.blend = Blend::ALPHA, .unshaded = true})),
             {-4, 2, -29});
    auto& crow = make(make_box(Vec3::all(0.2f), Material::plain({0.2f, 0.3f, 0.6f})), {0, 1, 0});
    make(make_quad({0.5f, 0.5f}, Material::plain({1, 1, 1, 0.4f}, {.blend = Blend::ALPHA})),
         {0.4f, 1.2f, 0.3f});
    draw(100);
    // The far cloud and the near crow move in turns, never in the same frame, so each has to come
    // out right while the other rests.
    const auto move_both = [&](const char* what, float most) {
        for (int i = 0; i < 3; ++i) {
            cloud.set_position(cloud.position() + Vec3{1, 0, 0});
            expect_alike(what, most);
            crow.set_position(crow.position() + Vec3{0.05f, 0, 0});
            expect_alike(what, most);
        }
    };
    move_both("apart", 0.5f);
    make(make_quad({0.2f, 0.3f}, std::make_shared<Material>("features/back_portal/film")),
         {0.3f, 1, 0.3f});
    draw(3);
    move_both("through a film", 0.6f);
    auto& curtain = make(make_quad({6, 6}, std::make_shared<Material>("features/back_portal/film")),
                         {0, 1, 0.6f});
    draw(3);
    curtain.set_position({0, 1, 0.61f});
    // The limit is above 1 because counts.redrawn may exceed one full picture here.
    expect_alike("behind a film that fills the view", 2.0f);
    curtain.free_later();
    // The cloud jumps from far behind the room to one metre behind its middle, so it can no longer
    // be treated as distant.
    cloud.set_position({0, 2, -1});
    expect_alike("come near", 1.0f);
    cloud.free_later();
    expect_alike("leaving", 1.0f);
    expect_alike("left", 1.0f);
}

TEST_F(PartlyDrawn, RainFallsOutdoorsWithoutANewPicture) {
    make(make_box({80, 30, 1}, Material::plain({0.1f, 0.2f, 0.3f}, {.unshaded = true})),
         {0, 0, -30});
    make(make_box(Vec3::all(0.4f), Material::plain({0.2f, 0.3f, 0.6f})), {0, 0.9f, 0});
    auto rain = std::make_shared<Material>("materials/shaders/meadow_rain_sheet");
    rain->set("amount", 1.0f);
    rain->set("alpha_k", 1.0f);
    auto& sheet = make(make_quad({60, 30}, rain), {0, 0, -20});
    draw(100);
    const Image wet = read_screen(SIDE, SIDE);
    // New rain has to be shown, so renew() must say so, yet nothing of the kept picture may be
    // drawn again. Hiding the sheet below must cost nothing either.
    for (const float gust : {0.3f, 0.6f}) {
        rain->set("storm_t", gust);
        EXPECT_TRUE(renderer->renew(world, target, tree.time())) << "it has to be shown";
        expect_alike("falling", 0.0f);
    }
    sheet.set_visible(false);
    expect_alike("over", 0.0f);
    const Image dry = read_screen(SIDE, SIDE);
    const auto differ = [&](int x, int y) {
        // Four bytes a pixel, row by row, and only red is compared: pixel (32, 32) begins at byte
        // 32896.
        const auto at = static_cast<std::size_t>((y * SIDE + x) * 4);
        return std::abs(int{wet.pixels[at]} - int{dry.pixels[at]});
    };
    EXPECT_GT(differ(SIDE / 8, SIDE / 8), 20);
    EXPECT_EQ(differ(SIDE / 2, SIDE / 2), 0) << "what stands in the room hides it";
}

TEST_F(PartlyDrawn, WhatMovesSlowlyIsDrawnLessOften) {
    auto& crow =
        make(make_box(Vec3::all(0.12f), Material::plain({0.2f, 0.3f, 0.6f})), {0, 0.7f, 0});
    world.point_px = 2.0f;
    draw(100);
    // The width in metres that one pixel covers at the crow's distance; with it, steps can be
    // given in points, here two pixels each.
    const float pixel_m = world.sight.pixel * distance(crow.position(), camera.position());
    // Pictures in a second of thirty frames, each of which moves it by so many points.
    const auto pictures = [&](SpaceNode& what, float points) {
        int drawn = 0;
        for (int i = 0; i < 30; ++i) {
            what.set_position(what.position() + Vec3{points * world.point_px * pixel_m, 0, 0});
            tree.frame(1.0 / 30.0);
            drawn += renderer->renew(world, target, tree.time());
        }
        return drawn;
    };
    EXPECT_EQ(pictures(crow, 0.0f), 0);
    // At 0.15 points a frame, 30 frames make 4.5 points and about one picture for each. At 0.6 a
    // whole point is passed every second frame, which makes 15, and at 1.5 in every frame.
    EXPECT_NEAR(pictures(crow, 0.15f), 5, 1);
    EXPECT_NEAR(pictures(crow, 0.6f), 15, 1);
    EXPECT_NEAR(pictures(crow, -1.5f), 30, 1);
    EXPECT_NEAR(pictures(camera, 0.003f), 5, 2) << "a camera that comes to rest";
    // Leaves the crow in slow motion, where a picture may be put off. A new colour must not wait
    // with it.
    pictures(crow, 0.1f);
    crow.mesh()->surfaces[0].material->set_color({1, 0, 0});
    tree.frame(1.0 / 30.0);
    EXPECT_TRUE(renderer->renew(world, target, tree.time())) << "another look shows at once";
}

TEST_F(PartlyDrawn, ALampThatCreepsAsksForFewPictures) {
    auto& lamp = tree.root().make<PointLight>("Lamp");
    lamp.set_position({0, 1, 0});
    draw(100);
    int drawn = 0;
    for (int i = 0; i < 30; ++i) {
        // Thirty steps of a thousandth make the lamp about 3 percent brighter, and some three
        // pictures are enough for that. The jump of a tenth below has to show in the next frame.
        lamp.energy *= 1.001f;
        tree.frame(1.0 / 30.0);
        drawn += renderer->renew(world, target, tree.time());
    }
    EXPECT_NEAR(drawn, 3, 1);
    lamp.energy *= 1.1f;
    tree.frame(1.0 / 30.0);
    EXPECT_TRUE(renderer->renew(world, target, tree.time()));
}

TEST_F(PartlyDrawn, ATouchIsAnsweredInTheNextFrame) {
    auto& cup = make(make_box(Vec3::all(0.1f), Material::plain({1, 1, 1})), {0, 0.7f, 0});
    tree.resize({SIDE / 2, SIDE / 2}, {SIDE, SIDE});
    FrameRenderer app;
    const auto shown = [&](int frames) {
        int count = 0;
        for (int i = 0; i < frames; ++i) {
            // Steps this small allow at most 6 pictures in 12 frames. After a touch each of the 12
            // frames has to be drawn, though the cup moves no faster.
            cup.set_position(cup.position() + Vec3{0.004f, 0, 0});  // less than a pixel
            tree.frame(1.0 / 30.0);
            count += app.draw(tree, {SIDE, SIDE}, false);
        }
        return count;
    };
    shown(30);
    EXPECT_LE(shown(12), 6);
    InputEvent touch{.pressed = true};
    tree.dispatch(touch);
    EXPECT_EQ(shown(12), 12);
}

TEST_F(PartlyDrawn, ShadowsMeetUnderALowSun) {
    sun.look_at({0.9f, -0.25f, 0.3f});
    make(make_box({0.06f, 0.4f, 0.5f}, Material::plain({0.5f, 0.7f, 0.4f})), {-0.7f, 0.75f, -0.2f});
    auto& crow =
        make(make_box(Vec3::all(0.12f), Material::plain({0.2f, 0.3f, 0.6f})), {-1, 0.9f, 0});
    draw(100);
    for (int i = 0; i < 40; ++i) {
        // The light runs towards positive x, so the crow at -1 casts onto the block at -0.7. As it
        // rises from 0.7 to 1.09 their long shadows run into each other.
        crow.set_position(
            {-1, 0.7f + 0.01f * static_cast<float>(i), 0.2f - 0.012f * static_cast<float>(i)});
        expect_alike("moving", 1.0f);
    }
}

TEST_F(PartlyDrawn, WhatStoodStillThrowsItsNewShape) {
    const auto page = [](float high) {
        return make_box({0.4f, high, 0.02f}, Material::plain({0.9f, 0.5f, 0.4f}));
    };
    auto& book = make(page(0.1f), {0, 0.7f, 0});
    draw(100);
    for (const float high : {0.3f, 0.6f, 0.2f, 0.5f, 0.1f}) {
        // The mesh object stays the same and only its content is exchanged, so the new shape is
        // known by changed() and not by another pointer. The heights go up and down, as a shadow
        // must shrink as well as grow.
        book.mesh()->surfaces = page(high)->surfaces;
        book.mesh()->changed();
        expect_alike("another shape", 1.0f);
    }
    book.set_mesh(make_sphere(0.2f, Material::plain({0.9f, 0.5f, 0.4f})));
    expect_alike("another mesh", 1.0f);
}

TEST_F(PartlyDrawn, WhatComesToRestLeavesOtherStillShadowsAsTheyAre) {
    constexpr int RESTS = 100;  // frames, also for what has just moved
    const MeshRef ball = make_sphere(0.3f, Material::plain({0.9f, 0.5f, 0.3f}), 32, 16);
    // Never in the picture, the ball serves as an alarm: whoever draws all still shadows again
    // also draws its many triangles.
    make(ball, {0, 0.8f, 4});  // behind the eye, in the same light
    auto& pot = make(make_box(Vec3::all(0.2f), Material::plain({0.5f, 0.7f, 0.4f})), {0, 0.7f, 0});
    auto& crow = make(make_box(Vec3::all(0.1f), Material::plain({0.2f, 0.3f, 0.6f})), {-1, 1, 0});
    draw(100);
    int most = 0;
    const auto settle = [&](const char* what) {
        for (int frame = 0; frame < RESTS; ++frame) {
            crow.set_position({0.004f * static_cast<float>(frame) - 0.8f, 1, 0.1f});
            draw(1);
            // Taken before expect_alike(), which renews all shadows on purpose and would spoil the
            // maximum.
            most = std::max(most, world.counts.triangles);
        }
        expect_alike(what, 1.0f);
    };
    pot.set_position({0.5f, 0.7f, 0});
    settle("moved");
    pot.set_visible(false);
    settle("hidden");
    pot.set_visible(true);
    settle("shown");
    EXPECT_LT(most, static_cast<int>(ball->surfaces[0].indices.size()) / 3);
}

TEST_F(PartlyDrawn, OfAClothInTheWindOnlyWhatChangesIsDrawnAndCast) {
    constexpr float STRAYS_M = 0.1f;
    const MeshRef linen = make_sheet(
        40, 40, [](Vec2 uv) { return Vec3{1.6f * uv.x - 1.2f, 0.9f * (1.0f - uv.y), 0.0f}; },
        std::make_shared<Material>("features/window_fx/curtain_cloth"));
    linen->shape_names = {"Close"};
    // The first entry of shapes belongs to the first of shape_names. At full strength it shifts
    // every point 0.4 aside, at 0.5 by 0.2.
    ShapeOffsets& aside = linen->surfaces[0].shapes.emplace_back();
    aside.positions.assign(linen->surfaces[0].positions.size(), {0.4f, 0.0f, 0.0f});
    linen->changed();
    auto& cloth = make(linen, {0, 0.56f, -0.3f});
    cloth.set_instance("wind", 1.0f);
    cloth.set_bounds(linen->bounds().grown(0.5f), STRAYS_M);
    auto& crow = make(make_box(Vec3::all(0.1f), Material::plain({0.2f, 0.3f, 0.6f})), {});
    for (const float closed : {1.0f, 0.5f}) {
        cloth.set_shape("Close", closed);
        draw(100);
        const int whole = triangles();
        int least = whole;
        for (int i = 0; i < 12; ++i) {
            crow.set_position({0.04f * static_cast<float>(i) - 0.2f, 0.75f, -0.1f});
            expect_alike("before it", 1.0f);
            least = std::min(least, world.counts.triangles);
        }
        // Even the cheapest of the 12 frames shows the saving: with 3000 triangles for the whole
        // picture, it has to stay below 2000.
        EXPECT_LT(3 * least, 2 * whole);
    }
}

// No light comes straight to such a place, but the soft edge of the ledge's shadow lights it.
TEST_F(PartlyDrawn, AShadowFallsIntoTheHalfLightBehindALedge) {
    sun.look_at({0.95f, -0.25f, 0});
    sun.size_deg = 5.0f;
    const MaterialRef white = Material::plain({0.9f, 0.9f, 0.9f});
    make(make_box({0.6f, 0.3f, 1}, white), {0, 0.7f, 0});
    // This lip reaches to 1.011, which is 0.161 above the ledge. With light that falls 0.25 on
    // 0.95, its shadow is about 0.61 long and covers the rest of the ledge's top.
    make(make_box({0.02f, 0.162f, 1}, white), {-0.29f, 0.93f, 0});
    // Its lower edge at 1.0 is just above the line of the lip's shadow, so the cup takes light
    // from the soft edge, which the sun's size of 5 degrees makes wide.
    auto& cup = make(make_box({0.03f, 0.1f, 0.2f}, white), {-0.2f, 1.05f, 0});
    draw(100);
    for (int i = 0; i < 8; ++i) {
        cup.set_position({-0.2f, 1.05f, 0.02f * static_cast<float>(i)});
        expect_alike("moving", 1.0f);
    }
}
