/*
 * Gives the crow its body of actions: resting, sleeping, being petted, turning to the player,
 * getting ready to talk and moving. bind comes first, since the rest works through the animator
 * and the locomotion it sets; setup_life then adds the parts that live by themselves. What the
 * crow is doing is mostly read from the clip that plays, so a request checks that clip, then
 * starts another or refuses. Each frame process counts down the petting and a pending greeting,
 * which see_who_comes carries out once the crow has settled in a seat.
 */
#include "features/crow/crow_behavior.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "core/arrival.h"
#include "core/game_session.h"
#include "features/crow/crow_attention.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_footing.h"
#include "features/crow/crow_landing.h"
#include "features/crow/crow_spot.h"
#include "features/crow/crow_stance.h"
#include "features/crow/crow_station_acts.h"
#include "features/crow/crow_stone_watch.h"
#include "features/crow/crow_talk.h"
#include "features/crow/neighbours.h"
#include "features/crow_anim/crow_animator.h"
#include "features/dialogue/dialogue_director.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/base/random.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placing.h"

namespace {

using Pose = CrowClip::Pose;
using Manner = CrowClip::Manner;

constexpr std::string_view NO_THINGS[]{"crow", "blanket", "window", "shelf"};  // parts of the room
constexpr float GREETS_LATE_S = 12.0f;  // whoever came while it was about to sit down
constexpr float WATCHES = 0.5f;         // share of its gaze that a clip obeys

}  // namespace

// The settings are loaded before the locomotion is bound, which takes them along.
void CrowBehavior::bind(SpaceNode& crow_anchor, CrowAnimator& crow_animator) {
    anchor = &crow_anchor;
    animator = &crow_animator;
    config = CrowLifeSettings::load();
    locomotion = &add(std::make_unique<CrowLocomotion>());
    locomotion->bind(crow_anchor, crow_animator, config);
    crow_animator.make<CrowStoneWatch>("CrowStoneWatch").setup(crow_animator);
}

// The brain is bound to the registry, so that is made before it. The resting pose is restored only
// when stance, attention, talk and footing are there.
void CrowBehavior::setup_life() {
    add_spots();
    spots = &world().add(std::make_unique<CrowSpotRegistry>());
    brain = &add(std::make_unique<CrowBrain>());
    brain->bind(*this, *spots);
    stance = &add(std::make_unique<CrowStance>(*this));
    attention = &add(std::make_unique<CrowAttention>(*this));
    talk = &add(std::make_unique<CrowTalk>(*this));
    add(std::make_unique<CrowFooting>(*this));
    brain->restore_resting_pose();
    // Later than everything that has its say in where it is.
    defer([this] { defer([this] { brain->go_on_with_day(); }); });
}

void CrowBehavior::add_spots() {
    // A spot hangs below its carrier and its place is measured from there, so it moves with the
    // carrier. If the carrier is not in the world, the spot is silently left out.
    const auto add_spot = [this](std::string_view under, Vec3 at, std::unique_ptr<CrowSpot> spot) {
        Node* carrier = world().find(under);
        if (!carrier)
            return;
        spot->set_name("CrowSpot_" + spot->spot_id);
        spot->set_position(at);
        carrier->add(std::move(spot));
    };
    const auto on_desk = [](const char* id) {
        return std::make_unique<CrowSpot>(id, "blanket", "desk");
    };
    add_spot("ActivityBlanket", {0.0f, 0.0055f, 0.15f}, on_desk("desk.home"));
    add_spot("ActivityBlanket", {-0.22f, 0.0055f, 0.1f}, on_desk("desk.left"));
    add_spot("ActivityBlanket", {0.22f, 0.0055f, 0.1f}, on_desk("desk.right"));
    add_spot("WindowUnit/PerchAnchor", {},
             std::make_unique<CrowSpot>("window.perch", "window", "windowsill",
                                        std::vector<std::string>{"idle", "sit", "stare", "preen"}));
    // Perches from the settings count as "desk" when they name no surface.
    for (const CrowLifeSettings::Perch& p : config.perches)
        add_spot(p.under, p.at,
                 std::make_unique<CrowSpot>(p.id, p.object, p.surface.empty() ? "desk" : p.surface,
                                            p.activities));
}

// Who else is there.

Vec3 CrowBehavior::position() const {
    return anchor->global_position();
}

// Without a camera it assumes eyes 0.7 above the crow and 1.5 along the world's Z axis, so callers
// get a point in any case.
Vec3 CrowBehavior::viewer() const {
    const Camera* camera = SpaceWorld::of(*this).camera();
    return camera ? camera->global_position() : position() + Vec3{0.0f, 0.7f, 1.5f};
}

