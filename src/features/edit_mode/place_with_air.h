#pragma once

#include <optional>

#include "room/placement_judge.h"

struct Household;

// Where a thing that never had a place would stand well: in sight, with some air around it, the
// tall behind the small, and in nobody's way. So the whole room fills evenly.
[[nodiscard]] std::optional<PlacementEvaluation> place_with_air(const Household& gameplay,
                                                                const PlacementJudge::Thing& thing);
