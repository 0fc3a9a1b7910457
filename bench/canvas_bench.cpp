// What a screen costs: a page of 300 controls, and Chinese text for a whole phone screen.

#include <benchmark/benchmark.h>

#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "platform/device/window.h"
#include "platform/render/canvas_renderer.h"
#include "platform/render/screen_image.h"
#include "platform/tree/scene_tree.h"

namespace {

constexpr const char* STORY =
    "“今天的雨下得真久。”小乌鸦把那本 Moby-Dick "
    "推到窗边，说：“你看（那片云），像不像一只睡着的鲸？”"
    "我笑了……它不信，又数了 3 遍——最后只肯承认：是 25 分 · 歇 5 分的那一种云！";

// A hundred rows, each a text, a value and a button.
struct Page {
    Page() {
        tree.resize({1170, 2532}, {1170, 2532});
        stage = &tree.root().make<CanvasStage>("stage");
        auto& column = tree.root().make<CanvasLayer>("layer").make<Column>("column");
        column.fill_parent();
        for (int i = 0; i < 100; ++i) {
            auto& row = column.make<Row>("row");
            auto& text = row.make<Label>("text", "窗外的声音 " + std::to_string(i));
            text.set_stretch(1.0f, 0.0f);
            texts.push_back(&text);
            row.make<Label>("value", std::to_string(i * 7) + " 分钟");
            row.make<Button>("button", "固定");
        }
        stage->settle();
    }
    SceneTree tree;
    CanvasStage* stage;
    std::vector<Label*> texts;
    Canvas canvas;
};

void canvas_page_laid_out(benchmark::State& state) {
    Page page;
    float width = 1170;
    for (auto _ : state) {
        page.tree.resize({width, 2532}, {width, 2532});
        width = width == 1170 ? 1100 : 1170;
        page.stage->settle();
    }
}
BENCHMARK(canvas_page_laid_out)->Unit(benchmark::kMicrosecond);

// One frame in which nothing has changed: all that a quiet screen asks of the processor.
void canvas_page_drawn(benchmark::State& state) {
    Page page;
    for (auto _ : state) {
        page.canvas.begin(page.tree.content_size(), page.tree.window_pixels());
        page.stage->draw(page.canvas);
    }
    state.counters["batches"] = static_cast<double>(page.canvas.batches().size());
}
BENCHMARK(canvas_page_drawn)->Unit(benchmark::kMicrosecond);

void canvas_page_one_text_changes(benchmark::State& state) {
    Page page;
    int n = 0;
    for (auto _ : state) {
        page.texts[50]->set_text("窗外的声音 " + std::to_string(++n % 100));
        page.canvas.begin(page.tree.content_size(), page.tree.window_pixels());
        page.stage->draw(page.canvas);
    }
}
BENCHMARK(canvas_page_one_text_changes)->Unit(benchmark::kMicrosecond);

// The same with its pixels, on whatever draws here: without a graphics card that is the processor.
void canvas_page_with_pixels(benchmark::State& state) {
    Page page;
    Window window;
    if (!window.open("bench", page.tree.window_pixels(), true).empty()) {
        state.SkipWithError("no picture can be drawn");
        return;
    }
    TextureStore textures;
    CanvasRenderer renderer(textures);
    for (auto _ : state) {
        clear_screen(BLACK);
        page.canvas.begin(page.tree.content_size(), page.tree.window_pixels());
        page.stage->draw(page.canvas);
        renderer.draw(page.canvas, {0, 1170, 2532, true}, 0.0);
        benchmark::DoNotOptimize(read_screen(1, 1));  // waits until it is done
    }
    state.counters["draw calls"] = renderer.draw_calls();
}
BENCHMARK(canvas_page_with_pixels)->Unit(benchmark::kMillisecond);

// About 600 characters at 17 points.
void text_screen_shaped(benchmark::State& state) {
    std::string text;
    for (int i = 0; i < 6; ++i)
        text += STORY;
    TextFlow flow;
    flow.width = 350;
    flow.wrap = true;
    for (auto _ : state)
        benchmark::DoNotOptimize(TextLayout(text, Font::standard(), 17, flow));
}
BENCHMARK(text_screen_shaped)->Unit(benchmark::kMicrosecond);

}  // namespace
