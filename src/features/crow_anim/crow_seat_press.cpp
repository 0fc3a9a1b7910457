/*
 * Lets a beanbag and the crow give way to each other while a soft clip plays. Each frame process()
 * takes the point below the body bone, looks for a soft beanbag near it, presses that seat there
 * and eases the crow's own node down. Once the clip is no longer soft, the seat is released and
 * the crow rises again.
 */
#include "features/crow_anim/crow_seat_press.h"

#include <algorithm>
#include <cmath>

#include "features/crow_anim/crow_animator.h"
#include "features/room_set/beanbag.h"
#include "platform/base/numbers.h"
#include "platform/figure/skeleton.h"
#include "platform/tree/scene_tree.h"

bool CrowSeatPress::seated() const {
    return animator_ && animator_->playing().soft;
}

Vec3 CrowSeatPress::contact_point() const {
    const Skeleton* skeleton = animator_ ? animator_->skeleton_node() : nullptr;
    const int body = skeleton ? skeleton->rig().find("body") : -1;
    return body < 0 ? Vec3::none() : skeleton->bone_in_world(body).origin - UP * body_drop_m;
}

void CrowSeatPress::sink(float goal_m, double dt) {
    constexpr float PER_S = 7.0f, THERE_M = 0.0002f;
    auto* crow = animator_ ? as<SpaceNode>(animator_->parent()) : nullptr;
    if (!crow || sunk_m_ == goal_m)
        return;
    // Easing alone would only creep towards the goal, so the last 0.2 mm are skipped; after that
    // the equality test above ends the call early.
    sunk_m_ = std::abs(goal_m - sunk_m_) < THERE_M
                  ? goal_m
                  : lerp(sunk_m_, goal_m, smooth_weight(PER_S, dt));
    const auto* anchor = as<SpaceNode>(crow->parent());
    const float scale = anchor ? anchor->global_transform().basis.y.length() : 1.0f;
    // The depth is in world metres, the position is local: 0.03 m below an anchor scaled by 2
    // becomes -0.015. This replaces the node's whole local position, sideways parts included.
    crow->set_position(UP * (-sunk_m_ / scale));
}

void CrowSeatPress::process(double dt) {
    auto* seat = as<Beanbag>(seat_.get());
    if (!seated()) {
        if (seat)
            seat->rest_release();
        seat_ = nullptr;
        sink(0.0f, dt);
        return;
    }
    const Vec3 contact = contact_point();
    // A seat once found is kept until seated() turns false, so it is not searched for again while
    // the crow shifts about.
    if (!seat)
        for (Node* node : tree()->group("mossglade_beanbag"))
            if (auto* near = as<Beanbag>(node);
                near && near->soft() && (near->seat_point() - contact).length() < reach_m + 0.1f) {
                seat = near;
                seat_ = node;
            }
    if (seat)
        seat->rest_at(contact, weight);
    sink(seat ? sinks_m : 0.0f, dt);
}
