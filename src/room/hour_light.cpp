/*
 * Keeps one row of settings per hour and lays the chosen row over the room. The constructor makes
 * the lights and gives them what stays the same; set_hour then writes the environment, sun and
 * bounce, and passes on to dress, which looks up other nodes by name under the parent. Nodes that
 * dress does not find are skipped, so things added later keep their old look until set_hour runs
 * again. Because ready calls set_hour, an hour given to the constructor takes effect once the node
 * is in the tree.
 */
#include "room/hour_light.h"

#include <algorithm>
#include <string_view>

#include "platform/base/numbers.h"
#include "platform/space/model_node.h"
#include "room/lamp_switch.h"

namespace {

constexpr std::uint32_t LAYER_FLOOR = 1u << 18;
constexpr float WIND_M = 0.02f;  // how far the cloth swings out of its mesh

// Authored as light, not as paint.
Color light_color(float r, float g, float b) {
    return Color{r, g, b}.to_srgb();
}

struct Hour {
    const char* outside;  // model of all that lies beyond the window
    float outside_brightness;
    Color behind;  // where the room stands open, behind the player
    PaintedLight painted;
    float azimuth_deg,
        elevation_deg;  // of sun or moon; 0 shines straight in, positive from the left
    float size_deg;
    Color sun;
    float sun_energy;
    float desk_bounce;  // the sunlit desk throws its colour back at the fronts of things
    bool lamp_on;
    float lamp;  // its light, when it is on
    // Rows may leave out the values that have defaults here; only the night row sets its own
    // exposure and glow.
    float exposure = 1.0f;
    float glow = 0.14f, glow_threshold = 1.15f;
    Vec3 dark_tint, light_tint;
    float sashes_deg[2];  // left, right
};

// The rows stand in the order of RoomHour, whose value is used as the index without a check:
// GOLDEN is 0, MORNING 1, NIGHT 2. A new hour needs a row at the same place, and a further number
// in each Glow.
const Hour HOURS[] = {
    {.outside = "golden",
     .outside_brightness = 1.25f,
     .behind = Color::hex(0xF3D9B4),
     .painted = PaintedLight::golden(),
     .azimuth_deg = 23,
     .elevation_deg = 23,
     .size_deg = 1.2f,
     .sun = light_color(1.0f, 0.70f, 0.34f),
     .sun_energy = 1.18f,
     .desk_bounce = 0.54f,
     .lamp_on = true,
     .lamp = 0.75f,
     .dark_tint = {0.008f, -0.006f, 0.026f},
     .light_tint = {0.012f, -0.001f, -0.020f},
     .sashes_deg = {27, 82}},
    {.outside = "morning",
     .outside_brightness = 1.2f,
     .behind = Color::hex(0xDDEBE6),
     .painted = PaintedLight::morning(),
     .azimuth_deg = 27,
     .elevation_deg = 46,
     .size_deg = 1.4f,
     .sun = light_color(1.0f, 0.88f, 0.66f),
     .sun_energy = 1.22f,
     .desk_bounce = 0.30f,
     .lamp_on = false,
     .lamp = 0.5f,
     .dark_tint = {-0.004f, 0.0f, 0.018f},
     .light_tint = {0.004f, 0.004f, -0.010f},
     .sashes_deg = {80, 74}},
    {.outside = "night",
     .outside_brightness = 0.85f,
     .behind = Color::hex(0x1E2F58),
     .painted = PaintedLight::night(),
     .azimuth_deg = -24,
     .elevation_deg = 30,
     .size_deg = 1.5f,
     .sun = light_color(0.42f, 0.58f, 1.0f),
     .sun_energy = 0.16f,
     .desk_bounce = 0.0f,
     .lamp_on = true,
     .lamp = 1.5f,
     .exposure = 1.25f,
     .glow = 0.30f,
     .glow_threshold = 0.95f,
     .dark_tint = {-0.006f, -0.002f, 0.022f},
     .light_tint = {0.014f, 0.003f, -0.020f},
     .sashes_deg = {0, 0}},
};

// The paint of lamps, and how strongly it shines at each hour.
struct Glow {
    std::string_view material;
    Color off;
    // Indexed by RoomHour like HOURS. Zero means that the lamp shows its unlit paint.
    float energy[3];
};
constexpr Glow GLOWS[] = {
    {"Shade", Color::hex(0xF2E8D5), {1.25f, 0.0f, 1.5f}},
    {"LampGlow", Color::hex(0xF2E8D5), {3.0f, 0.0f, 3.0f}},
    {"Bulb", Color::hex(0xF2E8D5), {1.6f, 0.0f, 3.4f}},
    {"SconceLit", Color::hex(0x8FA583), {1.1f, 0.0f, 1.1f}},
    {"GlobeWindow", Color::hex(0xFFD98A), {1.25f, 1.25f, 1.25f}},
};

constexpr struct {
    Vec3 position;
    float energy, range;
} EVENING_LAMPS[] = {
    {{1.689f, 2.06f, 0.17f}, 0.85f, 1.5f},                                            // sconces
    {{-1.689f, 2.16f, -0.35f}, 0.85f, 1.5f}, {{0.20f, 0.873f, -0.60f}, 1.9f, 0.95f},  // candles
    {{-1.42f, 2.0f, -0.60f}, 0.4f, 1.0f},  // fairy lights
    {{1.42f, 2.0f, -0.60f}, 0.4f, 1.0f},
};
const Color WARM = light_color(1.0f, 0.60f, 0.28f);

// The name must match exactly. Null means that the material is no lamp paint and is left alone.
const Glow* glow_of(const Material& material) {
    const auto found = std::ranges::find(GLOWS, std::string_view(material.name), &Glow::material);
    return found == std::end(GLOWS) ? nullptr : found;
}

// Calls once for each surface, not once for each material. A material shared by several surfaces
// is met again each time, so the call must give the same result when repeated. It changes the
// material in place, which shows on everything that shares it.
template <typename Call>
void each_material(Node& below, const Call& call) {
    below.visit([&](Node& node) {
        if (auto* mesh = as<MeshNode>(&node); mesh && mesh->mesh()) {
            for (const Surface& surface : mesh->mesh()->surfaces) {
                if (surface.material)  // a shape made in code may have none of its own
                    call(*surface.material);
            }
        }
    });
}

}  // namespace

