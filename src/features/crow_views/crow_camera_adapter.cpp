/*
 * Moves the camera rig between the player's own view and the views of the crow. The first take
 * stores a bookmark of the rig, later ones keep it, and begin_return writes it back and starts the
 * glide home. With following_, listening_ and returning_ all false, process shows no pose.
 * Otherwise it first yields if the rig's mode is not the one expected here, then shows what
 * framing gives. Talks arrive as signals from the director, whose first line waits to be released
 * from here.
 */
#include "features/crow_views/crow_camera_adapter.h"

#include "core/arrival.h"
#include "core/setting.h"
#include "core/usage_log.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_views/follow_view.h"
#include "features/crow_views/free_view.h"
#include "features/crow_views/listen_staging.h"
#include "features/crow_views/view_pages.h"
#include "features/crow_views/view_room.h"
#include "features/household/household.h"
#include "features/talk_scenes/room_director.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/space/space_node.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_views.h"

namespace {

constexpr Setting<bool> SMOOTH_RETURN{"camera", "smooth_return", true};
constexpr float FOLLOW_DISTANCE = 2.0f, AIM = 0.21f;  // times its scale
constexpr float FOV_DEG = 40.0f, PITCH = radians(45.0f);
constexpr float ORBIT_TURN = 1.7f, ORBIT_TILT = 0.9f;  // radians for a drag across the screen
constexpr float LOWEST = radians(8.0f), HIGHEST = radians(75.0f);
constexpr float LOWEST_EYE_M = 0.3f;

// A talk that begins again within this time cancels the return.
constexpr float GRACE_S = 1.0f;
constexpr float PLAIN_RETURN = 5.0f, PLAIN_RETURN_S = 0.9f;  // a share a second
constexpr float E_FOLDS = 2.2f;                              // of a glide that is told by its rate
constexpr CameraPace ROUND{.least_s = 1.5f};                 // past what hides the crow
constexpr float ROUND_DEG = 30.0f, ANY_DEG = 105.0f;
constexpr float FIRST_LINE_S = 0.65f, FIRST_LINE_MOST_S = 1.5f;

}  // namespace

void CrowCameraAdapter::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    crow_ = gameplay.behavior;
    rig_ = gameplay.rig;
    if (!crow_ || !rig_)
        return;
    follow_ = &make<CrowFollowView>("FollowView", *gameplay.world, *rig_);
    free_ = &make<CrowFreeView>("FreeView", *gameplay.world);
    staging_ = &make<ListenStaging>("ListenStaging", gameplay, *rig_);
    register_view_pages(*this, *staging_);
    if (RoomDirector* director = gameplay.director) {
        // From now on the director's first line needs a release, also when the camera stays away
        // from a talk.
        director->hold_first_line = true;
        director->listening_changed.connect(this, &CrowCameraAdapter::listen);
        director->waiting_for.connect(this, &CrowCameraAdapter::wait_for);
        director->runner->presented.connect(
            this, [this](const dialogue::Step& step) { staging_->stage(step); });
    }
}

float CrowCameraAdapter::scale() const {
    return crow_->anchor->global_transform().basis.y.length();
}

// Taking the camera and giving it back.

void CrowCameraAdapter::take(CameraRig::Mode mode) {
    if (!bookmark_)  // who leaves the room first keeps its view
        bookmark_ = View{rig_->mode,     rig_->room_angles,  rig_->room_seat, rig_->room_zoom,
                         rig_->close_up, rig_->focus_angles, rig_->focus_zoom};
    // Only from rest: a change from one crow view to another keeps following the crow without a
    // new start.
    if (idle())
        seen_.begin(crow_->position());
    returning_ = false;
    rig_->mode = mode;
    rig_->hold_pose = true;
}

