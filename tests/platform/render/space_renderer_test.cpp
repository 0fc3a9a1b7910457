/*
 * Draws small scenes into a 64 by 64 window and reads the pixels back to see which colour is
 * where. The fixture holds one window, texture store, renderer and tree; a test adds nodes, calls
 * draw for some frames and asks seen about places in the scene. Many frames let still things be
 * gathered into fewer draw calls, and the tests then change, hide or free things, or replace the
 * renderer, to check that the picture follows.
 */
#include "platform/render/space_renderer.h"

#include <gtest/gtest.h>

#include "platform/device/folders.h"
#include "platform/device/window.h"
#include "platform/render/gl.h"
#include "platform/render/program_cache.h"
#include "platform/render/screen_image.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/model_node.h"
#include "platform/tree/scene_tree.h"

namespace {

constexpr int SIDE = 64;

// Flat coloured boxes before a straight camera: a pixel tells what is where.
class SpaceRendererTest : public testing::Test {
protected:
    void SetUp() override {
        // The window comes first, because the renderer needs its GL context; that is why the
        // renderer is an optional filled in here.
        ASSERT_EQ(window.open("test", {SIDE, SIDE}, true), "");
        renderer.emplace(textures);
        auto& camera = tree.root().make<Camera>("Camera");
        // Eight units over 64 pixels make 8 pixels to a unit, the scale that seen relies on.
        camera.ortho_height = 8.0f;
        camera.set_position({0, 0, 5});
        auto& air = tree.root().make<EnvironmentNode>("Air").environment;
        air.curve = Environment::Curve::LINEAR;
        air.glow = false;
    }

    // Each box gets a mesh and material of its own, so a test can change one without touching its
    // neighbours. At 0.9 wide, boxes one unit apart leave a gap.
    MeshNode& box(Vec3 at, Color color) {
        DrawState flat;
        flat.unshaded = true;
        auto& node = tree.root().make<MeshNode>("Box");
        node.set_mesh(make_box({0.9f, 0.9f, 0.9f}, Material::plain(color, flat)));
        node.set_position(at);
        return node;
    }

    // Sets green and alpha in each four-byte pixel. The picture goes through a file, so that it
    // can be read again after its memory is let go.
    static TextureRef green_leaf() {
        Image leaf(4, 4);
        for (std::size_t i = 0; i < leaf.pixels.size(); i += 4)
            leaf.pixels[i + 1] = leaf.pixels[i + 3] = 255;
        const std::string file = user_path("leaf.png");
        EXPECT_TRUE(save_png(leaf, file));
        return Texture::of_file(file);
    }

    // Steps the tree by a sixtieth of a second before each picture and reads back only the last
    // one; 150 frames are 2.5 seconds.
    Image draw(int frames = 1) {
        for (int i = 0; i < frames; ++i) {
            tree.frame(1.0 / 60.0);
            renderer->draw(SpaceWorld::main(tree), {.width = SIDE, .height = SIDE}, tree.time());
        }
        return read_screen(SIDE, SIDE);
    }

    // Which of red, green and blue is seen at a place; '.' for none.
    static char seen(const Image& image, float x, float y) {
        // Rows count from the top: the place (1, 3) is pixel (40, 8). This holds for a camera that
        // looks straight at the origin with a height of 8.
        const std::uint8_t* p = image.at(static_cast<int>((x / 8 + 0.5f) * SIDE),
                                         static_cast<int>((0.5f - y / 8) * SIDE));
        // A brightest channel below 60 counts as dark. On a tie red wins over green and green over
        // blue, so white would read as 'r'.
        const int most = std::max({p[0], p[1], p[2]});
        return most < 60 ? '.' : most == p[0] ? 'r' : most == p[1] ? 'g' : 'b';
    }

    Window window;
    TextureStore textures;
    std::optional<SpaceRenderer> renderer;
    SceneTree tree;
};

}  // namespace

