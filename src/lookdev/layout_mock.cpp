/*
 * Rebuilds the room to a plan while it runs. Old decoration is hidden, known things are scaled and
 * moved, then models and plain shapes are added under one node, root_, and at the end whatever
 * reaches into a wall is printed. Measuring by the visible meshes' world bounds ties the steps
 * together: it sets the scale, finds the foot and feeds the wall check. Materials are made once
 * and shared through two maps, one keyed by colour, one by the model's own material.
 */
#include "lookdev/layout_mock.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "features/household/household.h"
#include "platform/base/log.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/model_library.h"
#include "platform/space/model_node.h"
#include "room/inspection.h"

namespace {

// Turns a Fit's size into metres: 0.14 in the plan is 0.14 * 1.85 = 0.259 m. Positions are in
// metres already.
constexpr float UNIT_M = 1.85f;  // what the plan measures in
constexpr float DESK = 0.703f, SILL = 0.9f, SHELF = 0.92225f, STAND = 0.962f;
constexpr float OUT_OF_SIGHT = -50.0f;
constexpr float SIDE_WALL = 1.849f, WINDOW_WALL = -0.81f, GRACE = 0.002f;  // metres
constexpr const char* MODELS = "assets/generated/room_set/";

constexpr Color CREAM = Color::hex(0xF2E8D5), OAT = Color::hex(0xD8C19C),
                HONEY = Color::hex(0xB07C4F), WALNUT = Color::hex(0x6B3F27),
                BUTTER = Color::hex(0xEBCB7A), SAGE = Color::hex(0x8FA583),
                PALE_SAGE = Color::hex(0xB7C6A6), LEAF = Color::hex(0x5F7F52),
                LIGHT_LEAF = Color::hex(0x8DB063), TERRACOTTA = Color::hex(0xC26F55),
                PALE_BLUE = Color::hex(0xA9C3D0), GREY_BLUE = Color::hex(0x7F97A6),
                CHALK = Color::hex(0xFBF7EE), WARM_LIGHT = Color::hex(0xFFC968),
                BULB = Color::hex(0xFFE3A3);

// Decoration that the plan has in its own form.
constexpr std::array DECORATION{
    "tea_tray_01",   "book_pair_01",    "frame_stand_01",    "low_shelf_01",      "book_rest_01",
    "jug_01",        "snake_plant_01",  "record_stand_01",   "beanbag_01",        "herb_basil",
    "herb_lavender", "herb_thyme",      "sill_books_01",     "sill_photo_01",     "bud_vase_01",
    "jar_01",        "fairy_lights_01", "fairy_lights_01_2", "tear_calendar_01",  "poster_frame_01",
    "wall_shelf_01", "shelf_books_01",  "poster_frame_01_2", "poster_frame_01_3", "pothos_pot_01"};
constexpr std::array NOT_IN_THE_PLAN{"flip_book", "study_station_01", "shop_bookends_row_01",
                                     "desk_organizer_01", "easel_01"};
constexpr std::array NEVER_CLIPS{"window", "crow", "light_switch", "blanket"};

template <typename List>
bool listed(const List& list, std::string_view name) {
    // The search value is a string_view, so the texts are compared and not the pointers in the
    // array.
    return std::ranges::find(list, name) != std::end(list);
}

// Joins the world bounds of the visible meshes below the node. Hidden parts don't count, and a
// node that shows no mesh gives an empty box, which callers have to expect.
Box seen_box(Node& node) {
    Box all;
    node.visit([&](Node& part) {
        if (const auto* mesh = as<MeshNode>(&part); mesh && mesh->mesh() && mesh->visible_in_tree())
            all.add(mesh->global_bounds());
    });
    return all;
}

// The cloth's own program keeps in its paint how it hangs.
void unpaint(Node& cloth) {
    cloth.visit([](Node& part) {
        auto* mesh = as<MeshNode>(&part);
        if (!mesh || !mesh->mesh())
            return;
        // The colours are cleared in a new mesh that copies the surfaces, because other nodes may
        // hold the old one and would lose their paint with it.
        auto bare = std::make_shared<Mesh>();
        bare->surfaces = mesh->mesh()->surfaces;
        for (Surface& surface : bare->surfaces)
            surface.colors.clear();
        bare->changed();
        mesh->set_mesh(bare);
    });
}

}  // namespace

