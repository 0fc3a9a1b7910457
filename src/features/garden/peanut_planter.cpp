/*
 * Shows one growth stage of the peanut plant by switching the visibility of the stage nodes in its
 * model. ready looks these nodes up, and each change of stage goes through refresh, which also
 * tells the listeners. The glow is separate from this: one shared overlay material whose strength
 * is either fixed or driven by a looping tween.
 */
#include "features/garden/peanut_planter.h"

#include <algorithm>
#include <string>

#include "platform/base/log.h"
#include "platform/base/numbers.h"
#include "platform/space/visual.h"
#include "ui/tokens.h"

void PeanutPlanter::ready() {
    find_stages();
}

void PeanutPlanter::find_stages() {
    const Node* model = find("Model");
    for (int stage = 0; stage < STAGES; ++stage)
        stage_nodes_[stage] =
            model ? model->find_below<SpaceNode>("Stage" + std::to_string(stage)) : nullptr;
    // A missing stage is only logged; its pointer stays null, and refresh and come_up pass over
    // it.
    if (std::ranges::count(stage_nodes_, nullptr) > 0)
        log_error("Peanut model must include all five stages");
    refresh();
}

void PeanutPlanter::show_growth(int stage, bool is_planted) {
    growth_stage_ = std::clamp(stage, 0, STAGES - 1);
    planted_ = is_planted;
    refresh();
}

void PeanutPlanter::come_up() {
    constexpr float SMALLER = 0.7f, RISES_S = 4.0f;
    SpaceNode* plant = stage_nodes_[growth_stage_];
    if (!plant || !planted_)
        return;
    const Vec3 full = plant->scale();
    plant->set_scale(full * SMALLER);
    // For a full scale of 1 the plant starts at 0.7, is at 0.85 after two seconds and at 1 after
    // four.
    plant->tween()->run(RISES_S, Ease::sine_in_out,
                        [=](float t) { plant->set_scale(full * lerp(SMALLER, 1.0f, t)); });
}

void PeanutPlanter::refresh() {
    for (int stage = 0; stage < STAGES; ++stage) {
        if (stage_nodes_[stage])
            stage_nodes_[stage]->set_visible(planted_ && stage == growth_stage_);
    }
    presentation_changed.emit(growth_stage_, planted_);
}

void PeanutPlanter::set_glow(bool on, bool calm) {
    constexpr float CALM = 0.22f, LOW = 0.06f, HIGH = 0.3f, HALF_S = 0.9f;
    const auto shine = [this](float strength) {
        glow_->set_color(Tokens::GLOW.with_alpha(strength));
    };
    // The old pulse must stop first, or it would go on writing its own strength over the new one.
    if (pulse_)
        pulse_->stop();
    pulse_ = nullptr;
    if (!on) {
        if (glow_)
            shine(0.0f);
        return;
    }
    if (!glow_) {
        glow_ =
            Material::plain(Tokens::GLOW.with_alpha(0.0f), {.blend = Blend::ADD, .unshaded = true});
        visit([this](Node& below) {
            if (auto* mesh = as<MeshNode>(&below))
                mesh->set_overlay(glow_);
        });
    }
    if (calm)
        return shine(CALM);
    // Up and down take 0.9 s each, and the loop ends at the strength it starts from, so it repeats
    // without a jump.
    pulse_ = tween();
    pulse_->run(HALF_S, Ease::sine_in_out, [=](float t) { shine(lerp(LOW, HIGH, t)); });
    pulse_->run(HALF_S, Ease::sine_in_out, [=](float t) { shine(lerp(HIGH, LOW, t)); });
    pulse_->loop();
}
