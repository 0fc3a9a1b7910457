/*
 * Lists a way for each crow station of the two modes and for each toy, with a check that looks at
 * the room when it is called, not when the list is made.
 */
#include "features/edit_mode/crow_ways.h"

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_station_resolver.h"
#include "features/household/household.h"
#include "features/play/play_toys.h"
#include "features/play/toy_watcher.h"

std::vector<PlacementMap::Way> crow_ways(const Household& gameplay) {
    std::vector<PlacementMap::Way> ways;
    if (!gameplay.behavior)
        return ways;
    for (const char* mode : {"study", "relax"}) {
        for (const CrowStation& station : CrowStations::load(mode).stations) {
            // The station is copied into the check, so it doesn't depend on the loaded list. The
            // household is held by reference and must outlive the ways.
            ways.push_back(
                {"crow", station.id, [&gameplay, station] {
                     const StationResolver places(*gameplay.world, *gameplay.behavior);
                     const StationSpot spot = places.resolve(station);
                     return spot.valid &&
                            !places.legs(gameplay.behavior->position(), spot.stand).empty();
                 }});
        }
    }
    if (auto* toys = gameplay.modules->find<PlayToys>(PlayToys::NODE))
        for (const Ref<PlayToy>& toy : toys->toys())
            ways.push_back(
                {"crow", toy->toy_id, [toys, toy] { return toy && toys->watcher->can_use(*toy); }});
    return ways;
}
