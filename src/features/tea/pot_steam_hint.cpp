/*
 * Lets a wisp of steam rise from the pot's spout at random intervals. Each frame either counts
 * down the wait or ages the running puff, and that age alone drives the wisp's look until it hides
 * again.
 */
#include "features/tea/pot_steam_hint.h"

#include <cmath>

#include "platform/base/numbers.h"
#include "platform/space/mesh_shapes.h"

namespace {

constexpr float GAP_S[2]{30.0f, 90.0f}, SHOW_S = 3.0f;
constexpr float STRENGTH = 0.6f, SCATTER = 0.3f;
constexpr float SIZE = 1.6f;  // beside the pot's own: it is seen from across the desk

}  // namespace

// The first wait is shorter than the later ones: 9 to 45 seconds instead of 30 to 90. It draws
// from random_, which must therefore stay declared before wait_s_.
PotSteamHint::PotSteamHint(std::function<SpaceNode*()> pot_ready)
    : pot_ready_(std::move(pot_ready)),
      look_(std::make_shared<Material>("materials/features/tea/steam")),
      wait_s_(random_.range(0.3f * GAP_S[0], 0.5f * GAP_S[1])) {
    set_top_level(true);
    set_mesh(make_quad({1.0f, 1.0f}));
    look_->set("height", 0.06f);
    look_->set("width", 0.03f);
    set_material(look_);
    set_bounds(Box::around({0.0f, 0.05f, 0.0f}, {0.08f, 0.12f, 0.08f}));
    set_casts_shadow(false);
    set_visible(false);
}

void PotSteamHint::puff() {
    age_s_ = 0.0f;
}

void PotSteamHint::process(double dt) {
    const auto seconds = static_cast<float>(dt);
    if ((ask_s_ -= seconds) <= 0.0f) {
        ask_s_ = 1.0f;
        SpaceNode* pot = pot_ready_();
        ready_ = pot != nullptr;
        if (pot)
            pot_ = pot;
    }
    // While the pot is hidden, both the wait and a begun puff stand still and go on later from
    // there.
    if (!pot_ || !pot_->visible_in_tree()) {
        set_visible(false);
        return;
    }
    if (age_s_ < 0.0f) {
        // The wait runs down only while the pot is ready.
        if (!ready_ || (wait_s_ -= seconds) > 0.0f)
            return;
        wait_s_ = random_.range(GAP_S[0], GAP_S[1]);
        puff();
    }
    age_s_ += seconds;
    const float way = std::min(age_s_ / SHOW_S, 1.0f);
    if (const auto* spout = pot_->find_below<SpaceNode>("SpoutPoint"))
        set_transform({Quat{}, spout->global_position(), pot_->scale() * SIZE});
    // The sine is 0 at both ends, so the wisp fades in and out: after 1.5 of 3 seconds way is 0.5
    // and the strength is at its full 0.6.
    look_->set("strength", STRENGTH * std::sin(PI * way));
    look_->set("scatter", SCATTER * way);
    look_->set("now", age_s_);
    set_visible(way < 1.0f);
    if (way >= 1.0f)
        age_s_ = -1.0f;
}
