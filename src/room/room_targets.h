#pragma once

#include <vector>

#include "platform/tree/node.h"
#include "room/inspection_target.h"

// What can be tapped in a furnished room, as data/scenes/targets.json tells: one line a thing, in
// the order in which the player leafs through them. What a line leaves open comes from the model.
[[nodiscard]] std::vector<InspectionTarget> read_room_targets(const Node& room);
