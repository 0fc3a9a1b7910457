#include "features/companionship/focus_orbit.h"

#include <algorithm>
#include <cmath>

#include "core/setting.h"
#include "features/companionship/companion_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_views/view_room.h"
#include "features/household/household.h"
#include "features/touch/world_interactions.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "room/camera_rig.h"
#include "room/inspection.h"

namespace {

constexpr Setting<bool> FREE_CAMERA{"focus", "free_camera", true};
constexpr Setting<bool> RESET_VIEW{"focus", "reset_view", true};
constexpr float TURN = 3.2f, TILT = 2.4f;  // radians for a drag as long as the screen is high
const float PITCH_MIN = radians(-35.0f), PITCH_MAX = radians(85.0f);
constexpr float NEAREST_M = 0.16f, FARTHEST_M = 3.2f, PAN_M = 0.8f;
constexpr float AIM_M = 0.21f;  // above the crow's feet, times its scale
constexpr float EASE = 10.0f, GLIDE_S = 0.6f;
constexpr float CALM_STEP_M = 0.12f;  // the crow's small steps leave a calm view alone
constexpr float FREE_M = 0.07f, FOLLOW_EASE = 6.0f, ARRIVED_M = 0.002f;
constexpr float LEVEL_EASE = 3.0f;  // of its height: a flight must not throw the picture about

constexpr float HOME_YAW = 0.5f, HOME_DISTANCE_M = 1.9f;
const float HOME_PITCH = radians(14.0f);  // low enough for the sky to stand behind the clock
// Where the crow stands in the picture, in shares from the top left.
constexpr Vec2 HOME_UPRIGHT{0.5f, 0.6f}, HOME_SIDEWAYS{0.78f, 0.5f};

Vec3 direction(float yaw, float pitch) {
    return {std::sin(yaw) * std::cos(pitch), std::sin(pitch), std::cos(yaw) * std::cos(pitch)};
}

}  // namespace

void FocusOrbit::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    rig_ = &gameplay.inspection->rig();
    join_group("mossglade_focus_orbit");
}

bool FocusOrbit::enabled() {
    return FREE_CAMERA.get();
}
bool FocusOrbit::reset_view() {
    return RESET_VIEW.get();
}

bool FocusOrbit::in_focus() const {
    return gameplay_->in_focus();
}

bool FocusOrbit::taken() const {
    const CrowCamera* camera = gameplay_->interactions->camera.get();
    return rig_->mode != CameraRig::Mode::ROOM || gameplay_->inspection->placing() ||
           (camera && (camera->following() || camera->returning()));
}

bool FocusOrbit::wants() const {
    return gameplay_ && enabled() && in_focus() && !taken();
}

bool FocusOrbit::input_open() const {
    using enum CompanionSession::Phase;
    const auto phase = gameplay_->companion_session->phase();
    return !reset_view() || phase == ACTIVE || phase == ORIENTING;
}

float FocusOrbit::crow_scale() const {
    return gameplay_->behavior->anchor->scale().y;
}

Vec3 FocusOrbit::aim() const {
    return crow_ + UP * (AIM_M * crow_scale());
}

Vec3 FocusOrbit::away() const {
    return direction(yaw_, pitch_);
}

// Its beginnings.

bool FocusOrbit::ensure() {
    if (!active_ && wants()) {
        if (reset_view() && home_pan_)
            glide_in();
        else
            begin();
    }
    return active_;
}

void FocusOrbit::begin() {
    crow_ = gameplay_->behavior->position();
    const Transform& eye = rig_->camera->global_transform();
    const Vec3 back = eye.basis.z.normalized();
    distance_ = std::clamp(dot(aim() - eye.origin, -back), 0.5f, FARTHEST_M);
    pan_ = eye.origin - back * distance_ - aim();
    pan_limit_ = std::max(PAN_M, pan_.length());
    pitch_ = std::clamp(std::asin(back.y), PITCH_MIN, PITCH_MAX);
    yaw_ = std::atan2(back.x, back.z);
    zoom_scale_ = distance_ / std::max(0.01f, rig_->room_zoom);
    returning_.reset();
    active_ = true;
    rig_->hold_pose = true;
}

