#include "features/companionship/focus_orbit.h"

#include <algorithm>
#include <cmath>

#include "core/setting.h"
#include "features/companionship/companion_session.h"
#include "features/companionship/study_activity.h"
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
constexpr float NEAREST_M = 0.3f;  // nearer, a crow that bends over its book comes into the eye
constexpr float FARTHEST_M = 3.2f, PAN_M = 0.8f;
constexpr float AIM_M = 0.21f;  // above the crow's feet, times its scale
constexpr float HOME_YAW = 0.5f, HOME_DISTANCE_M = 1.9f;
const float HOME_PITCH = radians(14.0f);  // low enough for the sky to stand behind the clock
// With the crow on the sill: lower, for the land, and before its face.
const float OUT_YAW = radians(-12.0f), OUT_PITCH = radians(6.0f);
constexpr float OUT_DISTANCE_M = 2.0f, OUT_FOV_DEG = WindowView::FOV_DEG;
constexpr float BOOK_SHARE = 0.34f;  // so far from the crow to its book the picture has its middle
constexpr CameraPace SLOWLY{.least_s = 2.5f, .deg_per_s = 14.0f};
constexpr Vec2 ASIDE{0.3f, 0.07f};  // to the right and down, in shares of the screen
constexpr float ASIDE_SMALLER = 1.5f;
constexpr float ROUND_DEG = 30.0f;  // at most, round what hides a crow that has flown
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
    using enum CameraRig::Mode;
    return (rig_->mode != ROOM && rig_->mode != WINDOW) || gameplay_->inspection->placing() ||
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
    const Vec3 book = gameplay_->companion_session->study_activity->to_its_book();
    return crow_.at() + book * BOOK_SHARE + UP * (AIM_M * crow_scale());
}

// Its beginnings.

