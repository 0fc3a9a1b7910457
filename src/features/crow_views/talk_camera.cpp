/*
 * Turns the widest shot asked for since the last reset, with the crow's place and scale, into a
 * camera pose within the room's walls.
 */
#include "features/crow_views/talk_camera.h"

#include <algorithm>

#include "features/crow_views/view_room.h"
#include "platform/base/numbers.h"

namespace {

constexpr float FOV_DEG = 40.0f;
struct Distance {
    float away, aim;
};
constexpr Distance SHOTS[]{{1.3f, 0.21f}, {2.0f, 0.13f}, {TalkCamera::LAND_DISTANCE, 0.08f}};
constexpr float NEAREST = SHOTS[0].away;

}  // namespace

void TalkCamera::want(Shot shot, bool big) {
    big_line_ = big;
    // Relies on the order of the enum: after LAND, a HEAD line leaves LAND in place, while the big
    // flag follows the latest line.
    shot_ = std::max(shot_, shot);
}

CameraRig::Pose TalkCamera::pose(const Scene& scene) const {
    const Distance& far = SHOTS[static_cast<int>(shot_)];
    const float away = far.away * scene.scale;
    const Vec3 look = scene.crow + UP * (far.aim * scene.scale);

    const float pitch = radians(PITCH_DEG.get());
    const auto eye_from = [&](Vec3 flat, float distance) {
        return look + (flat.normalized() * std::cos(pitch) + UP * std::sin(pitch)) * distance;
    };
    const Vec3 from = scene.bearing.length() > 0.01f ? scene.bearing : Vec3{0.0f, 0.0f, 1.0f};
    const Vec3 seat = (scene.seat - scene.crow).flat().normalized();
    // The first eye within the walls wins, so the wished side goes before the seat's.
    for (const Vec3 flat : {from, lerp(seat, from, 0.3f), seat}) {
        if (const Vec3 eye = eye_from(flat, away); ViewRoom::WALLS.contains(eye))
            return {eye, look, FOV_DEG};
    }
    Vec3 eye;
    constexpr int STEPS = 24;
    // Comes nearer along the seat's side; a HEAD shot is at the nearest already, so only the clamp
    // below can change it.
    for (int step = 0; step <= STEPS; ++step) {
        const float share = static_cast<float>(step) / STEPS;
        eye = eye_from(seat, lerp(away, NEAREST * scene.scale, share));
        if (ViewRoom::WALLS.contains(eye))
            break;
    }
    return {max(ViewRoom::WALLS.min, min(ViewRoom::WALLS.max, eye)), look, FOV_DEG};
}