bool FocusOrbit::sideways() const {
    const Vec2 view = rig_->viewport_size();
    return view.x / std::max(1.0f, view.y) > 1.05f;
}

Vec3 FocusOrbit::home_framing(float yaw, float pitch) const {
    const Vec2 view = rig_->viewport_size();
    const float high = std::tan(radians(rig_->desired_pose().fov) / 2);
    const float wide = high * view.x / std::max(1.0f, view.y);
    const Vec2 spot = sideways() ? HOME_SIDEWAYS : HOME_UPRIGHT;
    const Basis look = Basis::looking(-direction(yaw, pitch));
    const Vec3 shift = look.x * (-(spot.x - 0.5f) * 2 * distance_ * wide) +
                       look.y * ((spot.y - 0.5f) * 2 * distance_ * high);
    return shift.length() > PAN_M ? shift.normalized() * PAN_M : shift;
}

void FocusOrbit::prepare_home() {
    crow_ = gameplay_->behavior->position();
    yaw_ = HOME_YAW;
    pitch_ = HOME_PITCH;
    set_distance(HOME_DISTANCE_M * crow_scale());
    pan_limit_ = PAN_M;
    home_sideways_ = sideways();
    pan_ = home_framing(yaw_, pitch_);
    home_pan_ = pan_;
}

void FocusOrbit::glide_in() {
    coming_ = Glide{.from = rig_->camera->global_transform()};
    zoom_scale_ = distance_ / std::max(0.01f, rig_->room_zoom);
    active_ = true;
    rig_->hold_pose = true;
}

// What the player does.

void FocusOrbit::turn(Vec2 movement, Vec2 view) {
    if (!open_for_input())
        return;
    yaw_ -= movement.x / std::max(1.0f, view.y) * TURN;
    pitch_ = std::clamp(pitch_ + movement.y / std::max(1.0f, view.y) * TILT, PITCH_MIN, PITCH_MAX);
}

void FocusOrbit::shift(Vec2 movement, Vec2 view) {
    if (!open_for_input())
        return;
    const float seen_m = 2 * distance_ * std::tan(radians(rig_->camera->fov_deg) / 2);
    const Basis& look = rig_->camera->global_transform().basis;
    pan_ += (look.y * movement.y - look.x * movement.x) * (seen_m / std::max(1.0f, view.y));
    if (pan_.length() > pan_limit_)
        pan_ = pan_.normalized() * pan_limit_;
    pan_limit_ = std::max(PAN_M, std::min(pan_limit_, pan_.length()));
}

void FocusOrbit::set_distance(float metres) {
    distance_ = std::clamp(metres, NEAREST_M, FARTHEST_M);
}

float FocusOrbit::zoom_value() const {
    return distance_ / std::max(0.01f, zoom_scale_);
}

void FocusOrbit::set_zoom_value(float value) {
    if (open_for_input())
        set_distance(value * zoom_scale_);
}

void FocusOrbit::zoom_by(float factor) {
    if (factor > 0.0f && open_for_input())
        set_distance(distance_ / factor);
}

// Frame by frame.

// With less motion the view waits until the crow has arrived, and is there at once.
bool FocusOrbit::calm() const {
    return gameplay_->reduce_motion();
}

void FocusOrbit::follow_crow(float dt) {
    const CrowBehavior& crow = *gameplay_->behavior;
    // A view that went after the crow in the player's hand would pull it further and further away.
    if (crow.manipulating || crow.animator->is_carried())
        return;
    if (calm()) {
        if (!crow.is_moving() && distance(crow_, crow.position()) > CALM_STEP_M)
            crow_ = crow.position();
        return;
    }
    // At its work it takes a few steps now and then, and a picture that slid along with each of
    // them would only disturb: it follows no more than keeps the crow in it.
    const Vec3 at = crow.position(), off = (at - crow_).flat();
    const Vec3 goes_to = crow.locomotion->destination;
    const bool travels = crow.is_moving() && !crow.locomotion->held &&
                         distance(goes_to.flat(), crow_.flat()) > CALM_STEP_M;
    follows_ = travels || (follows_ && distance(crow_, at) > ARRIVED_M);
    if (!follows_ && off.length() <= FREE_M)
        return;
    const Vec3 goal = follows_ ? at : at - off.normalized() * FREE_M;
    const Vec3 along = lerp(crow_, goal, smooth_weight(FOLLOW_EASE, dt));
    const float ground = travels ? goes_to.y : at.y;
    crow_ = {along.x, lerp(crow_.y, ground, smooth_weight(LEVEL_EASE, dt)), along.z};
}

