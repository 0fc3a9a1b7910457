/*
 * Hangs additive quads on the lamps and flames of the room and an additive overlay on the lamp's
 * shade, then sets their strength each frame from daylight, the lamp's switch and the level of the
 * room lights. build() finds the sources once; after that process() looks every few seconds for
 * new flames and forgets halos that are gone. show() does all the dimming, so the other methods
 * only fill halos_ and shade_.
 */
#include "sky/warm_glow.h"

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/space/mesh_shapes.h"
#include "room/lamp_switch.h"
#include "sky/outside_vista.h"
#include "sky/outside_weather.h"
#include "sky/room_lights.h"

namespace {

constexpr Color LAMP_TINT{1.0f, 0.62f, 0.28f}, CANDLE_TINT{1.0f, 0.7f, 0.34f};
constexpr float BY_DAY = 0.22f;  // of their strength in the dark
constexpr float SHADE_GLOW = 0.4f, SHADE_BY_DAY = 0.4f;
constexpr float UNSEEN = 0.004f;
constexpr float CANDLE_M = 0.16f;
constexpr float LOOK_S = 3.0f;

}  // namespace

void WarmGlow::ready() {
    // Until build() has run, the pointers are null and halos_ is empty, which show() copes with.
    defer([this] { build(); });
}

void WarmGlow::build() {
    Node& room = *parent();
    outside_ = room.find<OutsideVista>("OutsideVista");
    lights_ = room.find<RoomLights>("LightingRig/RoomLights");
    lamp_ = room.find<LampSwitch>("Lamp/Controller");
    if (auto* light = room.find<SpaceNode>("Lamp/LampLight")) {
        add_halo(*light, {0, 0.04f, 0}, 0.62f, Kind::LAMP, 0.55f, LAMP_TINT);
        add_halo(*light, {0, 0.17f, 0}, 0.34f, Kind::LAMP, 0.26f, LAMP_TINT);
        add_halo(*light, {0, -0.1f, 0}, 0.5f, Kind::LAMP, 0.32f, LAMP_TINT);
    }
    if (lights_) {
        for (const RoomLights::Lit& lit : lights_->lights())
            add_halo(*lit.light, {}, lit.energy > 1.0f ? 0.9f : 0.55f, Kind::ROOM, 0.42f,
                     LAMP_TINT);
    }
    find_flames();
    dress_shade();
    show();
}

// Also those that the player has only now put there.
void WarmGlow::find_flames() {
    for (Node* node : parent()->find_all_below("Flame*")) {
        auto* flame = as<Visual>(node);
        // A flame that already has its halo is passed over, so the search can be repeated without
        // doubling any.
        if (!flame || flame->find("Halo"))
            continue;
        // The halo hangs below the flame and shrinks or grows with it, so its size is divided by
        // the flame's scale: at scale 0.5 the quad is made 0.32 wide and still appears as 0.16.
        const float scale = std::max(flame->global_transform().basis.x.length(), 0.001f);
        add_halo(*flame, flame->local_bounds().center(), CANDLE_M / scale, Kind::CANDLE, 0.5f,
                 CANDLE_TINT);
    }
}

void WarmGlow::add_halo(SpaceNode& on, Vec3 at, float size_m, Kind kind, float gain, Color tint) {
    // Each halo needs a material of its own, because show() gives each its own strength.
    auto look =
        std::make_shared<Material>("features/window_fx/halo", DrawState{.blend = Blend::ADD});
    look->set("tint", tint);
    auto& halo = on.make<MeshNode>("Halo");
    halo.set_mesh(make_quad({size_m, size_m}, look));
    halo.set_position(at);
    halo.set_casts_shadow(false);
    halo.set_bounds(Box::around({}, Vec3::all(size_m)));
    halos_.push_back({&halo, std::move(look), kind, gain});
}

void WarmGlow::dress_shade() {
    const Node* lamp = parent()->find("Lamp");
    auto* shade = lamp ? lamp->find_below<MeshNode>("Shade") : nullptr;
    // With another material on the first surface shade_ stays empty, and show() leaves the shade
    // alone.
    if (!shade || !shade->mesh() || shade->mesh()->surfaces[0].material_name != "Shade")
        return;
    const Box bounds = shade->mesh()->bounds();
    shade_ = shade;
    shade_glow_ =
        std::make_shared<Material>("features/window_fx/shade_glow", DrawState{.blend = Blend::ADD});
    shade_glow_->set("span", Vec2{bounds.min.y, bounds.max.y});
}

void WarmGlow::process(double dt) {
    look_s_ += static_cast<float>(dt);
    if (look_s_ >= LOOK_S) {
        look_s_ = 0.0f;
        std::erase_if(halos_, [](const Halo& halo) { return !halo.mesh; });
        find_flames();
    }
    show();
}

// Parameters that stay the same cost nothing.
void WarmGlow::show() {
    const float by_day = outside_ ? outside_->daylight() : 1.0f;
    // 1 in the dark, 0.22 in full daylight, 0.61 halfway. Without a vista it counts as full day.
    const float dim = lerp(1.0f, BY_DAY, by_day);
    const bool lit = lamp_ && lamp_->is_on;
    // In step with the air outdoors, so that no picture is drawn for it alone.
    const float air_s = air_seconds();
    // Stays between 0.9 and 1.1, and is shared by all candles.
    const float flicker = 1.0f + 0.06f * std::sin(11.0f * air_s) + 0.04f * std::sin(23.7f * air_s);
    for (const Halo& halo : halos_) {
        if (!halo.mesh)
            continue;
        const float on = halo.kind == Kind::LAMP   ? (lit ? 1.0f : 0.0f)
                         : halo.kind == Kind::ROOM ? (lights_ ? lights_->level() : 0.0f)
                                                   : flicker;  // and goes with its flame
        const float strength = halo.gain * on * dim;
        halo.mesh->set_visible(strength > UNSEEN);
        halo.look->set("strength", strength);
    }
    if (shade_) {
        // The null overlay takes the glow off again when the lamp goes out. Its strength is 0.4 in
        // the dark and 0.16 in full daylight.
        shade_->set_overlay(lit ? shade_glow_ : nullptr);
        shade_glow_->set("strength", SHADE_GLOW * lerp(1.0f, SHADE_BY_DAY, by_day));
    }
}
