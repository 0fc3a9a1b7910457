#include "features/companionship/calm_picture.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_eye_shape_modifier.h"
#include "platform/device/device.h"
#include "platform/figure/skeleton.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "sky/outside_weather.h"

namespace {

constexpr int CALM_FPS = 30;
constexpr int PICTURES_A_SECOND = 10;  // at least
// On a phone ten pixels of the room make a millimetre; drawn films leave as much between pictures.
constexpr float SOON_PX = 6.0f, WAITS_PX = 1.0f;
constexpr float SOON_BLINK = 0.2f;

}  // namespace

void CalmPicture::bind(CrowAnimator& crow) {
    crow_ = &crow;
    world_ = &SpaceWorld::of(*this);
    Skeleton* const bones = crow.skeleton_node();
    if (!bones)
        return;
    bones->posed.connect(this, [this] { choose_pace(); });
    world_->drawing.connect(this, [this] {
        if (calm_)
            shown_ = look();
    });
}

void CalmPicture::set_calm(bool on) {
    if (std::exchange(calm_, on) == on)
        return;
    fall_ = on ? std::make_unique<CalmFall>() : nullptr;
    world_->least_step = on ? WAITS_PX : SpaceWorld::LEAST_STEP;
    if (!on && usual_fps_ > 0) {
        device().set_frame_cap(std::exchange(usual_fps_, 0));
    } else if (on && device().frame_cap() > CALM_FPS) {
        usual_fps_ = device().frame_cap();
        device().set_frame_cap(CALM_FPS);
    }
}

void CalmPicture::set_air_calm(bool on) {
    if (on != (air_ != nullptr))
        air_ = on ? std::make_unique<CalmAir>() : nullptr;
}

CalmPicture::Seen CalmPicture::look() const {
    Seen now;
    if (const Camera* camera = world_->camera())
        now.eye = camera->global_transform();
    if (const CrowEyeShapeModifier* lids = crow_->eye_shape())
        now.blink = lids->blink;
    const Skeleton& bones = *crow_->skeleton_node();
    for (int bone = 0; bone < bones.rig().size(); ++bone)
        now.bones.push_back(bones.bone_in_world(bone).origin);
    return now;
}

bool CalmPicture::shows() const {
    const Seen now = look();
    if (now.bones.size() != shown_.bones.size() || now.eye != shown_.eye ||
        std::abs(now.blink - shown_.blink) > SOON_BLINK)
        return true;
    for (std::size_t i = 0; i < now.bones.size(); ++i) {
        const float pixel_m = world_->sight.pixel * distance(now.bones[i], now.eye.origin);
        if (distance(now.bones[i], shown_.bones[i]) > SOON_PX * pixel_m)
            return true;
    }
    return false;
}

// After all of the crow has moved, and just before the frame is drawn.
void CalmPicture::choose_pace() {
    if (calm_ && crow_->playing().loop && !shows())
        world_->every = std::max(world_->every, device().frame_cap() / PICTURES_A_SECOND);
}
