/*
 * Switches the desk lamp's light and painted parts together, at once or by a short fade. Both ways
 * end in `show`, which turns one level from 0 to 1 into energy, visibility and glow. The energy is
 * a product of the hour's energy, the tuned share and this level, so one can change while the
 * others keep their value.
 */
#include "room/lamp_switch.h"

#include <algorithm>

#include "platform/base/log.h"
#include "platform/base/numbers.h"
#include "room/inspection.h"
#include "room/lamp_paint.h"

namespace {

constexpr float ON_S = 0.16f, OFF_S = 0.1f;

}  // namespace

void LampSwitch::ready() {
    light_ = parent()->find<PointLight>("LampLight");
    if (light_)
        range_ = light_->range, attenuation_ = light_->attenuation;
    apply_state();
    defer([this] {  // the room's last nodes are still to come
        if (auto* inspection = parent()->parent()->find<Inspection>("Inspection"))
            inspection->answer_for("lamp", *this, {.tapped = [this] { toggle(); }});
    });
}

void LampSwitch::apply_state() {
    if (fade_)
        fade_->stop();
    show(is_on ? 1.0f : 0.0f);
}

void LampSwitch::set_light_energy(float energy) {
    light_energy_ = energy;
    if (light_)
        light_->energy = energy * bright_ * level_;
}

void LampSwitch::tune(float bright, float reach) {
    constexpr float STEEPEST = 1.6f,
                    NEAREST = 0.55f;  // the shorter it reaches, the sooner it falls
    bright_ = bright;
    set_light_energy(light_energy_);
    if (!light_)
        return;
    // Both start from the values as built, so repeated calls do not add up. A reach of 0.775 puts
    // the attenuation halfway to `STEEPEST`.
    light_->range = range_ * reach;
    light_->attenuation =
        lerp(attenuation_, STEEPEST, std::clamp((1.0f - reach) / (1.0f - NEAREST), 0.0f, 1.0f));
}

void LampSwitch::toggle() {
    is_on = !is_on;
    print_line(std::string("MOSSGLADE_LAMP on=") + (is_on ? "true" : "false"));
    toggled.emit(is_on);
    if (fade_)
        fade_->stop();
    fade_ = tween();
    // Starting from the present level lets a second tap turn a running fade round without a jump.
    fade_->run(
        is_on ? ON_S : OFF_S, Ease::sine_in_out,
        [this, from = level_, to = is_on ? 1.0f : 0.0f](float t) { show(lerp(from, to, t)); });
}

void LampSwitch::show(float level) {
    level_ = level;
    if (light_) {
        light_->energy = light_energy_ * bright_ * level;
        light_->set_visible(level > 0.0f);
    }
    if (Node* model = parent()->find("Model"))
        set_lamp_glow(*model, level);
}
