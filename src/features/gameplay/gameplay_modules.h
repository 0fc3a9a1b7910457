#pragma once

#include "features/household/household.h"

// A feature that joins the room in its turn. The tables in gameplay_modules.cpp set the order.
struct GameplayModule {
    const char* name;
    void (*join)(Household& gameplay, const char* name);
    const char* after[4] = {};  // whom it looks for while it joins
};

// Below `modules`. The field is filled first, then the feature is bound.
template <typename T, T* Household::* field = nullptr>
void join_gameplay(Household& gameplay, const char* name) {
    auto made = std::make_unique<T>();
    made->set_name(name);
    if constexpr (field != nullptr)
        gameplay.*field = made.get();
    T& module = gameplay.modules->add(std::move(made));
    if constexpr (requires { module.bind(gameplay); })
        module.bind(gameplay);
    else if constexpr (requires { module.bind(*gameplay.modules); })
        module.bind(*gameplay.modules);
    else
        module.bind(*gameplay.session);
}

void add_room_modules(Household& gameplay);  // with the room's objects
void add_late_modules(Household& gameplay);  // when everything else stands
