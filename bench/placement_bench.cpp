// Moving the room's things: one judgement in the full room, one touch event while a thing follows
// the finger, and giving everything its place when the room opens.

#include <benchmark/benchmark.h>

#include "features/gameplay/gameplay.h"
#include "features/room_set/room_defaults.h"
#include "lived_room.h"
#include "room/placement.h"

namespace {

constexpr const char* CANDLES = "shop_candle_tray_01";

void placement_evaluate(benchmark::State& state) {
    LivedRoom here;
    const auto* placement = here.room->find<Placement>(Placement::NODE);
    int cell = 0;
    for (auto _ : state) {
        cell = (cell + 7) % 300;
        const Vec2 uv{-1.7f + 0.17f * static_cast<float>(cell % 20),
                      -0.5f + 0.07f * static_cast<float>(cell / 20)};
        benchmark::DoNotOptimize(
            placement->evaluate({.id = CANDLES, .surface_id = "desk", .uv = uv}));
    }
}
BENCHMARK(placement_evaluate)->Unit(benchmark::kMicrosecond);

void placement_drag(benchmark::State& state) {
    LivedRoom here;
    auto* placement = here.room->find<Placement>(Placement::NODE);
    placement->begin(CANDLES);
    float way = 0.0f;
    for (auto _ : state) {
        way = way > 700.0f ? 0.0f : way + 3.0f;
        placement->move_screen({100 + way, 1100 + way / 3});
    }
}
BENCHMARK(placement_drag)->Unit(benchmark::kMicrosecond);

void room_defaults(benchmark::State& state) {
    LivedRoom here;
    auto* defaults = here.room->find<Gameplay>("Gameplay")->room_defaults;
    for (auto _ : state)
        defaults->install();
}
BENCHMARK(room_defaults)->Unit(benchmark::kMicrosecond);

// With its models read, as after the reveal: everything built, measured and put in its place.
void room_opens(benchmark::State& state) {
    LivedRoom warm;
    for (auto _ : state)
        LivedRoom here;
}
BENCHMARK(room_opens)->Unit(benchmark::kMillisecond);

}  // namespace
