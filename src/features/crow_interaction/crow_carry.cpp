/*
 * Lifts the crow with a finger, moves it through the room and brings it back onto something.
 * Control runs through phase_: begin takes hold of the body and the camera, process calls the step
 * that belongs to the phase, and release or cancel picks the way down. drag only sets wanted_, the
 * goal, while hold moves the body toward it frame by frame. Landing, flying back and being put
 * back all end in finish, which hands the crow back to its own behaviour. bind has to come before
 * the first touch.
 */
#include "features/crow_interaction/crow_carry.h"

#include <algorithm>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_contact_shadow.h"
#include "features/household/household.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/device/device.h"
#include "platform/device/system_info.h"
#include "platform/space/decal.h"
#include "room/inspection.h"
#include "ui/tokens.h"

namespace {

constexpr Box REACH{{-1.74f, 0.76f, -0.91f}, {1.74f, 2.8f, 1.8f}};  // of the hand
constexpr float LIFT_M = 0.08f;                                     // at once, off the ground
constexpr float PLANE_UP_M = 0.15f;
constexpr float FOLLOW = 14.0f, FOLLOW_UP = 9.0f, FEEL = 12.0f;  // shares a second
constexpr float WOBBLE_S = 0.5f;
constexpr float FALLS_ASIDE_M = 0.25f;  // at most, on its way down
constexpr float GRIP = 0.35f;           // where the finger has it, times its height
constexpr float TO_SIDE_S = 0.33f;      // who holds it sees its face, not its back
constexpr const char* NOT_SAVED = "没有保存好，先把鸦放回原处。";

}  // namespace

// Until this has run crow_ is null and may_begin refuses each touch, so the other methods can use
// the pointers without testing them.
void CrowCarry::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    crow_ = gameplay.behavior;
    rig_ = gameplay.rig;
}

// Taking hold.

bool CrowCarry::may_begin(Vec2 finger) const {
    using enum CrowNow;
    // Only IDLE will do, so a crow that still falls, lands or flies back cannot be taken. The
    // pointers are tested before anything is asked of them, and the pick in the room comes last.
    return phase_ == Phase::IDLE && !suspended_ && crow_ && rig_ && !crow_->is_now(COVERED) &&
           !crow_->is_now(PLACING) && !crow_->is_now(TALKS) && gameplay_->inspection &&
           gameplay_->inspection->target_at(finger) == "crow";
}

bool CrowCarry::begin(Vec2 finger) {
    // The hold is asked for last, so a refusal before it leaves no hold to undo. Nothing of this
    // class has changed yet when false is returned.
    if (!may_begin(finger) || !crow_->prepare_for_dialogue() || !crow_->locomotion->begin_hold())
        return false;
    crow_->manipulating = true;
    crow_->notice_user();
    crow_->end_petting();
    crow_->animator->clear_look();
    if (taken_from_work)
        taken_from_work();

    // Kept for the whole carry: the plane is laid through it, and the crow returns to it when no
    // landing is found.
    start_ = crow_->position();
    finger_ = finger;
    // In screen units, from the finger to the feet. Taken at (200, 300) with the feet at (210,
    // 360) it is (10, 60), so a finger at (250, 300) later points with (260, 360).
    foot_offset_ = rig_->camera->project(start_) - finger;
    // on_plane reads start_ and across_, so both must be set before press_ is worked out.
    across_ = -rig_->camera->global_transform().basis.z;
    press_ = on_plane(finger);
    wanted_ = start_ + UP * LIFT_M;
    // The old state has to be read before hold_pose is overwritten below, or give_camera_back
    // would leave the camera held for good.
    camera_was_held_ = rig_->hold_pose;
    view_ = rig_->mode;
    rig_->hold_pose = true;
    support_y_ = start_.y;
    speed_ = {};
    // Clearing goes_back_s_ calls off the return that an earlier cancel may still have pending.
    held_s_ = looks_s_ = goes_back_s_ = 0.0f;
    rests_at_ = finger;
    lands_.reset();
    found_ = {};
    phase_ = Phase::HELD;
    crow_->animator->begin_carry(Vec3{0.0f, GRIP, 0.0f});
    crow_->show_left_side(TO_SIDE_S);
    device().vibrate(30, 0.3f);
    return true;
}

