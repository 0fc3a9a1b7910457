// The whole room's logic, picture apart: what a phone's processor has to do 60 times a second for
// as long as the app is open.

#include <benchmark/benchmark.h>

#include "lived_room.h"
#include "room/inspection.h"

namespace {

void room_frame(benchmark::State& state) {
    LivedRoom here;
    SceneTree& tree = here.tree;
    if (state.range(1) != 0) {
        here.room->find<Inspection>("Inspection")->activate("plant");
        here.live(30);
    }
    const bool turning = state.range(0) != 0;
    InputEvent touch{.kind = InputEvent::Kind::touch, .position = {450, 900}, .pressed = true};
    tree.dispatch(touch);
    float way = 3.0f;
    for (auto _ : state) {
        if (turning) {
            InputEvent drag{.kind = InputEvent::Kind::drag,
                            .position = touch.position + Vec2{way, 0}};
            way = way > 200.0f ? 3.0f : way + 3.0f;
            tree.dispatch(drag);
        }
        here.live();
    }
}
BENCHMARK(room_frame)
    ->ArgNames({"turning", "close"})
    ->Args({0, 0})
    ->Args({1, 0})
    ->Args({1, 1})
    ->Unit(benchmark::kMicrosecond);

}  // namespace
