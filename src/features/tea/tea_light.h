#pragma once

#include "platform/space/light.h"

// Two warm lamps over the table that come and go softly.
class TeaLight final : public SpaceNode {
public:
    enum class Look { POOL, KEY };  // a pool of light on the table, or light from the player's side

    explicit TeaLight(Look look = Look::POOL);

    float strength = 0.0f;  // wanted, 0 to 1
    Vec3 centre;            // of the table, in the world

protected:
    void process(double dt) override;

private:
    const Look look_;
    PointLight *pool_, *fill_;
    float shown_ = 0.0f;
};