// Following the finger.

Vec3 CrowCarry::on_plane(Vec2 finger) const {
    const Ray ray = rig_->camera->ray(finger);
    // Near zero the ray runs along the plane and the division below would blow up, so the point of
    // the first touch stands in.
    const float slope = dot(across_, ray.direction);
    if (std::abs(slope) < 0.0001f)
        return press_;
    const Vec3 middle = start_ + UP * PLANE_UP_M;
    // A plane behind the eye gives a negative distance; it is cut to 0, which yields the start of
    // the ray.
    return ray.at(std::max(0.0f, dot(across_, middle - ray.from) / slope));
}

void CrowCarry::drag(Vec2 finger) {
    finger_ = finger;
    if (phase_ != Phase::HELD)
        return;
    if (natural())
        hang_above_place();
    else
        slide_on_plane();
}

void CrowCarry::slide_on_plane() {
    // Moves by as much as the finger has moved on the plane since press_, so the crow does not
    // jump to the finger at the first touch.
    const Vec3 target = start_ + UP * LIFT_M + on_plane(finger_) - press_;
    const Vec3 within = max(REACH.min, min(REACH.max, target));
    // A blocked target is dropped and the last clear one stays, so the crow waits at the obstacle
    // until the finger leads past it.
    if (CrowLanding::clear(*gameplay_->world, *crow_, within))
        wanted_ = within;
}

// What the finger points at, or the same height beside it. Toward the sky or a wall that is as far
// as the hand reaches, and still below the finger.
Vec3 CrowCarry::place_below() const {
    if (found_.hit)
        return found_.point;
    const auto [eye, way] = rig_->camera->ray(finger_ + foot_offset_);
    // Distance along the ray down to the last support height. With the eye 1 m above it and way.y
    // of -0.5 that is 2. A level or rising ray never gets there, so only the walls of REACH limit
    // it.
    float away = way.y < 0.0f ? (support_y_ - eye.y) / way.y : HUGE_VALF;
    // Only x and z: the nearer of the two walls on the side the ray heads for cuts the distance.
    // With eye x 0 and way.x 0.5 the wall at 1.74 lies 3.48 away, so the 2 from above would stay.
    for (const int axis : {0, 2})
        if (way[axis] != 0.0f)
            away = std::min(
                away, ((way[axis] > 0.0f ? REACH.max : REACH.min)[axis] - eye[axis]) / way[axis]);
    const Vec3 there = eye + way * std::max(away, 0.0f);
    return {there.x, support_y_, there.z};
}

// A mouse hides nothing.
float CrowCarry::above_finger(Vec3 ground) const {
    const float lowest = tuning_.hovers_m[0];
    if (!system_info().mobile())
        return lowest;
    const Camera& camera = *rig_->camera;
    // How long the lowest hover looks on the screen. If 0.1 m shows as 50 and 88 are wanted, the
    // crow hangs at 0.176 m; if it shows as 20, the 0.44 m is cut to 0.22 m. Seen from straight
    // above the length nears 0, hence the floor of 1.
    const float seen = distance(camera.project(ground + UP * lowest), camera.project(ground));
    const float wanted = Tokens::pt(*this, tuning_.finger_pt);
    return std::clamp(lowest * wanted / std::max(seen, 1.0f), lowest, tuning_.finger_most_m);
}

void CrowCarry::hang_above_place() {
    // Without a hit support_y_ keeps its last value, which place_below and the shadow then use as
    // the ground.
    found_ = CrowLanding::probe(*gameplay_->world, *crow_, finger_ + foot_offset_);
    if (found_.hit)
        support_y_ = found_.point.y;
    // A landing found for a resting finger goes before the pointed place, until the finger moves
    // on and hang_where_it_lands clears it.
    Vec3 ground = lands_ ? *lands_ : place_below();
    ground.x = std::clamp(ground.x, REACH.min.x, REACH.max.x);
    ground.z = std::clamp(ground.z, REACH.min.z, REACH.max.z);
    hang_above(ground);
}