void CrowCameraAdapter::start_follow() {
    give_way();
    // During a talk the wish is only noted; finish_listening takes it up.
    follows_next_ = listening_;
    if (!rig_ || listening_)
        return;
    if (!following_)
        UsageLog::shared().record("follow_view");
    take(CameraRig::Mode::FOLLOW);
    following_ = true;
    close_ = false;
    // It comes straight from where it is, and keeps that side.
    const Vec3 from = (rig_->camera->global_position() - crow_->position()).flat();
    // The pitch is set first, since come_round tries each side at this pitch. The yaw runs from +z
    // toward +x, so a camera straight along +x of the crow gives 90 degrees. Within 5 cm on the
    // plane there is no side to keep, and the search starts at 0.
    beside_.pitch = PITCH;
    come_round(from.length() < 0.05f ? 0.0f : std::atan2(from.x, from.z), ANY_DEG);
    if (follow_->enabled())
        follow_->begin(crow_->position(), scale());
}

// To the nearest side on which nothing hides the crow.
void CrowCameraAdapter::come_round(float yaw, float most_deg) {
    const Vec3 crow = crow_->position();
    beside_.yaw = ViewRoom::clear_yaw(
        *gameplay_->world, crow, scale(), yaw,
        [&](float from) { return beside_pose({from, beside_.pitch}, crow).eye; },
        {.most_deg = most_deg});
}

void CrowCameraAdapter::start_close() {
    if (!rig_ || listening_)
        return;
    give_way();
    // Told whether the camera already sat beside the crow, so it must come before start_follow
    // changes that. The flag close_ is set last, because start_follow clears it.
    staging_->come_close(following_);
    staging_->make_room_for_answers("chat_hub");  // whoever comes so close is asked what it may be
    if (!following_)
        start_follow();
    seen_.begin(crow_->position());  // from farther off it may have stepped aside
    close_ = true;
}

void CrowCameraAdapter::enter_follow_view() {
    if (!rig_ || listening_ || !CrowFollowView::switched_on())
        return;
    follow_->stay_near();
    enter_window_view();
}

void CrowCameraAdapter::enter_window_view() {
    if (!rig_ || listening_)
        return;
    // Leaving ends the free flight and switches follow_ off, so active can only be set afterwards.
    // The return that begins here is stopped by take in the same call.
    if (following_)
        exit_follow();
    follow_->active = true;
    start_follow();
}

bool CrowCameraAdapter::beside() const {
    return following_ && !listening_ && !close_ && !follow_->roaming();
}

void CrowCameraAdapter::exit_follow() {
    // A wish noted during a talk is withdrawn even if the rest of this call does nothing.
    follows_next_ = false;
    if (give_way() || !following_ || listening_ || (meeting_hand_ && waits_for_hand()))
        return;
    following_ = close_ = false;
    free_->end();
    begin_return();
}

void CrowCameraAdapter::begin_return() {
    follow_->active = false;
    if (!bookmark_) {
        rig_->hold_pose = false;
        return;
    }
    const View& view = *bookmark_;
    // The rig's values jump back at once; the picture comes after them in glide_back.
    rig_->mode = view.mode;
    rig_->room_angles = view.room_angles;
    rig_->room_seat = view.room_seat;
    rig_->room_zoom = view.room_zoom;
    rig_->close_up = view.close_up;
    rig_->focus_angles = view.focus_angles;
    rig_->focus_zoom = view.focus_zoom;
    const auto* hour = tree()->first<FocusOrbitView>("mossglade_focus_orbit");
    if (hour && hour->wants()) {
        let_go();  // it comes from here to its own view, not by way of the room
        return;
    }
    returning_s_ = 0.0f;
    returning_ = rig_->hold_pose = true;
}

void CrowCameraAdapter::let_go() {
    following_ = close_ = listening_ = returning_ = follows_next_ = false;
    grace_s_ = -1.0f;
    bookmark_.reset();
    // Without a goal final_eye answers with the camera's real place, and free_on refuses until
    // process has framed a new one.
    goal_ = {Vec3::none(), Vec3::none()};
}