// The order matters. clear_away looks things up by name, and put_models gives new nodes some of
// the same names, so clearing later could hide the new ones. The wall check comes last, when
// everything stands where it will stay.
void LayoutMock::build() {
    root_ = &game_.world->make<SpaceNode>("LayoutMock");
    clear_away();
    fit_things();
    put_models();
    swap_record_player();
    put_shapes();
    if (const std::string found = clipping(); !found.empty())
        print_line(found);
}

// The inspection registry is asked first; an id it doesn't know, or knows without a node, is
// looked up as a node name in the world. Null when neither has it.
SpaceNode* LayoutMock::thing(const std::string& id) const {
    const Inspection::Entry* known = game_.inspection->find_target(id);
    return known && known->node ? known->node.get() : game_.world->find<SpaceNode>(id);
}

// Invisible and also 50 m below the floor, with x and z kept, so that code which goes by position
// and not by visibility doesn't meet it in the room either.
void LayoutMock::hide(SpaceNode& node) {
    node.set_visible(false);
    const Vec3 at = node.global_position();
    node.set_global_position({at.x, OUT_OF_SIGHT, at.z});
}

void LayoutMock::clear_away() {
    for (const char* name : DECORATION)
        if (auto* old = game_.world->find<SpaceNode>(name))
            hide(*old);
    // These go through thing(), since they may be known by a registry id and not only by a node's
    // name.
    for (const char* id : NOT_IN_THE_PLAN)
        if (SpaceNode* other = thing(id))
            hide(*other);
}

void LayoutMock::fit(const Fit& wanted) const {
    SpaceNode* node = thing(wanted.id);
    if (!node)
        return print_line(std::string("FIT_MISSING ") + wanted.id);
    // The turn comes before the measuring, because the bounds lie along the world's axes and
    // change with it. Without a wanted yaw the thing keeps the one it has.
    if (wanted.yaw_deg)
        node->set_yaw(radians(*wanted.yaw_deg));
    const Vec3 size = seen_box(*node).size();
    const float measure = wanted.by_height ? size.y : std::max({size.x, size.y, size.z});
    // Multiplies the present scale by wanted over measured. The lamp wants 0.34 * 1.85 = 0.629 m
    // of height; if it measured 0.5 m, its scale would grow by 1.258. A thing with no visible size
    // keeps its scale, which also avoids a division by zero.
    if (measure > 0.0001f)
        node->set_scale(node->scale() * (wanted.size * UNIT_M / measure));
    node->set_global_position(wanted.at);
    // A model's origin need not be at its foot, so it is placed once, measured again and shifted
    // by the difference. With a wanted height of 0.703 and a lowest point at 0.653, it goes up
    // 0.05. Only the height is corrected; x and z remain those of the origin.
    if (const Box box = seen_box(*node); !box.empty())
        node->set_global_position(wanted.at + UP * (wanted.at.y - box.min.y));
}

