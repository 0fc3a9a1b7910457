/*
 * Builds the scenes that the gallery draws, one builder for each entry in STAGES, which joins it
 * to a name, a caption and sometimes a frame count. A builder gets the root of a tree, hangs
 * light, things and a camera below it and returns; what moves afterwards does so as the tree's
 * frames run. All but lamps start from table or room, then place things with show, model or crow
 * and aim with look. Nothing is taken over from the stage before, so a builder has to bring its
 * own light and camera.
 */
#include "gallery/stages.h"

#include "features/crow_anim/crow_materials.h"
#include "features/window/curtain_wind.h"
#include "platform/base/numbers.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/space_view.h"
#include "platform/figure/skeleton.h"
#include "platform/space/batch_node.h"
#include "platform/space/decal.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/model_library.h"
#include "platform/space/model_node.h"
#include "platform/space/particles.h"
#include "room/room_arrangement.h"
#include "room/room_furniture.h"
#include "sky/atmosphere.h"
#include "sky/lighting_rig.h"
#include "sky/outside_vista.h"

namespace {

const Color CREAM = Color::hex(0xF1E4CC), CLAY = Color::hex(0xC8674A), SAGE = Color::hex(0x8FA583),
            BLUE = Color::hex(0x6F8FA8), WOOD = Color::hex(0xB99A7C);

// The camera hangs below the root it is given. own_world relies on this to give its inner view a
// camera apart from the main one.
Camera& look(Node& root, Vec3 from, Vec3 at, float fov_deg = 34.0f) {
    auto& camera = root.make<Camera>("Camera");
    camera.set_transform(Transform::looking_at(from, at));
    camera.fov_deg = fov_deg;
    return camera;
}

// Hands back the node, so that a stage can still turn it or change its layers. The tree owns it,
// and the reference holds only as long as the node stays there.
MeshNode& show(Node& root, MeshRef mesh, Vec3 at) {
    auto& node = root.make<MeshNode>("Thing");
    node.set_mesh(std::move(mesh));
    node.set_position(at);
    return node;
}

// The path is taken below assets/generated/. The made node is used unchecked, even for a file that
// does not exist, as the stage broken shows.
SpaceNode& model(Node& root, const char* path, Vec3 at = {}, float yaw_deg = 0.0f,
                 float scale = 1.0f) {
    auto& made = root.add(make_model(std::string("assets/generated/") + path));
    made.set_position(at);
    made.set_scale(scale);
    made.set_yaw(radians(yaw_deg));
    return made;
}

// A table in evening light, as most stages want it.
SunLight& table(Node& root, float height = 0.0f) {
    auto& sun = root.make<SunLight>("Sun");
    sun.set_transform(Transform::looking_at({}, {0.45f, -0.55f, 0.55f}));
    sun.color = Color{1.0f, 0.7f, 0.34f}.to_srgb();
    sun.energy = 1.18f;
    // Reaches 0.9 to each side and from 0.05 below the table to 0.8 above it, though the table
    // itself is wider. A stage that puts things farther out or higher has to widen it.
    sun.shadow_box = Box{{-0.9f, height - 0.05f, -0.9f}, {0.9f, height + 0.8f, 0.9f}};
    show(root, make_plane({3.0f, 2.4f}, Material::plain(WOOD), 8), {0, height, 0});
    // particles looks this node up by its name to turn the evening into night, so a new name has
    // to be changed there too.
    auto& air = root.make<EnvironmentNode>("Environment");
    air.environment.background = CREAM;
    air.environment.window_at = {0, height + 0.8f, -1.0f};
    return sun;
}

// An empty change must be skipped, since calling an empty std::function throws.
MaterialRef plain(Color color, const std::function<void(Material&)>& change = {}) {
    MaterialRef material = Material::plain(color);
    if (change)
        change(*material);
    return material;
}

// The game's own room.
void room(Node& root, std::string_view weather) {
    // Put together outside the tree and added as the last step, so that the room enters it whole,
    // with its lights, outside, furniture and curtain wind beside each other.
    auto world = std::make_unique<SpaceNode>("Room");
    world->add(std::make_unique<LightingRig>());
    auto& outside = world->add(std::make_unique<OutsideVista>());
    outside.build();
    // Comes after build, so that the weather is set on a vista that already stands.
    outside.set_weather(weather, true);
    world->add(std::make_unique<Atmosphere>());
    furnish(*world, RoomArrangement::read());
    world->add(std::make_unique<CurtainWind>());
    root.add(std::move(world));
}

// Place, size and turn go on an anchor above the figure, which leaves the figure's own transform
// as the model brings it.
SpaceNode& crow(Node& root, Vec3 at, float yaw_deg) {
    auto& anchor = root.make<SpaceNode>("CrowAnchor");
    anchor.set_position(at);
    anchor.set_scale(0.6f);
    anchor.set_yaw(radians(yaw_deg));
    auto& body = anchor.add(make_figure(models().get("assets/generated/crow")));
    CrowMaterials::shared().wear(body);
    // The model carries several sets of eyes at once, and these six are hidden to leave the
    // ordinary ones. A further set in the model needs its pattern here, or it shows on top of
    // them.
    for (const char* other_eyes :
         {"eye_smile*", "eye_closed*", "eye_comfy*", "eye_star*", "eye_water*", "eye_blush*"}) {
        for (Node* eye : body.find_all_below(other_eyes))
            eye->set_visible(false);
    }
    return anchor;
}

// Shared by the golden and the night room, so that the two pictures differ by weather and not by
// where one sits.
constexpr Vec3 SEAT{0, 1.46f, 1.8f}, SEAT_LOOK{0, 1.17f, 0.237f};

void room_golden(Node& root) {
    room(root, "Sunset");
    crow(root, {0, 0.7062f, 0.235f}, 14);
    look(root, SEAT, SEAT_LOOK, 50);
}

void room_night(Node& root) {
    room(root, "Night");
    crow(root, {0, 0.7062f, 0.235f}, 14);
    look(root, SEAT, SEAT_LOOK, 50);
}

void figure(Node& root) {
    table(root);
    crow(root, {0, 0, 0}, 25);
    look(root, {0.05f, 0.22f, 0.6f}, {0, 0.11f, 0}, 30);
}

// The order of the row is the order of the caption in STAGES, five behind and four in front;
// change both together. The loop's 9 has to match the length of the row.
void materials(Node& root) {
    table(root);
    const MaterialRef row[] = {
        plain(CLAY),
        plain(BLUE, [](Material& m) { m.set("specular", 0.6f); }),
        plain(BLUE, [](Material& m) { m.set("specular", 0.6f), m.set("roughness", 0.2f); }),
        plain(SAGE, [](Material& m) { m.set("back_light", 0.7f), m.state.faces = Faces::BOTH; }),
        plain(Color::hex(0xFFC968),
              [](Material& m) {
                  m.set("emission", Color::hex(0xFFC968)), m.set("emission_energy", 1.6f);
              }),
        plain(CLAY, [](Material& m) { m.state.unshaded = true; }),
        plain(BLUE.with_alpha(0.4f), [](Material& m) { m.state.blend = Blend::ALPHA; }),
        plain(CLAY, [](Material& m) { m.state.blend = Blend::ADD; }),
        plain(SAGE, [](Material& m) { m.state.blend = Blend::MULTIPLY, m.state.unshaded = true; }),
    };
    // Ball 0 stands at x -0.44 and ball 4 at 0.44, both at the back; ball 5 begins the front row
    // at -0.44 again. The height equals the radius, so they rest on the table.
    for (int i = 0; i < 9; ++i)
        show(root, make_sphere(0.09f, row[i], 32, 16),
             {(i % 5 - 2.0f) * 0.22f, 0.09f, i < 5 ? -0.15f : 0.12f});
    look(root, {0, 0.6f, 1.2f}, {0, 0.06f, 0});
}

void toon(Node& root) {
    table(root);
    // The first look is the one to compare with. The second hardens the band, the third raises the
    // rim, the fourth keeps that rim but sets rim_lit to 0, and the fifth adds gloss with another
    // program.
    struct {
        float band_soft, rim, rim_lit, spec;
        const char* program;
    } const looks[] = {{0.22f, 0.06f, 1.0f, 0.0f, "materials/shaders/toon"},
                       {0.02f, 0.06f, 1.0f, 0.0f, "materials/shaders/toon"},
                       {0.22f, 0.9f, 1.0f, 0.0f, "materials/shaders/toon"},
                       {0.22f, 0.9f, 0.0f, 0.0f, "materials/shaders/toon"},
                       {0.22f, 0.06f, 1.0f, 0.6f, "materials/shaders/toon_double"}};
    for (int i = 0; i < 5; ++i) {
        // One material for each ball, as the values differ; a shared one would show the last look
        // on all five.
        auto material = std::make_shared<Material>(looks[i].program);
        material->set("lit_color", CLAY);
        // Darker and warmer than the lit colour: red loses 18%, green 23% and blue 30%.
        material->set("shade_color", Color{CLAY.r * 0.82f, CLAY.g * 0.77f, CLAY.b * 0.70f});
        material->set("band_soft", looks[i].band_soft);
        material->set("rim_strength", looks[i].rim);
        material->set("rim_lit", looks[i].rim_lit);
        material->set("spec_strength", looks[i].spec);
        show(root, make_sphere(0.09f, material),
             {(static_cast<float>(i) - 2.0f) * 0.21f, 0.09f, 0});
    }
    look(root, {0, 0.5f, 0.95f}, {0, 0.08f, 0});
}

void shadows(Node& root) {
    table(root);
    // The bars are 0.5 tall and set at 0.25, so their feet touch the table. That gives one shadow
    // both a near and a far end to judge.
    for (int i = 0; i < 5; ++i)  // soft far from the ground, crisp at the foot
        show(root, make_box({0.015f, 0.5f, 0.015f}, plain(CREAM)),
             {-0.4f + 0.12f * static_cast<float>(i), 0.25f, -0.2f});
    show(root, make_torus(0.12f, 0.03f, plain(SAGE)), {0.3f, 0.2f, 0})
        .set_rotation({1.2f, 0, 0.3f});
    model(root, "props/plant.glb", {0.05f, 0, 0.12f});
    look(root, {0.2f, 0.75f, 1.1f}, {0.05f, 0.08f, 0.08f});
}

// Does without table, whose sun would drown the two lamps, and therefore makes its own night
// environment and ground.
void lamps(Node& root) {
    auto& air = root.make<EnvironmentNode>("Environment");
    air.environment.painted = PaintedLight::night();
    show(root, make_plane({3.0f, 2.4f}, plain(CREAM), 8), {});
    auto& point = root.make<PointLight>("Point");
    point.set_position({-0.4f, 0.25f, 0.1f});
    point.color = Color::hex(0xFFB25C);
    point.range = 0.8f;
    point.layers = 1;
    auto& spot = root.make<SpotLight>("Spot");
    spot.set_transform(Transform::looking_at({0.45f, 0.9f, 0.3f}, {0.3f, 0, 0}));
    spot.color = Color::hex(0xFFE2B4);
    spot.energy = 2.0f;
    spot.angle_deg = 20.0f;
    spot.range = 2.2f;
    spot.shadows = true;
    // The first two balls stand 0.15 to either side of the point light, equally far from it and
    // well inside its range of 0.8. The difference between them thus comes from the layer alone.
    // The other two stand on both sides of the spot's aim at 0.3.
    for (const float x : {-0.55f, -0.25f, 0.22f, 0.4f}) {
        auto& ball = show(root, make_sphere(0.06f, plain(CLAY)), {x, 0.06f, 0});
        if (x < -0.5f)  // the lamp beside it does not reach this one
            ball.set_layers(2);
    }
    look(root, {0, 0.6f, 1.2f}, {0, 0.03f, 0});
}

void blend_shapes(Node& root) {
    table(root);
    float x = -0.42f;
    for (const char* shape : {"", "Sit", "Squash"}) {
        auto& bag = model(root, "room_set/beanbag_01.glb", {x, 0, 0});
        // The shape is set on each mesh node below the model, since the node that model returns is
        // only the top of it.
        bag.visit([&](Node& node) {
            if (auto* mesh = as<MeshNode>(&node))
                mesh->set_shape(shape, 1.0f);
        });
        x += 0.42f;
    }
    look(root, {0, 0.7f, 1.4f}, {0, 0.1f, 0});
}

void batches(Node& root) {
    table(root);
    auto& batch = root.make<BatchNode>("Petals");
    auto petal = make_disc(
        0.012f, plain(Color::hex(0xF3B7B0), [](Material& m) { m.state.faces = Faces::BOTH; }), 7);
    batch.set_mesh(petal);
    // A fixed seed, so that two runs of the same build scatter the petals alike and pictures can
    // be compared.
    Random random(5);
    for (int i = 0; i < 900; ++i) {
        // The root spreads the petals evenly over the disc: without it they would crowd in the
        // middle. A draw of 0.25 lands at 0.25, half the radius, and a quarter of the disc's area
        // lies within that.
        const float angle = random.range(0, TAU), away = 0.5f * std::sqrt(random.unit());
        batch.write().push_back({Transform(Quat::from_euler({random.range(-0.6f, 0.6f), angle, 0}),
                                           {std::sin(angle) * away, 0.006f + 0.05f * random.unit(),
                                            std::cos(angle) * away},
                                           {1.0f, 1.0f, random.range(1.0f, 1.8f)}),
                                 {1, 1, 1, 1}});
    }
    // Fewer than were written, on purpose: the picture shows that the count and not the length of
    // the list decides how many are drawn.
    batch.set_count(600);
    look(root, {0, 0.55f, 1.0f}, {0, 0, 0});
}

void particles(Node& root) {
    // Down from 1.18, so that the sun does not outshine the particles.
    table(root).energy = 0.2f;
    root.find<EnvironmentNode>("Environment")->environment.painted = PaintedLight::night();
    root.find<EnvironmentNode>("Environment")->environment.background = Color::hex(0x24304A);
    ParticleLook dust;
    dust.count = 60;
    dust.box = {0.9f, 0.4f, 0.4f};
    dust.turbulence = 0.05f;
    dust.size_from = 0.006f, dust.size_to = 0.016f;
    // Starts and ends at alpha 0, so that a grain neither pops up nor vanishes at a blow.
    dust.color_over_life = {
        {0, WHITE.with_alpha(0)}, {0.3f, Color::hex(0xFFF0C8, 0.9f)}, {1, WHITE.with_alpha(0)}};
    dust.before_s = 3.0f;
    root.make<Particles>("Dust", dust).set_position({0, 0.25f, 0});
    ParticleLook burst;
    burst.count = 40;
    burst.once = true;
    // The stage has 16 frames, which is 15 steps of 1/30 s. The picture is thus taken about 0.5 s
    // in, a third of the way through this life; a shorter life or more frames could leave nothing
    // to see.
    burst.life_s = 1.5f;
    burst.spread_deg = 50;
    burst.speed_from = 0.5f, burst.speed_to = 1.0f;
    burst.gravity = {0, -1.6f, 0};
    burst.size_from = 0.02f, burst.size_to = 0.035f;
    burst.size_over_life = {{0, 1.0f}, {1, 0.2f}};
    burst.color_over_life = {{0, Color::hex(0xFFD070)}, {1, Color::hex(0xE86A4A, 0.0f)}};
    root.make<Particles>("Burst", burst).set_position({0.3f, 0.03f, 0});
    look(root, {0, 0.4f, 1.1f}, {0, 0.18f, 0});
}

TextureRef spots(int size) {
    Image image(size, size);
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) {
            // Takes the middle of each pixel to a square from -1 to 1: at size 64 the first column
            // lies at -0.984 and the last at 0.984, so the spot is centred.
            const Vec2 p = Vec2{static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f} *
                               (2.0f / static_cast<float>(size)) -
                           Vec2{1, 1};
            // Alpha is 0.6 in the middle, or 153 of 255, rises to full at 0.75 and falls from 0.8
            // to nothing at 1. The corners stay clear. The pixels are white, so the decal's colour
            // alone tints the spot.
            const float ring = smoothstep(1.0f, 0.8f, p.length()) *
                               (0.6f + 0.4f * smoothstep(0.5f, 0.75f, p.length()));
            const std::uint8_t pixel[4] = {255, 255, 255, static_cast<std::uint8_t>(ring * 255.0f)};
            std::copy_n(pixel, 4, image.at(x, y));
        }
    }
    return std::make_shared<Texture>(std::move(image), TextureOptions{true, true, true, false});
}

