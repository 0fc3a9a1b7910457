#pragma once

#include "platform/space/material.h"
#include "platform/space/space_node.h"

class CrowBehavior;

// A flower of light at the crow's feet that opens and closes with the breath, and the thin ring
// that says how far it will open. Stands below the crow's anchor and frees itself at its end.
class BreathLight final : public SpaceNode {
public:
    // The crow steps back, or aside, until the ring finds room on the desk between its things.
    static void make_room(CrowBehavior& crow);

    BreathLight() : SpaceNode("BreathLight") {}

    void set_level(float level);  // 0 is empty, 1 full
    void show_finger(bool down);  // the ring answers at once, so that one knows who leads
    void go_out();

protected:
    void ready() override;

private:
    void fade(float to, float seconds);

    SpaceNode* flower_ = nullptr;
    MaterialRef flower_look_, ring_look_;
    float amount_ = 0.0f;
    std::shared_ptr<Tween> fading_;
};
