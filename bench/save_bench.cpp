/*
 * Times a wallet commit beside the bare file calls for a profile of about the same size, and a
 * thousand section reads beside a thousand section copies. Each benchmark has a session of its own
 * on a profile in a temporary folder.
 */
#include <benchmark/benchmark.h>

#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <functional>

#include "../tests/support/profiles.h"
#include "core/game_session.h"

namespace {

// A session on a real disk, with a fresh or a year-old profile.
struct Saved {
    std::string folder = std::string(std::getenv("TMPDIR") ? std::getenv("TMPDIR") : "/tmp") +
                         "/mossglade_bench_XXXXXX";
    GameSession session;

    explicit Saved(bool year_old) {
        if (!::mkdtemp(folder.data()))
            std::abort();
        const std::string path = folder + "/profile_v1.json";
        // The profile is written by a separate store first, so the session finds it on disk when
        // it is initialized.
        ProfileStore store(path);
        store.save_profile(year_old ? year_old_profile() : Schema::empty_profile());
        session.initialize(path);
    }
    ~Saved() { Files().remove_all(folder); }
};

double seconds_for(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The files of a verified save by bare system calls: read the old profile, write, flush and read
// back the new one, give the old one its second name, rename both.
void write_bare(const std::string& path, const std::string& text, std::string& back) {
    FileLayer& disk = FileLayer::system();
    // Fills `back` without growing it, so the caller must size it to the text beforehand.
    const auto read = [&](const std::string& from) {
        int handle = 0;
        std::size_t got = 0;
        disk.open(from, FileLayer::Open::READ, handle);
        disk.read(handle, back.data(), back.size(), got);
        disk.close(handle);
    };
    const auto write = [&](const std::string& to) {
        int handle = 0;
        disk.open(to, FileLayer::Open::WRITE, handle);
        disk.write(handle, text.data(), text.size());
        disk.flush(handle);
        disk.close(handle);
        read(to);
    };
    read(path);
    write(path + ".tmp");
    // A link gives the old profile a second name without copying its bytes. It gets a temporary
    // name first because a link cannot take the place of an existing file, while a rename can.
    disk.link(path, path + ".bak.tmp");
    disk.rename(path + ".bak.tmp", path + ".bak");
    // This comes after the backup has its name, so the old content can still be reached once
    // `path` means the new one.
    disk.rename(path + ".tmp", path);
    disk.flush_folder(folder_of(path));
}

// One harvest: what features commit most. Both take turns, because a disk's mood changes.
void save_commit(benchmark::State& state) {
    Saved saved(state.range(0) != 0);
    const std::string other = saved.folder + "/bare";
    std::string text;
    // The bare calls get a file of their own with the same content, so neither side touches the
    // other's.
    Files().read(saved.session.storage->path, text);
    Files().write(other, text);
    std::string back(text.size(), ' ');

    // Counts up so that each commit really changes the wallet.
    std::int64_t peanuts = 0;
    double commits = 0.0, bare = 0.0;
    for (auto _ : state) {
        const double commit = seconds_for([&] {
            Json wallet = saved.session.section("wallet");
            wallet.set("peanuts", ++peanuts);
            if (!saved.session.commit_sections({{"wallet", wallet}}))
                state.SkipWithError(saved.session.last_error.c_str());
        });
        // Only the commit is reported as the pass's time; the bare calls are summed apart.
        state.SetIterationTime(commit);
        commits += commit;
        bare += seconds_for([&] { write_bare(other, text, back); });
    }
    // kAvgIterations divides the sum by the number of passes, which leaves milliseconds for one
    // bare save.
    state.counters["bare_calls_ms"] =
        benchmark::Counter(bare * 1000.0, benchmark::Counter::kAvgIterations);
    // If the commits took 0.6 seconds in all and the bare calls 0.4, this shows 1.5.
    state.counters["times_bare"] = commits / bare;
}
BENCHMARK(save_commit)
    ->ArgName("year_old")
    ->Arg(0)
    ->Arg(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

// One pass is a thousand reads, so 50,000 nanoseconds a pass mean 50 for one read.
void save_thousand_section_reads(benchmark::State& state) {
    Saved saved(true);
    for (auto _ : state) {
        for (int i = 0; i < 1000; ++i)
            benchmark::DoNotOptimize(saved.session.view("wallet")["peanuts"].to_int());
    }
}
BENCHMARK(save_thousand_section_reads);

void save_thousand_section_copies(benchmark::State& state) {
    Saved saved(true);
    for (auto _ : state) {
        for (int i = 0; i < 1000; ++i)
            benchmark::DoNotOptimize(saved.session.section("dialogue"));
    }
}
BENCHMARK(save_thousand_section_copies);

}  // namespace
