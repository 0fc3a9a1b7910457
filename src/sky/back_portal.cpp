/*
 * Builds the open end of the room out of child meshes and keeps them in step with the hour and the
 * view. The constructor lays the panels and, if wanted, the edge sheets, flowers and specks; after
 * that only the panels are built anew, when the style changes. Their materials outlive the change,
 * so the light last set through update_light carries over to new panels. In each frame the
 * camera's place and turn decide whether the whole node is shown.
 */
#include "sky/back_portal.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/base/random.h"
#include "platform/space/camera.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/painted_pictures.h"

namespace {

constexpr float LEFT = -2.0f, RIGHT = 2.0f, LOW = -0.1f, HIGH = 3.4f;
// In z the box runs from its open rim at 2.37 - 1.2 = 1.17 to 2.37; the side panels, 1.2 wide
// about z 1.77, cover just that stretch.
constexpr float BACK_Z = 2.37f, DEPTH = 1.2f;
constexpr int FILM = 5;
constexpr float WALL_X = 1.849f, CEILING = 3.3f;  // the room's inside
constexpr int SPECKS = 80;

// How far the panelling, its rail and the cornice stand out from the wall, from the ceiling down.
constexpr Vec2 WALL_PROFILE[]{{0.027f, 3.3f},    {0.027f, 3.254f}, {0.0f, 3.254f},  {0.0f, 0.917f},
                              {0.0295f, 0.917f}, {0.0295f, 0.88f}, {0.007f, 0.88f}, {0.007f, 0.0f}};

// Kind and color are floats because they go straight into the data of a batch instance, beside
// seed and lean.
struct Flower {
    float x, height;
    float kind;   // 0 daisy, 1 poppy, 2 tulip, 3 bell
    float color;  // 0 red, 1 gold, 2 lilac, 3 rose, 4 blue, 5 white
    float lean;
};
constexpr Flower FLOWERS[]{
    {-1.68f, 0.80f, 1, 0, 0.10f}, {-1.49f, 1.06f, 0, 5, 0.06f}, {-1.36f, 0.62f, 2, 3, -0.05f},
    {-0.86f, 1.22f, 1, 0, 0.09f}, {-0.69f, 0.84f, 0, 5, 0.05f}, {-0.55f, 1.04f, 2, 2, -0.06f},
    {-0.43f, 0.56f, 3, 4, 0.06f}, {0.13f, 0.42f, 0, 1, -0.10f}, {0.52f, 0.66f, 2, 3, 0.07f},
    {0.70f, 1.12f, 0, 1, -0.08f}, {0.86f, 0.78f, 3, 2, 0.05f},  {1.30f, 0.94f, 1, 3, -0.10f},
    {1.47f, 0.66f, 0, 5, -0.04f}, {1.64f, 1.10f, 2, 0, -0.07f},
};

// The size is taken before turning: 90 degrees about y lays a side panel's width along z, and
// about x the height of top and bottom.
struct Panel {
    const char* name;
    Vec2 size;
    Vec3 at, turned_deg;
};
constexpr Panel PANELS[]{
    {"Back", {4.12f, 3.62f}, {0.0f, 1.65f, 2.38f}, {}},
    {"Left", {1.2f, 3.62f}, {-2.06f, 1.65f, 1.77f}, {0, 90, 0}},
    {"Right", {1.2f, 3.62f}, {2.06f, 1.65f, 1.77f}, {0, -90, 0}},
    {"Top", {4.12f, 1.2f}, {0.0f, 3.46f, 1.77f}, {90, 0, 0}},
    {"Bottom", {4.12f, 1.2f}, {0.0f, -0.108f, 1.77f}, {90, 0, 0}},
};

MeshNode& add_quad(Node& to, const char* name, Vec2 size, Vec3 at, Vec3 turned_deg,
                   const MaterialRef& material) {
    auto& quad = to.make<MeshNode>(name);
    quad.set_mesh(make_quad(size, material));
    quad.set_position(at);
    quad.set_rotation({radians(turned_deg.x), radians(turned_deg.y), radians(turned_deg.z)});
    quad.set_casts_shadow(false);
    return quad;
}

}  // namespace

