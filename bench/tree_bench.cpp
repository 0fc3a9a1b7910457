/*
 * Times two basic costs of the scene tree: a frame over many nodes whose process() only adds a
 * number, and a signal with a single listener.
 */
#include <benchmark/benchmark.h>

#include <cstdint>

#include "platform/tree/scene_tree.h"

namespace {

class Busy : public Node {
public:
    float x = 0.0f;

protected:
    void process(double dt) override { x += static_cast<float>(dt); }
};

void frame_of_10000_objects(benchmark::State& state) {
    SceneTree tree;
    // 100 branches with 99 leaves each make 100 * 100 = 10000 nodes, besides the root.
    for (int i = 0; i < 100; ++i) {
        Node& branch = tree.root().make<Busy>("branch");
        for (int k = 0; k < 99; ++k)
            branch.make<Busy>("leaf");
    }
    for (auto _ : state)
        tree.frame(1.0 / 60);
}
BENCHMARK(frame_of_10000_objects)->Unit(benchmark::kMicrosecond);

void signals_100000(benchmark::State& state) {
    Object owner;
    Signal<int> signal;
    std::int64_t sum = 0;
    signal.connect(&owner, [&](int n) { sum += n; });
    for (auto _ : state) {
        for (int i = 0; i < 100000; ++i)
            signal.emit(i);
    }
    // Using the sum keeps the compiler from dropping the listener's additions.
    benchmark::DoNotOptimize(sum);
}
BENCHMARK(signals_100000)->Unit(benchmark::kMicrosecond);

}  // namespace
