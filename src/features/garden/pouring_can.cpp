/*
 * Moves the can that pours: follow() is called every frame with the watering's aim and eases
 * place, side, tilt and size toward what they should be. The aim is in the planter's space, and
 * the final transform is worked out in the world's, from the mouth back to the model's origin.
 * Without an aim the can shrinks away where it was.
 */
#include "features/garden/pouring_can.h"

#include "features/garden/watering_mode.h"
#include "platform/base/numbers.h"
#include "platform/space/camera.h"
#include "platform/space/model_node.h"
#include "platform/space/space_world.h"

namespace {

constexpr float HIGH_M = 0.08f, NEARER_M = 0.09f;  // over the earth, and then toward the eye
constexpr float SIZE = 0.22f, SIZE_PER_M = 0.42f;  // of the camera's distance
const float TIPPED = radians(30.0f), RESTS = radians(4.0f), ASKEW = radians(18.0f);
constexpr float TURNS_BEFORE = 0.4f, TURNS_AFTER = 0.6f;       // of the bed's width
constexpr float FOLLOWS = 26.0f, TURNS = 11.0f, TIPS = 12.0f;  // per second
constexpr float COMES_S = 0.22f, GOES_S = 0.25f;

}  // namespace

PouringCan::PouringCan() {
    model_ = &add(make_model("assets/generated/props/watering_can_01"));
    if (const auto* spout = model_->find_below<SpaceNode>("Spout"))
        mouth_ = spout->position();
    set_top_level(true);
    set_visible(false);
}

void PouringCan::follow(const WateringMode& watering, const SpaceNode& planter, float dt) {
    const std::optional<Vec3> aim = watering.waters() ? watering.aim() : std::nullopt;
    // A can that was gone starts right at the aim instead of sliding over from where it last
    // poured.
    if (aim && there_ <= 0.0f)
        at_ = *aim;
    there_ = move_toward(there_, aim ? 1.0f : 0.0f, dt / (aim ? COMES_S : GOES_S));
    set_visible(there_ > 0.0f);
    const Camera* camera = SpaceWorld::of(*this).camera();
    if (!visible() || !camera)
        return;
    if (aim) {
        at_ = lerp(at_, *aim, smooth_weight(FOLLOWS, dt));
        const WateringMode::Bed& bed = watering.bed();
        // Between 0.4 and 0.6 of the bed's width the side stays as it was, so small moves about
        // the middle do not make the can flip to and fro.
        const float along = (at_.x - bed.corner.x) / bed.size.x;
        if (along < TURNS_BEFORE || along > TURNS_AFTER)
            turn_to_ = along > TURNS_AFTER ? 1.0f : 0.0f;
    }
    turn_ = lerp(turn_, turn_to_, smooth_weight(TURNS, dt));
    tip_ = lerp(tip_, watering.spray() > 0.0f ? TIPPED : RESTS, smooth_weight(TIPS, dt));

    // In profile, a little askew; on its way round it shows the player its back.
    const float yaw = lerp(PI + ASKEW, -ASKEW, turn_);
    const Vec3 mouth = planter.to_global(at_) + UP * HIGH_M;
    const Vec3 eye = camera->global_position();
    const float size = (SIZE + SIZE_PER_M * distance(eye, mouth)) * ease(Ease::back_out, there_);
    const Quat held = planter.global_transform().basis.rotation() * Quat::axis_angle(UP, yaw) *
                      Quat::axis_angle({0.0f, 0.0f, 1.0f}, -tip_);
    const Vec3 place = mouth + (eye - mouth).normalized() * NEARER_M;
    // The origin is set back by the turned and scaled offset of the mouth, so the mouth stays at
    // its place however the can turns, tips or grows.
    set_global_transform(Transform(held, place - held * mouth_ * size, Vec3::all(size)));
}
