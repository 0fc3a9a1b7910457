/*
 * Looks down at intervals while the crow stays in one place and compares its feet with the highest
 * solid under them. When that lies DEEP_M or more lower, process() takes hold of the locomotion
 * and hands the following frames to fall(), which leads the crow along a CrowFall. Once the
 * landing clip has had its time, go_somewhere_firm() sends it to the nearest spot it can get to.
 */
#include "features/crow/crow_footing.h"

#include <algorithm>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_spot.h"
#include "features/crow_anim/crow_animator.h"
#include "platform/base/frame_step.h"
#include "platform/space/space_node.h"
#include "room/room_solids.h"

// Tops up to the upper edge of the feet box count, so ground slightly above the soles is still
// found; a box that merely touches the feet at its side is not.
std::optional<float> CrowFooting::ground_below(Vec3 at) const {
    auto* room = actor_.world().find<RoomSolids>("RoomSolids");
    if (!room)
        return std::nullopt;
    const Box feet = actor_.boxes().feet(at);
    std::optional<float> ground;
    for (const RoomSolids::Solid& solid : room->solids()) {
        const Box& box = solid.box;
        if (box.max.y <= feet.max.y && box.min.x < feet.max.x && box.max.x > feet.min.x &&
            box.min.z < feet.max.z && box.max.z > feet.min.z)
            ground = std::max(ground.value_or(box.max.y), box.max.y);
    }
    return ground;
}

bool CrowFooting::should_look() const {
    using enum CrowNow;
    const CrowLocomotion& legs = *actor_.locomotion;
    const bool on_the_spot =
        !actor_.is_moving() || (legs.active && legs.kind == CrowLocomotion::Kind::TURN);
    return on_the_spot && !actor_.animator->playing().soft &&
           std::ranges::none_of(
               std::initializer_list<CrowNow>{CARRIED, STAGED, IN_NEST, FOCUS, AWAY},
               [this](CrowNow what) { return actor_.is_now(what); });
}

void CrowFooting::process(double dt) {
    const float step = frame_step(dt);
    if (fall_) {
        fall(step);
        return;
    }
    if ((look_s_ -= step) > 0.0f)
        return;
    look_s_ = LOOK_S;
    const auto* room = actor_.world().find<RoomSolids>("RoomSolids");
    if (!room || !room->measured() || !should_look())
        return;
    const Vec3 feet = actor_.position();
    const std::optional<float> ground = ground_below(feet);
    // The order matters: the crow is stopped only when the drop is deep enough, and held only once
    // it has stopped. If either is refused, the next look tries again.
    if (!ground || feet.y - *ground < DEEP_M || !actor_.locomotion->stop_here() ||
        !actor_.locomotion->begin_hold())
        return;
    // No speed is passed, so it falls straight down. A drop of 0.5 m would take 0.59 s by the
    // formula and is cut to LONGEST_S, 0.4 s.
    fall_ = CrowFall::between(feet, {feet.x, *ground + 0.0055f, feet.z});
    falling_s_ = 0.0f;
    actor_.animator->clear_look();
    actor_.animator->set_eye_shape("wide", 1.2f);
    actor_.animator->play("carried_drop");
}

void CrowFooting::fall(float dt) {
    falling_s_ += dt;
    actor_.locomotion->hold_at(fall_->at(falling_s_));
    if (falling_s_ < fall_->seconds)
        return;
    // The end point is read from fall_, so this has to come before the reset.
    actor_.locomotion->end_hold(fall_->to);
    fall_.reset();
    actor_.animator->play("placed_land");
    // Time left here counts as RISES, which forbids WATCH, so the move to a firm place is put off
    // by the same length.
    actor_.settling_left = actor_.locomotion->seconds("placed_land");
    after(actor_.settling_left, [this] { go_somewhere_firm(); });
}

void CrowFooting::go_somewhere_firm() {
    // WATCH, unlike GO, is allowed while the player moves furniture or the crow's own life is off.
    if (!actor_.spots || actor_.is_moving() || !actor_.free_for(CrowWish::WATCH))
        return;
    const Vec3 here = actor_.position();
    std::vector<CrowSpot*> places = actor_.spots->spots();
    std::ranges::sort(places, {},
                      [&](const CrowSpot* s) { return distance(s->global_position(), here); });
    for (const CrowSpot* spot : places) {
        const Vec3 there = spot->global_position();
        if (actor_.locomotion->choose_kind(here, there, false) != CrowLocomotion::Kind::NONE) {
            actor_.move_to(there);
            return;
        }
    }
}
