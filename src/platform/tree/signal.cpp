/*
 * Keeps the listeners of a signal and lets them change while it is being emitted. The state is
 * made with the first connection; removal only marks a slot, and marked slots are erased once no
 * emission runs. An Emission counts itself in and out, so the outermost one does the erasing, or
 * deletes the state if the signal died meanwhile.
 */
#include "platform/tree/signal.h"

#include <algorithm>
#include <memory>
#include <vector>

struct Listeners::State {
    std::vector<std::unique_ptr<Slot>> slots;  // their places hold while a listener runs
    int next_id = 1;
    int emitting = 0;
    // An owner's death does not set this; the next emission that comes across the slot does.
    bool untidy = false;
    bool dead = false;

    void tidy() {
        if (untidy)
            std::erase_if(slots, [](const auto& slot) { return !slot->alive(); });
        untidy = false;
    }

    template <typename Test>
    void remove_if(Test test) {
        for (const auto& slot : slots) {
            if (test(*slot))
                slot->gone = untidy = true;
        }
        if (emitting == 0)
            tidy();
    }

    template <typename Test>
    [[nodiscard]] int count(Test test) const {
        return static_cast<int>(std::ranges::count_if(
            slots, [&](const auto& slot) { return slot->alive() && test(*slot); }));
    }
};

Listeners::~Listeners() {
    if (state_ && state_->emitting > 0)
        state_->dead = true;  // the running emission cleans up
    else
        delete state_;
}

Connection Listeners::add(Slot* slot, const Object* owner, bool once) {
    if (!state_)
        state_ = new State;
    slot->owner = owner;
    // Once the owner is gone its Ref is null too, so this flag tells such a slot from one that
    // never had an owner.
    slot->owned = owner != nullptr;
    slot->once = once;
    slot->id = state_->next_id++;
    state_->slots.emplace_back(slot);
    return {slot->id};
}

void Listeners::disconnect(Connection connection) {
    if (state_)
        state_->remove_if([&](const Slot& slot) { return slot.id == connection.id; });
}

void Listeners::disconnect(const Object* owner) {
    if (state_)
        state_->remove_if([&](const Slot& slot) { return slot.owned && slot.owner == owner; });
}

bool Listeners::connected(const Object* owner) const {
    const auto theirs = [&](const Slot& slot) { return slot.owned && slot.owner == owner; };
    return state_ && state_->count(theirs) > 0;
}

int Listeners::listeners() const {
    return state_ ? state_->count([](const Slot&) { return true; }) : 0;
}

// With three slots present_ is 3: a fourth added by a listener is out of reach here, but a nested
// emission counts it.
Listeners::Emission::Emission(State& state) : state_(state), present_(state.slots.size()) {
    ++state_.emitting;
}

Listeners::Slot* Listeners::Emission::next() {
    while (at_ < present_ && !state_.dead) {
        Slot* const slot = state_.slots[at_++].get();
        if (!slot->alive()) {
            state_.untidy = true;
            continue;
        }
        // Marked before the call, so that a nested emission skips it; the slot itself stays until
        // the outermost emission ends.
        if (slot->once)
            slot->gone = state_.untidy = true;
        return slot;
    }
    return nullptr;
}

Listeners::Emission::~Emission() {
    if (--state_.emitting > 0)
        return;
    if (state_.dead)
        delete &state_;
    else
        state_.tidy();
}
