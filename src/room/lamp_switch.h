#pragma once

#include "platform/space/light.h"
#include "room/light_switch.h"

// The switch of the desk lamp, below `Lamp`: its bulb, its shade and the light that it throws.
class LampSwitch final : public Node, public LightSwitch {
public:
    LampSwitch() : Node("Controller") {}

    bool is_on = false;
    void set_light_energy(float energy);  // when on; the hour of the day sets it
    // How bright and how far, as shares of that; for those who try other light.
    void tune(float bright, float reach);
    void apply_state();  // at once
    void toggle();       // warms up and fades
    [[nodiscard]] SpaceNode* switch_node() override { return as<SpaceNode>(parent()); }

protected:
    void ready() override;

private:
    void show(float level);

    PointLight* light_ = nullptr;
    float light_energy_ = 1.0f;
    float bright_ = 1.0f;
    float range_ = 0.0f, attenuation_ = 1.0f;  // as built
    float level_ = 0.0f;
    std::shared_ptr<Tween> fade_;
};