// A close-up has opened, or another feature has taken the view to its own place.
bool CrowCameraAdapter::taken_by_another() const {
    using enum CameraRig::Mode;
    // On the way back the rig already has the bookmark's mode, so that case comes first. It has an
    // answer only while one of the three states is on, which give_way makes sure of.
    return rig_->mode != (returning_ ? bookmark_->mode : listening_ ? LISTEN : FOLLOW);
}

// Whoever has it is not troubled any more.
bool CrowCameraAdapter::give_way() {
    if (!rig_ || idle() || !taken_by_another())
        return false;
    // The rig is left untouched, as its mode now belongs to the other feature. With the bookmark
    // gone, the next take stores the view it finds then.
    staging_->end();
    free_->end();
    follow_->active = false;
    let_go();
    return true;
}

void CrowCameraAdapter::glide_back(float dt) {
    returning_s_ += dt;
    const bool smooth = SMOOTH_RETURN.get();
    if (smooth)
        rig_->show(rig_->desired_pose(), dt);
    else
        rig_->apply_pose(smooth_weight(PLAIN_RETURN, dt));
    // The smooth way ends when the rig has stopped gliding, the plain one by the clock.
    if (smooth ? !rig_->gliding() : returning_s_ > PLAIN_RETURN_S) {
        let_go();
        rig_->hold_pose = false;
    }
}

// Talks.

void CrowCameraAdapter::listen(bool on) {
    if (!on) {
        // While the talk is held its end is only remembered, and hold_talk starts the grace time
        // later.
        if (held_)
            ended_while_held_ = true;
        else if (listening_)
            grace_s_ = GRACE_S;
        return;
    }
    const auto* entry = gameplay_->world->find<Arrival>(Arrival::NODE);
    const auto* tea = gameplay_->modules->find<TeaHost>("TeaTime");  // it has a view of its own
    if ((entry && entry->in_the_dark()) || (tea && tea->active())) {
        // The camera stays where it is, but the director would go on holding its first line.
        // Deferred, so that the release does not happen inside the director's own signal.
        defer([this] { gameplay_->director->release_first_line(); });
        return;
    }
    grace_s_ = -1.0f;
    ended_while_held_ = false;
    glide_rate = 0.0f;
    // If the camera is already listening there is no move to wait for, and the line is looked at
    // again in the next frame.
    first_line_s_ = listening_ ? 0.0f : FIRST_LINE_S;
    if (listening_)
        return;
    // Before take: if another has the view, the old bookmark must go, or the talk would later
    // return to a view long left.
    give_way();
    if (!close_)
        staging_->come_close(following_);
    staging_->make_room_for_answers(gameplay_->director->current_topic());
    if (meeting_hand_)  // as far off as while it waited for the hand
        staging_->shots.want(TalkCamera::Shot::BODY);
    take(CameraRig::Mode::LISTEN);
    seen_.begin(crow_->position());
    follows_after_ = following_ && !meeting_hand_;
    zoom_beside_ = rig_->focus_zoom;
    listening_ = true;
    talk_s_ = 0.0f;
    staging_->begin();
}

void CrowCameraAdapter::hold_talk(bool on) {
    held_ = on;
    if (on) {
        // A grace time already running is stopped and turned into a remembered end. Held with 0.4
        // s left, the talk gets the full second again once it is let go.
        if (grace_s_ >= 0.0f) {
            grace_s_ = -1.0f;
            ended_while_held_ = true;
        }
        staging_->shots.want(TalkCamera::Shot::BODY);
    } else if (std::exchange(ended_while_held_, false)) {
        grace_s_ = GRACE_S;
    }
}

void CrowCameraAdapter::search_room(bool on) {
    hold_talk(on);
    staging_->search(on);
}

// To stroke the crow, or to take the first sparkle beside it.
bool CrowCameraAdapter::waits_for_hand() const {
    const RoomDirector* director = gameplay_->director;
    return director &&
           (director->waits_for("petted") || director->waits_for("sparkle_collected")) &&
           !gameplay_->session->view("events").find("onboarding_done");
}

