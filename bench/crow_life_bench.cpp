// The dearest thing that the crow does in one frame: to look for a way to each of its spots.

#include <benchmark/benchmark.h>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_spot.h"
#include "features/gameplay/gameplay.h"
#include "lived_room.h"

namespace {

void crow_looks_for_ways(benchmark::State& state) {
    LivedRoom here;
    const CrowBehavior& crow = *here.room->find<Gameplay>("Gameplay")->behavior;
    for (auto _ : state) {
        state.PauseTiming();
        here.live();  // the furniture is measured anew in each frame
        state.ResumeTiming();
        for (const CrowSpot* spot : crow.spots->spots())
            benchmark::DoNotOptimize(
                crow.locomotion->choose_kind(crow.position(), spot->global_position(), false));
    }
}
BENCHMARK(crow_looks_for_ways)->Unit(benchmark::kMicrosecond);

}  // namespace
