// Opening a page: every frame until it stands, with its controls laid out and taken down for the
// renderer. `worst_ms` is the longest of them.

#include <algorithm>

#include <benchmark/benchmark.h>

#include "features/collection/collection_service.h"
#include "features/gameplay/gameplay.h"
#include "features/shop/shop_service.h"
#include "features/ui/world_ui.h"
#include "lived_room.h"
#include "platform/device/clock.h"
#include "platform/device/folders.h"

namespace {

// Fills the collection up to `count` records, those already there included. One generated JPEG is
// written once and imported anew for each entry, which keeps the id that its own import returned.
void keep_records(CollectionService& collection, int count) {
    const std::string photo = user_path("bench.jpg");
    Files().write(photo, encode_jpeg(Image(800, 600, Image::Format::RGB), 0.8f));
    while (static_cast<int>(collection.records().size()) < count)
        collection.add_entry(
            {.text = "它又占了我的椅子。", .photo_id = collection.import_photo(photo).id});
}

// One pass is 30 frames, so the reported time covers all 30 and only worst_ms speaks of a single
// one.
void page_opens(benchmark::State& state, const char* id) {
    LivedRoom here;
    Gameplay& gameplay = *here.room->find<Gameplay>("Gameplay");
    gameplay.shop->take_out = [](const std::string&) {};  // all of the catalog
    // The view makes this compare the text; == on two plain pointers would compare addresses.
    if (std::string_view(id) == "collection")
        keep_records(*gameplay.collection, 200);
    CanvasStage& stage = *CanvasStage::of(gameplay);
    Canvas canvas;
    double worst_ms = 0.0;
    for (auto _ : state) {
        for (int frame = 0; frame < 30; ++frame) {
            // The clock is read before the panel opens, so the first frame's figure includes
            // open_panel.
            const std::int64_t from = Clock::real_us();
            if (frame == 0)
                gameplay.ui->open_panel(id);
            here.live();
            stage.settle();
            canvas.begin({900, 1950}, {900, 1950});
            stage.draw(canvas);
            worst_ms = std::max(worst_ms, static_cast<double>(Clock::real_us() - from) / 1000.0);
        }
        // Closing the page and the 30 frames after it stay out of the time, and the next pass
        // opens it afresh.
        state.PauseTiming();
        gameplay.ui->close_panel();
        here.live(30);
        state.ResumeTiming();
    }
    state.counters["worst_ms"] = worst_ms;
}
BENCHMARK_CAPTURE(page_opens, settings, "settings")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(page_opens, shop, "shop")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(page_opens, diary_of_200, "collection")->Unit(benchmark::kMillisecond);

}  // namespace
