/*
 * Keeps what toys share: the active state with its two signals, and helpers for vibration, finger
 * angles and anchors.
 */
#include "features/play/play_toy.h"

#include <algorithm>
#include <cmath>

#include "platform/device/device.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"

void PlayToy::visible_set() {
    if (!visible() && active_)
        cancel(Reason::PUT_AWAY);
}

void PlayToy::begin(float strength, bool crow) {
    by_crow = crow;
    active_ = true;
    started.emit(std::clamp(strength, 0.0f, 1.0f));
}

void PlayToy::finish() {
    // The flag falls first, so a finish() called again by a listener of `stopped` does nothing.
    if (!std::exchange(active_, false))
        return;
    by_crow = false;
    stopped.emit();
}

void PlayToy::haptic(int ms, float amplitude) const {
    if (!by_crow)
        device().vibrate(ms, amplitude);
}

float PlayToy::screen_angle(const ToyTouch& touch, Vec3 around) const {
    const Camera* camera = SpaceWorld::of(*this).camera();
    if (!camera)
        return 0.0f;
    const Vec2 way = touch.screen - camera->project(around);
    // In radians from -pi to pi, so a circling finger meets a jump there.
    return std::atan2(way.y, way.x);
}

SpaceNode& PlayToy::add_anchor(std::string_view name, Vec3 at) {
    auto& place = make<SpaceNode>(name);
    place.set_position(at);
    return place;
}