CameraRig* CrowBehavior::rig() const {
    return world().find<CameraRig>("CameraRig");
}

std::vector<CrowBehavior::Thing> CrowBehavior::things_within(float metres) const {
    std::vector<Thing> near;
    auto* inspection = world().find<Inspection>("Inspection");
    if (!inspection)
        return near;
    for (const Inspection::Entry& entry : inspection->registry()) {
        const std::string& id = entry.target.target_id;
        // Hidden things and parts of the room are no targets for a visit or a glance.
        if (!entry.node || !entry.node->visible_in_tree() ||
            std::ranges::find(NO_THINGS, id) != std::end(NO_THINGS))
            continue;
        const Vec3 at = entry.node->global_position();
        if (distance(at, position()) <= metres)
            near.push_back({id, at});
    }
    return near;
}

GameSession* CrowBehavior::session() const {
    return world().find<GameSession>("GameSession");
}

bool CrowBehavior::met() const {
    const GameSession* profile = session();
    // Without somebody to introduce them they would stay strangers for ever.
    const auto* arrival = world().find<Arrival>(Arrival::NODE);
    // They are strangers only while a writable profile lacks the event "met" and the arrival is
    // going to introduce them. The null tests must stay before the uses.
    return !profile || profile->read_only || profile->view("events").find("met") || !arrival ||
           !arrival->introduces();
}

bool CrowBehavior::in_room() const {
    return anchor && anchor->visible_in_tree();
}

bool CrowBehavior::keeps_its_place() const {
    const auto* words = world().find<DialogueDirector>("DialogueDirector");
    return is_sleeping() || claimed_kind(Kind::STAGED) || (words && words->is_busy());
}

// Needs no test of its own for the locomotion, because is_moving is false without one.
Vec3 CrowBehavior::destination() const {
    return is_moving() ? locomotion->destination : position();
}

bool CrowBehavior::may_stand(Vec3 point) const {
    return CrowLanding::clear(world(), *this, point);
}

bool CrowBehavior::activity_allowed(std::string_view id) const {
    const CameraRig* camera = rig();
    if (camera && camera->mode == CameraRig::Mode::FOLLOW && (id == "wander" || id == "visit"))
        return false;  // not away from somebody who sits down beside it
    // A companion mode also rules out "tend", which the following camera alone still allows.
    return companion_mode.empty() || (id != "wander" && id != "visit" && id != "tend");
}

// What it is doing.

bool CrowBehavior::has_clip(std::string_view id) const {
    return animator->has_clip(id);
}
bool CrowBehavior::is_moving() const {
    return locomotion && locomotion->moving();
}
bool CrowBehavior::is_sleeping() const {
    const Pose pose = animator->playing().pose;
    return pose == Pose::SLEEPS || pose == Pose::NODS_OFF;
}
// Wider than is_sleeping: a clip that names a peek counts too, whatever its pose. Such a crow can
// be woken though is_sleeping may be false.
bool CrowBehavior::asleep() const {
    return is_sleeping() || !animator->playing().peek.empty();
}
bool CrowBehavior::lying_down() const {
    return animator->playing().pose == Pose::LIES;
}
bool CrowBehavior::is_waking() const {
    return animator->playing().pose == Pose::RISES;
}
// Includes sleep, so whoever needs it awake in its seat must test is_sleeping as well.
bool CrowBehavior::seated() const {
    return animator->playing().pose == Pose::SITS || is_sleeping();
}

// What it can be asked to do.

void CrowBehavior::idle() {
    viewer_attention = petting = false;
    petting_left_ = 0.0f;
    animator->set_breathing(true);
    animator->play("idle_still");
    animator->clear_look();
}

bool CrowBehavior::request_sleep() {
    // In an occupied nest, the nest decides about sleep and waking.
    if (nest && nest->occupied())
        return nest->sleep();
    if (!has_clip("sleep_enter") || is_moving() || petting || is_waking())
        return false;
    // Already sleeping counts as success and does not start the clip again.
    if (is_sleeping())
        return true;
    animator->clear_look();
    animator->set_breathing(true);
    return animator->play("sleep_enter");
}

// False when it is awake or when the clip that plays has no way to rise.
bool CrowBehavior::wake() {
    if (nest && is_sleeping() && nest->occupied())
        return nest->wake();
    const std::string rise = animator->playing().rise;
    return asleep() && has_clip(rise) && animator->play(rise);
}

