#pragma once

#include "platform/tree/node.h"
#include "room/room_arrangement.h"

// Puts the arrangement into a world: each object a node of its name with a child `Model`, which is
// where the game's features find it, and the soft dark under whatever stands on something.
void furnish(Node& world, const RoomArrangement& room);