void decals(Node& root) {
    table(root);
    model(root, "room_set/book_pair_01.glb", {0.05f, 0, 0}, 20);
    const auto add = [&](Vec3 at, Color color, Blend blend) {
        // The box is 0.2 high and set at 0.04, so it reaches through the table's surface as well
        // as up the books, and the spot falls on both.
        auto& decal = root.make<Decal>("Decal", Vec3{0.24f, 0.2f, 0.24f}, blend);
        decal.set_position(at);
        decal.set_picture(spots(64));
        decal.set_color(color);
    };
    add({-0.1f, 0.04f, 0.05f}, Color::hex(0x5A3420, 0.8f), Blend::ALPHA);
    add({0.2f, 0.04f, 0.12f}, Color::hex(0xFFC060, 0.9f), Blend::ADD);
    look(root, {0, 0.6f, 0.8f}, {0.02f, 0.02f, 0.02f});
}

void own_world(Node& root) {
    table(root);
    model(root, "props/plant.glb", {-0.2f, 0, 0});
    look(root, {0, 0.3f, 0.9f}, {0, 0.1f, 0});
    root.make<CanvasStage>("CanvasStage");
    // Sun, teapot and camera go below the view and not below root, which keeps them out of the
    // world with the plant. At 330, 60 and 260 wide and high, the card ends at 590, 320, inside
    // the picture.
    auto& view = root.make<CanvasLayer>("Screen").make<SpaceView>("Card");
    view.set_position({330, 60});
    view.set_size({260, 260});
    view.make<SunLight>("Sun").set_transform(Transform::looking_at({}, {-0.5f, -0.6f, -0.6f}));
    model(view, "props/teapot_01.glb", {}, 30);
    look(view, {0, 0.22f, 0.55f}, {0, 0.07f, 0}, 26);
}

