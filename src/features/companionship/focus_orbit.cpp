#include "features/companionship/focus_orbit.h"

#include <algorithm>
#include <cmath>

#include "core/setting.h"
#include "features/companionship/companion_session.h"
#include "features/crow/crow_behavior.h"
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
constexpr float TILT = 2.4f;  // radians for a drag as long as the screen is high
const float PITCH_MIN = radians(-35.0f), PITCH_MAX = radians(85.0f);
constexpr float NEAREST_M = 0.16f, FARTHEST_M = 3.2f, PAN_M = 0.8f;
constexpr float AIM_M = 0.21f;  // above the crow's feet, times its scale
constexpr float HOME_YAW = 0.5f, HOME_DISTANCE_M = 1.9f;
const float HOME_PITCH = radians(14.0f);  // low enough for the sky to stand behind the clock
constexpr float ROUND_DEG = 30.0f;        // at most, round what hides a crow that has flown
// Where the crow stands in the picture, in shares from the top left.
constexpr Vec2 HOME_UPRIGHT{0.5f, 0.6f}, HOME_SIDEWAYS{0.78f, 0.5f};

// Of the eye, from what it looks at.
Vec3 direction(view_orbit::Angles from) {
    const float flat = std::cos(from.pitch);
    return {std::sin(from.yaw) * flat, std::sin(from.pitch), std::cos(from.yaw) * flat};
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
    return crow_.at() + UP * (AIM_M * crow_scale());
}

// Its beginnings.

bool FocusOrbit::ensure() {
    if (!active_ && wants()) {
        if (reset_view() && home_pan_)
            start();
        else
            begin();
    }
    return active_;
}

void FocusOrbit::begin() {
    crow_.begin(gameplay_->behavior->position());
    const Transform& eye = rig_->camera->global_transform();
    const Vec3 back = eye.basis.z.normalized();
    distance_ = std::clamp(dot(aim() - eye.origin, -back), 0.5f, FARTHEST_M);
    const Vec3 off = eye.origin - back * distance_ - aim();
    pan_ = Vec2{dot(off, eye.basis.x), dot(off, eye.basis.y)} / distance_;
    pan_limit_m_ = std::max(PAN_M, off.length());
    at_ = {std::atan2(back.x, back.z), std::clamp(std::asin(back.y), PITCH_MIN, PITCH_MAX)};
    start();
}

void FocusOrbit::start() {
    zoom_scale_ = distance_ / std::max(0.01f, rig_->room_zoom);
    returning_ = false;
    active_ = true;
    rig_->hold_pose = true;
}

bool FocusOrbit::sideways() const {
    const Vec2 view = rig_->viewport_size();
    return view.x / std::max(1.0f, view.y) > 1.05f;
}

Vec2 FocusOrbit::home_framing() const {
    const Vec2 view = rig_->viewport_size();
    const float high = std::tan(radians(rig_->desired_pose().fov) / 2);
    const float wide = high * view.x / std::max(1.0f, view.y);
    const Vec2 spot = sideways() ? HOME_SIDEWAYS : HOME_UPRIGHT;
    const Vec2 pan{-(spot.x - 0.5f) * 2 * wide, (spot.y - 0.5f) * 2 * high};
    return pan * std::min(1.0f, PAN_M / distance_ / std::max(pan.length(), 0.001f));
}

void FocusOrbit::prepare_home() {
    crow_.begin(gameplay_->behavior->position());
    at_ = {HOME_YAW, HOME_PITCH};
    set_distance(HOME_DISTANCE_M * crow_scale());
    pan_limit_m_ = PAN_M;
    home_sideways_ = sideways();
    home_pan_ = pan_ = home_framing();
}

// What the player does. Nothing of it leads the eye into a thing.

void FocusOrbit::turn(Vec2 movement, Vec2 view) {
    if (!open_for_input())
        return;
    const Vec2 step = Vec2{-movement.x * TURN, movement.y * TILT} / std::max(1.0f, view.y);
    const float pitch = std::clamp(at_.pitch + step.y, PITCH_MIN, PITCH_MAX);
    at_ = view_orbit::led(at_, {step.x, pitch - at_.pitch},
                          [this](view_orbit::Angles from) { return free(from); });
}

void FocusOrbit::shift(Vec2 movement, Vec2 view) {
    if (!open_for_input())
        return;
    const float seen = 2 * std::tan(radians(rig_->camera->fov_deg) / 2);
    lead([&] {
        pan_ += Vec2{-movement.x, movement.y} * (seen / std::max(1.0f, view.y));
        const float metres = pan_.length() * distance_;
        if (metres > pan_limit_m_)
            pan_ *= pan_limit_m_ / metres;
        pan_limit_m_ = std::max(PAN_M, std::min(pan_limit_m_, metres));
    });
}