TEST_F(SpaceRendererTest, GatheredThingsLookTheSameAndLeaveWhenTheyChange) {
    std::vector<MeshNode*> row;
    // Six boxes to a row, at x from -2.5 to 2.5, with the first six above; odd ones are red and
    // even ones blue.
    for (int i = 0; i < 12; ++i)
        row.push_back(&box({static_cast<float>(i % 6) - 2.5f, i < 6 ? 1.0f : -1.0f, 0},
                           i % 2 ? Color{1, 0, 0} : Color{0, 0, 1}));
    row[11]->set_mesh(make_quad({0.9f, 0.9f}, row[11]->mesh()->surfaces[0].material));
    row[11]->set_scale({-1, 1, 1});  // a mirrored sheet shows its front, too
    const Image loose = draw();
    const int loose_draws = SpaceWorld::main(tree).counts.draw_calls;
    const Image gathered = draw(150);
    EXPECT_LT(SpaceWorld::main(tree).counts.draw_calls, loose_draws - 8);
    // Gathering may round differently, so a channel may be off by 2, but no more.
    for (std::size_t i = 0; i < loose.pixels.size(); ++i)
        ASSERT_NEAR(loose.pixels[i], gathered.pixels[i], 2) << i;

    SpaceWorld::main(tree).camera()->set_position({0, 0, 6});
    draw();  // a whole picture, in which nothing is drawn by itself
    const std::size_t held = renderer->gpu_bytes();
    renderer->free_memory();
    EXPECT_LT(renderer->gpu_bytes(), held);

    // One box each is moved, hidden, recoloured and freed after being gathered, while row[4] at x
    // = 1.5 is left alone and must stay blue.
    row[0]->set_position({-2.5f, 3, 0});
    row[1]->set_visible(false);
    row[2]->mesh()->surfaces[0].material->set_color({0, 1, 0});
    row[3]->free_later();
    const Image changed = draw(2);
    EXPECT_EQ(seen(changed, -2.5f, 1), '.');
    EXPECT_EQ(seen(changed, -2.5f, 3), 'b');
    EXPECT_EQ(seen(changed, -1.5f, 1), '.');
    EXPECT_EQ(seen(changed, -0.5f, 1), 'g');
    EXPECT_EQ(seen(changed, 0.5f, 1), '.');
    EXPECT_EQ(seen(changed, 1.5f, 1), 'b');
    // Gathering again must not bring back an old place, colour or freed box.
    const Image settled = draw(150);
    EXPECT_EQ(seen(settled, -2.5f, 3), 'b');
    EXPECT_EQ(seen(settled, -0.5f, 1), 'g');
    EXPECT_EQ(seen(settled, 0.5f, 1), '.');
}

TEST_F(SpaceRendererTest, WhatIsRebuiltOftenShowsItsNewTriangles) {
    MeshNode& growing = box({-1, 0, 0}, {1, 0, 0});
    growing.mesh()->rebuilt_often = true;
    EXPECT_EQ(seen(draw(2), 1, 0), '.');

    Surface& surface = growing.mesh()->surfaces[0];
    // This has to be a copy: the loops below append to the surface, and growing a vector while
    // walking through it breaks the walk.
    const Surface first = surface;
    const auto points = static_cast<std::uint32_t>(first.positions.size());
    for (const Vec3& at : first.positions)
        surface.positions.push_back(at + Vec3{2, 0, 0});
    surface.normals.insert(surface.normals.end(), first.normals.begin(), first.normals.end());
    surface.uvs.insert(surface.uvs.end(), first.uvs.begin(), first.uvs.end());
    // The second box's corners follow the first one's, so each index moves up by the number of
    // points already there.
    for (const std::uint32_t corner : first.indices)
        surface.indices.push_back(points + corner);
    growing.mesh()->changed();
    EXPECT_EQ(seen(draw(), 1, 0), 'r');

    // Going back to fewer triangles checks that none of the longer list are still drawn.
    surface = first;
    growing.mesh()->changed();
    const Image shrunk = draw();
    EXPECT_EQ(seen(shrunk, -1, 0), 'r');
    EXPECT_EQ(seen(shrunk, 1, 0), '.');
}

// An iPhone shows the renderbuffer that is bound, not the framebuffer that was drawn into.
TEST_F(SpaceRendererTest, LeavesTheWindowsOwnBufferBound) {
    // This buffer plays the window's own: it is bound before a picture with 4 samples and must be
    // bound again afterwards.
    const GlRenderbuffer window_buffer = GlRenderbuffer::make();
    glBindRenderbuffer(GL_RENDERBUFFER, window_buffer);
    SpaceWorld::main(tree).quality.samples = 4;
    draw();
    GLint bound = 0;
    glGetIntegerv(GL_RENDERBUFFER_BINDING, &bound);
    EXPECT_EQ(static_cast<GLuint>(bound), window_buffer);
}

