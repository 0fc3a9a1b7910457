#include "features/play/play_toys.h"

#include <algorithm>

#include "core/input_coordinator.h"
#include "features/gameplay/gameplay.h"
#include "features/play/cushion_toy.h"
#include "features/play/photo_stand.h"
#include "features/play/toy_input.h"
#include "features/play/toy_watcher.h"
#include "features/touch/world_interactions.h"
#include "room/inspection.h"
#include "room/tap_feedback.h"

namespace {

constexpr const char* TOYS[]{"water_dish", "snow_globe", "spinning_top", "music_box"};

}  // namespace

void PlayToys::bind(Gameplay& gameplay) {
    if (!gameplay.inspection)  // nothing can be touched
        return;
    gameplay_ = &gameplay;
    join_group(GROUP);
    for (const char* id : TOYS) {
        if (auto* toy = gameplay.world->find<PlayToy>(id))
            add(*toy, id);
    }
    if (Node* cushion = gameplay.world->find(CushionToy::CUSHION); as<RestingCushion>(cushion))
        add(cushion->make<CushionToy>("CushionToy"), CushionToy::CUSHION);
    if (Node* frame = gameplay.world->find(PhotoStand::CARRIER)) {
        auto& toy = frame->make<PhotoStand>("PhotoStandToy");
        add(toy, PhotoStand::CARRIER);
        toy.bind(*gameplay.session);
    }
    if (auto* coordinator = gameplay.world->find<InputCoordinator>("InputCoordinator"))
        coordinator->input_access_changed.connect(this, [this](bool allowed) {
            if (!allowed)
                cancel_all(PlayToy::Reason::MODAL);
        });
    input = &Node::add(std::make_unique<ToyInput>(gameplay, *this));
    gameplay.interactions->add_direct_handler(*input);
    watcher = &Node::add(std::make_unique<ToyWatcher>(gameplay, *this));
}

void PlayToys::add(PlayToy& toy, std::string_view target_id) {
    toy.setup();
    toys_.emplace_back(&toy);
    targets_.push_back({std::string(target_id), &toy});
    const auto tapped = [this, id = std::string(target_id), toy = Ref(&toy)] {
        if (const auto* entry = gameplay_->inspection->find_target(id); entry && entry->feedback)
            entry->feedback->reset();  // it answers by itself
        if (toy && toy->visible_in_tree() && input->allowed())
            input->tap_toy(*toy);
    };
    gameplay_->inspection->answer_for(target_id, *this, {.tapped = tapped});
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

void PlayToys::cancel_all(PlayToy::Reason reason) {
    if (input)
        input->end_pointer(true);
    for (const Ref<PlayToy>& toy : toys_) {
        if (toy)
            toy->cancel(reason);
    }
}
