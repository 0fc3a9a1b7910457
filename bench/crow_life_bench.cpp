// The dearest thing that the crow does in one frame: to look for a way to each of its spots.

#include <benchmark/benchmark.h>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_spot.h"
#include "features/gameplay/gameplay.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"

namespace {

void crow_looks_for_ways(benchmark::State& state) {
    Arguments given;
    given.user_dir = "/tmp/mossglade_bench";
    given.user = {"--qa", "--gameplay-qa"};
    set_arguments(given);
    SceneTree tree;
    tree.root().make<CanvasStage>("CanvasStage");
    tree.resize({900, 1950}, {900, 1950});
    Node& room = tree.root().add(make_main_scene());
    for (int i = 0; i < 30; ++i)
        tree.frame(1.0 / 60);
    const CrowBehavior& crow = *room.find<Gameplay>("Gameplay")->behavior;
    for (auto _ : state) {
        state.PauseTiming();
        tree.frame(1.0 / 60);  // the furniture is measured anew in each frame
        state.ResumeTiming();
        for (const CrowSpot* spot : crow.spots->spots())
            benchmark::DoNotOptimize(
                crow.locomotion->choose_kind(crow.position(), spot->global_position(), false));
    }
}
BENCHMARK(crow_looks_for_ways)->Unit(benchmark::kMicrosecond);

}  // namespace
