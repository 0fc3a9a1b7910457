#pragma once

#include "platform/base/transform.h"
#include "platform/figure/pose_modifier.h"

// The body gives way under a finger and leans into a hand: at once, whatever the crow is doing.
class CrowGiveModifier final : public PoseModifier {
public:
    void setup(const SpaceNode& crow);

    // `side` is where the finger is, seen from the crow's middle, in the world.
    void poke(Vec3 side, float strength = 1.0f);
    void lean(Vec3 side, float strength = 1.0f);  // until it is called with none
    [[nodiscard]] float tilt_degrees() const;

    void process(double dt) override;
    void modify(RigPose& pose) override;

    float poke_deg = 9.0f, lean_deg = 7.0f;
    float dip_m = 0.016f;  // times the crow's height

private:
    struct Spring {
        Vec3 at, speed;
        void step(Vec3 goal, float dt);
    };
    [[nodiscard]] Vec3 in_crow(Vec3 side) const;

    const SpaceNode* crow_ = nullptr;
    int body_ = -1, head_ = -1;
    // Flat, in the crow's own space: where the upright leans, 1 being the whole of `lean_deg`; its
    // height is how far the body is pressed down.
    Spring push_;
    Vec3 hand_;
};