void CrowCameraAdapter::wait_for(const std::string&) {
    if (!waits_for_hand())
        return;
    meeting_hand_ = true;
    if (!listening_ && !following_)
        start_follow();
}

void CrowCameraAdapter::finish_listening() {
    // Cleared before the choice below, because start_follow only notes a wish while listening_ is
    // set.
    listening_ = close_ = false;
    first_line_s_ = -1.0f;
    staging_->end();
    meeting_hand_ = meeting_hand_ && waits_for_hand();
    if (follows_after_) {  // to where the player has sat before
        take(CameraRig::Mode::FOLLOW);
        rig_->focus_zoom = zoom_beside_;
        follow_->rest();
    } else if (meeting_hand_ || follows_next_) {
        start_follow();
    } else {
        following_ = false;
        begin_return();
    }
}

// The words wait until the crow and the camera have turned to each other.
void CrowCameraAdapter::release_first_line(float dt) {
    // Below zero nothing is waiting. After the delay the line is tried each frame: at 0.65 s if
    // both have turned, at 1.5 s of the talk in any case, and also when the camera has lost the
    // talk, or the words would never come.
    if (first_line_s_ < 0.0f || (first_line_s_ -= dt) > 0.0f)
        return;
    first_line_s_ = 0.0f;
    if (staging_->turned() || talk_s_ >= FIRST_LINE_MOST_S || !listening_) {
        first_line_s_ = -1.0f;
        gameplay_->director->release_first_line();
    }
}

// Looking about beside the crow.

void CrowCameraAdapter::pan(Vec2 movement) {
    if (!following_ || listening_ || close_)
        return;
    rig_->by_hand();
    const Vec2 view = rig_->viewport_size();
    if (free_->active()) {
        free_->drag(movement, view);
        return;
    }
    if (follow_->enabled()) {
        follow_->drag(movement, view);
        return;
    }
    // A drag over the whole width turns 1.7 radians, about 97 degrees. Half the height tilts by
    // 0.45, from 45 to about 71 degrees, still below the limit of 75.
    const float yaw = wrap_angle(beside_.yaw - movement.x / view.x * ORBIT_TURN);
    const float pitch =
        std::clamp(beside_.pitch + movement.y / view.y * ORBIT_TILT, LOWEST, HIGHEST);
    using view_orbit::Angles;
    // If the full step is blocked, the turn alone is tried and then the tilt alone, so the eye
    // slides along an obstacle. If none is free, the view stays.
    for (const Angles to :
         {Angles{yaw, pitch}, Angles{yaw, beside_.pitch}, Angles{beside_.yaw, pitch}}) {
        if (free(to)) {
            beside_ = to;
            return;
        }
    }
}

bool CrowCameraAdapter::pinch_ends_it() const {
    return !follow_->enabled() && !free_->active();
}

Vec3 CrowCameraAdapter::final_eye() const {
    return goal_.eye.finite() ? goal_.eye : rig_->camera->global_position();
}

bool CrowCameraAdapter::free_on() {
    if (!following_ || listening_)
        return false;
    if (!goal_.eye.finite())
        return false;
    // Starts from the goal and not from the camera, which may still be gliding.
    free_->begin(goal_.eye, goal_.look);  // where it is, or is about to come to rest
    UsageLog::shared().record("camera_mode");
    return true;
}

void CrowCameraAdapter::free_off() {
    if (!free_->active())
        return;
    free_->end();
    if (follow_->enabled())
        follow_->begin(crow_->position(), scale());
}

bool CrowCameraAdapter::is_free() const {
    return free_ && free_->active();
}

bool CrowCameraAdapter::crow_in_view(float margin) const {
    const Vec2 view = rig_->viewport_size();
    // With a margin of 0.04, a view 1000 wide counts from 40 to 960. One of the two heights inside
    // it is enough.
    const Rect inner = Rect{view * margin, view * (1.0f - 2.0f * margin)};
    const auto seen = [&](float height) {
        const Vec3 point = crow_->position() + UP * (height * scale());
        return !rig_->camera->behind(point) && inner.contains(rig_->camera->project(point));
    };
    return seen(0.05f) || seen(0.3f);
}