void LayoutMock::fit_things() {
    // Length and width are fitted apart, to 0.6 * 1.85 = 1.11 m and 0.36 * 1.85 = 0.666 m. The
    // thickness and the position stay as they were.
    if (SpaceNode* blanket = thing("blanket")) {
        const Vec3 size = seen_box(*blanket).size();
        if (size.x > 0.0f && size.z > 0.0f)
            blanket->set_scale(blanket->scale() *
                               Vec3{0.6f * UNIT_M / size.x, 1.0f, 0.36f * UNIT_M / size.z});
    }
    const Fit things[]{
        {"shop_teapot_01", 0.14f, {-1.44f, 0.7252f, -0.23f}, true},
        {"lamp", 0.34f, {-1.53f, DESK, 0.18f}, true},
        {"music_box", 0.08f, {-0.98f, SHELF, -0.72f}},
        {"plant", 0.17f, {-0.72f, SHELF, -0.73f}},
        {"carousel_toy_01", 0.14f, {0.66f, DESK, -0.66f}},
        {"snow_globe", 0.09f, {0.88f, DESK, -0.68f}, true},
        {"tin", 0.18f, {-0.36f, DESK, -0.69f}},
        {"shop_candle_tray_01", 0.16f, {0.16f, DESK, -0.66f}},
        {"temp_record_player", 0.27f, {1.5325f, STAND, -0.27f}, false, -90.0f},
        {"newton_cradle", 0.16f, {1.12f, DESK, 0.36f}, false, -20.0f},
        {"spinning_top", 0.05f, {1.0f, DESK, 0.3f}, true},
        {"shop_vase_wildflowers_01", 0.18f, {0.25f, SILL, -0.98f}, true},
        {"cork_board_01", 0.4f, {-1.8f, 1.05f, -0.313f}, false, 90.0f},
        {"shop_wall_clock_01", 0.2f, {-1.82f, 1.716f, -0.313f}},
    };
    for (const Fit& one : things)
        fit(one);
    // Only moved: it keeps its size, and its origin goes to the desk's height without the
    // correction for the foot.
    if (SpaceNode* cushion = thing("cushion_nest_01"))
        cushion->set_global_position({0.8f, DESK, 0.25f});
}

void LayoutMock::put_models() {
    put_model("tea_tray_01", {-1.42f, DESK, -0.22f});
    put_model("book_pair_01", {-1.18f, DESK, -0.6f}, 8);
    put_model("frame_stand_01", {-1.3f, 0.7955f, -0.7f}, 10);
    put_model("low_shelf_01", {-0.86f, DESK, -0.70625f});
    put_model("record_stand_01", {1.5725f, DESK, -0.12f}, -90);
    put_model("snake_plant_01", {1.63f, DESK, -0.6f}, 20);

    put_model("tear_calendar_01", {-1.66f, 1.56f, -0.81f});
    // The same model serves both corners; a scale of -1 in x mirrors it for the left one.
    put_model("fairy_lights_01", {-1.42f, 1.95f, -0.79f}, 0, {-1, 1, 1});
    put_model("fairy_lights_01", {1.43f, 1.95f, -0.79f});
    for (const float height : {1.17025f, 1.48475f})
        put_model("poster_frame_01", {-SIDE_WALL, height, 0.2605f}, 90, {1 / 3.0f, 0.325f, 1});
    put_model("poster_frame_01_3", {SIDE_WALL, 1.42f, 0.168f}, -90, Vec3::all(0.45f));
    put_model("wall_shelf_01", {SIDE_WALL, 1.78f, -0.498f}, -90);
    put_model("pothos_pot_01", {1.754f, 1.78f, -0.66f}, -90);

    // Puts a model up and stops its visible parts from casting shadows. A model that doesn't exist
    // is passed over.
    const auto hang = [this](const char* name, Vec3 at, float yaw_deg = 0.0f) {
        if (SpaceNode* model = put_model(name, at, yaw_deg))
            model->visit([](Node& part) {
                if (auto* seen = as<Visual>(&part))
                    seen->set_casts_shadow(false);
            });
    };
    hang("valance_01", {0, 2.65f, -0.78f});
    unpaint(*root_->find("valance_01"));
    hang("star_pendant_01", {0, 2.0f, -0.8f});
    // The turn grows with the distance from the middle and changes sign with the side: -21 degrees
    // at x = -1.05, 14 at x = 0.7.
    for (const float x : {-1.05f, -0.7f, 0.7f, 1.05f})
        hang("star_garland_01", {x, 1.96f, -0.82f}, 20 * x);
}

// A better one takes its place as soon as there is a model.
void LayoutMock::swap_record_player() {
    SpaceNode* player = thing("temp_record_player");
    SpaceNode* better =
        player ? put_model("record_player_02", {1.5125f, STAND, -0.27f}, -90) : nullptr;
    // With no old player, or no model for the new one, the old one stays in sight as fit_things
    // left it.
    if (!better)
        return;
    // Only the mesh parts are hidden, not the node itself, so the old player stays in the tree at
    // its place with whatever else hangs on it.
    player->visit([](Node& part) {
        if (as<MeshNode>(&part))
            part.set_visible(false);
    });
    const Vec3 size = seen_box(*better).size();
    print_line(format("PLAYER2_BOX %.3f %.3f %.3f", size.x, size.y, size.z));
}