BackPortal::BackPortal(int style, bool edge_dissolve)
    : SpaceNode("BackPortal"),
      style_(style),
      picture_(std::make_shared<Material>("features/back_portal/picture")),
      film_(std::make_shared<Material>("features/back_portal/film")) {
    build_panels();
    if (edge_dissolve) {
        build_edge();
        build_flowers();
        build_specks();
    }
    // Gives the materials their daytime values, which no builder sets. It comes last because it
    // passes over materials that are not made yet.
    update_light(0.0f);
}

void BackPortal::set_style(int style) {
    if (style_ == style)
        return;
    style_ = style;
    build_panels();
}

void BackPortal::build_panels() {
    for (const Ref<MeshNode>& panel : panels_) {
        if (panel)
            take(*panel);
    }
    panels_.clear();
    // Without a style the old panels are still taken away, while edge, flowers and specks stay.
    if (style_ <= 0)
        return;
    picture_->set("kind", static_cast<float>(style_));
    film_->set("tile", painted_picture("sky_tile"));
    for (const Panel& panel : PANELS)
        panels_.emplace_back(&add_quad(*this, panel.name, panel.size, panel.at, panel.turned_deg,
                                       style_ == FILM ? film_ : picture_));
}

// Laid over the room's own surfaces, which know nothing of it.
void BackPortal::build_edge() {
    constexpr float OFF = 0.004f, BAND = DEPTH - 0.1f;
    edge_ =
        std::make_shared<Material>("features/back_portal/edge", DrawState{.blend = Blend::ALPHA});
    edge_->set("tile", painted_picture("sky_tile"));
    edge_->set("back_z", BACK_Z - 0.02f);
    edge_->set("back_band", BAND);
    const float z = BACK_Z - BAND * 0.5f;
    constexpr int CORNERS = std::size(WALL_PROFILE);
    for (const float side : {-1.0f, 1.0f}) {
        auto& wall = make<MeshNode>(side < 0.0f ? "EdgeLeft" : "EdgeRight");
        wall.set_mesh(make_sheet(
            1, CORNERS - 1,
            [&](Vec2 uv) {
                // The sheet has a row for each corner of the profile: uv.y = 3/7 picks entry 3,
                // the bare wall at height 0.917. Two entries at one height make a ledge, so the
                // sheet steps round the rail, where x is 1.849 - 0.004 - 0.0295 = 1.8155, instead
                // of vanishing behind it.
                const Vec2 at = WALL_PROFILE[std::lround(uv.y * (CORNERS - 1))];
                return Vec3{side * (WALL_X - OFF - at.x), at.y, BACK_Z - BAND * (1.0f - uv.x)};
            },
            edge_));
        wall.set_casts_shadow(false);
    }
    add_quad(*this, "EdgeTop", {2 * WALL_X, BAND}, {0, CEILING - OFF, z}, {90, 0, 0}, edge_);
    add_quad(*this, "EdgeBottom", {2 * WALL_X, BAND}, {0, OFF, z}, {-90, 0, 0}, edge_);
}

void BackPortal::build_flowers() {
    flower_ =
        std::make_shared<Material>("features/back_portal/flower", DrawState{.blend = Blend::ALPHA});
    auto& flowers = make<BatchNode>("Flowers");
    flowers.set_mesh(make_quad({0.5f, 1.0f}, flower_));
    flowers.set_casts_shadow(false);
    float nearer = 0.0f, seed = 0.0f;  // each a little before the last, or they would flicker
    for (const Flower& f : FLOWERS) {
        // The quad is half as wide as high and scaled evenly, so a height of 0.8 gives a width of
        // 0.4. Centred at half its height, it stands on y = 0.
        const Transform place{Quat(),
                              {f.x, f.height / 2.0f, BACK_Z - 0.03f - (nearer += 0.004f)},
                              Vec3::all(f.height)};
        flowers.write().push_back({place, {f.kind, f.color, seed += 0.37f, f.lean}});
    }
}

