#pragma once

// The light that follows the player's view: `LightingRig/ViewLighting`.
class ViewLight {
public:
    virtual ~ViewLight() = default;
    virtual void set_window_focus(bool on) = 0;  // darker inside while the player looks out
    // What lies outside blurs from closer by: a plant before it is as green as the meadow.
    virtual void soften_outside(bool on) = 0;
};