void rebuilt(Node& root) {
    table(root);
    // Shared by the node and the timer, which refills the same mesh instead of making a new one.
    // It starts without points, so the stage needs some frames before there is a ribbon.
    auto mesh = std::make_shared<Mesh>();
    mesh->rebuilt_often = true;
    mesh->surfaces.resize(1);
    mesh->surfaces[0].material = plain(CLAY, [](Material& m) { m.state.faces = Faces::BOTH; });
    auto& ribbon = show(root, mesh, {});
    // Shorter than the gallery's frame of 1/30 s, so the ribbon is due again at every frame.
    ribbon.every(0.01, [&ribbon, mesh] {
        const auto time = static_cast<float>(ribbon.tree()->time());
        Surface& s = mesh->surfaces[0];
        // Only points and indices are emptied; the material set above stays on the surface.
        s.positions.clear(), s.indices.clear();
        // 61 pairs of points, 0.05 apart from top to bottom, wind around a line from x -0.5 to
        // 0.5. The time shifts the turn, so the wave travels.
        for (std::uint32_t i = 0; i <= 60; ++i) {
            const float t = static_cast<float>(i) / 60.0f, turn = t * 9.0f + time * 4.0f;
            const Vec3 at{t - 0.5f, 0.2f + 0.08f * std::sin(turn), 0.08f * std::cos(turn)};
            s.positions.push_back(at + Vec3{0, 0.025f, 0}),
                s.positions.push_back(at - Vec3{0, 0.025f, 0});
            // The first pair has none before it to join, and i * 2 - 2 would wrap below zero. Pair
            // 1 joins points 0 to 3 in two triangles, pair 2 joins 2 to 5.
            if (i)
                for (const std::uint32_t k : {0u, 1u, 2u, 2u, 1u, 3u})
                    s.indices.push_back(i * 2 - 2 + k);
        }
        // Needs the finished points and indices, and changed comes after it, so that the mesh is
        // reported only when whole.
        s.make_normals();
        mesh->changed();
    });
    look(root, {0, 0.45f, 1.1f}, {0, 0.15f, 0});
}