// Below its top are drawers.
void FocusOrbit::keep_above_desk() {
    pan_.y = std::max(pan_.y, ViewRoom::WALLS.min.y - aim().y);
    const float above = (aim().y + pan_.y - ViewRoom::WALLS.min.y) / distance_;
    pitch_ = std::max(pitch_, -std::asin(std::clamp(above, 0.0f, 1.0f)));
}

void FocusOrbit::process(double frame_s) {
    if (!gameplay_ || !gameplay_->behavior || !gameplay_->companion_session)
        return;
    const float dt = frame_step(frame_s);
    const bool focus = in_focus();
    if (std::exchange(was_focus_, focus) != focus) {
        if (focus && enabled() && reset_view()) {
            returning_.reset();
            active_ = false;
            prepare_home();
        } else if (!focus) {
            home_pan_.reset();
        }
    }
    if (returning_) {
        glide_back(dt);
        return;
    }
    if (!active_ && home_pan_ && reset_view() && wants())
        glide_in();
    if (!active_)
        return;
    if (taken()) {
        leave();
        return;
    }
    if (!focus || !enabled()) {
        begin_return();
        return;
    }
    rig_->hold_pose = true;
    follow_crow(dt);
    if (home_pan_ && pan_ == *home_pan_ && home_sideways_ != sideways()) {
        home_sideways_ = sideways();
        pan_ = home_framing(HOME_YAW, HOME_PITCH);
        home_pan_ = pan_;
    }
    if (std::abs(away().y) > 0.999f)
        return;
    keep_above_desk();
    const Vec3 look = aim() + pan_;
    const Transform wanted = Transform::looking_at(look + away() * distance_, look);
    Camera& camera = *rig_->camera;
    if (coming_) {
        coming_->s += calm() ? GLIDE_S : dt;
        const float w = smoothstep(0.0f, GLIDE_S, coming_->s);
        camera.set_global_transform(mix(coming_->from, wanted, w));
        if (coming_->s >= GLIDE_S)
            coming_.reset();
    } else {
        const Transform now = camera.global_transform();
        const Transform next = mix(now, wanted, calm() ? 1.0f : smooth_weight(EASE, dt));
        // A view that has come to rest stays what it is, and is not drawn again.
        if (distance(now.origin, wanted.origin) > 0.0002f ||
            distance(now.basis.z, wanted.basis.z) > 0.0002f)
            camera.set_global_transform(next);
    }
}

void FocusOrbit::leave() {
    active_ = false;
    coming_.reset();
    const CrowCamera* camera = gameplay_->interactions->camera.get();
    if (rig_->mode == CameraRig::Mode::ROOM &&
        !(camera && (camera->following() || camera->returning())))
        rig_->hold_pose = false;
}

void FocusOrbit::begin_return() {
    active_ = false;
    coming_.reset();
    returning_ = Glide{rig_->camera->global_transform(), rig_->camera->fov_deg, 0.0f};
}

void FocusOrbit::glide_back(float dt) {
    const CrowCamera* other = gameplay_->interactions->camera.get();
    if (rig_->mode != CameraRig::Mode::ROOM || (other && other->following())) {
        returning_.reset();  // the view has a new owner
        return;
    }
    returning_->s += calm() ? GLIDE_S : dt;
    const float w = smoothstep(0.0f, GLIDE_S, returning_->s);
    const CameraRig::Pose room = rig_->desired_pose();
    rig_->camera->set_global_transform(
        mix(returning_->from, Transform::looking_at(room.eye, room.look), w));
    rig_->camera->fov_deg = lerp(returning_->fov, room.fov, w);
    if (returning_->s >= GLIDE_S) {
        returning_.reset();
        rig_->hold_pose = false;
    }
}
