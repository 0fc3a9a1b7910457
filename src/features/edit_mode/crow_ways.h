#pragma once

#include <vector>

#include "room/placement_map.h"

struct Household;

// The crow's ways to its toys and to its places of work and rest.
[[nodiscard]] std::vector<PlacementMap::Way> crow_ways(const Household& gameplay);
