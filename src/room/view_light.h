#pragma once

// The light that follows the player's view: `LightingRig/ViewLighting`.
class ViewLight {
public:
    virtual ~ViewLight() = default;
    virtual void set_window_focus(bool on) = 0;  // darker inside while the player looks out
};
