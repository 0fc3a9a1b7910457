#pragma once

#include "platform/base/random.h"
#include "platform/tree/node.h"

class CrowBehavior;

// Makes a resting crow glance about: at the player, out of the window, at things nearby.
class CrowAttention final : public Node {
public:
    explicit CrowAttention(CrowBehavior& actor) : Node("CrowAttention"), actor_(actor) {}

protected:
    void process(double dt) override;

private:
    void glance();
    [[nodiscard]] Vec3 thing_nearby();

    CrowBehavior& actor_;
    Random random_;
    float next_s_ = 4.0f;    // until the next glance
    float glance_s_ = 0.0f;  // left of this one
};
