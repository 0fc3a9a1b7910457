/*
 * Times writing, parsing and looking into JSON on one synthetic profile of 3000 topics. Each
 * benchmark builds its input before its loop, so only the dump, the parse or the lookup is timed,
 * and DoNotOptimize keeps the unused results from being optimized away.
 */
#include <benchmark/benchmark.h>

#include "platform/base/json.h"

namespace {

// About 300 KB, the shape of a profile after a year.
Json large_profile() {
    Json topics = Json::object();
    // Steps of 0.25 give three of every four times a fraction to print and parse.
    for (int i = 0; i < 3000; ++i)
        topics.set("topic_" + std::to_string(i),
                   Json::object({{"seen", i}, {"at", 1.7e9 + i * 0.25}, {"words", "小鸦说的话"}}));
    return Json::object({{"dialogue", topics}});
}

void json_dump(benchmark::State& state) {
    const Json profile = large_profile();
    for (auto _ : state)
        benchmark::DoNotOptimize(profile.dump());
}
BENCHMARK(json_dump);

void json_parse(benchmark::State& state) {
    const std::string text = large_profile().dump();
    for (auto _ : state)
        benchmark::DoNotOptimize(Json::parse(text));
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * text.size()));
}
BENCHMARK(json_parse);

void json_read_deep(benchmark::State& state) {
    const Json profile = large_profile();
    for (auto _ : state)
        benchmark::DoNotOptimize(profile["dialogue"]["topic_2000"]["seen"].to_int());
}
BENCHMARK(json_read_deep);

}  // namespace
