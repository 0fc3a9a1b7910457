/*
 * Keeps one number, the slump, from 0 for plump to 1 for fully dented, and shows it on the parent
 * cushion. Sitting down brings it to 0 and getting up to 1, while pats on a free cushion lower it
 * step by step. The setup must come first, since it finds the cushion that taps rely on.
 */
#include "features/play/cushion_toy.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "platform/space/visual.h"

namespace {

constexpr float ASKEW_DEG = 6.0f;        // a dented cushion lies a little crooked
constexpr double PATS_IN_A_ROW_S = 1.2;  // between them
constexpr float PLUMPER = 0.6f;          // by each pat

}  // namespace

void CushionToy::setup() {
    cushion_ = as<RestingCushion>(parent());
    cushion_->occupancy_changed.connect(this, &CushionToy::on_occupied);
    set_processing(true);
}

void CushionToy::process(double dt) {
    since_pat_s_ += dt;
}

void CushionToy::show(float amount) {
    slump_ = amount;
    if (auto* soft = parent()->find_below<MeshNode>("SoftCushion"))
        soft->set_shape("Slump", amount);
    if (auto* model = parent()->find<SpaceNode>("Model"))
        model->set_rotation({0.0f, radians(ASKEW_DEG) * amount, 0.0f});
}

void CushionToy::slump_to(float amount, float seconds) {
    // The old tween must stop, or two would write the slump; the new one starts from wherever it
    // got to.
    if (settling_)
        settling_->stop();
    settling_ = tween();
    settling_->run(seconds, amount < slump_ ? Ease::back_out : Ease::sine_in_out,
                   [this, from = slump_, amount](float t) { show(lerp(from, amount, t)); });
}

void CushionToy::on_occupied(bool occupied) {
    // A repeated report of the same state is dropped, so it does not restart the movement.
    if (std::exchange(was_occupied_, occupied) == occupied)
        return;
    if (occupied)
        tell("sit", 0.7f);
    slump_to(occupied ? 0.0f : 1.0f, occupied ? 0.3f : 0.9f);
}

void CushionToy::tap(const ToyTouch&) {
    if (cushion_->occupied())
        return;
    // Pats in a row grow louder: 0.57, 0.69, and full from the fifth.
    pats_ = since_pat_s_ < PATS_IN_A_ROW_S ? pats_ + 1 : 1;
    since_pat_s_ = 0.0;
    begin(0.5f);
    cushion_->pat();
    tell("pat", std::min(0.45f + 0.12f * static_cast<float>(pats_), 1.0f));
    haptic(10, 0.12f);
    // Left to settle, a full dent goes from 1 to 0.4 and then to 0.
    if (slump_ > 0.0f)
        slump_to(std::max(0.0f, slump_ - PLUMPER), 0.45f);
    finish();
}