void CrowBehavior::notice_user() {
    if (brain)
        brain->notice_user();
}

// A sleeping crow is only woken here; the greeting stays pending for up to 12 seconds, and process
// delivers it when the crow sits quietly. While it rises or moves, the touch just tells the brain.
void CrowBehavior::light_touch(Vec3 player) {
    notice_user();
    if (asleep()) {
        wake();
        greets_within_s_ = GREETS_LATE_S;
    } else if (!is_waking() && !is_moving()) {
        prepare_for_dialogue();
        face_viewer(player);
        animator->blink();
    }
}

void CrowBehavior::see_who_comes(Vec3 eye) {
    constexpr float LOOKS_S = 5.0f;
    constexpr float ASIDE = radians(75.0f);  // a seated head turns so far
    if (brain)
        brain->keep_company();
    // On the move the greeting is kept for later. Otherwise it is used up here, or process would
    // start it again in the next frame.
    greets_within_s_ = is_moving() ? GREETS_LATE_S : 0.0f;
    if (is_moving() || is_waking() || lying_down() || petting || animator->is_carried())
        return;
    const CrowClip& clip = animator->playing();
    // A sleeper with a peek clip only peeks; one without it sleeps on.
    if (has_clip(clip.peek)) {
        animator->play(clip.peek);
        return;
    }
    if (is_sleeping())
        return;
    const bool curled_up = clip.soft && clip.always_closed;  // its beak in its own back
    if (seated() && (!clip.soft || curled_up) && !(nest && nest->controls_pose())) {
        const Vec3 way = eye - position();
        // Yaw 0 looks along +Z and 90 degrees along +X, as for the anchor's own rotation.
        const float yaw = std::atan2(way.x, way.z);
        // With the body at 0 and the eye at 90 degrees, the head cannot reach it: the body
        // shuffles to 47, which leaves 43 for the head. The renewed greeting then finds the eye
        // within 75 degrees and does not shuffle again.
        if (std::abs(wrap_angle(yaw - anchor->rotation().y)) > ASIDE) {
            shuffle_round(yaw - radians(43.0f));
            greets_within_s_ = GREETS_LATE_S;
        } else if (clip.look_weight < WATCHES) {
            animator->play("sit_idle");
        }
    } else if (clip.soft && clip.loop) {  // from where it had slid to, it would see its own feet
        animator->play(std::string(clip.id), 1.0f, true);
    }
    face_viewer(eye);
    animator->set_mood("curious", 1.6f);
    // If face_point has meanwhile given it something else to look at, viewer_attention is false
    // and that look stays.
    after(LOOKS_S, [this] {
        if (viewer_attention && !is_now(CrowNow::TALKS))
            animator->clear_look();
    });
}

void CrowBehavior::shuffle_round(float yaw) {
    constexpr float TURNS_S = 0.7f;
    animator->play("sit_shuffle");
    locomotion->swivel_to(yaw, TURNS_S);
}

// Returns how long the small movement lasts, or 0 when none was started.
float CrowBehavior::stir(Random& random) {
    const CrowClip& seat = animator->playing();
    if (!seat.loop || seat.soft || !seated() || is_sleeping() || is_moving() || petting)
        return 0.0f;
    std::vector<std::string> small{"sit_stretch", "fluff_sit", "sit_shuffle"};
    const std::string time = StationActs::sky(world()).time;
    if (time == "evening" || time == "night")
        small.emplace_back("sit_yawn");
    // Put in twice to double its chance: by day, with nothing struck out, 2 in 5.
    if (const std::string back = look_back(); !back.empty())
        small.insert(small.end(), 2, back);
    // At least three different names are in the list and one at most goes, so pick never meets an
    // empty list. Both copies of a look back go together.
    std::erase(small, stirred_);  // the same again each minute would be a tic
    stirred_ = random.pick(small);
    return animator->play(stirred_) ? locomotion->seconds(stirred_) : 0.0f;
}

std::string CrowBehavior::look_back() const {
    constexpr float BEHIND = radians(120.0f);  // beside its beak: only the head can turn so far
    const CrowClip& seat = animator->playing();
    const Vec3 way = viewer() - position();
    // With the body at 0, a viewer at 150 degrees gives the left clip and one at -150 the right;
    // at 100 there is none.
    const float aside = wrap_angle(std::atan2(way.x, way.z) - anchor->rotation().y);
    if (seat.pose != Pose::SITS || seat.soft || std::abs(aside) < BEHIND)
        return "";
    const std::string clip = aside > 0.0f ? "sill_back_L" : "sill_back_R";
    return has_clip(clip) ? clip : "";
}

