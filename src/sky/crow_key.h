#pragma once

#include <vector>

#include "platform/space/material.h"
#include "platform/tree/node.h"
#include "sky/presets.h"

class OutsideWeather;

// The crow's own key light. It turns with the player's eye, takes the tint of the room, and draws a
// moonlit edge when both look out into the night.
class CrowKey final : public Node {
public:
    CrowKey() : Node("CrowKey") {}

    void apply_room(const Look::Room& room);
    bool watching = false;  // the player and the crow look out together

protected:
    void process(double dt) override;

private:
    void take_materials();
    void set(const char* parameter, const Parameter& value);

    std::vector<MaterialRef> crow_;
    Color tint_;
    float moon_rim_ = 0.0f;
};
