/*
 * Poses the tin's lid and wobbles its model. ready() remembers the lid's closed transform and the
 * model's rotation, and later poses are worked out from these two, so nothing adds up over many
 * openings. Opening, shutting and rattling share the tween in move_: starting one stops the one
 * before. lifted_ holds how far up the lid is, so a lid that turns back midway starts from there.
 */
#include "features/room_set/tin_box.h"

#include <algorithm>
#include <cassert>

#include "platform/base/numbers.h"
#include "platform/space/model_node.h"
#include "platform/tree/scene_tree.h"

namespace {

constexpr float OPEN_S = 0.7f, SHUT_S = 0.35f, RATTLE_STEP_S = 0.08f;
constexpr float LIFT_M = 0.06f, GROWTH = 0.08f;

// Each axis is held on its own, and NaN or infinity becomes 0: with a most of 0.3, (0.5, NaN,
// -0.1) gives (0.3, 0, -0.1).
Vec3 limited(Vec3 v, float most) {
    const auto one = [most](float x) {
        return std::isfinite(x) ? std::clamp(x, -most, most) : 0.0f;
    };
    return {one(v.x), one(v.y), one(v.z)};
}

}  // namespace

void TinBox::ready() {
    model_ = find<SpaceNode>("Model");
    lid_ = model_ ? model_->find_below<SpaceNode>("LidAnchor") : nullptr;
    assert(lid_ && "Tin asset must retain LidAnchor");
    if (!lid_)
        return;
    closed_ = lid_->transform();
    model_rotation_ = model_->rotation();
    if (auto* inside = model_->find_below<SpaceNode>("ContentAnchor")) {
        trinkets_ = &inside->add(make_model(TRINKETS));
        trinkets_->set_visible(false);
    }
}

void TinBox::set_lid_pose(Vec3 offset, Vec3 rotation, float scale) {
    if (!lid_)
        return;
    const float size = std::isfinite(scale) ? std::clamp(scale, 0.5f, 1.25f) : 1.0f;
    const Basis turned(Quat::from_euler(limited(rotation, PI)), Vec3::all(size));
    lid_->set_transform({closed_.basis * turned, closed_.origin + limited(offset, 0.3f)});
    if (trinkets_)
        trinkets_->set_visible(true);
}

void TinBox::reset_pose() {
    lifted_ = 0.0f;
    if (lid_)
        lid_->set_transform(closed_);
    if (trinkets_)
        trinkets_->set_visible(false);
}

void TinBox::tell(const std::function<void(TinSounds&)>& what) const {
    if (tree())
        tree()->tell<TinSounds>("tin_audio", what);
}

// Halfway, at 0.5, the lid is 0.03 m up and 1.04 times its size.
void TinBox::lift(float t) {
    lifted_ = t;
    set_lid_pose(UP * (LIFT_M * t), {}, 1.0f + GROWTH * t);
}

std::shared_ptr<Tween> TinBox::begin_move() {
    if (move_)
        move_->stop();
    return move_ = tween();
}

void TinBox::open() {
    if (std::exchange(opened_, true))
        return;
    tell([](TinSounds& sounds) { sounds.on_lid(TinSounds::Lid::LIFTS); });
    begin_move()->run(OPEN_S, Ease::cubic_out,
                      [this, from = lifted_](float t) { lift(lerp(from, 1.0f, t)); });
}

void TinBox::shut() {
    if (!std::exchange(opened_, false))
        return;
    // A lid that is still on its way turns back where it is.
    const auto shuts = begin_move();
    shuts->run(SHUT_S, Ease::cubic_in,
               [this, from = lifted_](float t) { lift(from * (1.0f - t)); });
    // Even at 0 lift() leaves the trinkets visible, since set_lid_pose() shows them; reset_pose()
    // hides them once the lid is down.
    shuts->call([this] {
        reset_pose();
        tell([](TinSounds& sounds) { sounds.on_lid(TinSounds::Lid::SHUTS); });
    });
}

void TinBox::close() {
    // Stopped first, or a running move would lift the lid again after the reset.
    if (move_)
        move_->stop();
    opened_ = false;
    reset_pose();
}

void TinBox::rattle() {
    if (!model_)
        return;
    tell([](TinSounds& sounds) { sounds.on_shake(1.0f); });
    const auto move = begin_move();
    float from = 0.0f;
    // Four steps of 0.08 s, 0.32 s in all; the last ends at 0, the remembered rotation.
    for (const float to : {0.025f, -0.025f, 0.012f, 0.0f}) {
        move->run(RATTLE_STEP_S, Ease::sine_in_out, [this, from, to](float t) {
            model_->set_rotation(model_rotation_ + Vec3{0.0f, 0.0f, lerp(from, to, t)});
        });
        from = to;
    }
}
