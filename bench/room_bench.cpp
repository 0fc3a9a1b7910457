// The whole room's logic, picture apart: what a phone's processor has to do 60 times a second for
// as long as the app is open.

#include <benchmark/benchmark.h>

#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "scenes/main_scene.h"

namespace {

void room_frame(benchmark::State& state) {
    Arguments given;
    given.user_dir = "/tmp/mossglade_bench";
    given.user = {"--qa", "--gameplay-qa"};
    set_arguments(given);
    SceneTree tree;
    tree.root().make<CanvasStage>("CanvasStage");
    tree.resize({900, 1950}, {900, 1950});
    const Node& room = tree.root().add(make_main_scene());
    for (int i = 0; i < 30; ++i)
        tree.frame(1.0 / 60);

    if (state.range(1) != 0) {
        room.find<Inspection>("Inspection")->activate("plant");
        for (int i = 0; i < 30; ++i)
            tree.frame(1.0 / 60);
    }
    const bool turning = state.range(0) != 0;
    InputEvent touch{.kind = InputEvent::Kind::touch, .position = {450, 900}, .pressed = true};
    tree.dispatch(touch);
    float way = 3.0f;
    for (auto _ : state) {
        if (turning) {
            InputEvent drag{.kind = InputEvent::Kind::drag, .position = touch.position + Vec2{way, 0}};
            way = way > 200.0f ? 3.0f : way + 3.0f;
            tree.dispatch(drag);
        }
        tree.frame(1.0 / 60);
    }
}
BENCHMARK(room_frame)
    ->ArgNames({"turning", "close"})
    ->Args({0, 0})
    ->Args({1, 0})
    ->Args({1, 1})
    ->Unit(benchmark::kMicrosecond);

}  // namespace
