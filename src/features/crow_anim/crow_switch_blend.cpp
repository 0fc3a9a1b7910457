/*
 * Hides the jump of a clip switch by adding the difference between the old and the new pose and
 * letting it shrink to nothing. After mark(), the next three modify() calls measure that
 * difference against the pose last shown and start the fade afresh. Each modify() stores its
 * result for the next one, while process() only supplies the time step.
 */
#include "features/crow_anim/crow_switch_blend.h"

#include <algorithm>

#include "platform/base/numbers.h"

void CrowSwitchBlend::mark(float cap_s) {
    to_measure_ = 3;
    cap_s_ = cap_s;
}

void CrowSwitchBlend::process(double dt) {
    dt_ = std::clamp(static_cast<float>(dt), 0.0001f, 0.1f);
}

void CrowSwitchBlend::measure(const RigPose& pose) {
    float jump = 0.0f;
    for (int bone = 0; bone < pose.rig().size(); ++bone) {
        const Pose &last = shown_[bone], &now = pose.local(bone);
        offsets_[bone] = {.position = last.position - now.position,
                          .rotation = (last.rotation * now.rotation.inverse()).normalized(),
                          .scale = last.scale - now.scale};
        jump = std::max(jump, offsets_[bone].rotation.angle());
    }
    last_jump_deg_ = degrees(jump);
    // A jump of 45 degrees asks for 0.16 + 0.28 * 0.785 = 0.38 s. The cap comes last, so it may go
    // below min_s, and a cap of 0 switches without a fade.
    const float wanted = tuning_.min_s + tuning_.s_per_radian * jump;
    fade_s_ = std::min(std::clamp(wanted, tuning_.min_s, tuning_.max_s), cap_s_);
    faded_s_ = 0.0f;
}

void CrowSwitchBlend::modify(RigPose& pose) {
    const auto bones = static_cast<std::size_t>(pose.rig().size());
    if (shown_.size() != bones) {
        shown_.clear();
        offsets_.assign(bones, {});
    }
    // The pose last shown still contains what is left of a running fade, so a second switch in the
    // middle of one carries on from what is seen.
    if (to_measure_ > 0 && !shown_.empty())
        measure(pose);
    to_measure_ = std::max(to_measure_ - 1, 0);

    if (blending()) {
        faded_s_ += dt_;
        const float left = 1.0f - smoothstep(0.0f, fade_s_, faded_s_);
        for (int bone = 0; bone < pose.rig().size(); ++bone) {
            const Pose& offset = offsets_[bone];
            Pose own = pose.local(bone);
            own.rotation = (slerp({}, offset.rotation, left) * own.rotation).normalized();
            own.position += offset.position * left;
            own.scale += offset.scale * left;
            pose.set_local(bone, own);
        }
    }

    shown_.resize(bones);
    for (int bone = 0; bone < pose.rig().size(); ++bone)
        shown_[bone] = pose.local(bone);
}