// High enough to hang clear of what stands there, and to be seen above the finger.
void CrowCarry::hang_above(Vec3 ground) {
    const float least = above_finger(ground);
    for (const float height : tuning_.hovers_m) {
        // With least at 0.176 the heights tried are 0.176, 0.2, 0.32 and 0.46. If none is clear
        // wanted_ stays as it was.
        const Vec3 place = ground + UP * std::max(height, least);
        if (CrowLanding::clear(*gameplay_->world, *crow_, place)) {
            wanted_ = place;
            return;
        }
    }
}

// Over a vase or before a curtain a resting finger is shown where the crow would land.
void CrowCarry::hang_where_it_lands(float dt) {
    constexpr float STILL_PT = 4.0f, STILL_M = 0.03f, ASIDE_M = 0.01f;
    // rests_at_ moves only when the limit is passed, so a slow drift adds up and still counts as
    // movement.
    if (distance(finger_, rests_at_) > Tokens::pt(*this, STILL_PT)) {
        rests_at_ = finger_;
        looks_s_ = 0.0f;
        lands_.reset();
    }
    if ((looks_s_ += dt) < tuning_.looks_down_s)
        return;
    looks_s_ = 0.0f;
    // hung_ is renewed at each look, even when this one is given up. The crow must therefore have
    // moved no more than 3 cm between two looks before the costlier search for a landing runs.
    if (const Vec3 before = std::exchange(hung_, crow_->position());
        distance(before, hung_) > STILL_M)
        return;
    // A landing within 1 cm of straight below needs no shift, so lands_ is left alone.
    if (const CrowLanding landing = place_to_land();
        landing.valid && distance(landing.point.flat(), hung_.flat()) > ASIDE_M)
        lands_ = landing.point;
}

// Up beside what stands in its way and then over it, or else along it.
Vec3 CrowCarry::past_things(Vec3 next, float dt) const {
    constexpr float STEP_M = 0.05f;
    const auto clear = [&](Vec3 place) {
        return CrowLanding::clear(*gameplay_->world, *crow_, place);
    };
    const Vec3 now = crow_->position();
    // up is one frame of climbing: at 60 frames a second 1.5 m/s makes 2.5 cm.
    const Vec3 over{next.x, now.y, next.z}, up = now + UP * (tuning_.climbs_m_s * dt);
    if (clear(next))
        return next;
    if (clear(over))
        return over;
    // Looks for a height at which the way ahead is open, in steps of 5 cm. If there is one the
    // crow rises in place this frame and moves over on a later one; under a ceiling it waits. If
    // there is none, the loop below lets it slide along one axis.
    for (float y = up.y; y < wanted_.y + tuning_.climbs_most_m; y += STEP_M)
        if (clear({next.x, y, next.z}))
            return clear(up) ? up : now;
    for (const Vec3 along : {Vec3{next.x, now.y, now.z}, Vec3{now.x, now.y, next.z}})
        if (clear(along))
            return along;
    return now;
}

void CrowCarry::hold(float dt) {
    held_s_ += dt;
    hold_camera();
    // drag below replaces wanted_, and the difference is the speed that let_fall passes on to the
    // fall. lands_ has to be settled before drag, which reads it.
    const Vec3 before = wanted_;
    if (natural())
        hang_where_it_lands(dt);
    drag(finger_);  // the view may move below a resting finger
    speed_ = lerp(speed_, (wanted_ - before) / std::max(dt, 0.001f), smooth_weight(FEEL, dt));
    const Vec3 now = crow_->position();
    Vec3 next = lerp(now, wanted_, smooth_weight(FOLLOW, dt));
    // Height follows more slowly than the sideways movement, 9 against 14, so a change of support
    // height does not jerk the crow up or down.
    if (natural())
        next.y = lerp(now.y, wanted_.y, smooth_weight(FOLLOW_UP, dt));
    crow_->locomotion->hold_at(past_things(next, dt));
    if (held_s_ > tuning_.struggles_after_s && crow_->animator->current() != "carried_struggle")
        crow_->animator->set_struggle(true);
    if (natural())
        show_shadow({crow_->position().x, support_y_, crow_->position().z}, found_.valid);
}

