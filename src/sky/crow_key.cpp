/*
 * Gives the crow's materials a rim light, a key light direction and a tint, all by way of shared
 * material parameters. Process looks for these materials anew on each frame until some are found.
 * Tint and rim strength are kept in fields meanwhile, so that take_materials can hand over what
 * was set before the crow was there.
 */
#include "sky/crow_key.h"

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "sky/outside_weather.h"

namespace {

constexpr Color MOON_RIM = Color::hex(0xA9BCEB);
constexpr float MOON_RIM_STRENGTH = 1.0f, RIM_PER_S = 1.2f;
constexpr float FAINT_RIM_STRENGTH = 0.45f;  // so that it is found in a dark corner
constexpr float SKY_RIM_STRENGTH = 0.5f;     // by day, against the window
constexpr float PITCH_DEG = 33.0f;

}  // namespace

void CrowKey::take_materials() {
    Node* crow = parent()->parent()->find("CrowAnchor/Crow");
    if (!crow)
        return;
    // Surfaces may share a material; it is taken once, so that set writes to it only once.
    crow->visit([this](Node& node) {
        const auto* mesh = as<MeshNode>(&node);
        for (std::size_t i = 0; mesh && mesh->mesh() && i < mesh->mesh()->surfaces.size(); ++i) {
            const MaterialRef worn = mesh->active_material(i);
            if (worn && worn->program().starts_with("materials/crow") &&
                !std::ranges::count(crow_, worn))
                crow_.push_back(worn);
        }
    });
    set("rim_color", MOON_RIM);
    set("rim_width", 0.18f);
    set("rim_dir_amount", 1.0f);
    set("rim_dir", Vec3{0.0f, 0.8f, -0.6f});
    set("rim_strength", moon_rim_);
    set("tone_tint", tint_);
}

void CrowKey::set(const char* parameter, const Parameter& value) {
    for (const MaterialRef& material : crow_)
        material->set(parameter, value);
}

void CrowKey::apply_room(const Look::Room& room) {
    // Ambient 0.2 gives 0.71; below about 0.06 it stays at 0.6, so the crow never goes black.
    const float k = std::clamp(0.55f + 0.8f * room.ambient, 0.6f, 1.0f);
    tint_ = (lerp(WHITE, room.ambient_color, 0.25f) * k).with_alpha(1.0f);
    set("tone_tint", tint_);
}

void CrowKey::process(double dt) {
    if (crow_.empty())
        take_materials();
    const auto* outside = parent()->parent()->find<OutsideWeather>("OutsideVista");
    const float strength = watching ? MOON_RIM_STRENGTH : FAINT_RIM_STRENGTH;
    const float night = outside ? outside->night_amount() : 0.0f;
    // Watching gives 0.5 by day and 1.0 in full night; not watching gives 0 and 0.45.
    const float wanted = std::max(strength * night, watching ? SKY_RIM_STRENGTH : 0.0f);
    const float rim = move_toward(moon_rim_, wanted, RIM_PER_S * static_cast<float>(dt));
    if (rim != moon_rim_)
        set("rim_strength", moon_rim_ = rim);
    if (const Camera* camera = SpaceWorld::main(*tree()).camera()) {
        const Vec3 ahead = -camera->global_transform().basis.z;
        // Only the heading counts: looking up or down leaves the light at its own pitch.
        const Vec3 flat = ahead.flat().normalized();
        const float up = radians(PITCH_DEG);
        set("key_dir", flat * std::cos(up) + UP * std::sin(up));
    }
}
