// A photo of twelve million pixels comes into the collection: what a worker does, and what is left
// for the room's own frame.

#include <benchmark/benchmark.h>

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <thread>

#include "core/game_session.h"
#include "features/collection/collection_service.h"
#include "platform/device/clock.h"
#include "platform/tree/scene_tree.h"

namespace {

// Owns a temporary folder with one 4000 by 3000 JPEG in it, and removes both when it goes. It
// aborts if the folder cannot be made.
struct Picked {
    Picked() : folder("/tmp/mossglade_photo_XXXXXX") {
        if (!::mkdtemp(folder.data()))
            std::abort();
        photo = folder + "/picked.jpg";
        Image image(4000, 3000, Image::Format::RGB);
        // Only the first channel gets a pattern, cut to a byte: x = 1000, y = 100 gives 100000 >>
        // 8 = 390, stored as 134.
        for (int y = 0; y < image.height; ++y)
            for (int x = 0; x < image.width; ++x)
                image.at(x, y)[0] = static_cast<std::uint8_t>((x * y) >> 8);
        Files().write(photo, encode_jpeg(image, 0.9f));
    }
    ~Picked() { Files().remove_all(folder); }
    std::string folder, photo;
};

void photo_print(benchmark::State& state) {
    const Picked picked;
    for (auto _ : state)
        benchmark::DoNotOptimize(PhotoPrint::make(picked.photo));
}
BENCHMARK(photo_print)->Unit(benchmark::kMillisecond);

// `frame_ms` is the longest frame meanwhile.
void photo_import(benchmark::State& state) {
    // Declared first so that it is destroyed last: the session's profile lies in its folder.
    const Picked picked;
    Clock::start({});
    SceneTree tree;
    auto& session = tree.root().make<GameSession>("GameSession");
    session.initialize(picked.folder + "/profile_v1.json");
    auto& collection = tree.root().make<CollectionService>("CollectionService");
    collection.bind_session(session);
    double frame_ms = 0.0;
    for (auto _ : state) {
        bool done = false;
        collection.import_later(picked.photo, "", [&done](const auto&) { done = true; });
        // Frames go on until the callback has run, so a pass is timed from the request to its
        // answer, pauses included, while frame_ms covers the frames alone.
        while (!done) {
            const std::int64_t from = Clock::real_us();
            tree.frame(1.0 / 60);
            frame_ms = std::max(frame_ms, static_cast<double>(Clock::real_us() - from) / 1000.0);
            // The pause stands outside the span measured above and keeps this loop from spinning
            // on a processor that the import could use.
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
    state.counters["frame_ms"] = frame_ms;
}
BENCHMARK(photo_import)->Unit(benchmark::kMillisecond);

}  // namespace
