#pragma once

#include <optional>

#include "room/placement_judge.h"

struct Household;

// Where a thing that never had a place would stand well: in sight, with some air around it, the
// tall behind the small, and in nobody's way. So the whole room fills evenly. Both ask before the
// thing is in the player's hand: then it is in nobody's way anywhere.
[[nodiscard]] std::optional<PlacementEvaluation> place_with_air(const Household& gameplay,
                                                                const PlacementJudge::Thing& thing);

// Whether the crow could no longer go to a toy or a place of work or rest.
[[nodiscard]] bool closes_a_way(const Household& gameplay, const PlacementJudge::Thing& thing,
                                const PlacementEvaluation& there);
