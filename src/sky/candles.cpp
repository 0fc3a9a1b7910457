#include "sky/candles.h"

#include "room/lamp_paint.h"
#include "sky/outside_weather.h"

namespace {

constexpr float LIT_FROM = 0.42f, OUT_BELOW = 0.3f;  // of the night
constexpr Vec3 LIGHT_AT{0.0f, 0.17f, 0.06f};

}  // namespace

void Candles::ready() {
    auto* tray = parent()->parent()->find<SpaceNode>("shop_candle_tray_01");
    if (!tray)
        return;
    for (Node* flame : tray->find_all_below("Flame?")) {
        set_lamp_glow(*flame, 1.0f);
        flames_.emplace_back(flame);
    }
    light_ = &tray->make<PointLight>("Light");
    light_->set_position(LIGHT_AT);
    light_->color = Color{1.0f, 0.60f, 0.28f}.to_srgb();
    light_->energy = 1.9f;
    light_->range = 0.95f;
    light(false);
}

void Candles::process(double) {
    const auto* outside = parent()->parent()->find<OutsideWeather>("OutsideVista");
    const float night = burn_by_day ? 1.0f : outside ? outside->night_amount() : 0.0f;
    if (lit_ ? night < OUT_BELOW : night > LIT_FROM)
        light(!lit_);
}

void Candles::light(bool on) {
    lit_ = on;
    if (light_)
        light_->set_visible(on);
    for (const Ref<Node>& flame : flames_) {
        if (flame)
            flame->set_visible(on);
    }
}
