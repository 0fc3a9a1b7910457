/*
 * Builds the pendant and the wall switch, gives the sconces their light and fades all of it
 * together. The constructor makes its own parts; ready reads the saved choice, adds the sconces
 * and fairy lights of the room, and puts them at that level without a fade. From then on toggle,
 * process and set_sunlight change one input each, the level, the hidden models or the daylight,
 * and show alone turns these into energies, glow and the tilt of the rocker.
 */
#include "sky/room_lights.h"

#include <cmath>

#include "platform/base/numbers.h"
#include "platform/device/folders.h"
#include "platform/device/settings_file.h"
#include "platform/space/mesh_shapes.h"
#include "room/inspection.h"
#include "room/lamp_paint.h"
#include "room/placement_rule.h"

namespace {

constexpr Color WARM{1.0f, 0.76f, 0.5f};
constexpr Color LINEN{0.86f, 0.8f, 0.68f};
constexpr Color MILK{0.95f, 0.92f, 0.85f}, RIM{0.52f, 0.34f, 0.2f};
constexpr Color PLATE{0.93f, 0.89f, 0.8f}, SEAM{0.5f, 0.43f, 0.35f}, ROCKER{0.97f, 0.94f, 0.87f};
constexpr float ON_S = 0.35f, OFF_S = 0.25f;
// Share of their energy that the lights keep in full sunlight; at half sunlight it is 0.7.
constexpr float BY_DAY = 0.4f;
constexpr float ROCKER_DEG = 14.0f;

// This renderer's lamps beside the energies by which the lights are described.
constexpr float UNIT = 0.52f;
// 0.416 and 1.56 after scaling; the sconces' value is used as it stands.
constexpr float PENDANT = 0.8f * UNIT, PENDANT_DOWN = 3.0f * UNIT, SCONCE = 0.85f;

constexpr Vec3 PENDANT_AT{0.0f, 3.3f, -0.15f}, SWITCH_AT{-1.52f, 1.12f, -0.8f};

struct Fixture {
    const char* id;
    const char* name;  // for the player
    int order;
    const char* path;
    Vec3 centre, size, focus, framing, view;
};
constexpr Fixture FIXTURES[]{
    {"light_switch",
     "灯的开关",
     95,
     "LightingRig/RoomLights/Switch",
     {0, 0, 0.02f},
     {0.16f, 0.2f, 0.08f},
     {-0.3f, 0.35f, 0},
     {1.3f, 1.0f, 0.1f},
     {0.25f, 0.2f, 1}},
    {"sconce_right",
     "右边的壁灯",
     96,
     "sconce_right",
     {0, 0.02f, 0.08f},
     {0.16f, 0.16f, 0.18f},
     {0, -0.2f, 0.3f},
     {1.2f, 1.0f, 0.1f},
     {0, 0.1f, 1}},
    {"sconce_left",
     "左边的壁灯",
     97,
     "sconce_left",
     {0, 0.02f, 0.08f},
     {0.16f, 0.16f, 0.18f},
     {0, -0.2f, 0.3f},
     {1.2f, 1.0f, 0.1f},
     {0, 0.1f, 1}},
};

MeshNode& add_part(Node& to, const char* name, MeshRef mesh, Vec3 at) {
    auto& part = to.make<MeshNode>(name);
    part.set_mesh(std::move(mesh));
    part.set_position(at);
    part.set_casts_shadow(false);
    return part;
}

MaterialRef glowing(const char* name, Color color = LINEN) {
    auto material = Material::plain(color, {.faces = Faces::BOTH});
    material->name = name;
    return material;
}

}  // namespace

RoomLights::RoomLights() : SpaceNode("RoomLights") {
    build_pendant();
    build_switch();
}

std::string RoomLights::settings_path() {
    return user_path("room_lights.cfg");
}

