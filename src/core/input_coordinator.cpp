/*
 * Boils the held leases and the pause state down to one answer, whether touches may reach the
 * room. Both paths end in `update_access`, which drops the half-done gesture, shows or hides the
 * barrier layer and tells listeners when the answer has flipped. An owner's `leaving_tree` is
 * connected with its first lease and disconnected with its last, so that an owner leaving the tree
 * gives back whatever it still holds.
 */
#include "core/input_coordinator.h"

#include <algorithm>

#include "platform/canvas/canvas_stage.h"

InputCoordinator::InputCoordinator()
    : barrier_(make<CanvasLayer>("ModalInputBarrier", BLOCKER_LAYER)) {
    barrier_.make<Control>("BlockWorldControls").fill_parent();
    barrier_.set_visible(false);
}

bool InputCoordinator::room_is_free(const Node& room) {
    const auto* coordinator = room.find<InputCoordinator>(NODE);
    return !coordinator || coordinator->allows_world_input();
}

int InputCoordinator::acquire(Node* owner, std::string_view purpose) {
    if (!owner || !owner->inside_tree() || purpose.empty())
        return 0;
    // Asked before the new lease is stored; afterwards it would be true each time and nothing
    // would be connected.
    if (!owns_any(owner))
        owner->leaving_tree.connect(this, [this, owner] { release_owner(owner); });
    const int token = ++last_token_;
    leases_[token] = {owner, std::string(purpose)};
    update_access();
    return token;
}

void InputCoordinator::release(int token) {
    const auto lease = leases_.find(token);
    if (lease == leases_.end())
        return;
    Node* const owner = lease->second.owner;
    leases_.erase(lease);
    if (!owns_any(owner))
        owner->leaving_tree.disconnect(this);
    update_access();
}

void InputCoordinator::release_owner(const Node* owner) {
    // Tokens are gathered first, because `release` erases from `leases_` and would invalidate the
    // loop's iterator.
    std::vector<int> tokens;
    for (const auto& [token, lease] : leases_) {
        if (lease.owner == owner)
            tokens.push_back(token);
    }
    for (const int token : tokens)
        release(token);
}

bool InputCoordinator::owns_any(const Node* owner) const {
    return std::ranges::any_of(leases_,
                               [&](const auto& lease) { return lease.second.owner == owner; });
}

std::vector<std::string> InputCoordinator::active_overlays() const {
    std::vector<std::string> purposes;
    for (const auto& [token, lease] : leases_)
        purposes.push_back(lease.purpose);
    return purposes;
}

void InputCoordinator::reset_gestures() {
    if (auto* router = parent() ? parent()->find<PendingInput>("GestureRouter") : nullptr)
        router->cancel_pending_input();
}

void InputCoordinator::update_access() {
    reset_gestures();
    const bool allowed = allows_world_input();
    barrier_.set_visible(!allowed);
    // With two overlapping leases, listeners hear `false` at the first and `true` after the last.
    if (allowed == announced_)
        return;
    announced_ = allowed;
    input_access_changed.emit(allowed);
}

void InputCoordinator::notice(Notice what) {
    switch (what) {
        case Notice::focus_lost:
        case Notice::resized:
            reset_gestures();
            break;
        case Notice::paused:
        case Notice::resumed:
        case Notice::focus_gained:
            // Regained focus ends a pause too.
            paused_ = what == Notice::paused;
            update_access();
            break;
        default:
            break;
    }
}
