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
    void notice(Notice what) override;

private:
    void glance();
    [[nodiscard]] Vec3 thing_nearby();

    CrowBehavior& actor_;
    Random random_;
    float next_s_ = 4.0f;    // until the next glance
    float glance_s_ = 0.0f;  // left of this one
    static constexpr float NOTICES_S = 1.3f;
    float notices_s_ = NOTICES_S;  // until it sees that the player is there
    double left_at_ = 0.0;         // Unix seconds
};
