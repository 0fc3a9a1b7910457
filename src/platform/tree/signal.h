#pragma once

#include <algorithm>
#include <cassert>
#include <functional>
#include <memory>
#include <vector>

#include "platform/tree/object.h"

// Names one connection; false when there never was one.
struct Connection {
    int id = 0;
    explicit operator bool() const { return id != 0; }
};

// Calls its listeners at once, in the order in which they came. Listeners may connect, disconnect,
// emit again and free the signal's owner meanwhile; one that joins during an emission hears the
// next. A connection made for an owner ends with it.
template <typename... Arguments>
class Signal {
public:
    using Call = std::function<void(Arguments...)>;

    Signal() = default;
    Signal(const Signal&) = delete;
    Signal& operator=(const Signal&) = delete;
    ~Signal() {
        if (state_ && state_->emitting > 0)
            state_->dead = true;  // the running emission cleans up
        else
            delete state_;
    }

    Connection connect(Call call) { return add({std::move(call), {}, false, false}); }
    Connection connect(Object* owner, Call call) {
        assert(owner && "an owner that is there");
        return add({std::move(call), owner, true, false});
    }
    template <typename Owner>
    Connection connect(Owner* owner, void (Owner::*method)(Arguments...)) {
        return connect(owner, [owner, method](Arguments... all) { (owner->*method)(all...); });
    }
    Connection connect_once(Object* owner, Call call) {
        return add({std::move(call), owner, owner != nullptr, true});
    }

    void disconnect(Connection connection) {
        remove_if([&](const Slot& slot) { return slot.id == connection.id; });
    }
    void disconnect(const Object* owner) {
        remove_if([&](const Slot& slot) { return slot.owned && slot.owner == owner; });
    }

    [[nodiscard]] bool connected(Connection connection) const {
        return count([&](const Slot& slot) { return slot.id == connection.id; }) > 0;
    }
    [[nodiscard]] bool connected(const Object* owner) const {
        return count([&](const Slot& slot) { return slot.owned && slot.owner == owner; }) > 0;
    }
    [[nodiscard]] int listeners() const {
        return count([](const Slot&) { return true; });
    }

    void emit(Arguments... arguments) const {
        State* const state = state_;
        if (!state)
            return;
        ++state->emitting;
        const std::size_t present = state->slots.size();
        for (std::size_t i = 0; i < present && !state->dead; ++i) {
            Slot& slot = *state->slots[i];
            if (!slot.alive()) {
                state->untidy = true;
                continue;
            }
            if (slot.once) {
                slot.gone = true;
                state->untidy = true;
            }
            slot.call(arguments...);
        }
        if (--state->emitting > 0)
            return;
        if (state->dead)
            delete state;
        else
            state->tidy();
    }

private:
    struct Slot {
        Call call;
        Ref<const Object> owner;
        bool owned;
        bool once;
        bool gone = false;
        int id = 0;

        [[nodiscard]] bool alive() const { return !gone && (!owned || owner); }
    };
    struct State {
        std::vector<std::unique_ptr<Slot>> slots;  // their places hold while a listener runs
        int next_id = 1;
        int emitting = 0;
        bool untidy = false;
        bool dead = false;

        void tidy() {
            if (untidy)
                std::erase_if(slots, [](const auto& slot) { return !slot->alive(); });
            untidy = false;
        }
    };

    Connection add(Slot slot) {
        if (!state_)
            state_ = new State;
        slot.id = state_->next_id++;
        state_->slots.push_back(std::make_unique<Slot>(std::move(slot)));
        return {state_->slots.back()->id};
    }

    template <typename Test>
    void remove_if(Test test) {
        if (!state_)
            return;
        for (const auto& slot : state_->slots) {
            if (test(*slot))
                slot->gone = state_->untidy = true;
        }
        if (state_->emitting == 0)
            state_->tidy();
    }

    template <typename Test>
    int count(Test test) const {
        if (!state_)
            return 0;
        return static_cast<int>(std::ranges::count_if(
            state_->slots, [&](const auto& slot) { return slot->alive() && test(*slot); }));
    }

    State* state_ = nullptr;  // most signals of most objects never have a listener
};
