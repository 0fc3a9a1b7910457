#pragma once

#include <cassert>
#include <functional>

#include "platform/tree/object.h"

// Names one connection; false when there never was one.
struct Connection {
    int id = 0;
    explicit operator bool() const { return id != 0; }
};

// Who listens to a signal, whatever it tells them.
class Listeners {
public:
    Listeners() = default;
    Listeners(const Listeners&) = delete;
    Listeners& operator=(const Listeners&) = delete;
    ~Listeners();

    void disconnect(Connection connection);
    void disconnect(const Object* owner);

    [[nodiscard]] bool connected(const Object* owner) const;
    [[nodiscard]] int listeners() const;

protected:
    struct Slot {
        virtual ~Slot() = default;
        [[nodiscard]] bool alive() const { return !gone && (!owned || owner); }

        Ref<const Object> owner;
        bool owned = false;
        bool once = false;
        bool gone = false;
        int id = 0;
    };
    struct State;

    // Goes through those who listened when it began.
    class Emission {
    public:
        explicit Emission(State& state);
        Emission(const Emission&) = delete;
        Emission& operator=(const Emission&) = delete;
        ~Emission();
        Slot* next();  // null after the last

    private:
        State& state_;
        std::size_t at_ = 0, present_;
    };

    Connection add(Slot* slot, const Object* owner, bool once);  // frees it when it is gone

    State* state_ = nullptr;  // most signals of most objects never have a listener
};

// Calls its listeners at once, in the order in which they came. Listeners may connect, disconnect,
// emit again and free the signal's owner meanwhile; one that joins during an emission hears the
// next. A connection made for an owner ends with it.
template <typename... Arguments>
class Signal : public Listeners {
public:
    using Call = std::function<void(Arguments...)>;

    Connection connect(Call call) { return add(new Hearing(std::move(call)), nullptr, false); }
    Connection connect(Object* owner, Call call) {
        assert(owner && "an owner that is there");
        return add(new Hearing(std::move(call)), owner, false);
    }
    template <typename Owner>
    Connection connect(Owner* owner, void (Owner::*method)(Arguments...)) {
        return connect(owner, [owner, method](Arguments... all) { (owner->*method)(all...); });
    }
    Connection connect_once(Object* owner, Call call) {
        return add(new Hearing(std::move(call)), owner, true);
    }

    void emit(Arguments... arguments) const {
        if (!state_)
            return;
        Emission emission(*state_);
        while (Slot* slot = emission.next())
            static_cast<Hearing*>(slot)->call(arguments...);
    }

private:
    struct Hearing final : Slot {
        explicit Hearing(Call to) : call(std::move(to)) {}
        Call call;
    };
};