void CrowCarry::show_shadow(Vec3 ground, bool valid) {
    if (!shadow_) {
        shadow_ = &gameplay_->world->make<Decal>("CarryShadow");
        shadow_->set_picture(CrowContactShadow::picture());
    }
    constexpr Vec3 SIZE{0.3f, 0.05f, 0.3f};
    const float scale = crow_->anchor->global_transform().basis.y.length();
    // The shadow widens with height up to 0.3 m. At 0.15 m and a scale of 0.6 above is 0.5, wide
    // is 1.25 and the picture measures 0.375 m instead of 0.3.
    const float above = std::clamp((crow_->position().y - ground.y) / 0.3f, 0.0f, 1.0f);
    const float wide = lerp(1.0f, 1.5f, above) * scale / 0.6f;
    shadow_->set_size({SIZE.x * wide, SIZE.y, SIZE.z * wide});
    shadow_->set_color(WHITE.with_alpha(valid ? 0.62f : 0.2f));
    shadow_->set_global_position(ground);
}

// Letting go.

bool CrowCarry::keep(const CrowLanding& landing) {
    GameSession& session = *gameplay_->session;
    Json metadata = session.section("metadata");
    metadata.set("crow_state", Json::object({{"spot_id", CrowLanding::ID},
                                             {"surface_id", landing.surface_id},
                                             {"uv", Json::array({landing.uv.x, landing.uv.y})},
                                             {"yaw", crow_->anchor->rotation().y},
                                             {"saved_at", session.clock.now_unix()}}));
    // The spot and the brain change only after the save has gone through, so a failure leaves both
    // as they were and release can call the carry off.
    if (!session.commit_sections({{"metadata", metadata}}))
        return false;
    CrowLanding::register_spot(*gameplay_->world, *crow_, landing);
    if (crow_->brain)
        crow_->brain->current_spot = CrowLanding::ID;
    return true;
}

// Whoever had the camera before may let go of it meanwhile: a close-up opens or ends.
void CrowCarry::hold_camera() {
    // hold_pose still true means nobody let go. Otherwise the hold is taken again, and the view of
    // that moment becomes the one to give back, with no earlier hold to restore.
    if (std::exchange(rig_->hold_pose, true))
        return;
    camera_was_held_ = false;
    view_ = rig_->mode;
}

void CrowCarry::give_camera_back() {
    if (rig_->mode == view_)  // else it is on its way to another view, and let go of there
        rig_->hold_pose = camera_was_held_;
}

bool CrowCarry::falls_freely(Vec3 to) const {
    constexpr int STEPS = 6;
    const CrowFall fall = CrowFall::between(crow_->position(), to);
    // Tests five points inside the fall, a sixth of its time apart, and leaves out both ends: the
    // crow is already at the first, and the last is for the landing to judge.
    for (int i = 1; i < STEPS; ++i)
        if (!CrowLanding::clear(*gameplay_->world, *crow_,
                                fall.at(fall.seconds * static_cast<float>(i) / STEPS)))
            return false;
    return distance(fall.from.flat(), to.flat()) < FALLS_ASIDE_M;
}