TEST_F(SpaceRendererTest, TheFirstPictureIsGatheredAhead) {
    for (int i = 0; i < 12; ++i)
        box({static_cast<float>(i % 6) - 2.5f, i < 6 ? 1.0f : -1.0f, 0}, {1, 0, 0});
    auto& leaves = box({0, 3, 0}, {0, 1, 0});
    SpaceWorld& world = SpaceWorld::main(tree);
    const ScenePicture::Output target{.width = SIDE, .height = SIDE};
    // Preparing is spread over calls and repeated until it says it is done; the limit of 100 keeps
    // a failure from looping forever.
    for (int frame = 0; !renderer->prepare(world, target, 0); ++frame)
        ASSERT_LT(frame, 100);
    // Moving a box after the preparation checks that the first picture uses its present place, not
    // the one it was gathered at.
    leaves.set_position({0, -3, 0});
    const Image first = draw();
    // Thirteen boxes in fewer than ten calls can only come from gathering, and this is the first
    // picture drawn.
    EXPECT_LT(world.counts.draw_calls, 10);
    EXPECT_EQ(seen(first, 2.5f, -1), 'r');
    EXPECT_EQ(seen(first, 0, 3), '.');
    EXPECT_EQ(seen(first, 0, -3), 'g');
}

TEST_F(SpaceRendererTest, AThingThatComesBackFindsItsProgramAndPictureThatWereLetGo) {
    // The cache is opened before anything is drawn, so that programs made for these pictures can
    // be kept in it.
    ProgramCache::open(user_path("cache/programs"), "1.0");
    box({-1, 0, 0}, {1, 0, 0});
    auto& guest = box({1, 0, 0}, WHITE);
    guest.mesh()->surfaces[0].material->set("picture", green_leaf());
    // Blending sets the guest apart from the plain box, so hiding it leaves its way of drawing
    // without a user.
    guest.mesh()->surfaces[0].material->state.blend = Blend::ADD;
    guest.mesh()->changed();
    const Image before = draw();
    EXPECT_EQ(seen(before, 1, 0), 'g');
    guest.set_visible(false);
    SpaceWorld::main(tree).forget_drawn();
    EXPECT_EQ(seen(draw(), 1, 0), '.');
    // With the guest hidden for a whole picture, its texture may go and the bytes must fall.
    // Showing it again has to give the first picture byte for byte.
    const std::size_t held = textures.bytes();
    renderer->free_memory();
    EXPECT_LT(textures.bytes(), held);
    guest.set_visible(true);
    EXPECT_EQ(draw().pixels, before.pixels);
}

TEST_F(SpaceRendererTest, OverlaysLieOnWhatTheyCover) {
    std::vector<MeshNode*> row;
    for (int i = 0; i < 10; ++i)
        row.push_back(&box({static_cast<float>(i % 5) - 2.0f, i < 5 ? 1.0f : -1.0f, 0}, {1, 0, 0}));
    draw(150);  // gathered
    auto green = Material::plain({0, 1, 0}, {.blend = Blend::ALPHA, .unshaded = true});
    // Both boxes are at x = 0, one in each row. The upper one is turned as well as covered, the
    // lower one only covered, so an overlay is tried on a thing that moved and on one that rests.
    row[2]->set_rotation({0.3f, 0.4f, 0});
    row[2]->set_overlay(green);
    row[7]->set_overlay(green);
    for (const int frames : {1, 150}) {
        const Image image = draw(frames);
        EXPECT_EQ(seen(image, 0, 1), 'g') << frames;
        EXPECT_EQ(seen(image, 0, -1), 'g') << frames;
        EXPECT_EQ(seen(image, 1, 1), 'r') << frames;
    }
}

TEST_F(SpaceRendererTest, PicturesOfFilesAreThereAgainAfterALostContext) {
    const TextureRef picture = green_leaf();
    const Image leaf = picture->image();
    box({}, WHITE).mesh()->surfaces[0].material->set("picture", picture);
    EXPECT_EQ(seen(draw(), 0, 0), 'g');

    // A lost context is acted out by forgetting what was drawn and starting a new store and
    // renderer, which know nothing of the old textures. The picture must then come from its file
    // again.
    SpaceWorld::main(tree).forget_drawn();
    TextureStore later;
    renderer.emplace(later);
    EXPECT_EQ(seen(draw(), 0, 0), 'g');
    EXPECT_EQ(picture->image().pixels, leaf.pixels);
}

