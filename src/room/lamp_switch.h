#pragma once

#include "platform/space/light.h"
#include "room/light_switch.h"

// The switch of the desk lamp, below `Lamp`: its bulb, its shade and the light that it throws.
class LampSwitch final : public Node, public LightSwitch {
public:
    LampSwitch() : Node("Controller") {}

    bool is_on = false;
    void set_light_energy(float energy);  // when on; the hour of the day sets it
    void apply_state();                   // at once
    void toggle();                        // warms up and fades
    [[nodiscard]] SpaceNode* switch_node() override { return as<SpaceNode>(parent()); }

protected:
    void ready() override;

private:
    void show(float level);

    PointLight* light_ = nullptr;
    float light_energy_ = 1.0f;
    float level_ = 0.0f;
    std::shared_ptr<Tween> fade_;
};