// Returns null when the library has no such model, so a plan may name models that are still to
// come. The node takes the model's name, which clipping() later prints; several nodes may share
// one.
SpaceNode* LayoutMock::put_model(const std::string& name, Vec3 at, float yaw_deg, Vec3 scale) {
    if (!models().exists(MODELS + name))
        return nullptr;
    SpaceNode& model = root_->add(make_model(MODELS + name));
    model.set_name(name);
    model.set_position(at);
    model.set_yaw(radians(yaw_deg));
    model.set_scale(scale);
    paint(model);
    return &model;
}

// Replaces plain materials on the node's surfaces and leaves the mesh alone. Other materials stay
// as the model brought them.
void LayoutMock::paint(Node& model) {
    model.visit([this](Node& part) {
        auto* mesh = as<MeshNode>(&part);
        for (std::size_t i = 0; mesh && mesh->mesh() && i < mesh->mesh()->surfaces.size(); ++i)
            if (const MaterialRef own = mesh->active_material(i); own && own->is_plain())
                mesh->set_surface_material(i, repainted(*own));
    });
}

MaterialRef LayoutMock::repainted(const Material& own) {
    constexpr std::array CLOTH{"Fabric", "Gingham", "GinghamCross", "StarPrint", "Lace"};
    constexpr std::array THIN{"Valance", "Ruffle", "Leaf", "LeafEdge", "LeafLight", "Vine"};
    constexpr std::array GLAZED{"Pot", "PotBand", "Saucer"};
    // A reference into the map, so filling it also stores the result. Surfaces with the same
    // material share one copy, and the model's own is never changed.
    MaterialRef& made = repainted_[own.id()];
    if (made)
        return made;
    made = own.copy();
    const bool cloth = listed(CLOTH, own.name);
    // Glass becomes see-through, cloth glows faintly in its own colour and bulbs strongly in a
    // warm one. The rest gets a toon program: "Leaf" the double one without shine, "Pot" the
    // simple one with a shine of 0.12.
    if (own.name == "Glass") {
        made->state.blend = Blend::ALPHA;
        made->set_color(own.color().with_alpha(0.32f));
        made->set("roughness", 0.15f);
        made->set("specular", 0.8f);
    } else if (cloth || own.name == "Bulb") {
        made->set("emission", cloth ? own.color() : WARM_LIGHT);
        made->set("emission_energy", cloth ? 0.55f : 2.2f);
    } else {
        made->set_program(listed(THIN, own.name) ? "materials/shaders/toon_double"
                                                 : "materials/shaders/toon");
        made->set("lit_color", own.color());
        made->set("spec_strength", listed(GLAZED, own.name) ? 0.12f : 0.0f);
        // Leaves early, so that drawing both faces is set below for glass, cloth and bulbs alone.
        return made;
    }
    made->state.faces = Faces::BOTH;
    return made;
}

void LayoutMock::put(MeshRef mesh, const char* name, Vec3 middle, const Shape& look) {
    const Color& c = look.color;
    const auto part = [](float value) {
        return static_cast<std::uint32_t>(std::lround(value * 255.0f));
    };
    // The key packs the colour into 24 bits: (1.0, 0.5, 0.0) gives 255, 128, 0, so 0xFF8000. Parts
    // must lie within 0 to 1, or they spill into their neighbours. Alpha isn't in the key, so
    // colours that differ only there share a material.
    MaterialRef& plain = plain_[part(c.r) << 16 | part(c.g) << 8 | part(c.b)];
    if (!plain)
        plain = Material::plain(c);
    auto& node = root_->make<MeshNode>(name);
    node.set_mesh(std::move(mesh));
    node.set_material(plain);
    node.set_position(middle);
    node.set_rotation(look.turned_deg * radians(1.0f));
}

