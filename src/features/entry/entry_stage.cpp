/*
 * Lights a dark desk with a lamp, floating dust and light that comes out of the tin. The
 * constructor builds the scene once around the mouth it is given and keeps hold of the parts that
 * change. From then on `set_open` drives them together from one number, how far the lid stands
 * open.
 */
#include "features/entry/entry_stage.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "platform/space/environment.h"
#include "platform/space/light.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/model_node.h"
#include "platform/space/particles.h"

namespace {

constexpr Color NIGHT{0.035f, 0.028f, 0.024f};
constexpr Color AIR{0.36f, 0.38f, 0.52f};
constexpr float AIR_ENERGY = 0.16f;

constexpr Vec3 LAMP_AT{-0.22f, 0.95f, 0.36f}, LAMP_TO{0.0f, 0.03f, 0.0f};
constexpr float LAMP_ENERGY = 1.4f;
constexpr Color WARM{1.0f, 0.86f, 0.6f};

constexpr float SHAFT_ENERGY = 0.8f, INSIDE_ENERGY = 0.6f;
constexpr Vec3 DESK_AT{0.0f, -0.704f, 0.09f};  // its top under the tin

}  // namespace

EntryStage::EntryStage(Vec3 mouth) : SpaceNode("EntryStage") {
    Environment& air = make<EnvironmentNode>("Air").environment;
    air.background = NIGHT;
    air.painted = {.sky = Vec3::all(1.0f),
                   .ground = Vec3::all(0.15f),
                   .fill = {},
                   .window = {},
                   .through = {},
                   .bounce = {},
                   .rim = 0.0f};
    air.ambient_color = AIR;
    air.ambient_energy = AIR_ENERGY;
    air.far_blur = 0.0f;

    add_desk();

    lamp_ = &make<SpotLight>("Lamp");
    lamp_->set_transform(Transform::looking_at(LAMP_AT, LAMP_TO));
    lamp_->color = {1.0f, 0.88f, 0.7f};
    lamp_->energy = LAMP_ENERGY;
    lamp_->angle_deg = 26.0f;
    lamp_->angle_attenuation = 3.5f;
    lamp_->range = 3.0f;
    lamp_->attenuation = 0.4f;
    lamp_->shadows = true;
    lamp_->shadow_blur = 2.0f;
    lamp_->shadow_opacity = 0.85f;

    add_dust();
    add_shaft(mouth);
    inside_ = &make<PointLight>("Inside");
    inside_->set_position(mouth + UP * 0.03f);
    inside_->color = WARM;
    inside_->range = 0.3f;
    // This has to be the shut look already: `open_` starts at 0, so a first `set_open(0)` returns
    // early and would not put the light out.
    inside_->energy = 0.0f;
}

void EntryStage::add_desk() {
    SpaceNode& desk = add(make_model("assets/generated/props/desk"));
    desk.set_position(DESK_AT);
    // A model without a mesh node, or a node without a mesh, skips the loop and keeps its own
    // materials.
    auto* wood = desk.first_below<MeshNode>();
    for (std::size_t i = 0; wood && wood->mesh() && i < wood->mesh()->surfaces.size(); ++i) {
        // The drawers' paper labels would shine blue in the night.
        if (const MaterialRef worn = wood->active_material(i); worn && worn->name == "Dyed")
            wood->set_surface_material(i, Material::plain(Color::hex(0x2a1c12)));
    }
}

// Each speck lights up twice as it turns.
void EntryStage::add_dust() {
    ParticleLook look;
    look.count = 14;
    look.life_s = look.before_s = 4.5f;
    look.box = {0.4f, 0.14f, 0.26f};
    look.spread_deg = 60.0f;
    look.speed_from = 0.004f;
    look.speed_to = 0.014f;
    look.size_from = 0.006f;
    look.size_to = 0.014f;
    look.blend = Blend::ADD;
    // Alpha peaks at 0.2 and 0.55 of the life, about 0.9 s and 2.5 s into its 4.5 s. It is 0 at
    // both ends, so no speck pops in or out.
    look.color_over_life = {
        {0.0f, {1.0f, 0.86f, 0.55f, 0.0f}},   {0.2f, {1.0f, 0.92f, 0.7f, 1.0f}},
        {0.35f, {1.0f, 0.86f, 0.55f, 0.25f}}, {0.55f, {1.0f, 0.95f, 0.8f, 0.9f}},
        {0.8f, {1.0f, 0.86f, 0.55f, 0.2f}},   {1.0f, {1.0f, 0.86f, 0.55f, 0.0f}}};
    dust_ = &make<Particles>("Dust", look);
    dust_->set_position(UP * 0.11f);
    dust_->set_casts_shadow(false);
}

void EntryStage::add_shaft(Vec3 mouth) {
    shaft_ = std::make_shared<Material>("features/entry/light_shaft");
    auto& shaft = make<MeshNode>("Shaft");
    shaft.set_mesh(make_quad({0.34f, 0.6f}));
    shaft.set_material(shaft_);
    // Half the quad's height is 0.3, so its lower edge lies 0.08 below the mouth.
    shaft.set_position(mouth + UP * 0.22f);  // it begins inside
    shaft.set_casts_shadow(false);
}

// The light from inside waits until the lid is a tenth open and is full at 0.7, while lamp and
// dust follow the lid all the way. At 0.4 `light` is 0.5, which gives the shaft 0.4, the inner
// light 0.3 and the lamp 1.54.
void EntryStage::set_open(float open) {
    open = std::clamp(open, 0.0f, 1.0f);
    if (nearly(open, open_))
        return;
    open_ = open;
    const float light = smoothstep(0.1f, 0.7f, open);
    dust_->set_speed(lerp(1.0f, 1.8f, open));
    lamp_->energy = LAMP_ENERGY * lerp(1.0f, 1.25f, open);
    shaft_->set("amount", SHAFT_ENERGY * light);
    inside_->energy = INSIDE_ENERGY * light;
}
