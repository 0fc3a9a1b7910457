#pragma once

#include <string_view>

#include "platform/base/vec.h"

class Node;

// What the room's things sound like when they are touched, by their names.
namespace thing_sounds {

// The group for a thing that is put down: "put_china".
[[nodiscard]] std::string_view put_down(std::string_view id);

// How steps sound there: "_cloth", "_sill", or nothing on wood, as the desk is.
[[nodiscard]] std::string_view ground_below(const Node& world, Vec3 feet);

}  // namespace thing_sounds
