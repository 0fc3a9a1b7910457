#pragma once

#include "platform/space/space_node.h"

class WateringMode;

// The can that floats over the planter while the player waters. Its mouth is where the drops begin.
class PouringCan final : public SpaceNode {
public:
    PouringCan();

    void follow(const WateringMode& watering, const SpaceNode& planter, float dt);

private:
    SpaceNode* model_;
    Vec3 mouth_;          // in the model
    Vec3 at_;             // where it is now, in the planter
    float there_ = 0.0f;  // 0: gone, 1: all of it is there
    float turn_ = 0.0f;   // 0: it looks to the left, 1: to the right
    float turn_to_ = 0.0f;
    float tip_ = 0.0f;
};