bool FocusOrbit::ensure() {
    if (!active_ && wants()) {
        if (reset_view() && seat_.home_pan)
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
    seat_.distance_m = std::clamp(dot(aim() - eye.origin, -back), 0.5f, FARTHEST_M);
    const Vec3 off = eye.origin - back * seat_.distance_m - aim();
    seat_.pan = Vec2{dot(off, eye.basis.x), dot(off, eye.basis.y)} / seat_.distance_m;
    seat_.pan_limit_m = std::max(PAN_M, off.length());
    seat_.at = {std::atan2(back.x, back.z), std::clamp(std::asin(back.y), PITCH_MIN, PITCH_MAX)};
    start();
}

void FocusOrbit::start() {
    zoom_scale_ = seat_.distance_m / std::max(0.01f, rig_->room_zoom);
    returning_ = false;
    active_ = true;
    rig_->hold_pose = true;
}

float FocusOrbit::shape() const {
    const Vec2 view = rig_->viewport_size();
    return view.x / std::max(1.0f, view.y);
}

Vec2 FocusOrbit::home_framing() const {
    const float high = std::tan(radians(fov_deg()) / 2);
    const float wide = high * shape();
    const Vec2 spot = shape() > 1.05f ? HOME_SIDEWAYS : HOME_UPRIGHT;
    const Vec2 pan{-(spot.x - 0.5f) * 2 * wide, (spot.y - 0.5f) * 2 * high};
    return pan * std::min(1.0f, PAN_M / seat_.distance_m / std::max(pan.length(), 0.001f));
}

// Back from the window the player finds the view that they had inside.
void FocusOrbit::change_seat() {
    const bool out = gameplay_->companion_session->study_activity->on_sill();
    if (std::exchange(looks_out_, out) == out)
        return;
    if (out) {
        inside_ = seat_;
        prepare_home();
    } else {
        seat_ = inside_;
    }
}

float FocusOrbit::fov_deg() const {
    return looks_out_ ? OUT_FOV_DEG : rig_->room_fov_deg();
}

void FocusOrbit::prepare_home() {
    crow_.begin(gameplay_->behavior->position());
    seat_ = {.at = looks_out_ ? view_orbit::Angles{OUT_YAW, OUT_PITCH}
                              : view_orbit::Angles{HOME_YAW, HOME_PITCH},
             .pan_limit_m = PAN_M};
    set_distance((looks_out_ ? OUT_DISTANCE_M : HOME_DISTANCE_M) * crow_scale());
    frame_home();
}

void FocusOrbit::frame_home() {
    const float before = seat_.pan.x;
    Vec2 pushed;  // by the player, and by the same share of any screen
    if (seat_.home_pan)
        pushed = (seat_.pan - *seat_.home_pan) * Vec2{shape() / seat_.home_shape, 1.0f};
    seat_.home_shape = shape();
    seat_.home_pan = home_framing();
    seat_.pan = *seat_.home_pan + pushed;
    if (looks_out_)  // each screen shows the same side of the crow
        seat_.at.yaw += std::atan(before) - std::atan(seat_.pan.x);
}

// What the player does. Nothing of it leads the eye into a thing.

void FocusOrbit::turn(Vec2 movement, Vec2 view) {
    if (!open_for_input())
        return;
    const Vec2 step = Vec2{-movement.x * TURN, movement.y * TILT} / std::max(1.0f, view.y);
    seat_.turned = true;
    const float pitch = std::clamp(seat_.at.pitch + step.y, PITCH_MIN, PITCH_MAX);
    seat_.at = view_orbit::led(seat_.at, {step.x, pitch - seat_.at.pitch},
                               [this](view_orbit::Angles from) { return free(from); });
}

void FocusOrbit::shift(Vec2 movement, Vec2 view) {
    if (!open_for_input())
        return;
    const float seen = 2 * std::tan(radians(rig_->camera->fov_deg) / 2);
    lead([&] {
        seat_.pan += Vec2{-movement.x, movement.y} * (seen / std::max(1.0f, view.y));
        const float metres = seat_.pan.length() * seat_.distance_m;
        if (metres > seat_.pan_limit_m)
            seat_.pan *= seat_.pan_limit_m / metres;
        seat_.pan_limit_m = std::max(PAN_M, std::min(seat_.pan_limit_m, metres));
    });
}

void FocusOrbit::lead(const std::function<void()>& by) {
    const float distance = seat_.distance_m;
    const Vec2 pan = seat_.pan;
    const bool was_free = free(seat_.at);
    by();
    if (was_free && !free(seat_.at)) {
        seat_.distance_m = distance;
        seat_.pan = pan;
    }
}

void FocusOrbit::set_distance(float metres) {
    seat_.distance_m = std::clamp(metres, NEAREST_M, FARTHEST_M);
}

float FocusOrbit::zoom_value() const {
    return seat_.distance_m / std::max(0.01f, zoom_scale_);
}

void FocusOrbit::set_zoom_value(float value) {
    if (open_for_input())
        lead([&] { set_distance(value * zoom_scale_); });
}

void FocusOrbit::zoom_by(float factor) {
    if (factor > 0.0f && open_for_input())
        lead([&] { set_distance(seat_.distance_m / factor); });
}

// Frame by frame.

// Below its top are drawers.
float FocusOrbit::above_desk(float pitch) const {
    constexpr float WITHIN_M = 0.01f;  // or nothing would count as free any more
    const float above = ViewRoom::WALLS.min.y + WITHIN_M - aim().y;
    const float far = seat_.distance_m * std::hypot(1.0f, seat_.pan.y);
    return std::max(pitch,
                    std::asin(std::clamp(above / far, -1.0f, 1.0f)) - std::atan(seat_.pan.y));
}

void FocusOrbit::look_past_things() {
    seat_.at.yaw = ViewRoom::clear_yaw(
        *gameplay_->world, crow_.at(), crow_scale(), seat_.at.yaw,
        [this](float yaw) { return pose({yaw, seat_.at.pitch}).eye; }, {.most_deg = ROUND_DEG});
}

// To the side on which it shows its face, when that is near, and else back to where it was.
void FocusOrbit::come_round() {
    constexpr float FACE = radians(50.0f), MOST = radians(40.0f);
    if (looks_out_ || seat_.turned || !seat_.home_pan)
        return;
    const Vec3 gaze = gameplay_->companion_session->study_activity->gaze();
    const float eye = HOME_YAW + std::atan(seat_.pan.x);  // as the crow sees it
    const float off = wrap_angle(std::atan2(gaze.x, gaze.z) - eye);
    seat_.at.yaw = HOME_YAW + std::copysign(std::clamp(std::abs(off) - FACE, 0.0f, MOST), off);
    look_past_things();
}

CameraRig::Pose FocusOrbit::pose(view_orbit::Angles from) const {
    const Vec3 away = direction(from);
    const Basis axes = Basis::looking(-away);
    const Vec3 look = aim() + (axes.x * seat_.pan.x + axes.y * seat_.pan.y) * seat_.distance_m;
    return {look + away * seat_.distance_m, look, fov_deg(), aim()};
}

// Only in what is shown: the player's own view waits behind it, however long that is.
CameraRig::Pose FocusOrbit::beside_left_side() const {
    CameraRig::Pose pose = this->pose();
    const float high = std::tan(radians(pose.fov) / 2) * ASIDE_SMALLER;
    const Vec2 view = rig_->viewport_size();
    const Vec2 screen = Vec2{view.x / std::max(1.0f, view.y), 1.0f} * (2 * high * seat_.distance_m);
    const Basis axes = Basis::looking(pose.look - pose.eye);
    const Vec3 by = axes.y * (ASIDE.y * screen.y) - axes.x * (ASIDE.x * screen.x);
    const Vec3 look = pose.look + by;
    // Where a curtain is in its way, the eye goes less far and turns instead.
    constexpr int STEPS = 10;
    int steps = STEPS;
    const auto eye = [&] { return pose.eye + by * (static_cast<float>(steps) / STEPS); };
    while (steps > 0 && !ViewRoom::free(*gameplay_->world, eye(), look))
        --steps;
    return {eye(), look, degrees(2 * std::atan(high)), pose.subject};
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
        looks_out_ = false;
        if (focus && enabled() && reset_view()) {
            returning_ = active_ = false;
            prepare_home();
        } else if (!focus) {
            seat_.home_pan.reset();
        }
    }
    if (returning_) {
        const CrowCamera* other = gameplay_->interactions->camera.get();
        if (rig_->mode != CameraRig::Mode::ROOM || (other && other->following())) {
            returning_ = false;  // the view has a new owner
            if (rig_->mode == CameraRig::Mode::WINDOW)
                rig_->hold_pose = false;
            return;
        }
        rig_->show(rig_->desired_pose(), dt);
        returning_ = rig_->hold_pose = rig_->gliding();
        return;
    }
    if (seat_.home_pan && !taken())
        change_seat();
    if (!active_ && seat_.home_pan && reset_view() && wants())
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
    crow_.step(*gameplay_->behavior, dt, rig_->less_motion, rig_->viewport_size());
    if (seat_.home_pan && seat_.home_shape != shape())
        frame_home();
    const int stays = gameplay_->companion_session->study_activity->stays();
    const bool settled = std::exchange(stays_, stays) != stays;
    if (settled)
        come_round();
    else if (crow_.has_landed())
        look_past_things();
    seat_.at = evading_.step(seat_.at, pose().eye, dt,
                             [this](view_orbit::Angles from) { return free(from); });
    seat_.at.pitch = above_desk(seat_.at.pitch);
    rig_->show(left_side_taken ? beside_left_side() : pose(), dt, settled ? SLOWLY : CameraPace());
}

void FocusOrbit::leave() {
    active_ = false;
    const CrowCamera* camera = gameplay_->interactions->camera.get();
    if (rig_->mode == CameraRig::Mode::ROOM &&
        !(camera && (camera->following() || camera->returning())))
        rig_->hold_pose = false;
}
