/*
 * Fills the placement map's list of ways: named checks that answer yes or no when called. The
 * nest's places come first, each answered by a haul plan run to its end, then the ways from
 * crow_ways are moved in behind them. Without a placement map or a crow behaviour it adds nothing.
 */
#include "lookdev/kept_ways.h"

#include <utility>

#include "features/crow/crow_behavior.h"
#include "features/crow_interaction/crow_haul.h"
#include "features/crow_interaction/haul_plan.h"
#include "features/edit_mode/crow_ways.h"
#include "features/household/household.h"
#include "room/placement.h"
#include "room/placement_map.h"

namespace {

// place.at is a point on the floor plan, so its y goes in as the world's z. A nest that already
// lies there has no way to find, yet counts as a yes.
bool nest_can_go(const Household& game, const CrowHaul::Place& place) {
    const PlacementSurface* desk = game.placement->surface(HaulPlan::SURFACE);
    const Vec2 uv = desk->frame(*game.world).uv_of({place.at.x, 0.0f, place.at.y});
    HaulPlan plan(*game.world, *game.behavior, *game.placement, std::string(place.id), uv);
    while (!plan.think()) {
    }
    return plan.found() || plan.already_there;
}

}  // namespace

void keep_ways(Household& game) {
    auto* map = game.placement ? game.placement->find<PlacementMap>(PlacementMap::NODE) : nullptr;
    if (!map || !game.behavior)
        return;
    // Each check copies the id and name but refers to the game and the place, so both must outlive
    // the map's list.
    for (const CrowHaul::Place& place : CrowHaul::places())
        map->ways.push_back({std::string(place.id), std::string(place.name),
                             [&game, &place] { return nest_can_go(game, place); }});
    for (PlacementMap::Way& way : crow_ways(game))
        map->ways.push_back(std::move(way));
}