// Where the finger points, if nothing stands between; else what the crow is seen to hang over, or
// as near to it as it can.
CrowLanding CrowCarry::place_to_land() const {
    const Node& world = *gameplay_->world;
    const CrowLanding pointed = CrowLanding::probe(world, *crow_, finger_ + foot_offset_),
                      below = CrowLanding::below(world, *crow_, crow_->position());
    // A straight fall is preferred, first to the pointed place and then to what lies below the
    // crow.
    for (const CrowLanding& found : {pointed, below})
        if (found.valid && falls_freely(found.point))
            return found;
    const auto nearest = [&](const CrowLanding& found, bool (CrowCarry::*gets_to)(Vec3) const) {
        constexpr float REACH_M = 0.6f;
        return CrowLanding::nearest_valid(world, *crow_, found, REACH_M,
                                          [&](Vec3 to) { return (this->*gets_to)(to); });
    };
    // All three searches run before the first result is looked at. Places that can be fallen onto
    // go before one that the crow must travel to by itself.
    for (const CrowLanding& near :
         {nearest(below, &CrowCarry::falls_freely), nearest(pointed, &CrowCarry::falls_freely),
          nearest(below, &CrowCarry::can_fly_to)})
        if (near.valid)
            return near;
    // Last resort: no way there is asked for, and the result may still be invalid, so callers test
    // valid.
    return CrowLanding::nearest_valid(world, *crow_, below);
}

bool CrowCarry::can_fly_to(Vec3 place) const {
    return crow_->locomotion->choose_kind(crow_->position(), place) != CrowLocomotion::Kind::NONE;
}

// What it cannot fall onto it flies to by itself.
bool CrowCarry::flies_to(Vec3 place) {
    if (!can_fly_to(place))
        return false;
    const Vec3 here = crow_->position();
    // The hold ends where the crow hangs, before move_to, since from here on locomotion moves the
    // body and no longer hold_at.
    crow_->locomotion->end_hold(here);
    crow_->animator->end_carry(false);
    crow_->move_to(place);
    if (shadow_)
        shadow_->free_later();
    phase_ = Phase::RETURNING;
    return true;
}

void CrowCarry::release() {
    if (phase_ != Phase::HELD)
        return;
    const CrowLanding landing =
        natural() ? place_to_land()
                  : CrowLanding::probe(*gameplay_->world, *crow_, finger_ + foot_offset_);
    // Saved before the crow moves, while the phase is still HELD, so cancel can treat it as a crow
    // in the hand.
    if (landing.valid && !keep(landing)) {
        cancel();
        if (failed)
            failed(NOT_SAVED);
        return;
    }
    give_camera_back();
    const Vec3 place = landing.valid ? landing.point : start_;
    if (natural()) {
        // Falls if the way is free, else travels there, and falls all the same if it can do
        // neither, so that it never stays in the air.
        if (falls_freely(place) || !flies_to(place))
            let_fall(place);
    } else if (landing.valid) {
        set_down(landing.point);
    } else {
        crow_->animator->end_carry(false);
        // No longer than half a second even if the clip is; then process calls go_back_to_safety.
        left_s_ = std::min(WOBBLE_S, crow_->locomotion->seconds("placed_wobble"));
        phase_ = Phase::RECOVERING;
    }
}

void CrowCarry::let_fall(Vec3 to) {
    fall_ = CrowFall::between(crow_->position(), to, speed_);
    // left_s_ counts up from 0 during the fall, but down to 0 in LANDING and RECOVERING.
    left_s_ = 0.0f;
    phase_ = Phase::DROPPING;
    if (!crow_->animator->play("carried_drop"))
        crow_->animator->set_struggle(true);
}

void CrowCarry::fall(float dt) {
    left_s_ += dt;
    crow_->locomotion->hold_at(fall_.at(left_s_));
    show_shadow(fall_.to, true);
    // The last frame may run past the end, so set_down gets the target itself and not the point
    // just sampled.
    if (left_s_ >= fall_.seconds)
        set_down(fall_.to);
}

void CrowCarry::set_down(Vec3 at) {
    crow_->locomotion->end_hold(at);
    crow_->animator->end_carry(true);
    left_s_ = crow_->locomotion->seconds("placed_land");
    phase_ = Phase::LANDING;
    if (shadow_)
        shadow_->free_later();
}

