#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/figure/pose_modifier.h"

// Shares the difference between the body's and the head's motion out over the neck, so that a
// turned head does not snap at its base.
class CrowNeckModifier final : public PoseModifier {
public:
    // Shares run from 0, moves with the body, to 1, moves with the head.
    void setup(const Rig& rig, const std::map<std::string, float>& shares, float front = 0.7f);

    void modify(RigPose& pose) override;

    float front_share = 0.7f;
    float front_tuck = 0.3f;  // what is left of it when the head bows: the throat folds

private:
    struct Piece {
        int bone;
        float share;
    };
    int body_ = -1, head_ = -1, front_ = -1;
    std::vector<Piece> pieces_;
    Vec3 forward_{0.0f, 0.0f, 1.0f};
};
