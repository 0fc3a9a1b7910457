#include "features/crow_views/resting_gaze.h"

#include <algorithm>
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/household/household.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/device/clock.h"
#include "platform/space/space_world.h"
#include "ui/tokens.h"

namespace {

constexpr float ONE_FRAME_S = 1e-6f;
constexpr double NEW_VISIT_S = 120.0;  // away for longer, the player looks anew
constexpr std::int64_t PAN_SETTLES_MS = 400;
constexpr float SAME_PLACE_M = 0.1f;
constexpr float BODY_M = 0.09f;     // the crow's middle above its feet
constexpr float HIGHEST = 0.85f;    // of half the picture's height
constexpr float SAME_LENS = 0.08f;  // so little nearer is not worth a move

}  // namespace

void RestingGaze::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    crow_ = gameplay.behavior;
    rig_ = gameplay.rig;
    hear_input();
}

void RestingGaze::input(InputEvent&) {
    quiet_s_ = 0.0f;
    const std::optional<Vec2> turned_to = std::exchange(turns_to_, {});
    if (rig_ && !rig_->hold_pose && turned_to == rig_->room_angles)
        rig_->stand_still();
}

void RestingGaze::notice(Notice what) {
    if (what == Notice::paused)
        left_at_ = Clock::unix_time();
    if (what != Notice::resumed)
        return;
    unseen_s_ = ONE_FRAME_S;
    if (Clock::unix_time() - left_at_ > NEW_VISIT_S)
        look_anew();
}

void RestingGaze::look_anew() {
    chosen_ = false;
    arranged_for_ = Vec3::none();
}

void RestingGaze::process(double dt) {
    if (!crow_ || !rig_)
        return;
    const float step = frame_step(dt);
    unseen_ = unseen_s_ > 0.0f;
    unseen_s_ -= step;
    quiet_s_ += step;
    if (std::exchange(screen_, rig_->viewport_size()) != rig_->viewport_size()) {
        unseen_ = true;  // turned, it is another picture
        rig_->nearer = 1.0f;
    }
    // The first meeting has views of its own.
    if (rig_->mode != CameraRig::Mode::ROOM || !crow_->met()) {
        turns_to_.reset();
        return;
    }
    if (turns_to_) {
        if (!rig_->gliding() || rig_->room_angles != *turns_to_)
            turns_to_.reset();
        return;
    }
    // A view that is not seen yet is best where the crow will land.
    at_ = nobody_looks() ? crow_->destination() : crow_->position();
    watch_player();
    if (crow_->is_now(CrowNow::FOCUS))
        look_anew();  // they sit with the crow, and what they looked at before is long ago
    if (crow_->is_now(CrowNow::PLACING))
        rig_->nearer = 1.0f;  // for that one wants to see the room
    const bool arranged = distance(at_, arranged_for_) < SAME_PLACE_M;
    if (chosen_ || arranged || !crow_->free_for(CrowWish::BE_FOLLOWED) || well_placed())
        return;
    if (nobody_looks()) {
        rig_->room_angles = angles_to_crow();
        rig_->nearer = lens_to_crow();
        aside_ = rig_->room_angles.x != 0.0f;
        if (!rig_->hold_pose)
            rig_->apply_pose(1.0f);
    } else if (settled() && quiet_s_ >= tuning.quiet_s) {
        const Vec2 to = angles_to_crow();
        if (distance(rig_->room_angles, to) < radians(1.0f) && near_enough())
            return;
        aside_ = to.x != 0.0f;
        rig_->look_there(to, lens_to_crow(), tuning.turn);
        if (gameplay_->reduce_motion())
            rig_->request_cut();
        else
            turns_to_ = rig_->room_angles;
    }
}

void RestingGaze::watch_player() {
    if (!rig_->last_pan_ms || Clock::ticks_ms() - rig_->last_pan_ms > PAN_SETTLES_MS)
        return;
    const Vec2 crow = crow_in_picture();
    chosen_ = std::max(std::abs(crow.x), std::abs(crow.y)) > 1.0f;
    arranged_for_ = at_;
    aside_ = false;
}