TEST_F(SpaceRendererTest, SceneryIsOnlyOnTheGpuUntilThatForgetsIt) {
    const ModelRef model = read_model(data_path("assets/generated/room_set/star_pendant_01.glb"));
    auto& star = tree.root().add(make_model(model));
    // Makes the model's diagonal 6 units long, so that it fits into the view of 8 at any turn.
    star.set_scale(Vec3::all(6.0f / model->meshes[0]->bounds().size().length()));
    const auto points = [&] { return model->meshes[0]->surfaces[0].positions.size(); };
    model->meshes[0]->only_drawn = true;
    const Image before = draw();
    // The comma hides the star and draws without it; a different picture proves that the star was
    // seen at all.
    EXPECT_NE(before.pixels, (star.set_visible(false), draw().pixels));
    star.set_visible(true);
    EXPECT_EQ(points(), 0u);

    SpaceWorld::main(tree).forget_drawn();
    TextureStore later;
    renderer.emplace(later);
    // The new renderer has no copy of the mesh and the points were emptied, so they must be
    // fetched again for this picture, and are let go once more after it.
    EXPECT_EQ(draw().pixels, before.pixels);
    EXPECT_EQ(points(), 0u);
    const auto another = make_model(model);
    EXPECT_GT(points(), 0u);  // who builds it may look at them
}

TEST_F(SpaceRendererTest, ShadowsFollowWhatMovesAndForgetWhatLeft) {
    auto& sun = tree.root().make<SunLight>("Sun");
    // The light shines straight along -z, so the post's shadow falls on the wall at the post's own
    // x and y. With no ambient light below, shade reads as '.'.
    sun.look_at({0, 0, -1});
    sun.energy = 3.0f;
    sun.shadow_box = Box{{-4, -4, -1}, {4, 4, 2}};
    tree.root().find<EnvironmentNode>("Air")->environment.ambient_energy = 0.0f;
    auto& wall = tree.root().make<MeshNode>("Wall");
    wall.set_mesh(make_quad({8, 8}, Material::plain({1, 0, 0})));
    auto& post = box({-2, 0, 1}, {0, 1, 0});
    post.mesh()->surfaces[0].material->state.unshaded = false;
    post.set_layers(2);  // throws a shadow though the camera does not see it
    SpaceWorld::main(tree).camera()->layers = 1;

    EXPECT_EQ(seen(draw(90), -2, 0), '.');
    EXPECT_EQ(seen(draw(), 2, 0), 'r');
    // Eight steps of 0.5 take the post from -2 to 2, with a picture at each, so a shadow left
    // behind on the way would show at -2 or 0.
    for (int step = 0; step < 8; ++step) {
        post.set_position({-2.0f + 0.5f * static_cast<float>(step + 1), 0, 1});
        draw();
    }
    const Image moved = draw();
    EXPECT_EQ(seen(moved, -2, 0), 'r');
    EXPECT_EQ(seen(moved, 0, 0), 'r');
    EXPECT_EQ(seen(moved, 2, 0), '.');
    SpaceWorld::main(tree).quality.shadow_size = 512;  // another map must be filled anew
    EXPECT_EQ(seen(draw(), 2, 0), '.');
    EXPECT_EQ(seen(draw(), -2, 0), 'r');
    post.free_later();
    EXPECT_EQ(seen(draw(2), 2, 0), 'r');
}

// Once the eye rests, the still things lose their backs between the shadows and the picture.
TEST_F(SpaceRendererTest, WhatThrewTheLastShadowIsDrawnFirstAlsoWhenTheEyeComesToRest) {
    auto& lamp = tree.root().make<SpotLight>("Lamp");
    lamp.set_position({0, 0, 4});
    lamp.range = 8.0f;
    lamp.shadows = true;
    for (int i = 0; i < 12; ++i)
        box({static_cast<float>(i % 6) - 2.5f, i < 6 ? 1.0f : -1.0f, 0}, {1, 0, 0});
    auto& moving = box({0, 0, 1}, {0, 1, 0});
    moving.mesh()->surfaces[0].material->state.unshaded = false;
    Camera& eye = *SpaceWorld::main(tree).camera();
    eye.ortho_height = 0.0f;
    for (int frame = 0; frame < 240; ++frame) {
        // The eye moves on every twentieth frame and rests for the 19 between, so it comes to rest
        // twelve times in the run.
        if (frame % 20 == 0)
            eye.set_position({0, 0, 5 + 0.01f * static_cast<float>(frame)});
        // The box is 0.9 wide and swings by 0.15, so it covers the middle in each frame. Anything
        // but green there means that it was missing from the picture or drawn wrongly.
        moving.set_position({frame % 2 ? -0.15f : 0.15f, 0, 1});
        EXPECT_EQ(seen(draw(), 0, 0), 'g') << frame;
    }
}