// Unless somebody has taken it again, or it has gone elsewhere.
void CrowCarry::go_back_later(float dt) {
    // Runs only in IDLE, so the 1.5 s begin after the landing. The timer fires once, on the frame
    // that takes it to 0 or below, and stays off after that.
    if (goes_back_s_ <= 0.0f || (goes_back_s_ -= dt) > 0.0f)
        return;
    using enum CrowNow;
    // The exact comparison is meant: a crow that has since left the place is not called back.
    if (crow_->position() == fall_.to && !crow_->is_now(MOVES | TALKS | FOCUS))
        crow_->move_to(start_);
}

void CrowCarry::go_back_to_safety() {
    const Vec3 here = crow_->position();
    crow_->locomotion->end_hold(here);
    std::vector<Vec3> places{start_};
    for (const CrowSpot* spot : crow_->spots->spots())
        places.push_back(spot->global_position());
    // Nearest first, with the start among them; the first that is clear and can be reached is
    // taken. If none is, the crow is set at the start without travelling.
    std::ranges::sort(places, {}, [&](Vec3 place) { return distance(place, here); });
    for (const Vec3 place : places) {
        if (CrowLanding::clear(*gameplay_->world, *crow_, place) &&
            crow_->locomotion->choose_kind(here, place) != CrowLocomotion::Kind::NONE) {
            crow_->move_to(place);
            phase_ = Phase::RETURNING;
            return;
        }
    }
    crow_->locomotion->restore_pose(start_, crow_->anchor->rotation().y);
    finish();
}

// A second finger or a turned phone has ended it before the player's eyes: the crow falls from the
// hand, may be taken again, and else goes back by itself.
void CrowCarry::cancel() {
    // A default landing is not valid, so a crow that is not in the hand, or hangs from the plane,
    // goes straight to put_back. The landing used here is not saved, unlike the one in release.
    const CrowLanding landing =
        phase_ == Phase::HELD && natural() ? place_to_land() : CrowLanding();
    if (!landing.valid || !falls_freely(landing.point))
        return put_back();
    give_camera_back();
    goes_back_s_ = tuning_.goes_back_after_s;
    let_fall(landing.point);
}

void CrowCarry::put_back() {
    const bool in_hand = phase_ == Phase::HELD || phase_ == Phase::RECOVERING;
    if (phase_ == Phase::IDLE || phase_ == Phase::RETURNING)
        return;
    if (phase_ != Phase::LANDING) {
        // A fall after release ends at its saved target. One after cancel has goes_back_s_ above 0
        // and ends at the start, as does a crow still in the hand. In LANDING the hold is already
        // over.
        crow_->locomotion->end_hold(in_hand || goes_back_s_ > 0.0f ? start_ : fall_.to);
        crow_->animator->end_carry(true);
    }
    // The other phases have given the camera back on their way in.
    if (phase_ == Phase::HELD)
        give_camera_back();
    finish();
}

void CrowCarry::finish() {
    phase_ = Phase::IDLE;
    if (shadow_)
        shadow_->free_later();
    crow_->manipulating = false;
    crow_->notice_user();
    // Only ever lengthens the rest: 2 s left become 6, 10 s stay 10.
    if (crow_->brain)
        crow_->brain->left = std::max(crow_->brain->left, tuning_.rest_after_s);
    crow_->idle();
}

void CrowCarry::process(double dt) {
    if (suspended_)
        return;
    const float step = frame_step(dt);
    switch (phase_) {
        case Phase::HELD:
            hold(step);
            break;
        case Phase::DROPPING:
            fall(step);
            break;
        case Phase::LANDING:
            if ((left_s_ -= step) <= 0.0f)
                finish();
            break;
        case Phase::RECOVERING:
            if ((left_s_ -= step) <= 0.0f)
                go_back_to_safety();
            break;
        case Phase::RETURNING:
            if (!crow_->is_moving())
                finish();
            break;
        case Phase::IDLE:
            go_back_later(step);
            break;
    }
}

void CrowCarry::notice(Notice what) {
    // process stands still while suspended, so the carry is ended first and the crow does not hang
    // in the air for the length of the pause.
    if (what == Notice::paused) {
        put_back();
        suspended_ = true;
    } else if (what == Notice::resumed) {
        suspended_ = false;
    }
}
