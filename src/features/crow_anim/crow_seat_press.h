#pragma once

#include "platform/base/vec.h"
#include "platform/tree/node.h"

class Beanbag;
class CrowAnimator;

// Lets a soft seat give way under the crow for as long as it sits or lies there.
class CrowSeatPress final : public Node {
public:
    void setup(CrowAnimator& animator) { animator_ = &animator; }

    [[nodiscard]] bool seated() const;
    [[nodiscard]] Vec3 contact_point() const;  // where its body rests, in the world

    float reach_m = 0.12f;
    float body_drop_m = 0.035f;  // from the body's bone
    float weight = 1.0f;
    float sinks_m = 0.03f;  // into the hollow that it makes

    void process(double dt) override;

private:
    void sink(float goal_m, double dt);

    Ref<CrowAnimator> animator_;
    Ref<Node> seat_;  // a Beanbag
    float sunk_m_ = 0.0f;
};
