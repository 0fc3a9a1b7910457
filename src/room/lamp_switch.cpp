#include "room/lamp_switch.h"

#include "platform/base/log.h"
#include "platform/base/numbers.h"

namespace {

constexpr float ON_S = 0.16f, OFF_S = 0.1f;

float paint_energy(std::string_view material) {
    return material == "LampGlow" ? 3.0f : material == "Shade" ? 1.35f : 0.0f;
}

}  // namespace

void LampSwitch::ready() {
    light_ = parent()->find<PointLight>("LampLight");
    apply_state();
}

void LampSwitch::apply_state() {
    if (fade_)
        fade_->stop();
    show(is_on ? 1.0f : 0.0f);
}

void LampSwitch::toggle() {
    is_on = !is_on;
    print_line(std::string("MOSSGLADE_LAMP on=") + (is_on ? "true" : "false"));
    toggled.emit(is_on);
    if (fade_)
        fade_->stop();
    fade_ = tween();
    fade_->run(
        is_on ? ON_S : OFF_S, Ease::sine_in_out,
        [this, from = level_, to = is_on ? 1.0f : 0.0f](float t) { show(lerp(from, to, t)); });
}

void LampSwitch::show(float level) {
    level_ = level;
    if (light_) {
        light_->energy = light_energy * level;
        light_->set_visible(level > 0.0f);
    }
    Node* model = parent()->find("Model");
    if (!model)
        return;
    model->visit([&](Node& node) {
        const auto* mesh = as<MeshNode>(&node);
        if (!mesh || !mesh->mesh())
            return;
        for (const Surface& surface : mesh->mesh()->surfaces) {
            if (const float energy = paint_energy(surface.material->name); energy > 0.0f) {
                surface.material->set("energy", energy);
                surface.material->set("glow", level);
            }
        }
    });
}
