#pragma once

#include "platform/base/random.h"
#include "platform/tree/node.h"

class CrowBehavior;

// Keeps the resting crow turned so that the player sees it well: from three quarters at the desk,
// in profile by the window.
class CrowStance final : public Node {
public:
    static constexpr float SETTLE_S = 1.0f;       // it stands still at least so long first
    static constexpr float GAP_S = 6.0f;          // between two turns
    static constexpr float WINDOW_NEAR_M = 0.5f;  // of the perch

    explicit CrowStance(CrowBehavior& actor) : Node("CrowStance"), actor_(actor) {}

    [[nodiscard]] bool by_window() const;
    [[nodiscard]] bool by_window(Vec3 at) const;
    [[nodiscard]] Vec3 outside_point() const;  // what it looks at through the window
    [[nodiscard]] bool reads_well() const;
    [[nodiscard]] float target_yaw();

protected:
    void process(double dt) override;

private:
    [[nodiscard]] bool free_to_turn() const;
    [[nodiscard]] float camera_yaw() const;
    [[nodiscard]] const class SpaceNode* perch() const;

    CrowBehavior& actor_;
    Random random_;
    float still_s_ = 0.0f, settle_s_ = SETTLE_S;
    double clock_s_ = 0.0, last_turn_s_ = -100.0;
};
