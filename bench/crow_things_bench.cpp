// What the crow shows beside its body, where that costs something in every frame: its shadow is
// laid anew over whatever it walks on, and the paper of its book rolls.

#include <benchmark/benchmark.h>

#include "features/crow_anim/crow_contact_shadow.h"
#include "features/room_set/open_book.h"
#include "lived_room.h"
#include "platform/tree/scene_tree.h"

namespace {

void crow_shadow_moves(benchmark::State& state) {
    LivedRoom lived;
    Node& room = *lived.room;
    auto& crow = *room.find<SpaceNode>("CrowAnchor");
    auto& shadow = *room.find<CrowContactShadow>("CrowContactShadow");
    auto& dark = *shadow.find<Decal>("Dark");
    const Vec3 home = crow.global_position();
    float way = 0.0f;
    for (auto _ : state) {
        way += 0.003f;
        crow.set_global_position(home + Vec3{0.2f * std::sin(way), 0.0f, 0.0f});
        shadow.process(0.0);
        dark.lay();
    }
}
BENCHMARK(crow_shadow_moves)->Unit(benchmark::kMicrosecond);

void book_page_rolls(benchmark::State& state) {
    SceneTree tree;
    auto& book = tree.root().make<OpenBook>("Book");
    float curl = 0.0f;
    for (auto _ : state) {
        curl = curl > 0.99f ? 0.0f : curl + 0.01f;
        book.page_curl(curl);
    }
}
BENCHMARK(book_page_rolls)->Unit(benchmark::kMicrosecond);

}  // namespace
