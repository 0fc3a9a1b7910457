#pragma once

#include <optional>

#include "features/crow/crow_fall.h"
#include "platform/tree/node.h"

class CrowBehavior;

// Sees when what the crow stands on is taken away: it drops, and goes to a place that stays.
class CrowFooting final : public Node {
public:
    static constexpr float LOOK_S = 0.2f;   // between two looks down
    static constexpr float DEEP_M = 0.06f;  // less is the softness of what it stands on

    explicit CrowFooting(CrowBehavior& actor) : Node("CrowFooting"), actor_(actor) {}

    // The top of whatever is below its feet; nothing over an abyss.
    [[nodiscard]] std::optional<float> ground_below(Vec3 feet) const;

protected:
    void process(double dt) override;

private:
    [[nodiscard]] bool should_look() const;
    void fall(float dt);
    void go_somewhere_firm();

    CrowBehavior& actor_;
    float look_s_ = LOOK_S;
    std::optional<CrowFall> fall_;
    float falling_s_ = 0.0f;
};
