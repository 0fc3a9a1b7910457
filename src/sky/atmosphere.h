#pragma once

#include "platform/tree/node.h"
#include "sky/sky_state.h"

// Turns what the sky clock says into the look of the outside and the light of the room. It makes
// the clock, as soon as there is an outside.
class Atmosphere final : public Node {
public:
    Atmosphere() : Node("Atmosphere") {}

    void set_sky(const SkyState& state, bool immediate = false);

protected:
    void ready() override;

private:
    void set_up();
};
