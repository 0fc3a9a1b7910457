#include "features/play/play_toys.h"

#include <algorithm>

#include "core/input_coordinator.h"
#include "features/gameplay/gameplay.h"
#include "features/play/cushion_toy.h"
#include "features/play/toy_input.h"
#include "features/play/toy_watcher.h"
#include "features/touch/world_interactions.h"
#include "platform/device/arguments.h"
#include "platform/device/folders.h"
#include "room/inspection.h"
#include "room/tap_feedback.h"

namespace {

constexpr const char* FILE_NAME = "mossglade_play_toys.cfg";

}  // namespace

const std::vector<PlayToys::Row>& PlayToys::rows() {
    static const std::vector<Row> ROWS{{"water_dish", "小水盘"},
                                       {"snow_globe", "雪花球"},
                                       {"spinning_top", "小陀螺"},
                                       {"music_box", "音乐盒"}};
    return ROWS;
}

void PlayToys::bind(Gameplay& gameplay) {
    Inspection* const inspection = gameplay.inspection;
    if (!inspection)  // nothing can be touched
        return;
    gameplay_ = &gameplay;
    join_group(GROUP);
    const SettingsFile file = keeps_file() ? SettingsFile(user_path(FILE_NAME)) : SettingsFile("");
    for (const Row& row : rows()) {
        auto* toy = gameplay.world->find<PlayToy>(row.id);
        if (!toy)
            continue;
        toy->setup();
        add(*toy, row.id);
        if (keeps_file() && !file.get("out", row.id, true).to_bool(true))
            away_.emplace_back(row.id);
        refresh(row.id);
    }
    if (Node* cushion = gameplay.world->find(CushionToy::CUSHION); as<RestingCushion>(cushion)) {
        auto& toy = cushion->make<CushionToy>("CushionToy");
        toy.setup();
        add(toy, CushionToy::CUSHION);
    }
    inspection->refresh_navigation();
    inspection->target_activated.connect(this, &PlayToys::on_target);
    if (auto* coordinator = gameplay.world->find<InputCoordinator>("InputCoordinator"))
        coordinator->input_access_changed.connect(this, [this](bool allowed) {
            if (!allowed)
                cancel_all(PlayToy::Reason::MODAL);
        });
    input = &Node::add(std::make_unique<ToyInput>(gameplay, *this));
    gameplay.interactions->add_direct_handler(*input);
    watcher = &Node::add(std::make_unique<ToyWatcher>(gameplay, *this));
}

bool PlayToys::keeps_file() const {
    return !arguments().tool_run;
}

void PlayToys::add(PlayToy& toy, std::string_view target_id) {
    toys_.emplace_back(&toy);
    targets_.push_back({std::string(target_id), &toy});
}

PlayToy* PlayToys::toy(std::string_view id) const {
    const auto found =
        std::ranges::find_if(toys_, [&](const auto& toy) { return toy && toy->toy_id == id; });
    return found != toys_.end() ? found->get() : nullptr;
}

PlayToy* PlayToys::of_target(std::string_view target_id) const {
    const auto found = std::ranges::find(targets_, target_id, &Target::id);
    return found != targets_.end() ? found->toy.get() : nullptr;
}

bool PlayToys::wanted(std::string_view id) const {
    return toy(id) && std::ranges::find(away_, id) == away_.end();
}

bool PlayToys::shown(std::string_view id) const {
    const PlayToy* found = toy(id);
    return found && found->visible_in_tree();
}

void PlayToys::refresh(const std::string& id) {
    if (PlayToy* found = toy(id))
        found->set_visible(wanted(id));
}

void PlayToys::set_out(std::string_view id, bool out) {
    if (!toy(id) || wanted(id) == out)
        return;
    if (out) {
        std::erase(away_, id);
    } else {
        toy(id)->cancel(PlayToy::Reason::PUT_AWAY);
        away_.emplace_back(id);
    }
    const std::string name(id);
    refresh(name);
    gameplay_->inspection->refresh_navigation();
    if (keeps_file()) {
        SettingsFile file(user_path(FILE_NAME));
        file.set("out", name, out);
        file.save();
    }
    toy_shown.emit(name, shown(id));
}

void PlayToys::cancel_all(PlayToy::Reason reason) {
    if (input)
        input->end_pointer(true);
    for (const Ref<PlayToy>& toy : toys_) {
        if (toy)
            toy->cancel(reason);
    }
}

void PlayToys::on_target(const std::string& id, bool user_tap) {
    PlayToy* const toy = of_target(id);
    if (!toy)
        return;
    if (auto* entry = gameplay_->inspection->find_target(id); entry && entry->feedback)
        entry->feedback->reset();  // it answers by itself
    if (user_tap && input->allowed() && toy->visible_in_tree())
        input->tap_toy(*toy);
}
