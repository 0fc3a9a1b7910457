// Measures what the game spends its time on:
//
//     bench --benchmark_filter=file
//
// BUILD=release measures what players get.

#include <benchmark/benchmark.h>

BENCHMARK_MAIN();
