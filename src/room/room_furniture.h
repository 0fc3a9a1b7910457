#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "platform/space/space_node.h"
#include "room/room_arrangement.h"

// Objects that do something have a class of their own, by name.
using ObjectMakers = std::map<std::string, std::function<std::unique_ptr<SpaceNode>()>>;

// One more thing for a furnished room.
SpaceNode& add_furniture(Node& world, const RoomArrangement::Object& object,
                         const ObjectMakers& makers = {});

// Puts the arrangement into a world: each object a node of its name with a child `Model`, which is
// where the game's features find it, and the soft dark under whatever stands on something.
void furnish(Node& world, const RoomArrangement& room, const ObjectMakers& makers = {});