// The picture.

CameraRig::Pose CrowCameraAdapter::beside_pose(view_orbit::Angles from, Vec3 crow) const {
    const Vec3 flat{std::sin(from.yaw), 0.0f, std::cos(from.yaw)};
    const Vec3 aim = crow + UP * (AIM * scale());
    Vec3 eye = aim + (flat * std::cos(from.pitch) + UP * std::sin(from.pitch)) *
                         (FOLLOW_DISTANCE * scale());
    // The limits move only the eye, not the aim, so near the ceiling or the front the view comes
    // closer or flatter than the angles say.
    eye.y = std::clamp(eye.y, LOWEST_EYE_M, rig_->tuning.object_eye_ceiling);
    eye.z = std::min(eye.z, rig_->tuning.object_eye_front);
    return {eye, aim, FOV_DEG, aim};
}

bool CrowCameraAdapter::free(view_orbit::Angles from) const {
    const CameraRig::Pose pose = beside_pose(from, seen_.at());
    return ViewRoom::free(*gameplay_->world, pose.eye, pose.look);
}

CameraRig::Pose CrowCameraAdapter::framing(float dt) {
    // The order decides who poses: a talk or close view goes before free flight, and that before
    // the follow view. Only the last case uses beside_, which evading_ may shift when something
    // comes in the way.
    if (listening_ || close_)
        return staging_->pose(seen_.at(), dt);
    if (free_->active()) {
        const CameraRig::Pose pose = free_->pose(dt, rig_->less_motion);
        if (free_->led())
            rig_->by_hand();
        return pose;
    }
    if (follow_->enabled())
        return staging_->with_lying(follow_->pose(seen_.at(), dt, rig_->less_motion), dt);
    beside_ = evading_.step(beside_, beside_pose(beside_, seen_.at()).eye, dt,
                            [this](view_orbit::Angles from) { return free(from); });
    return staging_->with_lying(beside_pose(beside_, seen_.at()), dt);
}

// Once, after a flight: on its way the view keeps its side.
void CrowCameraAdapter::look_past_things() {
    if (!beside() || free_->active())
        return;
    if (follow_->enabled())
        follow_->look_past_things(ROUND_DEG);
    else
        come_round(beside_.yaw, ROUND_DEG);
    // Replaces the pace that process has just set, so this must run after it and before the pose
    // is shown.
    pace_ = ROUND;
}

void CrowCameraAdapter::process(double dt) {
    if (!rig_)
        return;
    const float step = frame_step(dt);
    rig_->less_motion = gameplay_->reduce_motion();
    staging_->watch(step);
    release_first_line(step);
    // First: what was tapped in this very frame must not be undone.
    if (give_way())
        return;
    // A negative value means that no end is pending. This follows give_way, so a view that another
    // has taken is not pulled back by the end of the talk.
    if (grace_s_ >= 0.0f && (grace_s_ -= step) < 0.0f) {
        grace_s_ = -1.0f;
        finish_listening();
    }
    if (idle())
        return;
    rig_->hold_pose = true;
    talk_s_ += step;
    if (returning_) {
        glide_back(step);
        return;
    }
    seen_.step(*crow_, step, rig_->less_motion, rig_->viewport_size());
    // A rate becomes a least duration: 4.4 gives 2.2 / 4.4 = 0.5 s. Zero means the usual pace, and
    // spares the division. It is set anew each frame, so the slower pace after a landing is asked
    // for once.
    pace_ = glide_rate > 0.0f ? CameraPace{.least_s = E_FOLDS / glide_rate} : CameraPace{};
    if (seen_.has_landed())
        look_past_things();
    goal_ = framing(step);
    rig_->show(goal_, step, pace_);
}
