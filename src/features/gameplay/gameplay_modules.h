#pragma once

#include "features/gameplay/gameplay.h"

// A feature that joins the room in its turn. The tables in gameplay_modules.cpp set the order.
struct GameplayModule {
    const char* name;
    void (*join)(Gameplay& gameplay, const char* name);
};

// Below Gameplay, whose field it fills first; then it is bound.
template <typename T, T* Household::*field = nullptr>
void join_gameplay(Gameplay& gameplay, const char* name) {
    auto made = std::make_unique<T>();
    made->set_name(name);
    if constexpr (field != nullptr)
        gameplay.*field = made.get();
    T& module = gameplay.add(std::move(made));
    if constexpr (requires { module.bind(gameplay); })
        module.bind(gameplay);
    else
        module.bind(*gameplay.session);
}

void add_room_modules(Gameplay& gameplay);  // with the room's objects
void add_late_modules(Gameplay& gameplay);  // when everything else stands
