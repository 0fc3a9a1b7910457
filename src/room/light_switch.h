#pragma once

#include "platform/tree/signal.h"

class SpaceNode;

// A switch that can be heard: the lamp's, and `LightingRig/RoomLights`.
class LightSwitch {
public:
    virtual ~LightSwitch() = default;
    [[nodiscard]] virtual SpaceNode* switch_node() = 0;  // where it clicks
    Signal<bool> toggled;                                // on; before the light follows
};