bool CrowBehavior::begin_petting() {
    if (petting)
        return true;
    if (is_sleeping() || is_waking() || is_moving())
        return false;
    // In its seat it is petted without a clip of its own. Standing, it must first be ready as for
    // a talk, and a crow that only now begins to rise refuses this time.
    const bool sits = seated() && !manipulating;
    if (!sits && (!prepare_for_dialogue() || !has_clip("pet_react")))
        return false;
    notice_user();
    // Zero means without limit: process ends the petting by itself only after react_to_pet has set
    // a time.
    petting_left_ = 0.0f;
    // Set only now, because prepare_for_dialogue refuses while petting is true.
    return petting = sits || animator->play("pet_react");
}

void CrowBehavior::end_petting() {
    if (!petting)
        return;
    petting = false;
    petting_left_ = 0.0f;
    // Only the petting clip gives way to idle; a crow petted in its seat stays seated.
    if (animator->playing().manner == Manner::PETTED)
        idle();
}

bool CrowBehavior::react_to_pet(float seconds) {
    if (!begin_petting())
        return false;
    // Each further stroke sets the time anew, and even the shortest lasts 0.18 seconds.
    petting_left_ = std::max(0.18f, seconds);
    return true;
}

void CrowBehavior::present_to(Vec3 viewer_at, float off_beak_deg) {
    const Vec3 way = (viewer_at - position()).flat();
    // From right above or below there is no direction to turn to.
    if (way.length() < 0.01f)
        return;
    greets_within_s_ = GREETS_LATE_S;
    if (const CrowClip& clip = animator->playing();
        clip.loop && clip.look_weight < WATCHES && !seated())
        animator->play("idle_still");  // its head would stay bent over the book
    // A viewer at 90 degrees and 43 off the beak turn the body to 47. The look waits for the end
    // of the turn; without a turn it comes at once.
    const auto turn = locomotion->hop_turn_to(std::atan2(way.x, way.z) - radians(off_beak_deg));
    if (turn)
        turn->finished.connect(this, [this, viewer_at] { face_viewer(viewer_at); });
    else
        face_viewer(viewer_at);
}

bool CrowBehavior::shows_left_side() const {
    const Vec3 way = viewer() - position();
    const float aside = wrap_angle(std::atan2(way.x, way.z) - anchor->rotation().y);
    return aside > 0.0f && aside < radians(120.0f);
}

void CrowBehavior::show_left_side(float seconds) {
    const Vec3 way = viewer() - position();
    // For a viewer at 100 degrees the body goes to 57, so that the viewer stands 43 to its left.
    // If the left side shows already, nothing moves.
    if (!shows_left_side())
        locomotion->swivel_to(std::atan2(way.x, way.z) - radians(43.0f), seconds);
}

CrowLocomotion::Move CrowBehavior::turn_left_side() {
    const Vec3 way = viewer() - position();
    const float yaw = std::atan2(way.x, way.z) - radians(43.0f);
    // turn_to wants a point, so the yaw becomes one a unit away: sine for X and cosine for Z, the
    // reverse of atan2 above.
    return turn_to(position() + Vec3{std::sin(yaw), 0.0f, std::cos(yaw)});
}

bool CrowBehavior::stop_for_user() {
    // Lying down it refuses before the brain hears of the user.
    if (lying_down())
        return false;
    const bool stopped = !locomotion || locomotion->stop_here();
    notice_user();
    return stopped;
}

// True only if it can talk at once. False may also mean that it has just begun to wake, to rise or
// to leave the nest, so the caller has to ask again later.
bool CrowBehavior::prepare_for_dialogue() {
    if (manipulating || (nest && !nest->prepare_to_leave()))
        return false;
    if (is_sleeping()) {
        wake();
        return false;
    }
    if (is_now(CrowNow::RISES) || is_moving() || petting || lying_down())
        return false;
    if (const std::string rise = animator->playing().rise; has_clip(rise)) {
        // Covers the lead-in and the rise itself; process counts it down.
        settling_left = animator->lead_in_seconds() + locomotion->seconds(rise);
        animator->play(rise);
        return false;
    }
    // An activity is broken off through the brain, but a calm clip may play on without a jump to
    // idle.
    if (brain && !brain->activity.empty()) {
        brain->notice_user();
        if (animator->playing().manner != Manner::CALM)
            idle();
    }
    return true;
}