void RoomLights::build_pendant() {
    auto& pendant = make<SpaceNode>("Pendant");
    pendant.set_position(PENDANT_AT);
    add_part(pendant, "Disc",
             make_cylinder({.bottom_radius = 0.33f, .top_radius = 0.33f, .height = 0.012f},
                           Material::plain(LINEN)),
             {0, -0.006f, 0});
    add_part(
        pendant, "Shade",
        make_cylinder({.bottom_radius = 0.3f, .top_radius = 0.3f, .height = 0.11f, .lids = false},
                      glowing("Shade")),
        {0, -0.065f, 0});
    for (const float rim : {-0.016f, -0.114f})
        add_part(pendant, "Rim",
                 make_cylinder({.bottom_radius = 0.304f, .top_radius = 0.304f, .height = 0.014f},
                               Material::plain(RIM, {.faces = Faces::BOTH})),
                 {0, rim, 0});
    add_part(pendant, "Diffuser",
             make_cylinder({.bottom_radius = 0.295f, .top_radius = 0.295f, .height = 0.004f},
                           glowing("Shade", MILK)),
             {0, -0.123f, 0});
    // From below it is a plain disc without what holds it.
    for (const float turn_deg : {30.0f, 90.0f, 150.0f})
        add_part(pendant, "Stay", make_box({0.59f, 0.008f, 0.014f}, Material::plain(RIM)),
                 {0, -0.128f, 0})
            .set_rotation({0, radians(turn_deg), 0});
    add_part(pendant, "Knob", make_sphere(0.032f, Material::plain(RIM)), {0, -0.135f, 0});
    fixtures_.emplace_back(&pendant);

    auto& all_round = pendant.make<PointLight>("Light");
    all_round.set_position({0, -0.25f, 0});
    all_round.range = 5.2f;
    auto& down = pendant.make<SpotLight>("PendantShadow");
    down.set_position({0, -0.2f, 0.15f});
    down.set_rotation({radians(-90.0f), 0.0f, 0.0f});
    down.range = 3.6f;
    down.angle_deg = 52.0f;
    down.angle_attenuation = 0.6f;
    down.attenuation = 0.7f;
    down.shadows = true;
    down.shadow_opacity = 0.7f;
    down.shadow_blur = 2.2f;
    // These two carry no model, so process never counts them as hidden. The sconces are appended
    // later, and a light's place in this list is its bit in hidden_, which has room for 32.
    lights_ = {{&all_round, PENDANT, {}}, {&down, PENDANT_DOWN, {}}};
}

void RoomLights::build_switch() {
    switch_ = &make<SpaceNode>("Switch");
    switch_->set_position(SWITCH_AT);
    auto& model = switch_->make<SpaceNode>("Model");
    add_part(model, "Plate", make_box({0.08f, 0.12f, 0.01f}, Material::plain(PLATE)),
             {0, 0, 0.005f});
    add_part(model, "Seam", make_box({0.038f, 0.058f, 0.002f}, Material::plain(SEAM)),
             {0, 0, 0.0105f});
    // A node of its own, so that show can tilt the key while the plate stays still.
    rocker_ = &model.make<SpaceNode>("Rocker");
    rocker_->set_position({0, 0, 0.011f});
    add_part(*rocker_, "Key", make_box({0.03f, 0.05f, 0.01f}, Material::plain(ROCKER)),
             {0, 0, 0.003f});
}

void RoomLights::ready() {
    is_on_ = SettingsFile(settings_path()).get("room", "on").to_bool();
    // Before show, so that the sconces and strands start at the saved level too.
    join_fixtures();
    show(is_on_ ? 1.0f : 0.0f);
    defer([this] { join_inspection(); });
}

// The sconces and the fairy lights are furniture; here they get their light.
void RoomLights::join_fixtures() {
    Node& room = *parent()->parent();
    for (const char* id : {"sconce_right", "sconce_left"}) {
        auto* sconce = room.find<SpaceNode>(id);
        Node* model = sconce ? sconce->find("Model") : nullptr;
        if (!model)
            continue;
        // The light hangs on the sconce and not below the model, so hiding the model does not hide
        // the light. That is why the model is kept with it for process to watch.
        auto& light = sconce->make<PointLight>("Light");
        light.set_position({0, -0.02f, 0.16f});
        light.range = 1.5f;
        lights_.push_back({&light, SCONCE, model});
        fixtures_.emplace_back(model);
    }
    for (Node* strand : room.find_all_below("fairy_lights_01*"))
        fixtures_.emplace_back(strand);
    for (const Lit& lit : lights_) {
        lit.light->color = WARM;
        lit.light->specular = 0.2f;
    }
}