// Its boxes reach round the player's seat: shimmering unseen, they would have the whole picture
// drawn again.
void BackPortal::process(double) {
    const Camera* camera = SpaceWorld::of(*this).camera();
    if (!camera)
        return;
    const Vec2 size = tree()->content_size();
    const float aspect = size.x / std::max(size.y, 1.0f);
    const float up = std::tan(camera->vertical_fov(aspect) * 0.5f);
    // Half the angle across the picture's diagonal, the farthest a corner sees from the middle: 60
    // degrees upright at 16:9 give about 50.
    const float corner = std::atan(std::hypot(up, up * aspect));
    const Transform eye = camera->global_transform();
    // Zero while the player faces the window, toward -z, and 180 degrees when facing the portal.
    // Rounding could push the cosine just past 1, and acos would then give NaN, hence the clamp.
    const float turned = std::acos(std::clamp(eye.basis.z.normalized().z, -1.0f, 1.0f));
    // How far off the way to the window its rim begins; the walls hide all the rest of it.
    const Vec3 at = eye.origin;
    const float to_wall = std::min({WALL_X - std::abs(at.x), CEILING - at.y, at.y});
    const float to_corner = std::hypot(WALL_X + std::abs(at.x), std::max(CEILING - at.y, at.y));
    const float past_rim = at.z - (BACK_Z - DEPTH);
    // Takes the smallest angle at which some of the rim can appear. With the rim still ahead that
    // is its nearest side; with the rim behind, its farthest corner. From x 0, y 1.2, z 0 the
    // corner is 2.8 off and the rim 1.17 behind, so it begins at about 113 degrees; a view
    // reaching 50 shows it once turned past 63.
    const float rim = std::atan2(past_rim > 0.0f ? to_wall : to_corner, past_rim);
    // The angles only hold for an eye within the walls and in front of the back, so anywhere else
    // it stays shown.
    set_visible(to_wall <= 0.0f || at.z > BACK_Z || turned + corner > rim);
}

void BackPortal::build_specks() {
    speck_ =
        std::make_shared<Material>("features/back_portal/speck", DrawState{.blend = Blend::ALPHA});
    // Each side of the rim by itself: a box round all of them would hold the whole view.
    struct Side {
        BatchNode* specks;
        Box box;
    };
    std::array<Side, 4> sides;
    for (Side& side : sides) {
        side.specks = &make<BatchNode>("Specks");
        side.specks->set_mesh(make_quad({0.03f, 0.03f}, speck_));
        side.specks->set_casts_shadow(false);
    }
    // The fixed seed gives the same specks each time; drawing numbers in another order would
    // rearrange them all.
    Random random(2411);
    for (int i = 0; i < SPECKS; ++i) {
        const float edge = random.unit(), along = random.unit(), deep = random.unit();
        // Left and right get about 30 percent each, the top 25 and the bottom 15.
        const std::size_t which = edge < 0.3f ? 0 : edge < 0.6f ? 1 : edge < 0.85f ? 2 : 3;
        const Vec3 rim = which == 0   ? Vec3{LEFT, lerp(LOW, HIGH, along), 0}
                         : which == 1 ? Vec3{RIGHT, lerp(LOW, HIGH, along), 0}
                         : which == 2 ? Vec3{lerp(LEFT, RIGHT, along), HIGH, 0}
                                      : Vec3{lerp(LEFT, RIGHT, along), LOW + 0.02f, 0};
        // Squaring crowds the specks toward the back: a draw of 0.5 puts one only 0.25 before it.
        const Vec3 at{rim.x, rim.y, BACK_Z - deep * deep};
        const float first = random.unit();
        sides[which].specks->write().push_back(
            {Transform::at(at), {first, random.unit(), 0.0f, 1.0f}});
        sides[which].box.add(at);
    }
    constexpr Vec3 BACK{0.15f, 0.08f, 0.03f}, ON{0.15f, 0.2f, 0.4f};  // as far as one drifts
    // The boxes hold only the starting places, so they are widened by the drift; otherwise specks
    // could be culled while still in view.
    for (const Side& side : sides)
        side.specks->set_bounds({side.box.min - BACK, side.box.max + ON});
}

// Expects night from 0 to 1 and does not clamp it. Full night leaves 0.35 of the light, half night
// 0.675.
void BackPortal::update_light(float night) {
    for (const MaterialRef& m : {picture_, film_})
        m->set("light", 1.0f - 0.65f * night);
    if (speck_)
        speck_->set("night", night);
    for (const MaterialRef& m : {film_, edge_, flower_}) {
        if (!m)
            continue;
        m->set("paper_light", 1.0f - night);
        m->set("back_glow", lerp(Color{1.0f, 0.93f, 0.8f}, Color{0.55f, 0.6f, 0.8f}, night));
    }
}
