/*
 * Lights a tray's flames one after another as night comes and puts them out again by day. A single
 * running number, burning_, counts the flames alight, fractions included; process moves it and
 * show turns it into flame sizes and the strength of one shared light.
 */
#include "sky/candles.h"

#include <utility>

#include "platform/base/numbers.h"
#include "room/lamp_paint.h"
#include "sky/outside_weather.h"

namespace {

// Between the two marks the candles stay as they are, so a night hovering around 0.35 cannot make
// them flicker on and off.
constexpr float LIT_FROM = 0.42f, OUT_BELOW = 0.3f;  // of the night
constexpr Vec3 LIGHT_AT{0.0f, 0.17f, 0.06f};
constexpr float ENERGY = 1.9f;
constexpr float EACH_S = 0.9f;  // the way of the match, then the flame grows

}  // namespace

void Candles::ready() {
    auto* tray = parent()->parent()->find<SpaceNode>("shop_candle_tray_01");
    if (!tray)
        return;
    for (Node* flame : tray->find_all_below("Flame?")) {
        set_lamp_glow(*flame, 1.0f);
        if (auto* node = as<SpaceNode>(flame))
            flames_.push_back({Ref(node), node->scale()});
    }
    light_ = &tray->make<PointLight>("Light");
    light_->set_position(LIGHT_AT);
    light_->color = Color{1.0f, 0.60f, 0.28f}.to_srgb();
    light_->range = 0.95f;
    show();
}

void Candles::process(double dt) {
    const auto* outside = parent()->parent()->find<OutsideWeather>("OutsideVista");
    const float night = burn_by_day ? 1.0f : outside ? outside->night_amount() : 0.0f;
    if (lit_ ? night < OUT_BELOW : night > LIT_FROM)
        lit_ = !lit_;
    const float wanted = lit_ ? static_cast<float>(flames_.size()) : 0.0f;
    // Whoever opens the room in the evening finds them burning.
    const float step = std::exchange(begun_, true) ? static_cast<float>(dt) / EACH_S : wanted;
    // Once all is settled, nothing is written to the scene.
    if (burning_ == wanted)
        return;
    burning_ = move_toward(burning_, wanted, step);
    show();
}

void Candles::show() {
    float light = 0.0f, behind = burning_;
    for (const Flame& flame : flames_) {
        // With burning_ at 2.7 the flames get 2.7, 1.7, 0.7 and -0.3: two full, one at half size,
        // the next out.
        const float size = smoothstep(0.4f, 1.0f, behind--);
        light += size / static_cast<float>(flames_.size());
        if (flame.node) {
            flame.node->set_visible(size > 0.0f);
            // A hidden flame keeps its full scale, never zero.
            flame.node->set_scale(flame.size * (size > 0.0f ? size : 1.0f));
        }
    }
    if (light_) {
        light_->set_visible(light > 0.0f);
        light_->energy = ENERGY * light;
    }
}
