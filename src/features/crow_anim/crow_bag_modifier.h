#pragma once

#include "platform/base/numbers.h"
#include "platform/base/transform.h"
#include "platform/figure/pose_modifier.h"

struct CrowBagTuning {
    float swing_hz = 1.6f, swing_damping = 0.22f;
    float gravity_share = 0.4f;  // of the way from its own down to the felt one
    float inertia_share = 0.6f;  // of the body's turns that it does not follow at once
    float max_swing = radians(32.0f);
    float into_body_limit = 0.04f, away_limit = 0.12f;  // radians
    float bounce_hz = 3.2f, bounce_damping = 0.3f;
    float bounce_up_m = 0.012f, bounce_down_m = 0.008f;  // times the skeleton's scale
    float max_accel = 40.0f;                             // m/s²
};

// Lets the satchel swing and bounce with whatever the body does, wherever that comes from.
class CrowBagModifier final : public PoseModifier {
public:
    explicit CrowBagModifier(const CrowBagTuning& tuning = {}) : tuning_(tuning) {}

    // The satchel is the model's first mesh whose name begins with "Sphere".
    void setup(Node& model);

    void process(double dt) override;
    void modify(RigPose& pose) override;

private:
    Vec3 felt_acceleration(Vec3 place, float scale);
    void swing(Vec3 hang, Vec3 out, Vec3 down, Vec3 acceleration, Quat now);
    void bounce(float push, float scale);

    CrowBagTuning tuning_;
    int bag_ = -1;
    Vec3 hang_, out_, down_;  // in the bag bone's own space
    float dt_ = 1.0f / 60.0f;
    int frames_ = 0;  // the first three know no speed yet

    Vec3 swing_, swing_speed_;  // axis times angle, in the world
    float bounce_ = 0.0f, bounce_speed_ = 0.0f;
    Vec3 last_place_, last_speed_;
    Quat last_turn_;
};
