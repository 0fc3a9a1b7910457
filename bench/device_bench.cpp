/*
 * Times the replacement of a 300,000-byte file twice, by bare system calls and through
 * Files::replace, so that the second can be read against the first. Both report wall time, because
 * waiting for a disk uses no processor time.
 */
#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include <benchmark/benchmark.h>

#include "platform/device/files.h"

namespace {

constexpr std::size_t PROFILE_BYTES = 300'000;  // about a year of playing

std::string bench_folder() {
    // mkdtemp writes the unique name over the X's, so this must be a writable array; the returned
    // string copies it before it goes away.
    char place[] = "mossglade_bench_XXXXXX";
    const char* made = ::mkdtemp(place);
    return made ? made : ".";
}

// What no safe replacement can do without: write, flush, rename, flush the folder.
void file_replacement_bare(benchmark::State& state) {
    const std::string folder = bench_folder(), path = folder + "/p", next = folder + "/n";
    const std::string content(PROFILE_BYTES, 'x');
    for (auto _ : state) {
        const int file = ::open(next.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644);
        if (::write(file, content.data(), content.size()) < 0 || ::fsync(file) != 0)
            state.SkipWithError("the disk failed");
        ::close(file);
        if (std::rename(next.c_str(), path.c_str()) != 0)
            state.SkipWithError("the disk failed");
        // A rename changes the folder and not the file, so the new name needs a flush of the
        // folder to outlast a power cut.
        const int names = ::open(folder.c_str(), O_RDONLY | O_DIRECTORY);
        ::fsync(names);
        ::close(names);
    }
    Files().remove_all(folder);
}
BENCHMARK(file_replacement_bare)->Unit(benchmark::kMicrosecond)->UseRealTime();

void file_replacement(benchmark::State& state) {
    const std::string folder = bench_folder();
    const std::string content(PROFILE_BYTES, 'x');
    for (auto _ : state) {
        if (!Files().replace(folder + "/p", content))
            state.SkipWithError("the disk failed");
    }
    Files().remove_all(folder);
}
BENCHMARK(file_replacement)->Unit(benchmark::kMicrosecond)->UseRealTime();

}  // namespace