// Shapes are centred on their origin, so half the height is added to stand them on the foot. A
// turn goes about the middle.
void LayoutMock::box(Vec3 foot, Vec3 size, const Shape& look) {
    put(make_box(size), "Box", foot + UP * (size.y * 0.5f), look);
}

void LayoutMock::cylinder(Vec3 foot, float radius, float top_radius, float height, Color color) {
    put(make_cylinder({radius, top_radius, height, 20}), "Cylinder", foot + UP * (height * 0.5f),
        {color});
}

void LayoutMock::ball(Vec3 middle, float radius, Color color, float squash) {
    put(make_sphere(radius, nullptr, 20, 10), "Ball", middle, {color});
    // put() returns nothing, so the ball is fetched as the root's newest child; nothing may be
    // added in between. Squash flattens the height alone: radius 0.13 with 0.5 reaches 0.065 up
    // and down.
    as<MeshNode>(root_->children().back().get())->set_scale({1.0f, squash, 1.0f});
}

void LayoutMock::plant(Vec3 foot, const Pot& pot) {
    cylinder(foot, pot.radius, pot.radius * 1.12f, pot.height, pot.color);
    for (int i = 0; i < pot.leaves; ++i) {
        const float angle = TAU * static_cast<float>(i) / static_cast<float>(pot.leaves);
        const float out = 0.9f * pot.leaf_radius;
        // Leaves stand in a ring at three heights in turn. A sill pot 0.0925 high with the same
        // leaf height has them at about 0.134, 0.148 and 0.162 above its foot.
        const float up = pot.height + pot.leaf_height * (0.45f + 0.15f * static_cast<float>(i % 3));
        ball(foot + Vec3{out * std::cos(angle), up, out * std::sin(angle)}, pot.leaf_radius,
             i % 2 ? LEAF : LIGHT_LEAF, 0.7f);
    }
}

void LayoutMock::light_string(Vec3 from, Vec3 to, int parts) {
    constexpr float WIRE = 0.0015f, BULB_RADIUS = 0.012f;
    // The two ends must differ and parts must not be zero, as both the step and its direction
    // depend on them.
    const Vec3 step = (to - from) / static_cast<float>(parts);
    auto& wire = root_->make<MeshNode>("Wire");
    wire.set_mesh(make_cylinder({WIRE, WIRE, distance(from, to), 4}));
    wire.set_material(Material::plain(WALNUT));
    // The cylinder is made upright, so it is turned from UP to the string's direction and set
    // midway between the ends.
    wire.set_transform({Basis(Quat::between(UP, step.normalized())), (from + to) * 0.5f});
    // Made apart from the materials in plain_, since a glow set on a shared one would light up
    // every shape of that colour.
    const MaterialRef glowing = Material::plain(BULB);
    glowing->set("emission", WARM_LIGHT);
    glowing->set("emission_energy", 2.0f);
    // The ends stay bare: 8 parts carry 7 bulbs. Each hangs one radius below the wire's line and 6
    // mm in front of it.
    for (int i = 1; i < parts; ++i) {
        auto& bulb = root_->make<MeshNode>("Bulb");
        bulb.set_mesh(make_sphere(BULB_RADIUS, glowing, 20, 10));
        bulb.set_position(from + step * static_cast<float>(i) + Vec3{0, -BULB_RADIUS, 0.006f});
    }
}

