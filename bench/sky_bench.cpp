// What the sky costs: mixing a look, and drawing the real room with and without all that lies
// beyond its window.

#include <benchmark/benchmark.h>

#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/window.h"
#include "platform/render/gl.h"
#include "platform/render/space_renderer.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"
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

// The room upright on a phone, seen from the player's seat.
struct Seat {
    static constexpr int WIDTH = 300, HEIGHT = 650;

    Seat() {
        Arguments given;
        given.tool_run = true;
        given.user_dir = "/tmp/mossglade_bench";
        given.user = {"--qa", "--portrait"};
        set_arguments(given);
        Clock::start({.by_frames = true});
        problem = window.open("sky", {WIDTH, HEIGHT}, true);
        if (!problem.empty())
            return;
        tree.root().make<CanvasStage>("CanvasStage");
        tree.resize({WIDTH, HEIGHT}, {WIDTH, HEIGHT});
        room = &tree.root().add(make_main_scene());
        renderer = std::make_unique<SpaceRenderer>(textures);
    }
    void frame() {
        Clock::advance(1.0 / 30);
        tree.frame(1.0 / 30);
        renderer->draw(SpaceWorld::main(tree), {.width = WIDTH, .height = HEIGHT}, tree.time());
        glFinish();
    }

    Window window;
    std::string problem;
    TextureStore textures;
    std::unique_ptr<SpaceRenderer> renderer;
    SceneTree tree;
    Node* room = nullptr;
};

void sky_from_the_seat(benchmark::State& state, const char* weather, bool outside, bool whole,
                       const ViewLighting::Tuning& tuning = {}) {
    static Seat seat;
    if (!seat.problem.empty())
        return state.SkipWithError(seat.problem.c_str());
    auto& vista = *seat.room->find<OutsideVista>("OutsideVista");
    vista.set_weather(weather, true);
    vista.set_heavy_rain(0.0f, true);
    vista.set_visible(outside);
    seat.room->find<LightingRig>("LightingRig")->view->tune(tuning);
    SpaceWorld& world = SpaceWorld::main(seat.tree);
    world.draw_whole = whole;
    for (int i = 0; i < 150; ++i)  // until all stands still
        seat.tree.frame(1.0 / 30), Clock::advance(1.0 / 30);
    for (int i = 0; i < 30; ++i)
        seat.frame();
    for (auto _ : state)
        seat.frame();
    state.counters["draws"] = world.counts.draw_calls;
    state.counters["triangles"] = world.counts.triangles;
}

}  // namespace

BENCHMARK(sky_look_mixed)->Unit(benchmark::kMicrosecond);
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
