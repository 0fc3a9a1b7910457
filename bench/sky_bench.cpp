// What the sky costs: mixing a look, and drawing the real room with and without all that lies
// beyond its window.

#include <benchmark/benchmark.h>

#include "seat.h"
#include "sky/lighting_rig.h"
#include "sky/outside_vista.h"
#include "sky/presets.h"

namespace {

void sky_look_mixed(benchmark::State& state) {
    const Presets& presets = Presets::shared();
    const SkyState half{.time_from = DayPhase::DAY,
                        .time_to = DayPhase::DUSK,
                        .time_k = 0.5f,
                        .weather_from = Weather::CLEAR_SKY,
                        .weather_to = Weather::RAIN,
                        .weather_k = 0.5f};
    for (auto _ : state)
        benchmark::DoNotOptimize(presets.compose(half, 1050.0));
}

void sky_from_the_seat(benchmark::State& state, const char* weather, bool outside, bool whole,
                       const ViewLighting::Tuning& tuning = {}) {
    // Built by the first case and shared by the later ones, so each case sets again what an
    // earlier one may have changed: weather, heavy rain, the outside, tuning and draw_whole. A
    // window that failed to open skips them all.
    static Seat seat;
    if (!seat.problem.empty())
        return state.SkipWithError(seat.problem.c_str());
    auto& vista = *seat.room->find<OutsideVista>("OutsideVista");
    vista.set_weather(weather, true);
    vista.set_heavy_rain(0.0f, true);
    vista.set_visible(outside);
    // Passed on even when it is the default, because an earlier case may have turned on grain or
    // curve in the same rig.
    seat.room->find<LightingRig>("LightingRig")->view->tune(tuning);
    SpaceWorld& world = SpaceWorld::main(seat.tree);
    world.draw_whole = whole;
    // 150 steps of 1/30 s let five seconds of the room's time pass without drawing.
    for (int i = 0; i < 150; ++i)  // until all stands still
        seat.tree.frame(1.0 / 30), Clock::advance(1.0 / 30);
    // These frames are drawn but not timed, so that what only the first pictures after a change
    // cost stays out of the result.
    for (int i = 0; i < 30; ++i)
        seat.frame();
    for (auto _ : state)
        seat.frame();
    // Read once after the loop and not divided by the iterations.
    state.counters["draws"] = world.counts.draw_calls;
    state.counters["triangles"] = world.counts.triangles;
}

}  // namespace

BENCHMARK(sky_look_mixed)->Unit(benchmark::kMicrosecond);
// What follows the name goes to sky_from_the_seat() as its arguments. The count is fixed at 60
// frames, two seconds of the room's time, so that each case covers the same stretch.
#define SEAT(name, ...)                                     \
    BENCHMARK_CAPTURE(sky_from_the_seat, name, __VA_ARGS__) \
        ->Unit(benchmark::kMillisecond)                     \
        ->MeasureProcessCPUTime()                           \
        ->Iterations(60)
SEAT(noon_at_rest, "Sunny", true, false);
SEAT(noon_without_outside, "Sunny", false, false);
SEAT(noon_whole, "Sunny", true, true);
SEAT(noon_whole_without_outside, "Sunny", false, true);
SEAT(noon_whole_with_film_grain, "Sunny", true, true, {.film_grain = true});
SEAT(noon_whole_with_film_curve, "Sunny", true, true, {.film_curve = true});
SEAT(noon_at_rest_with_both, "Sunny", true, false, {.film_grain = true, .film_curve = true});
SEAT(night_at_rest, "Night", true, false);
SEAT(rain, "Rain", true, false);