// Sizes here are in metres and aren't multiplied by UNIT_M. Stacked shapes repeat the sum of what
// lies below: the second book is at 0.703 + 0.0407 = 0.7437 and the plant on it at 0.7844, so a
// new book height means new feet above it.
void LayoutMock::put_shapes() {
    constexpr Vec3 BOOK{0.2775f, 0.0407f, 0.185f}, WIDE_BOOK{0.2775f, 0.0407f, 0.3885f};
    plant({-0.76f, DESK, -0.72f}, {0.04625f, 0.06475f, 0.037f, 6, 0.037f, TERRACOTTA});
    light_string({1.82f, 2.05f, -0.79f}, {1.82f, 1.2f, -0.6f}, 8);

    box({1.14f, DESK, -0.66f}, BOOK, {SAGE, {0, -8, 0}});
    box({1.14f, 0.7437f, -0.66f}, BOOK, {OAT, {0, 5, 0}});
    plant({1.14f, 0.7844f, -0.66f}, {0.04625f, 0.06475f, 0.0407f, 6, 0.04625f, CREAM});
    cylinder({1.3f, DESK, -0.7f}, 0.04625f, 0.04625f, 0.111f, BUTTER);
    ball({1.5525f, 1.022f, 0.14f}, 0.13f, BUTTER, 0.5f);
    cylinder({-1.62f, DESK, -0.6f}, 0.08325f, 0.08325f, 0.2035f, PALE_BLUE);
    cylinder({-1.62f, DESK + 0.2035f, -0.6f}, 0.074f, 0.074f, 0.037f, HONEY);

    box({1.22f, SILL, -1.08f}, {0.185f, 0.2405f, 0.02f}, {HONEY, {-10, -8, 0}});
    // The picture sits 5 mm further forward than its frame and is slightly deeper, so its face
    // isn't buried in the frame; both lean alike.
    box({1.22f, 0.908f, -1.075f}, {0.148f, 0.2035f, 0.021f}, {PALE_BLUE, {-10, -8, 0}});
    cylinder({1.32f, SILL, -0.98f}, 0.0333f, 0.0222f, 0.1295f, CHALK);
    // Stands in the mouth of the vase above: 0.9 + 0.1295 = 1.0295.
    plant({1.32f, 1.0295f, -0.98f}, {0.004f, 0.004f, 0.015f, 3, 0.03f, CHALK});
    const Color pots[]{TERRACOTTA, CREAM, PALE_SAGE};
    for (int i = 0; i < 3; ++i)
        plant({-1.1f + 0.2f * static_cast<float>(i), SILL, -1.0f},
              {0.074f, 0.0925f, 0.0555f, 6, 0.0925f, pots[i]});
    box({-0.45f, SILL, -1.02f}, WIDE_BOOK, {GREY_BLUE});
    box({-0.45f, 0.95f, -1.02f}, WIDE_BOOK, {CREAM, {0, 8, 0}});
}

// Needs the root that build() makes. Returns an empty string when nothing reaches into a wall.
std::string LayoutMock::clipping() const {
    std::string lines;
    const auto look_at = [&lines](const std::string& name, const Box& box) {
        const Vec3 middle = box.center();
        std::string found;
        // The number is how far it goes in, with the sign of the direction: a left edge at -1.9
        // gives -0.051. Up to 2 mm is let pass.
        if (box.min.x < -SIDE_WALL - GRACE)
            found += format(" left wall %.3f", box.min.x + SIDE_WALL);
        if (box.max.x > SIDE_WALL + GRACE)
            found += format(" right wall %.3f", box.max.x - SIDE_WALL);
        // This wall counts only between the heights 0.71 and 0.895, so what stands on the sill at
        // 0.9 may reach past it.
        if (box.min.z < WINDOW_WALL - GRACE && box.min.y < 0.895f && box.max.y > 0.71f &&
            std::abs(middle.x) < 1.85f)
            found += format(" window wall %.3f", box.min.z - WINDOW_WALL);
        // An empty box has no meaningful edges, so its findings are dropped. The middle is printed
        // because many shapes share a name such as "Box".
        if (!box.empty() && !found.empty())
            lines += (lines.empty() ? "CLIP " : "\nCLIP ") + name + found +
                     format(" at (%.2f, %.2f, %.2f)", middle.x, middle.y, middle.z);
    };
    for (const auto& piece : root_->children())
        look_at(piece->name(), seen_box(*piece));
    // Things already in the room are checked too, except hidden ones and those listed in
    // NEVER_CLIPS.
    for (const Inspection::Entry& known : game_.inspection->registry())
        if (known.node && known.node->visible_in_tree() &&
            !listed(NEVER_CLIPS, known.target.target_id))
            look_at(known.target.target_id, seen_box(*known.node));
    return lines;
}
