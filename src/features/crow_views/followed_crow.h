#pragma once

#include "platform/base/vec.h"

class CrowBehavior;

// The crow, as a picture follows it that goes along with it: a step aside and a nod leave it alone,
// a walk takes it along gently, a flight at the crow's own speed, and the player's hand not at all.
class FollowedCrow {
public:
    void begin(Vec3 crow);
    // `screen`: once it has turned it shows another picture, with the crow in its middle again.
    void step(const CrowBehavior& crow, float dt, bool less_motion, Vec2 screen);

    [[nodiscard]] Vec3 at() const { return at_; }
    [[nodiscard]] bool has_landed() const { return has_landed_; }  // in this frame

private:
    Vec3 at_, speed_;
    Vec3 seen_;  // where it was one frame ago
    Vec2 screen_;
    float aside_s_ = 0.0f;    // since it has stepped aside
    float goes_on_s_ = 0.0f;  // so long it may still be on its way
    bool along_ = false, flies_ = false, has_landed_ = false;
};
