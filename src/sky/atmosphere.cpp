#include "sky/atmosphere.h"

#include "sky/outside_vista.h"
#include "sky/sky_clock.h"

void Atmosphere::ready() {
    defer([this] { set_up(); });
}

void Atmosphere::set_up() {
    if (parent()->find<OutsideVista>("OutsideVista"))
        parent()->add(std::make_unique<SkyClock>());
}

void Atmosphere::set_sky(const SkyState&, bool) {}