// The picture is not seen yet, or the view is still on its way home.
bool RestingGaze::nobody_looks() const {
    return unseen_ || rig_->hold_pose || SpaceWorld::of(*rig_).covered;
}

// And the player has nothing else before them.
bool RestingGaze::settled() const {
    const CrowBrain::Stay stay = crow_->brain->stay_info();
    return !stay.moving && stay.seconds >= tuning.settled_s && !crow_->is_now(CrowNow::TALKS) &&
           !crow_->is_now(CrowNow::COVERED);
}

const RestingGazeTuning::Frame& RestingGaze::frame() const {
    return rig_->crop_on() ? tuning.upright : tuning.lying;
}

// Lying, the view goes back to the middle once the crow shows from there, too.
bool RestingGaze::well_placed() const {
    const Vec2 crow = crow_in_picture();
    const bool could_go_back = aside_ && !rig_->crop_on() && angles_to_crow().x == 0.0f;
    return std::abs(crow.x) < frame().well_within && std::abs(crow.y) < HIGHEST && !could_go_back &&
           near_enough();
}

bool RestingGaze::near_enough() const {
    return std::abs(rig_->nearer - lens_to_crow()) < SAME_LENS;
}

// Only as near as it takes: the room belongs to the picture.
float RestingGaze::lens_to_crow() const {
    if (rig_->room_zoom != 1.0f)
        return 1.0f;
    const float away_m = distance(at_, rig_->room_observer());
    const float share = BODY_M / away_m / half_picture(1.0f).y;
    const float lens = share * rig_->viewport_size().y / Tokens::pt(*this, tuning.least_high_pt);
    return lens > 1.0f - SAME_LENS ? 1.0f : std::max(lens, rig_->nearest_zoom());
}

// Tangents of half the width and height that the room's own view shows.
Vec2 RestingGaze::half_picture(float nearer) const {
    const Vec2 screen = rig_->viewport_size();
    const float high = std::tan(radians(rig_->room_fov_deg()) * 0.5f) * nearer;
    return {high * screen.x / screen.y, high};
}

// From its middle, in halves of its width and height.
Vec2 RestingGaze::crow_in_picture() const {
    const CameraRig::Pose home = rig_->desired_pose();
    const Vec3 way =
        Basis::looking(home.look - home.eye).transposed() * (at_ + UP * BODY_M - home.eye);
    return Vec2{way.x, way.y} / -way.z / half_picture(rig_->nearer);
}

// No further from the middle of the room than it takes: there the path leads into the hills.
Vec2 RestingGaze::angles_to_crow() const {
    const Vec3 way = at_ - rig_->room_observer();
    const float aside = std::atan2(way.x, -way.z), limit = rig_->yaw_limit();
    const Vec2 half = half_picture(lens_to_crow());
    const float turn = rig_->crop_on() && std::abs(aside) > radians(tuning.corner_deg)
                           ? limit
                           : std::max(std::abs(aside) - std::atan(frame().put_at * half.x), 0.0f);
    return {std::copysign(std::min(turn, limit), aside), pitch_to_crow()};
}

float RestingGaze::pitch_to_crow() const {
    const CameraRigTuning& rig = rig_->tuning;
    if (const float lens = lens_to_crow(); lens < 1.0f) {
        const auto slope = [&](Vec3 at) {
            return std::atan2(at.y - rig.room_eye.y, (at - rig_->room_observer()).xz().length());
        };
        const float below = std::atan(tuning.near_below * half_picture(lens).y);
        return std::clamp(slope(at_ + UP * BODY_M) - slope(rig.room_look) + below,
                          rig.room_look_down, rig.room_look_up);
    }
    const bool too_high = std::abs(crow_in_picture().y) >= HIGHEST;  // or too low
    return too_high || rig_->nearer < 1.0f ? 0.0f : rig_->room_angles.y;
}
