#pragma once

#include "platform/space/space_node.h"

// Marks where the sun from the window falls on the desk, for whoever looks for a warm place. It is
// shown only while there is one.
class SunPatch final : public SpaceNode {
public:
    static constexpr const char* GROUP = "sun_patch";
    static constexpr Vec2 FOOTPRINT{0.22f, 0.14f};  // its note "footprint": along x and z, metres

    SunPatch();

protected:
    void process(double dt) override;

private:
    void look();
    float look_s_ = 0.0f;
};
