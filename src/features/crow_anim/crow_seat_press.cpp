#include "features/crow_anim/crow_seat_press.h"

#include <algorithm>

#include "features/crow_anim/crow_animator.h"
#include "features/room_set/beanbag.h"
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

void CrowSeatPress::process(double) {
    auto* seat = as<Beanbag>(seat_.get());
    if (!seated()) {
        if (seat)
            seat->rest_release();
        seat_ = nullptr;
        return;
    }
    const Vec3 contact = contact_point();
    if (!seat)
        for (Node* node : tree()->group("mossglade_beanbag"))
            if (auto* near = as<Beanbag>(node);
                near && near->soft() && (near->seat_point() - contact).length() < reach_m + 0.1f) {
                seat = near;
                seat_ = node;
            }
    if (seat)
        seat->rest_at(contact, weight);
}
