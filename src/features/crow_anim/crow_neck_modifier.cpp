/*
 * Moves the neck's bones by a blend of how far the body and the head have left their rest. setup()
 * looks the bones up and must come first; modify() then works on each pose, and does nothing if
 * the body or the head was not found. The front of the neck gets an extra turn when the head bows.
 */
#include "features/crow_anim/crow_neck_modifier.h"

#include <algorithm>

#include "platform/base/numbers.h"

namespace {

// How a bone has moved from its rest, as a turn and what is left of the transform without it.
struct Motion {
    Transform whole;
    Quat turn;
    Basis stretch;
};

Motion motion(const RigPose& pose, int bone) {
    // At rest this is the identity. Turn and stretch are split so that the turn can be slerped, as
    // blending whole matrices would shrink the neck on a wide turn.
    const Transform whole = pose.at(bone) * pose.rig().rest(bone).inverse();
    const Quat turn = whole.basis.rotation();
    return {whole, turn, Basis(turn.inverse()) * whole.basis};
}

Basis lerp(const Basis& a, const Basis& b, float t) {
    return {lerp(a.x, b.x, t), lerp(a.y, b.y, t), lerp(a.z, b.z, t)};
}

}  // namespace

void CrowNeckModifier::setup(const Rig& rig, const std::map<std::string, float>& shares,
                             float front) {
    body_ = rig.find("body");
    head_ = rig.find("head");
    front_ = rig.find("neck.front");
    front_share = front;
    pieces_.clear();
    // Names the rig lacks are left out.
    for (const auto& [name, share] : shares)
        if (const int bone = rig.find(name); bone >= 0)
            pieces_.push_back({bone, share});
    if (const int ahead = rig.find("look_target"); ahead >= 0 && head_ >= 0)
        forward_ = (rig.rest(ahead).origin - rig.rest(head_).origin).normalized();
}

void CrowNeckModifier::modify(RigPose& pose) {
    if (body_ < 0 || head_ < 0)
        return;
    const Motion body = motion(pose, body_), head = motion(pose, head_);

    const auto blended = [&](int bone, float share, Quat more) {
        const Transform& rest = pose.rig().rest(bone);
        const Vec3 to = lerp(body.whole * rest.origin, head.whole * rest.origin, share);
        const Basis moved = Basis(more * slerp(body.turn, head.turn, share)) *
                            lerp(body.stretch, head.stretch, share);
        pose.place(bone, {moved * rest.basis, to});
    };
    for (const Piece& piece : pieces_)
        blended(piece.bone, piece.share, {});

    if (front_ < 0)
        return;
    const auto pitch = [](Vec3 way) { return std::asin(std::clamp(way.y, -1.0f, 1.0f)); };
    const Vec3 facing = body.turn.inverse() * (head.turn * forward_);
    // Zero when the head looks up, so only a bow folds the throat.
    const float bowed = std::max(0.0f, pitch(forward_) - pitch(facing));
    // With the defaults and a bow of 0.5 rad, the share of 0.7 would give 0.35; this turns back
    // 0.5 * 0.4 = 0.2 and leaves 0.15, which is front_tuck of the bow.
    const Quat tuck = Quat::axis_angle(cross(forward_, UP), -bowed * (front_tuck - front_share));
    blended(front_, front_share, tuck);
}