void RoomLights::join_inspection() {
    auto* inspection = parent()->parent()->find<Inspection>("Inspection");
    if (!inspection)
        return;
    for (const Fixture& fixture : FIXTURES) {
        if (!parent()->parent()->find(fixture.path))
            continue;
        InspectionTarget target;
        target.target_id = fixture.id;
        target.display_name = fixture.name;
        target.order_index = fixture.order;
        target.node_path = fixture.path;
        target.focus_on_tap = false;
        target.framing_padding = 1.2f;
        target.bounds_center = fixture.centre;
        target.bounds_size = fixture.size;
        target.focus_point = fixture.focus;
        target.framing_size_override = fixture.framing;
        target.view_direction = fixture.view;
        target.placement_rule = PlacementRule::named("features/daily_set/rules/wall");
        inspection->register_target(std::move(target));
        // A tap on any one of them switches all the lights, and as the default Until applies, the
        // choice is saved.
        inspection->answer_for(fixture.id, *this, {.tapped = [this] { toggle(); }});
    }
}

void RoomLights::toggle(Until until) {
    // The goal changes at once while the level follows in the fade, so is_on can be true with the
    // level still 0.
    is_on_ = !is_on_;
    toggled.emit(is_on_);
    // Otherwise the old fade would go on writing the level against the new one.
    if (fade_)
        fade_->stop();
    fade_ = tween();
    // It starts from the level now reached: switched off at 0.4 on the way up, it falls from 0.4
    // to 0 in 0.25 seconds without a jump.
    fade_->run(
        is_on_ ? ON_S : OFF_S, Ease::sine_in_out,
        [this, from = level_, to = is_on_ ? 1.0f : 0.0f](float t) { show(lerp(from, to, t)); });
    // A borrowed switch is not written down, so the next start takes the last choice that was.
    if (until == Until::GIVEN_BACK)
        return;
    // Nobody misses a choice that cannot be kept: the lights answer all the same.
    SettingsFile file(settings_path());
    file.set("room", "on", is_on_);
    file.save();
}

// A fixture that is carried about or put away is dark.
void RoomLights::process(double) {
    std::uint32_t hidden = 0;
    for (std::size_t i = 0; i < lights_.size(); ++i) {
        if (lights_[i].model && !lights_[i].model->visible_in_tree())
            hidden |= 1u << i;
    }
    // Only a change of the mask calls for new energies. With just the third light's model hidden
    // it is 4.
    if (hidden != hidden_) {
        hidden_ = hidden;
        show(level_);
    }
}

void RoomLights::set_sunlight(float share) {
    // sunlight_ keeps the last share that was shown, so small steps add up: from 0.5, 0.506 is
    // passed over and 0.512 taken.
    if (std::abs(share - sunlight_) < 0.01f)
        return;
    sunlight_ = share;
    show(level_);
}

void RoomLights::show(float level) {
    level_ = level;
    const float beside_sun = lerp(1.0f, BY_DAY, sunlight_);
    for (std::size_t i = 0; i < lights_.size(); ++i) {
        const bool there = !(hidden_ >> i & 1u);
        lights_[i].light->energy = lights_[i].energy * level * beside_sun;
        lights_[i].light->set_visible(there && level > 0.001f);
    }
    // The glow follows the level alone, not the daylight or the mask. An empty reference is passed
    // over.
    for (const Ref<Node>& fixture : fixtures_) {
        if (fixture)
            set_lamp_glow(*fixture, level);
    }
    // From 14 degrees when off through 0 halfway to -14 when on.
    rocker_->set_rotation({radians(lerp(ROCKER_DEG, -ROCKER_DEG, level)), 0.0f, 0.0f});
}
