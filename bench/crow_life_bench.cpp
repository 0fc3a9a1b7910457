// The dearest thing that the crow does in one frame: to look for a way to each of its spots.

#include <algorithm>
#include <ctime>

#include <benchmark/benchmark.h>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_spot.h"
#include "features/crow_interaction/haul_plan.h"
#include "features/gameplay/gameplay.h"
#include "lived_room.h"
#include "room/placement.h"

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

// One frame of thinking out how to drag the nest across a full desk, and the dearest one.
void haul_plan_frame(benchmark::State& state) {
    LivedRoom here;
    const auto& gameplay = *here.room->find<Gameplay>("Gameplay");
    const auto plan = [&] {
        return HaulPlan(*here.room, *gameplay.behavior, *gameplay.placement, "cushion_nest_01",
                        {-0.9f, 0.0f});
    };
    std::optional<HaulPlan> thinking(plan());
    std::clock_t dearest = 0;
    for (auto _ : state) {
        const std::clock_t before = std::clock();
        const bool done = thinking->think();
        dearest = std::max(dearest, std::clock() - before);
        if (done)
            thinking.emplace(plan());
    }
    state.counters["dearest_us"] = 1e6 * static_cast<double>(dearest) / CLOCKS_PER_SEC;
}
BENCHMARK(haul_plan_frame)->Unit(benchmark::kMicrosecond);

}  // namespace
