#pragma once

#include <string_view>

#include "platform/tree/node.h"

struct Household;

// Makes the room's furniture carry things: shelves, trays and books offer their tops, and the wall
// shelf takes along what stands on it.
class RoomSetCore final : public Node {
public:
    void bind(Household& gameplay);

    // The crow's nest may also stand on the window sill. A device setting, on by default.
    [[nodiscard]] static bool cushion_on_sill();

private:
    void add_top(Node& piece, std::string_view id, const class Json& record);
    void take_over_old_shelf();

    Household* gameplay_ = nullptr;
};