void FocusOrbit::lead(const std::function<void()>& by) {
    const float distance = distance_;
    const Vec2 pan = pan_;
    const bool was_free = free(at_);
    by();
    if (was_free && !free(at_)) {
        distance_ = distance;
        pan_ = pan;
    }
}

void FocusOrbit::set_distance(float metres) {
    distance_ = std::clamp(metres, NEAREST_M, FARTHEST_M);
}

float FocusOrbit::zoom_value() const {
    return distance_ / std::max(0.01f, zoom_scale_);
}

void FocusOrbit::set_zoom_value(float value) {
    if (open_for_input())
        lead([&] { set_distance(value * zoom_scale_); });
}

void FocusOrbit::zoom_by(float factor) {
    if (factor > 0.0f && open_for_input())
        lead([&] { set_distance(distance_ / factor); });
}

// Frame by frame.

// Below its top are drawers.
float FocusOrbit::above_desk(float pitch) const {
    constexpr float WITHIN_M = 0.01f;  // or nothing would count as free any more
    const float above = ViewRoom::WALLS.min.y + WITHIN_M - aim().y;
    const float far = distance_ * std::hypot(1.0f, pan_.y);
    return std::max(pitch, std::asin(std::clamp(above / far, -1.0f, 1.0f)) - std::atan(pan_.y));
}

void FocusOrbit::look_past_things() {
    at_.yaw = ViewRoom::clear_yaw(*gameplay_->world, crow_.at(), crow_scale(), at_.yaw,
                                  [this](float yaw) {
                                      return pose({yaw, at_.pitch}).eye;
                                  },
                                  {.most_deg = ROUND_DEG});
}

void FocusOrbit::make_way(float dt) {
    constexpr float LOOK_S = 0.3f;
    if ((look_s_ -= dt) > 0.0f)
        return;
    look_s_ = LOOK_S;
    at_ = view_orbit::way_out(at_, [this](view_orbit::Angles from) { return free(from); });
}

CameraRig::Pose FocusOrbit::pose(view_orbit::Angles from) const {
    const Vec3 away = direction(from);
    const Basis axes = Basis::looking(-away);
    const Vec3 look = aim() + (axes.x * pan_.x + axes.y * pan_.y) * distance_;
    return {look + away * distance_, look, rig_->desired_pose().fov, aim()};
}

bool FocusOrbit::free(view_orbit::Angles from) const {
    const CameraRig::Pose pose = this->pose({from.yaw, above_desk(from.pitch)});
    return ViewRoom::free(*gameplay_->world, pose.eye, pose.look);
}

void FocusOrbit::process(double frame_s) {
    if (!gameplay_ || !gameplay_->behavior || !gameplay_->companion_session)
        return;
    const float dt = frame_step(frame_s);
    const bool focus = in_focus();
    if (std::exchange(was_focus_, focus) != focus) {
        if (focus && enabled() && reset_view()) {
            returning_ = active_ = false;
            prepare_home();
        } else if (!focus) {
            home_pan_.reset();
        }
    }
    if (returning_) {
        const CrowCamera* other = gameplay_->interactions->camera.get();
        if (rig_->mode != CameraRig::Mode::ROOM || (other && other->following())) {
            returning_ = false;  // the view has a new owner
            return;
        }
        rig_->show(rig_->desired_pose(), dt);
        returning_ = rig_->hold_pose = rig_->gliding();
        return;
    }
    if (!active_ && home_pan_ && reset_view() && wants())
        start();
    if (!active_)
        return;
    if (taken()) {
        leave();
        return;
    }
    if (!focus || !enabled()) {
        active_ = false;
        returning_ = true;
        return;
    }
    rig_->hold_pose = true;
    crow_.step(*gameplay_->behavior, dt, rig_->less_motion);
    if (home_pan_ && pan_ == *home_pan_ && home_sideways_ != sideways()) {
        home_sideways_ = sideways();
        home_pan_ = pan_ = home_framing();
        look_s_ = 0.0f;
    }
    if (crow_.has_landed())
        look_past_things();
    make_way(dt);
    at_.pitch = above_desk(at_.pitch);
    rig_->show(pose(), dt);
}

void FocusOrbit::leave() {
    active_ = false;
    const CrowCamera* camera = gameplay_->interactions->camera.get();
    if (rig_->mode == CameraRig::Mode::ROOM &&
        !(camera && (camera->following() || camera->returning())))
        rig_->hold_pose = false;
}
