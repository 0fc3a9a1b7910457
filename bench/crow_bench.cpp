// The crow's whole body for one frame: its clips, layers, face and eight modifiers, the gaze on a
// moving point. What the processor must do for it whether or not anybody looks.

#include <benchmark/benchmark.h>

#include "features/crow_anim/crow_animator.h"
#include "platform/device/folders.h"
#include "platform/figure/skeleton.h"
#include "platform/tree/scene_tree.h"

namespace {

void crow_frame(benchmark::State& state) {
    SceneTree tree;
    auto& crow = tree.root().make<SpaceNode>("Crow");
    auto figure = make_figure(read_model(data_path("assets/generated/crow.glb")));
    figure->set_name("Model");
    crow.add(std::move(figure));
    auto& animator = crow.make<CrowAnimator>("CrowAnimator");
    animator.play("walking");

    float time = 0.0f;
    for (auto _ : state) {
        time += 1.0f / 60.0f;
        animator.look_at({std::sin(time), 0.3f, 1.0f});
        tree.frame(1.0 / 60.0);
    }
}
BENCHMARK(crow_frame)->Unit(benchmark::kMicrosecond);

void crow_model_read(benchmark::State& state) {
    for (auto _ : state)
        benchmark::DoNotOptimize(read_model(data_path("assets/generated/crow.glb")));
}
BENCHMARK(crow_model_read)->Unit(benchmark::kMillisecond);

}  // namespace
