/*
 * Keeps an item at the beak by placing it anew whenever the skeleton signals that it is posed, as
 * the beak's frame times a stored grip.
 */
#include "features/crow_anim/crow_beak.h"

#include "platform/figure/skeleton.h"

void CrowBeak::setup(Skeleton& skeleton, Vec3 tip_at_rest) {
    skeleton_ = &skeleton;
    head_ = skeleton.rig().find("head");
    tip_at_rest_ = tip_at_rest;
    skeleton.posed.connect(this, [this] { follow(); });
}

Transform CrowBeak::tip() const {
    if (!skeleton_ || head_ < 0)
        return {};
    const Transform head = skeleton_->bone_in_world(head_);
    const Vec3 in_head = skeleton_->rig().rest(head_).inverse() * tip_at_rest_;
    return {head.basis.orthonormalized(), head * in_head};
}

Transform CrowBeak::frame() const {
    const Transform tip = this->tip();
    if (!upright_)
        return tip;
    const Vec3 ahead = tip.basis.z.flat();
    // A beak pointing straight up or down has no heading, so yaw falls back to 0.
    const float yaw = ahead.length() < 1e-4f ? 0.0f : std::atan2(ahead.x, ahead.z);
    return {Quat::axis_angle(UP, yaw), tip.origin};
}

void CrowBeak::hold(SpaceNode& item, std::optional<Transform> grip, bool upright) {
    item_ = &item;
    upright_ = upright;
    // frame() reads upright_, so that must be set first; the inverse makes follow() reproduce the
    // item's present place.
    grip_ = grip ? *grip : frame().inverse() * item.global_transform();
}

SpaceNode* CrowBeak::release() {
    SpaceNode* item = item_.get();
    item_ = nullptr;
    return item;
}

void CrowBeak::follow() {
    if (SpaceNode* item = item_.get())
        item->set_global_transform(frame() * grip_);
}
