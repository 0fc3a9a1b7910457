// What rain on the panes, fog and moving curtains add to a frame. Both sides are drawn by turns in
// one run, so that whatever else the machine does weighs on both.

#include <benchmark/benchmark.h>

#include <array>
#include <ctime>
#include <functional>

#include "features/at_window/glass_fog.h"
#include "features/gameplay/gameplay.h"
#include "features/window/curtain_wind.h"
#include "room/inspection.h"
#include "seat.h"
#include "sky/outside_vista.h"

namespace {

enum class From { SEAT, WINDOW };
enum class Effect { RAIN, FOG, CURTAINS };

// Of all threads: the driver that draws without a graphics card has many.
double worked_s() {
    timespec now{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
}

void show(Seat& seat, Effect effect, bool on) {
    switch (effect) {
        case Effect::RAIN:
            for (Node* sheet : seat.room->find_all_below("RainSheet"))
                as<Visual>(sheet)->set_transparency(on ? 0.0f : 1.0f);
            break;
        case Effect::FOG:
            seat.tree.first<GlassFog>("glass_fog")->force_fog(on, true);
            break;
        case Effect::CURTAINS:
            seat.room->find<CurtainWind>("CurtainWind")->set_processing(on);
            break;
    }
}

// `whole`: every frame draws everything, as while the view turns.
void window_adds(benchmark::State& state, Effect effect, From from, bool whole) {
    static Seat seat({"--fog"});
    if (!seat.problem.empty())
        return state.SkipWithError(seat.problem.c_str());
    const auto live = [](int frames) {
        for (int i = 0; i < frames; ++i)
            Clock::advance(1.0 / 30), seat.tree.frame(1.0 / 30);
    };
    live(30);
    auto& inspection = *seat.room->find<Gameplay>("Gameplay")->inspection;
    from == From::WINDOW ? inspection.enter_window_focus() : inspection.return_to_room();
    auto& outside = *seat.room->find<OutsideVista>("OutsideVista");
    outside.set_weather(effect == Effect::RAIN ? "Rain" : "Sunny", true);
    outside.set_heavy_rain(0.0f, true);
    show(seat, Effect::FOG, false);
    live(250);
    SpaceWorld& world = SpaceWorld::main(seat.tree);
    world.draw_whole = whole;
    std::array<double, 2> worked{};
    int frames = 0;
    for (auto _ : state) {
        for (const bool on : {false, true}) {
            constexpr int SETTLES = 2, FRAMES = 12;  // two steps of the air outdoors
            show(seat, effect, on);
            for (int i = 0; i < SETTLES; ++i)
                seat.frame();
            const double before = worked_s();
            for (int i = 0; i < FRAMES; ++i)
                seat.frame();
            worked[on ? 1 : 0] += worked_s() - before;
            frames += on ? FRAMES : 0;
        }
    }
    show(seat, effect, true);
    state.counters["without_ms"] = worked[0] / frames * 1000.0;
    state.counters["adds_ms"] = (worked[1] - worked[0]) / frames * 1000.0;
    state.counters["adds_percent"] = (worked[1] / worked[0] - 1.0) * 100.0;
}

}  // namespace

#define ADDS(name, ...) \
    BENCHMARK_CAPTURE(window_adds, name, __VA_ARGS__)->Unit(benchmark::kMillisecond)->Iterations(4)
ADDS(rain, Effect::RAIN, From::SEAT, false);
ADDS(rain_looking_out, Effect::RAIN, From::WINDOW, true);
ADDS(fog_looking_out, Effect::FOG, From::WINDOW, true);
ADDS(curtains, Effect::CURTAINS, From::SEAT, false);
