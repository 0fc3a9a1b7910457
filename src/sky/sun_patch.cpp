/*
 * Once a second it follows the sun's ray from a point in the window down to the height of the desk
 * and puts the node there, held within the desk's edges. Hour, weather and curtains first decide
 * whether there is any sun; without it the node is hidden and keeps its last place.
 */
#include "sky/sun_patch.h"

#include <algorithm>

#include "platform/space/light.h"
#include "sky/lighting_rig.h"
#include "sky/outside_weather.h"

namespace {

constexpr Vec3 WINDOW{0.0f, 1.12f, -0.8f};
constexpr float DESK_Y = 0.703f, DESK_X = 1.0f, DESK_FROM_Z = -0.62f, DESK_TO_Z = 0.05f;
constexpr float LOOK_S = 1.0f;
constexpr float COVERED = 0.7f;  // by curtains
constexpr float FLATTEST = -0.05f;

}  // namespace

SunPatch::SunPatch() : SpaceNode("SunPatch") {
    join_group(GROUP);
    set_meta("footprint", FOOTPRINT);
    set_visible(false);
}

void SunPatch::process(double dt) {
    look_s_ -= static_cast<float>(dt);
    if (look_s_ > 0.0f)
        return;
    look_s_ = LOOK_S;
    look();
}

void SunPatch::look() {
    const auto* outside = parent()->find<OutsideWeather>("OutsideVista");
    const auto* rig = parent()->find<LightingRig>("LightingRig");
    const DayPhase time = outside ? outside->time_of_day() : DayPhase::DAY;
    const bool sunny = rig && rig->view->cover() < COVERED &&
                       (!outside || outside->weather() == Weather::CLEAR_SKY) &&
                       time != DayPhase::NIGHT && time != DayPhase::EVENING;
    // UP stands for no sun: its y of 1 fails the test below, which also keeps a y near 0 out of
    // the division.
    const Vec3 shines = sunny ? -rig->view->sun().global_transform().basis.z.normalized() : UP;
    set_visible(shines.y <= FLATTEST);
    if (!visible())
        return;
    const Vec3 hit = WINDOW + shines * ((DESK_Y - WINDOW.y) / shines.y);
    set_position(
        {std::clamp(hit.x, -DESK_X, DESK_X), DESK_Y, std::clamp(hit.z, DESK_FROM_Z, DESK_TO_Z)});
}
