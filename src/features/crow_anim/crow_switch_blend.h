#pragma once

#include <limits>
#include <vector>

#include "platform/figure/pose_modifier.h"

struct CrowSwitchBlendTuning {
    float min_s = 0.16f;
    float max_s = 0.5f;
    float s_per_radian = 0.28f;  // of the bone that jumps furthest
};

// Clips are switched at once; this lets the body arrive a moment later, so that it never jumps.
// It stands first, to fade only what the clips do.
class CrowSwitchBlend final : public PoseModifier {
public:
    explicit CrowSwitchBlend(const CrowSwitchBlendTuning& tuning = {}) : tuning_(tuning) {}

    // A clip is being switched. The fade takes no longer than the cap.
    void mark(float cap_s = std::numeric_limits<float>::infinity());
    [[nodiscard]] bool blending() const { return faded_s_ < fade_s_; }
    [[nodiscard]] float last_jump_deg() const { return last_jump_deg_; }

    void process(double dt) override;
    void modify(RigPose& pose) override;

private:
    void measure(const RigPose& pose);

    CrowSwitchBlendTuning tuning_;
    std::vector<Pose> shown_;    // what the last picture had
    std::vector<Pose> offsets_;  // what is being faded out
    int to_measure_ = 0;         // poses until the new clip has surely arrived
    float cap_s_ = 0.0f;
    float fade_s_ = 0.0f, faded_s_ = 0.0f;
    float dt_ = 1.0f / 60.0f;
    float last_jump_deg_ = 0.0f;
};
