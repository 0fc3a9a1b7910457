/*
 * While calm is on, the space world gets coarser thresholds and frames are capped at 30; turning
 * it off puts the usual values back. The calm air is switched separately.
 */
#include "features/companionship/calm_picture.h"

#include <utility>

#include "platform/device/device.h"
#include "platform/space/space_world.h"
#include "sky/outside_weather.h"

namespace {

constexpr int CALM_FPS = 30;
// Half a millimetre on a phone: drawn films leave as much between pictures.
constexpr float SOON_PT = 3.0f, WAITS_PX = 1.0f;

}  // namespace

void CalmPicture::set_calm(bool on) {
    if (std::exchange(calm_, on) == on)
        return;
    SpaceWorld& world = SpaceWorld::of(*this);
    world.soon_pt = on ? SOON_PT : SpaceWorld::SOON_PT;
    world.least_step = on ? WAITS_PX : SpaceWorld::LEAST_STEP;
    if (!on && usual_fps_ > 0) {
        // Taking the remembered cap also clears it, so a later calm starts afresh.
        device().set_frame_cap(std::exchange(usual_fps_, 0));
    } else if (on && device().frame_cap() > CALM_FPS) {
        // A cap of 60 is remembered and restored later. One of 30 or less is left alone, and
        // usual_fps_ stays 0.
        usual_fps_ = device().frame_cap();
        device().set_frame_cap(CALM_FPS);
    }
}

void CalmPicture::set_air_calm(bool on) {
    // Asking twice for the same state keeps the CalmAir that is there.
    if (on != (air_ != nullptr))
        air_ = on ? std::make_unique<CalmAir>() : nullptr;
}
