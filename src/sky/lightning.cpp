/*
 * Times lightning and thunder during heavy rain and shapes each flash. `process` counts down to
 * the next strike; `strike` lays out a curve of seconds and levels and sets the thunder's delay;
 * later frames read the curve into `flash_`, from which `show` drives a lamp in the room. The lamp
 * hangs below the lighting rig, and without a rig the flashes and signals still run.
 */
#include "sky/lightning.h"

#include <cmath>

#include "core/preferences.h"
#include "platform/base/numbers.h"
#include "platform/tree/scene_tree.h"
#include "sky/outside_weather.h"

namespace {

constexpr float MIN_GAP_S = 14.0f, MAX_GAP_S = 34.0f;
constexpr float FIRST_S = 5.0f;  // after heavy rain has set in
constexpr float ROOM_ENERGY = 2.4f;
constexpr Color COLD{0.74f, 0.82f, 1.0f};
constexpr Vec3 SHINES_DEG{-38.0f, -172.0f, 0.0f};

}  // namespace

Lightning::Lightning(std::uint64_t seed) : Node("Lightning"), wait_s(FIRST_S), random_(seed) {}

void Lightning::ready() {
    weather_ = as<OutsideWeather>(parent());
    Node* room = parent()->parent();
    Node* rig = room ? room->find("LightingRig") : nullptr;
    if (!rig)
        return;
    light_ = &rig->make<SunLight>("LightningLight");
    light_->color = COLD;
    light_->energy = 0.0f;
    light_->set_visible(false);
    light_->set_rotation({radians(SHINES_DEG.x), radians(SHINES_DEG.y), radians(SHINES_DEG.z)});
    // Takes over the window light's layers, so the flash spares what the sun spares.
    if (const auto* window = rig->find<SunLight>("WindowLight"))
        light_->layers = window->layers;
}

// The lamp belongs to the rig and would otherwise outlive this node.
void Lightning::leaving() {
    if (light_)
        light_->free_later();
}

void Lightning::strike() {
    strike(random_.range(0.55f, 1.0f));
}

void Lightning::strike(float strength) {
    const auto* preferences = tree()->root().first_below<Preferences>();
    if (preferences && preferences->reduce_motion()) {
        // One slow swell to less than half the strength, in place of the flicker.
        shape_ = {{0.0f, 0.0f}, {0.35f, 0.45f * strength}, {1.4f, 0.0f}};
    } else {
        const float gap = random_.range(0.09f, 0.2f);
        shape_ = {{0.0f, 0.0f},
                  {0.03f, strength},
                  {0.12f, 0.25f * strength},
                  {0.12f + gap, 0.9f * strength},
                  {0.17f + gap, 0.55f * strength},
                  {0.72f + gap, 0.0f}};
        if (random_.chance(0.35f)) {
            shape_.push_back({0.87f + gap, 0.35f * strength});
            shape_.push_back({1.12f + gap, 0.0f});
        }
    }
    into_s_ = 0.0f;
    // Stronger means nearer and sooner: at strength 1 the thunder follows after 0.48 to 1.8 s, at
    // 0.55 after 0.84 to 3.15 s.
    thunder_in_s_ = random_.range(0.8f, 3.0f) * (1.6f - strength);
    thunder_strength_ = strength;
    flashed.emit(strength);
}

float Lightning::heavy() const {
    // A product, so both must be high: 0.8 and 0.6 give 0.48, which is not enough for `process`.
    return weather_ ? weather_->heavy_rain() * weather_->weather_mix().z : 0.0f;
}

// Straight lines between the points, and dark after the last.
float Lightning::level_at(float seconds) const {
    for (std::size_t i = 1; i < shape_.size(); ++i) {
        const Vec2 from = shape_[i - 1], to = shape_[i];
        if (to.x >= seconds)
            return lerp(from.y, to.y, (seconds - from.x) / std::max(to.x - from.x, 0.0001f));
    }
    return 0.0f;
}

void Lightning::process(double dt) {
    const auto seconds = static_cast<float>(dt);
    // Below zero means no thunder is pending, so each one sounds once.
    const bool thunder_due = thunder_in_s_ >= 0.0f && (thunder_in_s_ -= seconds) < 0.0f;
    if (thunder_due)
        thunder_in_s_ = -1.0f;
    if (into_s_ >= 0.0f) {
        into_s_ += seconds;
        flash_ = level_at(into_s_);
        if (into_s_ > shape_.back().x) {
            into_s_ = -1.0f;
            flash_ = 0.0f;
        }
    } else if (heavy() > 0.5f) {
        wait_s -= seconds;
        if (wait_s <= 0.0f) {
            wait_s = random_.range(MIN_GAP_S, MAX_GAP_S);
            strike();
        }
    } else {
        // Any lull starts the wait over, so lightning needs 5 s of unbroken heavy rain first.
        wait_s = FIRST_S;
    }
    show();
    if (thunder_due)
        thunder.emit(thunder_strength_);
}

void Lightning::show() {
    if (!light_)
        return;
    light_->set_visible(flash_ > 0.01f);
    light_->energy =
        flash_ * ROOM_ENERGY * lerp(0.7f, 1.0f, weather_ ? weather_->night_amount() : 0.0f);
}