HourLight::HourLight(RoomHour hour)
    : SpaceNode("LightingRig"),
      hour_(hour),
      environment_(&make<EnvironmentNode>("WorldEnvironment")),
      sun_(&make<SunLight>("WindowLight")),
      bounce_(&make<PointLight>("DeskBounce")),
      evening_(&make<SpaceNode>("RoomLights")) {
    // The sun lights every layer but the one on which dress puts the floor. Both places must name
    // the same layer, or the sun would reach the floor through the desk.
    sun_->layers = ALL_LAYERS & ~LAYER_FLOOR;
    bounce_->set_position({0.35f, 0.743f, 0.50f});
    bounce_->range = 2.2f;

    for (const auto& from : EVENING_LAMPS) {
        auto& lamp = evening_->make<PointLight>("Lamp");
        lamp.set_position(from.position);
        lamp.color = WARM;
        lamp.energy = from.energy;
        lamp.range = from.range;
    }
    auto& pendant = evening_->make<SpotLight>("PendantShadow");
    // Hangs at 3.1 m and points straight down; its range of 3.6 m is enough to reach the floor at
    // height 0.
    pendant.set_position({0.10f, 3.1f, 0.05f});
    pendant.set_rotation({radians(-90.0f), 0.0f, 0.0f});
    pendant.color = light_color(1.0f, 0.62f, 0.32f);
    pendant.energy = 1.55f;
    pendant.range = 3.6f;
    pendant.angle_deg = 50.0f;
    pendant.shadows = true;
}

// For NIGHT this gives "assets/generated/props/outside_night". dress compares the same string with
// the source of the model in place.
std::string HourLight::outside_model(RoomHour hour) {
    return std::string("assets/generated/props/outside_") +
           HOURS[static_cast<std::size_t>(hour)].outside;
}

