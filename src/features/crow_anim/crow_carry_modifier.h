#pragma once

#include "platform/base/transform.h"
#include "platform/figure/pose_modifier.h"

// Swings the whole body like a pendulum from the point where the player holds it.
class CrowCarryModifier final : public PoseModifier {
public:
    void setup(const SpaceNode& crow);

    [[nodiscard]] float swing_degrees() const;

    void process(double dt) override;
    void modify(RigPose& pose) override;

    bool carrying = false;
    Vec3 pivot_model{0.0f, 0.4f, -0.03f};  // in the crow's own space
    float max_swing_deg = 40.0f;
    float length_m = 0.2f;  // of the pendulum, times the crow's height
    float damping = 0.06f;  // lost in each step

private:
    const SpaceNode* crow_ = nullptr;
    int root_ = -1;
    Vec3 bob_, bob_before_;  // in the world
    float weight_ = 0.0f;
    float owed_s_ = 0.0f;  // time not yet stepped through
    Quat swing_;           // in the crow's own space
};
