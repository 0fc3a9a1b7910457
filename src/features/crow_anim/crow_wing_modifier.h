#pragma once

#include <array>
#include <vector>

#include "platform/base/numbers.h"
#include "platform/base/transform.h"
#include "platform/figure/pose_modifier.h"

struct CrowWingTuning {
    std::array<float, 2> stiffness_hz{5.5f, 4.5f};  // first and second joint
    std::array<float, 2> damping{0.45f, 0.38f};
    float max_lag = radians(30.0f);
    float snap_beyond = radians(70.0f);  // a jump this wide is a cut, not a movement
};

// Lets the joints of the folded wing trail behind the pose like soft springs.
class CrowWingModifier final : public PoseModifier {
public:
    explicit CrowWingModifier(const CrowWingTuning& tuning = {}) : tuning_(tuning) {}

    void setup();

    void process(double dt) override;
    void modify(RigPose& pose) override;

private:
    struct Joint {
        int bone;
        float frequency;  // radians per second
        float damping;
        Quat turn;   // in the world
        Vec3 speed;  // radians per second
    };
    void trail(Joint& joint, Quat goal) const;

    CrowWingTuning tuning_;
    std::vector<Joint> joints_;
    int passes_ = 0;
    float dt_ = 1.0f / 60.0f;
};