void CrowBehavior::play_dialogue(const std::string& action, const std::string& clip_id) {
    animator->set_breathing(clip_id != "idle_breath");
    // A word in passing does not get it up: what it cannot do in its seat, only its head does.
    const bool keeps_seat = seated() && !is_now(CrowNow::TALKS);
    // The clip "stretch" becomes "sit_stretch" here. On a soft seat, or without such a clip, a
    // tilt of the head stands in for it.
    const std::string in_seat = "sit_" + clip_id;
    if (keeps_seat && has_clip(in_seat) && !animator->playing().soft)
        animator->play(in_seat);
    else if (keeps_seat || action == "tilt_head")
        animator->tilt_head(14.0f, 1.4f);
    else if (clip_id.empty())
        animator->play_action(action);
    else
        animator->play(clip_id);
}

CrowLocomotion::Move CrowBehavior::move_to(Vec3 destination, CrowLocomotion::Kind preferred) {
    // Must come before the move: ending the petting may play the idle clip, which would otherwise
    // replace that of the movement.
    end_petting();
    if (is_sleeping())
        wake();
    return locomotion->move_to(destination, preferred);
}

// Whoever plays a scene with it has chosen its place.
void CrowBehavior::send_to(Vec3 point) {
    if (!claimed_kind(Kind::STAGED))
        move_to(point);
}

bool CrowBehavior::may_hop_to(Vec3 point) const {
    return locomotion->may_leap_to(point);
}

// Something comes down on it: it leaps away at once, without looking where.
void CrowBehavior::step_aside(Vec3 point) {
    end_petting();
    // Read before the rise starts, because playing() then tells of the rise and no longer of the
    // seat.
    const bool deep = animator->playing().soft || (nest && nest->controls_pose());
    if (seated() && !deep && has_clip(animator->playing().rise))
        animator->play(animator->playing().rise);  // from which it may go on at once
    // From a deep seat it does not try to leap. There, and when the leap fails, it moves in the
    // ordinary way.
    if (deep || !locomotion->leap_aside(point))
        move_to(point);
}

CrowLocomotion::Move CrowBehavior::turn_to(Vec3 point) {
    return locomotion->turn_to(point);
}

// True means that a turn has begun and `then` follows at its end; false means that `then` has
// already run. Seated, moving or without a turn, only the head faces the point, and a point that
// is not finite is not looked at.
bool CrowBehavior::face_body(Vec3 point, std::function<void()> then) {
    if (point.finite() && !seated() && !is_moving()) {
        if (const auto turn = turn_to(point)) {
            turn->finished.connect(this, [this, point, then] {
                face_point(point);
                if (then)
                    then();
            });
            return true;
        }
    }
    if (point.finite())
        face_point(point);
    if (then)
        then();
    return false;
}

// The flag tells a look at the viewer from one at a thing, so that a late timer does not clear the
// wrong one.
void CrowBehavior::face_viewer(Vec3 point) {
    viewer_attention = true;
    animator->face_viewer(point);
}

void CrowBehavior::face_point(Vec3 point) {
    viewer_attention = false;
    animator->clear_look();
    animator->look_at(point);
}

void CrowBehavior::process(double dt) {
    // While suspended all the countdowns here stand still and go on from the same value.
    if (suspended)
        return;
    const float step = frame_step(dt);
    settling_left = std::max(0.0f, settling_left - step);
    touch_left = std::max(0.0f, touch_left - step);
    if (petting && petting_left_ > 0.0f && (petting_left_ -= step) <= 0.0f)
        end_petting();
    const bool busy = is_now(CrowNow::TALKS) || is_now(CrowNow::FOCUS) || is_now(CrowNow::STAGED);
    // Talk, focus or a staged scene discards a pending greeting; it does not come back afterwards.
    greets_within_s_ = busy ? 0.0f : std::max(0.0f, greets_within_s_ - step);
    constexpr float SITS_S = 0.5f;  // whatever made it sit down has told it where to look
    // The greeting waits for a looping seat clip that has run for more than half a second. A crow
    // that does not sit down before the 12 seconds are over lets it lapse.
    if (greets_within_s_ > 0.0f && seated() && animator->playing().loop && !is_moving() &&
        animator->clip_position() > SITS_S)
        see_who_comes(viewer());
}

void CrowBehavior::notice(Notice what) {
    if (what == Notice::paused) {
        suspended = true;
        // A pause can come before bind, when there is no animator yet. Petting ends here because
        // its countdown would not run during the pause.
        if (animator)
            end_petting();
    } else if (what == Notice::resumed) {
        suspended = false;
    }
}