void HourLight::set_hour(RoomHour hour) {
    hour_ = hour;
    const Hour& h = HOURS[static_cast<std::size_t>(hour)];
    Environment& e = environment_->environment;
    e.painted = h.painted;
    e.background = h.behind;
    e.exposure = h.exposure;
    e.glow_intensity = h.glow;
    e.glow_threshold = h.glow_threshold;
    e.dark_tint = h.dark_tint;
    e.light_tint = h.light_tint;

    // The half turn makes azimuth 0 shine straight in through the window. Golden, with 23 and 23,
    // gives a pitch of -23 degrees and a yaw of 203; night, with azimuth -24, gives a yaw of 156
    // and so comes from the other side.
    sun_->set_rotation({radians(-h.elevation_deg), radians(180.0f + h.azimuth_deg), 0.0f});
    sun_->color = h.sun;
    sun_->energy = h.sun_energy;
    sun_->size_deg = h.size_deg;
    // The bounce takes the sun's colour, as it stands for sunlight thrown back. At night its
    // energy is 0.
    bounce_->color = h.sun;
    bounce_->energy = h.desk_bounce;
    evening_->set_visible(hour == RoomHour::NIGHT);
    // Without a parent there is no room to dress yet. The hour is kept, and ready applies it
    // later.
    if (parent())
        dress(*parent());
}

// Everything that looks different at another hour though nobody has touched it.
void HourLight::dress(Node& room) {
    const auto index = static_cast<std::size_t>(hour_);
    const Hour& h = HOURS[index];
    if (Node* outside = room.find("OutsideVista")) {
        const std::string wanted = outside_model(hour_);
        const Node* model = outside->find("Model");
        // The model is replaced only when it comes from another source, so setting the same hour
        // twice does not load it again.
        if (!model || source_of(*model) != wanted) {
            if (Node* old = outside->find("Model"))
                old->free_later();
            outside->add(make_model(wanted));
        }
        // Runs after the exchange, so that a new model gets its brightness too.
        each_material(*outside, [&](Material& m) { m.set("brightness", h.outside_brightness); });
    }
    // Materials are picked by name, and the name stays as it is, so the same ones are found again
    // at the next hour.
    each_material(room, [&](Material& m) {
        if (m.name == "CurtainCloth" || m.name == "Valance" || m.name == "Ruffle") {
            m.set_program("features/window_fx/curtain_cloth");
            m.set("paint_tex", m.parameters().texture("picture"));
        }
        if (const Glow* glow = glow_of(m)) {
            m.set_program("materials/shaders/lamp_paint");
            m.set("off_color", glow->off);
            m.set("energy", glow->energy[index]);
            // A switch beside the strength: "Shade" has energy 0 in the morning and gets 0 here,
            // at night 1.5 and gets 1.
            m.set("glow", glow->energy[index] > 0.0f ? 1.0f : 0.0f);
        }
    });
    if (auto* lamp = room.find<LampSwitch>("Lamp/Controller")) {
        // The hour overrules whatever the switch was set to before. Both fields are written first,
        // so that apply_state works from the new pair.
        lamp->is_on = h.lamp_on;
        lamp->light_energy = h.lamp;
        lamp->apply_state();
    }
    for (Node* cloth : room.find_all_below("Cloth_*")) {
        if (auto* mesh = as<MeshNode>(cloth); mesh && mesh->mesh()) {
            // The wind moves the cloth beyond its mesh, and with the mesh's own bounds it could be
            // culled while still in view. Growing starts from the mesh's bounds each time, so
            // repeated calls do not add up.
            mesh->set_bounds(mesh->mesh()->bounds().grown(WIND_M));
            // The left sash alone decides for all cloths: at 27 or 80 degrees they get the strong
            // wind, at 0 the faint one.
            mesh->set_instance("wind", h.sashes_deg[0] > 0.0f ? 0.35f : 0.04f);
            mesh->set_instance("side", cloth->name() == "Cloth_left" ? -1.0f : 1.0f);
        }
    }
    // The desk and the wall below the window keep the sun off the floor; its shadows end above.
    if (auto* floor = room.find_below<Visual>("Floor"))
        floor->set_layers(LAYER_FLOOR);
    // The right angle is negated because the sashes turn in opposite directions. Golden gives +27
    // degrees on the left and -82 on the right.
    for (const auto& [name, angle_deg] :
         {std::pair("Hinge_left", h.sashes_deg[0]), std::pair("Hinge_right", -h.sashes_deg[1])}) {
        if (auto* hinge = room.find_below<SpaceNode>(name))
            hinge->set_yaw(radians(angle_deg));
    }
    // Follows the same rule as evening_, so that the candles' flames and their light come and go
    // together.
    for (Node* flame : room.find_all_below("Flame?"))
        flame->set_visible(hour_ == RoomHour::NIGHT);
}
