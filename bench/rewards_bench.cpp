// The room's logic while it rewards the player with everything at once: 24 sparkles, five stones
// that form, water under a finger, and plants that fly out of the earth.

#include <algorithm>
#include <chrono>

#include <benchmark/benchmark.h>

#include "core/game_session.h"
#include "features/gameplay/gameplay.h"
#include "features/garden/garden_service.h"
#include "features/garden/harvest_fx.h"
#include "features/garden/harvest_pop.h"
#include "features/garden/peanut_planter.h"
#include "features/garden/plant_split.h"
#include "features/garden/watering_mode.h"
#include "features/sparkle/sparkle_integration.h"
#include "features/sparkle/stone_ritual.h"
#include "lived_room.h"
#include "platform/space/model_node.h"

namespace {

// Starts the sparkles, the watering and the touch before the loop, then keeps rituals and harvests
// coming inside it, so that their work meets in the same frames.
void rewards_all_at_once(benchmark::State& state) {
    LivedRoom here;
    Gameplay& game = *here.room->find<Gameplay>("Gameplay");
    game.garden->sync_growth();
    // The snapshot is edited apart and handed back in one commit, so both sections change
    // together.
    Json profile = game.session->snapshot();
    profile.edit("metadata").set("pending_sparkles", 24);
    profile.edit("wallet").set("golden_drops", 2);
    game.session->commit_snapshot(profile);
    auto& watering = *game.first_below<WateringMode>();
    auto& earth = *game.first_below<HarvestFX>();
    watering.begin();
    // The touch has to wait until the watering reports that it waters, and it is these frames that
    // bring it there.
    while (!watering.waters())
        here.live();
    const Vec3 planter = game.planter->global_position();
    // No release follows, so the finger stays down throughout the run.
    InputEvent touch{.kind = InputEvent::Kind::touch, .position = {450, 900}, .pressed = true};
    here.tree.dispatch(touch);
    Ref<StoneRitual> ritual;
    int frame = 0;
    double longest_ms = 0.0;
    for (auto _ : state) {
        // A ritual whose clock is below zero is replaced by a new one. The null test comes first,
        // as there is none in the first pass.
        if (!ritual || ritual->clock() < 0.0f) {
            if (ritual)
                ritual->free_later();
            ritual = &game.world->make<StoneRitual>("StoneRitual");
            ritual->play({{0.0f, 1.1f, 0.0f}, 0.7f, {40, 40}}, 5);
        }
        if (++frame % 20 == 0)
            earth.pop(planter);
        // Taken after the ritual and the pop, so longest_ms is for the frame alone, while the
        // benchmark's own time includes them.
        const auto start = std::chrono::steady_clock::now();
        here.live();
        longest_ms = std::max(longest_ms, std::chrono::duration<double, std::milli>(
                                              std::chrono::steady_clock::now() - start)
                                              .count());
    }
    state.counters["longest_ms"] = longest_ms;
    state.counters["drops"] = static_cast<double>(watering.drops().size());
}
// 300 frames of 1/60 second are five seconds of play, with 15 pops. The fixed number keeps
// longest_ms and the drops comparable between runs.
BENCHMARK(rewards_all_at_once)->Unit(benchmark::kMicrosecond)->Iterations(300);

// Once for each ripe plant, before a finger asks for it.
void plants_split(benchmark::State& state) {
    // `ripe` points into this model, which must live as long as the loop.
    const auto planter = make_model("assets/generated/props/peanut_planter");
    const auto* ripe = planter->find_below<SpaceNode>("Stage4");
    for (auto _ : state)
        benchmark::DoNotOptimize(split_plants(*ripe));
}
BENCHMARK(plants_split)->Unit(benchmark::kMillisecond);

}  // namespace
