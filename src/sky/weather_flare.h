#pragma once

#include "platform/space/visual.h"

class Atmosphere;

// The sun caught in the window's glass, when it stands high over the meadow and the player looks
// that way.
class WeatherFlare final : public SpaceNode {
public:
    explicit WeatherFlare(const Atmosphere& sky);

    [[nodiscard]] float strength() const { return sun_; }

protected:
    void process(double dt) override;

private:
    // How much of it is seen now; tells the program where.
    float look();

    const Atmosphere& sky_;
    MeshNode* quad_;
    MaterialRef glass_;
    float sun_ = 0.0f;
};
