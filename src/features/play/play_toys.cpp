/*
 * Collects the toys of the room and joins them to inspection, touch and the watcher. bind() and
 * bring() both pass toys through add(), which sets a toy up and files it twice: in toys_, found by
 * its own id, and in targets_, found by the thing that is touched. The two ids can differ, as for
 * the photo stand, which answers for "polaroid". A loss of input access cancels all toys, and
 * moving a thing cancels the toy that belongs to it.
 */
#include "features/play/play_toys.h"

#include <algorithm>

#include "core/input_coordinator.h"
#include "features/household/household.h"
#include "features/play/cushion_toy.h"
#include "features/play/flip_book.h"
#include "features/play/newton_cradle.h"
#include "features/play/photo_stand.h"
#include "features/play/toy_input.h"
#include "features/play/toy_look.h"
#include "features/play/toy_watcher.h"
#include "features/touch/world_interactions.h"
#include "platform/device/arguments.h"
#include "platform/space/model_node.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "room/placement_rule.h"
#include "room/room_furniture.h"

namespace {

constexpr std::string_view PAINTED[]{"spinning_top", "newton_cradle", "music_box"};
constexpr Vec3 FIRST_PLACE{-0.35f, 0.703f, 0.12f};
constexpr int LAST_IN_ORDER = 1000;  // among the close-ups: after the room's own things

}  // namespace

void PlayToys::bind(Household& gameplay) {
    if (!gameplay.inspection)  // nothing can be touched
        return;
    gameplay_ = &gameplay;
    join_group(GROUP);
    // This sees only direct children of the world. The toys of the cushion and the picture frame
    // sit on other things, so they are made below.
    for (const auto& thing : gameplay.world->children()) {
        if (auto* toy = as<PlayToy>(thing.get()))
            add(*toy, toy->toy_id);
    }
    if (Node* cushion = gameplay.world->find(CushionToy::CUSHION); as<RestingCushion>(cushion))
        add(cushion->make<CushionToy>("CushionToy"), CushionToy::CUSHION);
    if (Node* frame = gameplay.world->find(PhotoStand::CARRIER)) {
        auto& toy = frame->make<PhotoStand>("PhotoStandToy");
        add(toy, PhotoStand::CARRIER);
        toy.bind(*gameplay.session);
    }
    // It goes into toys_ alone: toy() finds it and cancel_all() reaches it, but it has no target,
    // so of_target() doesn't know it.
    if (auto* glass = gameplay.modules->first_below<PlayToy>())  // the fog on the panes
        toys_.emplace_back(glass);
    if (auto* coordinator = gameplay.world->find<InputCoordinator>(InputCoordinator::NODE))
        coordinator->input_access_changed.connect(this, [this](bool allowed) {
            if (!allowed)
                cancel_all(PlayToy::Reason::MODAL);
        });
    if (gameplay.placement)
        gameplay.placement->placement_finished.connect(this, [this](const std::string& id, bool) {
            // The id is that of the thing moved, hence the search by target: moving "polaroid"
            // cancels the photo stand.
            if (PlayToy* moved = of_target(id))
                moved->cancel(PlayToy::Reason::PLACED);
        });
    input = &Node::add(std::make_unique<ToyInput>(gameplay, *this));
    gameplay.interactions->add_direct_handler(*input);
    watcher = &Node::add(std::make_unique<ToyWatcher>(gameplay, *this));
}

void PlayToys::add(PlayToy& toy, std::string_view target_id) {
    toy.setup();
    if (std::ranges::find(PAINTED, target_id) != std::end(PAINTED) &&
        !arguments().has("--no-toy-look"))
        apply_toy_look(toy);
    toys_.emplace_back(&toy);
    targets_.push_back({std::string(target_id), &toy});
    // It moves by itself, and stays as it has come to lie. What rides on something of the room
    // answers together with that.
    for (Inspection::Entry& entry : gameplay_->inspection->registry()) {
        // Compared with the toy's own id, not with target_id, so a toy that rides on something
        // leaves that thing's feedback alone.
        if (entry.target.target_id == toy.toy_id)
            entry.feedback = {};
    }
    // Inspection keeps this action, so it holds a Ref and does nothing once the toy is gone,
    // hidden or not allowed to be touched.
    const auto tapped = [this, toy = Ref(&toy)] {
        if (toy && toy->visible_in_tree() && input->allowed())
            input->tap_toy(*toy);
    };
    gameplay_->inspection->answer_for(target_id, *this, {.tapped = tapped});
}

// ---- what developers bring

const std::vector<PlayToys::Spare>& PlayToys::spare() {
    static const std::vector<Spare> SPARE{{"flip_book", "翻页小书", 52.0f, 0.21f},
                                          {"newton_cradle", "小鸟摆", 16.0f, 0.34f}};
    return SPARE;
}

PlayToy* PlayToys::bring(std::string_view id) {
    const auto wanted = std::ranges::find(spare(), id, &Spare::id);
    // A toy that is already there is returned as it is, so asking twice doesn't make two. An
    // unknown id ends in nullptr, and so does any id before bind() has found an inspection.
    if (!gameplay_ || wanted == spare().end() || toy(id))
        return toy(id);
    RoomArrangement::Object object;
    object.name = id;
    object.model = "assets/generated/play_toys/" + object.name;
    object.position = FIRST_PLACE;
    object.shown = false;
    auto& made = *as<PlayToy>(
        &add_furniture(*gameplay_->world, object,
                       {{"flip_book", [] { return std::make_unique<FlipBook>(); }},
                        {"newton_cradle", [] { return std::make_unique<NewtonCradle>(); }}}));
    const Box box = bounds_of(made);
    InspectionTarget target;
    target.target_id = target.node_path = id;
    target.display_name = wanted->name;
    target.order_index = LAST_IN_ORDER;
    target.focus_point = target.bounds_center = box.center();
    target.bounds_size = target.framing_size_override = box.size();
    // The width to frame comes from the table, not from the model: the flip book is framed 0.21
    // wide whatever its box says, while height and depth stay those of the box.
    target.framing_size_override.x = wanted->wide_m;
    target.view_from_room = target.front_view = true;
    target.front_pitch.any = wanted->pitch_deg;
    target.placement_rule = PlacementRule::named("decor");
    gameplay_->inspection->register_target(std::move(target));
    // The target has to be registered by now, because add() looks through the registry to clear
    // its feedback.
    add(made, id);
    toy_ready.emit(made);
    return &made;
}

PlayToy* PlayToys::toy(std::string_view id) const {
    // Emptied Refs are passed over, so a toy that was freed counts as absent and bring() can make
    // it again.
    const auto found =
        std::ranges::find_if(toys_, [&](const auto& toy) { return toy && toy->toy_id == id; });
    return found != toys_.end() ? found->get() : nullptr;
}

PlayToy* PlayToys::of_target(std::string_view target_id) const {
    const auto found = std::ranges::find(targets_, target_id, &Target::id);
    return found != targets_.end() ? found->toy.get() : nullptr;
}

void PlayToys::cancel_all(PlayToy::Reason reason) {
    // The finger is let go first, as cancelled, and then the toys. `input` can still be null,
    // because bind() connects the access signal before it makes it.
    if (input)
        input->end_pointer(true);
    for (const Ref<PlayToy>& toy : toys_) {
        if (toy)
            toy->cancel(reason);
    }
}
