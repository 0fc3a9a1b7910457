#include "features/crow_views/talk_camera.h"

#include "features/crow_views/view_room.h"
#include "platform/base/numbers.h"

namespace {

constexpr float FOV_DEG = 40.0f;
constexpr float HOLD_S = 10.0f, BLEND_S = 1.2f;
struct Distance {
    float away, aim;
};
constexpr Distance HEAD{1.3f, 0.21f}, BODY{2.0f, 0.13f}, LAND{TalkCamera::LAND_DISTANCE, 0.08f};

}  // namespace

void TalkCamera::want(Shot shot, bool big) {
    big_line_ = big;
    if (shot == Shot::HEAD)
        return;
    if (wide_s_ <= 0.0f)
        land_ = false;
    land_ |= shot == Shot::LAND;
    wide_s_ = HOLD_S;
}

void TalkCamera::reset() {
    *this = {};
}

CameraRig::Pose TalkCamera::pose(const Scene& scene, float dt, bool at_once) {
    wide_s_ = std::max(0.0f, wide_s_ - dt);
    mix_ = move_toward(mix_, wide_s_ > 0.0f ? 1.0f : 0.0f, at_once ? 1.0f : dt / BLEND_S);
    const float wide = smoothstep(0.0f, 1.0f, mix_);
    const Distance far = land_ ? LAND : BODY;
    const float away = lerp(HEAD.away, far.away, wide) * scene.scale;
    const Vec3 look = scene.crow + UP * (lerp(HEAD.aim, far.aim, wide) * scene.scale);

    const float pitch = radians(PITCH_DEG.get());
    const auto eye_from = [&](Vec3 flat, float distance) {
        return look + (flat.normalized() * std::cos(pitch) + UP * std::sin(pitch)) * distance;
    };
    const Vec3 from = scene.bearing.length() > 0.01f ? scene.bearing : Vec3{0.0f, 0.0f, 1.0f};
    const Vec3 seat = (scene.seat - scene.crow).flat().normalized();
    for (const Vec3 flat : {from, lerp(seat, from, 0.3f), seat}) {
        if (const Vec3 eye = eye_from(flat, away); ViewRoom::WALLS.contains(eye))
            return {eye, look, FOV_DEG};
    }
    Vec3 eye;
    constexpr int STEPS = 24;
    for (int step = 0; step <= STEPS; ++step) {
        const float share = static_cast<float>(step) / STEPS;
        eye = eye_from(seat, lerp(away, HEAD.away * scene.scale, share));
        if (ViewRoom::WALLS.contains(eye))
            break;
    }
    return {max(ViewRoom::WALLS.min, min(ViewRoom::WALLS.max, eye)), look, FOV_DEG};
}
