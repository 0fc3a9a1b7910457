#pragma once

#include "features/shop/rules_dev.h"

struct Household;

// Where a developer owns everything, the room stands as a show room: each thing in a place of its
// own, whatever the first furnishing made of it, and the candles lit.
class RoomShowcase final : public Node {
public:
    static bool enabled();

    void bind(Household& gameplay);
    void apply();
    // Whatever would go back to where the player has put it.
    [[nodiscard]] std::vector<RulesDev::Moved> out_of_place() const;

private:
    Sequence begin();

    Household* gameplay_ = nullptr;
};
