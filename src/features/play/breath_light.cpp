/*
 * Finds the crow a place with room for the light, then draws the light as two flat discs, a flower
 * that grows with the breath and a ring of fixed size. ready() makes both and must have run before
 * the level is set. One tween at a time drives the brightness of the two, from the first
 * appearance through touches to the end, where it also frees the node.
 */
#include "features/play/breath_light.h"

#include <algorithm>
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_footing.h"
#include "features/play/flat_disc.h"
#include "platform/base/numbers.h"
#include "platform/space/visual.h"

namespace {

constexpr float FLOWER_M = 0.29f, RING_M = 0.30f;
constexpr float FARTHEST_FORWARD_M = 0.12f;  // z: the desk ends a ring's breadth before it
constexpr float ASIDE_M[]{0.0f, 0.1f, -0.1f, 0.2f, -0.2f, 0.3f, -0.3f}, LEVEL_M = 0.15f;
constexpr float SOLE_M = 0.0055f;                // above what it stands on
constexpr float RESTING = 0.8f, TOUCHED = 1.0f;  // how clearly the ring is seen

}  // namespace

void BreathLight::make_room(CrowBehavior& crow) {
    const Vec3 here = crow.destination();  // it may still be in the air
    const Vec3 back{here.x, here.y, std::min(here.z, FARTHEST_FORWARD_M)};
    const std::vector<CrowBehavior::Thing> things = crow.things_within(1.0f);
    const auto* footing = crow.first_below<CrowFooting>();
    const auto beside = [&](float way) {
        Vec3 at = back + Vec3{way, 0.0f, 0.0f};
        // Out of its nest it comes down to the desk.
        const std::optional<float> ground = footing ? footing->ground_below(at) : std::nullopt;
        if (ground && at.y - *ground > CrowFooting::DEEP_M)
            at.y = *ground + SOLE_M;
        return at;
    };
    // A place may lie a little lower than the start but not by LEVEL_M or more. Things count as in
    // the way only when they are near its height as well as within the ring.
    const auto free = [&](Vec3 at) {
        return back.y - at.y < LEVEL_M && crow.may_stand(at) &&
               std::ranges::none_of(
                   things,
                   [at](const auto& thing) {
                       return std::abs(thing.at.y - at.y) < LEVEL_M &&
                              distance(thing.at.flat(), at.flat()) < RING_M;
                   });
    };
    // The smallest step wins, and of two equal ones that toward positive x. With one thing 0.15 to
    // that side, at the same depth and height, the tries 0, 0.1, -0.1 and 0.2 all come too close,
    // and -0.2 is taken. If none is free the crow stays at back.
    const auto* aside = std::ranges::find_if(ASIDE_M, [&](float way) { return free(beside(way)); });
    const Vec3 place = aside == std::end(ASIDE_M) ? back : beside(*aside);
    if (place.y < back.y)
        crow.step_aside(place);
    else if (distance(place, here) > 0.0f)
        crow.move_to(place, CrowLocomotion::Kind::HOPS);
}

void BreathLight::ready() {
    const auto lay = [this](const char* name, float radius, float height, MaterialRef& look) {
        look = std::make_shared<Material>("features/play/breathe_light",
                                          DrawState{.blend = Blend::ALPHA, .unshaded = true});
        look->set("amount", 0.0f);
        auto& disc = make<MeshNode>(name);
        disc.set_mesh(make_flat_disc(radius, look));
        disc.set_casts_shadow(false);
        // The discs lie 2 mm apart so that they do not flicker through each other where they
        // overlap.
        disc.set_position({0.0f, height, 0.0f});
        return &disc;
    };
    flower_ = lay("BreatheDisc", FLOWER_M, 0.004f, flower_look_);
    lay("BreatheRing", RING_M, 0.006f, ring_look_);
    ring_look_->set("ring", 1.0f);
    set_level(0.0f);
    fade(RESTING, 0.4f);
}

void BreathLight::set_level(float level) {
    // An empty breath still shows a flower of 0.3 of its size; half full gives 0.65.
    const float size = lerp(0.3f, 1.0f, level);
    flower_->set_scale({size, 1.0f, size});
    flower_look_->set("level", level);
}

void BreathLight::fade(float to, float seconds) {
    // Two tweens at once would both write amount_. The new one starts from the value reached so
    // far, so an interrupted fade does not jump.
    if (fading_)
        fading_->stop();
    fading_ = tween();
    fading_->run(seconds, Ease::linear, [this, from = amount_, to](float t) {
        amount_ = lerp(from, to, t);
        ring_look_->set("amount", amount_);
        // The flower is at its full 1 already when the ring rests at 0.8, so a touch brightens the
        // ring alone.
        flower_look_->set("amount", std::min(1.0f, amount_ / RESTING));
    });
}

void BreathLight::show_finger(bool down) {
    fade(down ? TOUCHED : RESTING, 0.15f);
}

void BreathLight::go_out() {
    fade(0.0f, 0.5f);
    // Must be the last fade of this light: another would stop the tween that is to free the node.
    fading_->call([this] { free_later(); });
}