void passes(Node& root) {
    table(root);
    auto& plain_pot = model(root, "props/teapot_01.glb", {-0.4f, 0, 0}, 20);
    auto& glowing = model(root, "props/teapot_01.glb", {0, 0, 0}, 20);
    auto& fading = model(root, "props/teapot_01.glb", {0.4f, 0, 0}, 20);
    auto ink = std::make_shared<Material>("materials/crow_ink");
    ink->set("width", 0.003f);
    auto glow = plain(Color::hex(0xFFB040),
                      [](Material& m) { m.state.blend = Blend::ADD, m.state.unshaded = true; });
    // Reaches all mesh nodes below a pot, so that an overlay or a fade covers it whole and not
    // just one part.
    const auto each = [](Node& below, const auto& call) {
        below.visit([&](Node& node) {
            if (auto* mesh = as<MeshNode>(&node))
                call(*mesh);
        });
    };
    each(plain_pot, [&](MeshNode& m) { m.set_overlay(ink); });
    each(glowing, [&](MeshNode& m) { m.set_overlay(glow); });
    each(fading, [&](MeshNode& m) { m.set_transparency(0.6f); });
    look(root, {0, 0.5f, 1.3f}, {0, 0.06f, 0});
}

void scene_copy(Node& root) {
    table(root);
    model(root, "props/tin_box_01.glb", {0, 0, -0.2f});
    model(root, "props/vase_wildflowers_01.glb", {-0.25f, 0, -0.15f});
    // Stands in front of the tin and the vase as the camera sees them, so that the glass has
    // something to bend.
    show(root,
         make_sphere(0.13f, std::make_shared<Material>("materials/shaders/glass_ball"), 48, 24),
         {-0.12f, 0.13f, 0.12f});
    auto pool = std::make_shared<Material>("materials/shaders/mist");
    // From 0.005 to 0.075 above the table, around the feet of the tin and the vase: the mist needs
    // things standing in it to show that it knows their depth.
    show(root, make_box({1.2f, 0.07f, 0.5f}, pool), {0.2f, 0.04f, -0.1f});
    look(root, {0, 0.4f, 1.0f}, {0, 0.1f, 0});
}

