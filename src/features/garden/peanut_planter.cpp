#include "features/garden/peanut_planter.h"

#include <algorithm>
#include <string>

#include "platform/base/log.h"

void PeanutPlanter::ready() {
    const Node* model = find("Model");
    for (int stage = 0; stage < STAGES; ++stage)
        stage_nodes_[stage] =
            model ? model->find_below<SpaceNode>("Stage" + std::to_string(stage)) : nullptr;
    if (std::ranges::count(stage_nodes_, nullptr) > 0)
        log_error("Peanut model must include all five stages");
    refresh();
}

void PeanutPlanter::show_growth(int stage, bool is_planted) {
    growth_stage_ = std::clamp(stage, 0, STAGES - 1);
    planted_ = is_planted;
    refresh();
}

void PeanutPlanter::refresh() {
    for (int stage = 0; stage < STAGES; ++stage) {
        if (stage_nodes_[stage])
            stage_nodes_[stage]->set_visible(planted_ && stage == growth_stage_);
    }
    presentation_changed.emit(growth_stage_, planted_);
}
