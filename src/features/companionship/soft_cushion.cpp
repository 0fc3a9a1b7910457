/*
 * Gives the cushion a marked top and the crow's spot on it, and presses its mesh in under a hand
 * or the crow. Each change of shape goes through set_compression(); settle() first ends a running
 * pat.
 */
#include "features/companionship/soft_cushion.h"

#include <algorithm>

#include "features/crow/crow_spot.h"

namespace {

constexpr float UNDER_CROW = 0.5f;  // share of what it gives way to a hand
constexpr float PRESS_S = 0.12f, RISE_S = 0.45f;

}  // namespace

void SoftCushion::ready() {
    soft_ = find_below<MeshNode>("SoftCushion");
    const auto* surface = find_below<SpaceNode>("RestSurface");
    const Vec3 top = surface ? to_local(surface->global_position()) : Vec3{0.0f, 0.1f, 0.0f};
    make<SpaceNode>(TOP).set_position(top);
    auto spot = std::make_unique<CrowSpot>("cushion.nest", ID, "desk",
                                           std::vector<std::string>{"sleep", "perch"});
    spot->set_name("CrowSpot");
    spot->interest = 0.35f;
    spot->kind = "sleep/perch";
    spot->set_position(top);
    add(std::move(spot));
}

void SoftCushion::set_compression(float amount) {
    if (!soft_)
        return;
    amount = std::clamp(amount, 0.0f, 1.0f);
    soft_->set_shape("Compression", amount);
    compression_changed.emit(amount);
}

void SoftCushion::settle(float amount) {
    // A pat still running would overwrite the new amount in its next step.
    if (patting_)
        patting_->stop();
    set_compression(amount);
}

void SoftCushion::set_occupied(bool occupied) {
    occupied_ = occupied;
    settle(occupied ? UNDER_CROW : 0.0f);
    occupancy_changed.emit(occupied);
}

void SoftCushion::reset_pose() {
    // Unlike set_occupied(false), this does not emit `occupancy_changed`.
    occupied_ = false;
    settle(0.0f);
}

void SoftCushion::pat() {
    // Under the crow a pat would end at 0 and lose the half compression its weight gives.
    if (occupied_)
        return;
    settle(0.0f);
    patting_ = tween();
    patting_->run(PRESS_S, Ease::sine_in_out, [this](float t) { set_compression(t); })
        .run(RISE_S, Ease::sine_in_out, [this](float t) { set_compression(1.0f - t); });
}