// Both names must go on pointing at nothing. The green ball stands where the model would be and
// shows that the rest of the stage is still drawn.
void broken(Node& root) {
    table(root);
    show(root, make_sphere(0.1f, std::make_shared<Material>("materials/no_such_program")),
         {-0.15f, 0.1f, 0});
    model(root, "props/no_such_model.glb", {0.15f, 0, 0});
    show(root, make_sphere(0.1f, plain(SAGE)), {0.15f, 0.1f, 0});
    look(root, {0, 0.4f, 1.0f}, {0, 0.08f, 0});
}

// Film and painted share room, camera and glow, so that the curve alone tells them apart.
void grade(Node& root, Environment::Curve curve) {
    room(root, "Sunset");
    look(root, {0.2f, 1.25f, 1.0f}, {0.1f, 1.05f, -0.7f}, 40);
    auto& last = root.make<EnvironmentNode>("Grade");
    last.environment.curve = curve;
    last.environment.glow_intensity = 0.5f;
}

// The order here is the order on the contact sheet. A name also becomes a file name, so two alike
// would overwrite each other's picture. An entry without a number takes the default of
// GalleryStage; what needs time to settle or move asks for more.
constexpr GalleryStage STAGES[] = {
    {"room_golden", "the whole room, gathered into few draws", room_golden, 120},
    {"room_night", "lamps, moon and glow", room_night, 4},
    {"figure", "skinned, in three painted steps, with its ink line", figure},
    {"materials", "plain, gloss, polish, lit through, glow; unshaded, alpha, add, multiply",
     materials},
    {"toon", "soft band, hard band, rim in the sun, rim all round, gloss", toon},
    {"shadows", "crisp at the foot, soft from afar", shadows},
    {"lamps", "a point light that spares one layer; a spot with shadows", lamps},
    {"blend_shapes", "as it is, sat on, squashed", blend_shapes},
    {"batches", "600 of 900 petals in one draw", batches},
    {"particles", "dust in the air and a burst", particles, 16},
    {"decals", "a stain and a pool of light over books and table", decals},
    {"own_world", "a clear view of another world, on the screen", own_world},
    {"rebuilt", "a ribbon made anew each frame", rebuilt, 10},
    {"passes", "ink over it, glow over it, half gone", passes},
    {"scene_copy", "glass that bends what is behind, mist that knows its depth", scene_copy},
    {"broken", "a missing program is loud, a missing model is not", broken},
    {"film", "the film curve, with more glow",
     [](Node& root) { grade(root, Environment::Curve::AGX); }},
    {"painted", "the painted curve", [](Node& root) { grade(root, Environment::Curve::PAINTED); }},
};

}  // namespace

// The span looks into a table that lives as long as the program, so callers may keep it.
std::span<const GalleryStage> gallery_stages() {
    return STAGES;
}
