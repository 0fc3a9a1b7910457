/*
 * Turns a target point into one tween that plays the whole course: getting up, turning, travelling
 * and settling. move_to chooses the way, then helpers append clips, waits and changes of place in
 * the order they shall play. The course is laid out before it runs, so here() and yaw() read while
 * building give the pose at its start, and later poses have to be worked out. `active`, `held` and
 * `pending` are shared by the moves and decide whether a request is refused, kept for later or
 * begun. bind() has to come first, since the moves go through anchor_ and animator_.
 */
#include "features/crow/crow_locomotion.h"

#include <algorithm>
#include <cmath>

#include "core/setting.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_paths.h"
#include "features/crow_anim/crow_animator.h"
#include "features/room_set/beanbag.h"
#include "platform/base/numbers.h"
#include "platform/base/random.h"
#include "platform/space/space_node.h"
#include "platform/tree/scene_tree.h"

namespace {

constexpr Setting<bool> FLY_THROUGH{"crow", "fly_through", true};

// How far it leans for each radian a second that it turns in flight.
constexpr float LEAN_S = 0.25f, MOST_LEAN = radians(30.0f);

// Only below this flat distance may move_to answer a wish for hops with one spring that leaves the
// heading as it is.
constexpr float SPRINGS_M = 0.35f;

// Yaw 0 looks along +z and grows toward +x: from the origin to (1, 0, 0) it is atan2(1, 0), a
// quarter turn.
float yaw_toward(Vec3 from, Vec3 to) {
    return std::atan2(to.x - from.x, to.z - from.z);
}

// Off to the window it would show the player its back. It leaves with its side to them and turns
// the rest of the way in the air.
float shown_aside(const Node* actor, Vec3 from, Vec3 to) {
    // With the viewer at 0 degrees and the way at 170, `left` is wrap(0 - 120 - 170) = 70, within
    // 75, so it leaves at 240, which is 120 from the viewer. With the way at 160, `left` would be
    // 80, so it takes the other side: 120 - 160 = -40.
    constexpr float SIDE = radians(120.0f), MOST_LEFT = radians(75.0f);
    const auto* crow = as<const CrowBehavior>(actor);
    if (!crow)
        return 0.0f;
    const float ahead = yaw_toward(from, to), viewer = yaw_toward(from, crow->viewer());
    if (std::abs(wrap_angle(ahead - viewer)) <= SIDE)
        return 0.0f;
    const float left = wrap_angle(viewer - SIDE - ahead);  // it shows its left side
    return std::abs(left) <= MOST_LEFT ? left : wrap_angle(viewer + SIDE - ahead);
}

// Its feet are planted for one way round only.
std::string_view turn_clip(float by) {
    // The clip need only come near the angle, because add_turn rotates by the exact amount: 100
    // degrees to the left plays turn_L90, 170 plays turn_180.
    if (std::abs(by) > 0.75f * PI)
        return by > 0.0f ? "turn_180" : "turn_R180";
    return by > 0.0f ? "turn_L90" : "turn_R90";
}

}  // namespace

// Keeps its own copy of the settings. The destination starts where the crow stands, so it is
// meaningful before the first move.
void CrowLocomotion::bind(SpaceNode& crow_anchor, CrowAnimator& crow_animator,
                          const CrowLifeSettings& config) {
    anchor_ = &crow_anchor;
    animator_ = &crow_animator;
    config_ = config;
    destination = here();
}

Vec3 CrowLocomotion::here() const {
    return anchor_->global_position();
}
float CrowLocomotion::yaw() const {
    return anchor_->rotation().y;
}
Vec3 CrowLocomotion::scale() const {
    return anchor_->global_transform().basis.scale();
}
CrowBoxes CrowLocomotion::boxes() const {
    return CrowBoxes::of_scale(scale());
}

bool CrowLocomotion::through_allowed() {
    return FLY_THROUGH.get();
}

// An unknown clip or one without length counts as half a second, so that a step timed by it still
// takes time.
float CrowLocomotion::seconds(std::string_view clip) const {
    const CrowClip* found = animator_->manifest.clip(clip);
    return found && found->seconds > 0.0f ? found->seconds : 0.5f;
}

// Takes the first frame of the event. A missing clip, a missing event and an event without frames
// all give `otherwise`.
float CrowLocomotion::event_s(std::string_view id, std::string_view name, float otherwise) const {
    const CrowClip* clip = animator_->manifest.clip(id);
    const CrowClip::Event* event = clip ? clip->event(name) : nullptr;
    return event && !event->frames.empty()
               ? animator_->manifest.event_seconds(event->frames.front())
               : otherwise;
}

float CrowLocomotion::hop_stride() const {
    const CrowClip* clip = animator_->manifest.clip("hop");
    return (clip ? clip->stride_m : 0.22f) * scale().x;
}

// Both are needed: a row carried on with hop_chain must be closed by hop_last.
bool CrowLocomotion::chains_hops() const {
    return animator_->has_clip("hop_chain") && animator_->has_clip("hop_last");
}

// Steps of a move.

CrowLocomotion::Move CrowLocomotion::begin() {
    // A swivel still running would write the yaw against the turns of the new move.
    if (swivel_)
        swivel_->stop();
    // stop_here puts the crow back on this point when a turn is broken off in the air.
    ground_ = here();
    move_ = tween();
    return move_;
}

// The clip starts when the tween gets here, long after this call, so the lambda owns a string
// instead of holding on to the caller's view.
void CrowLocomotion::add_clip(Tween& move, std::string_view clip, float speed, bool cut) {
    move.call([this, clip = std::string(clip), speed, cut] { animator_->play(clip, speed, cut); });
}

void CrowLocomotion::add_way(Tween& move, float seconds, Vec3 from, Vec3 to, float arc_m) {
    move.run(seconds, Ease::linear, [this, from, to, arc_m](float t) {
        // The last step sets `to` itself: sin(PI) in floats is not quite zero and would leave the
        // crow a hair off the ground.
        anchor_->set_global_position(t == 1.0f ? to : lifted(from, to, t, arc_m));
    });
}

// The yaw runs from `from` through the signed `by`, without wrapping. Whoever wants the shorter
// way round must wrap `by` beforehand, as the callers here do.
void CrowLocomotion::add_turn(Tween& move, float seconds, float from, float by) {
    move.run(seconds, Ease::sine_in_out,
             [this, from, by](float t) { anchor_->set_yaw(from + by * t); });
}

void CrowLocomotion::finish(Tween& move, Vec3 at) {
    // `active` falls before `arrived` goes out, so a listener may begin the next move right there.
    // serve_pending then finds the crow active again and leaves the waiting target for the end of
    // that move.
    move.call([this, at] {
        animator_->clear_look();
        anchor_->set_global_position(at);
        animator_->play("idle_still");
        active = false;
        arrived.emit(at);
        serve_pending();
    });
}

void CrowLocomotion::serve_pending() {
    if (!pending || active)
        return;
    // The next move starts only after the present tween's callback has returned. By then someone
    // else may have begun a move or a hold, so the conditions are asked again.
    defer([this] {
        if (!pending || active || held)
            return;
        const Vec3 next = *pending;
        // Emptied before the move starts, or moving() would stay true after the target has been
        // taken up.
        pending.reset();
        move_to(next);
    });
}

// Follows the manifest from the clip now playing: its `rise`, that clip's `next`, the `rise` of
// that, until a pose has none. It reads the animator while building, so it must run before
// anything else changes the clip.
void CrowLocomotion::get_up(Tween& move) {
    const CrowManifest& clips = animator_->manifest;
    const CrowClip* clip = &animator_->playing();
    // Already on its way up: it waits out the rest of that clip and goes on from the pose that
    // follows.
    if (clip->pose == CrowClip::Pose::RISES) {
        move.wait(std::max(0.0f, clip->seconds - animator_->clip_position()));
        clip = clips.clip(clip->next);
    }
    // From deep in a seat it takes more than one.
    float first_s = animator_->lead_in_seconds();
    // Three steps at most, so a manifest whose poses lead back to each other cannot keep the loop
    // going.
    for (int steps = 0; steps < 3 && clip && clips.clip(clip->rise); ++steps) {
        const CrowClip& rise = *clips.clip(clip->rise);
        // A soft seat plays the clip of the same name, started in step with the crow's own.
        if (clip->soft)
            move.call([this, id = rise.id] {
                if (auto* bag = tree()->first<Beanbag>("mossglade_beanbag"))
                    bag->play(id);
            });
        add_clip(move, rise.id);
        // The lead-in is waited for once: exchange hands it to the first rise and leaves zero for
        // the others.
        move.wait(rise.seconds + std::exchange(first_s, 0.0f));
        clip = clips.clip(rise.next);
    }
}

// Returns the yaw the crow will have after this step, since yaw() still tells the old one while
// the move is being built. fly() starts its own turning from it.
float CrowLocomotion::turn_toward(Tween& move, Vec3 target, float aside) {
    const float by = wrap_angle(yaw_toward(here(), target) + aside - yaw());
    // Up to 0.2 radians, about 11 degrees, is not worth a turning clip. A target straight above or
    // below gives no heading at all.
    if (std::abs(by) <= 0.2f || flat_distance(here(), target) < 0.001f)
        return yaw();
    const std::string_view clip = turn_clip(by);
    add_clip(move, clip);
    add_turn(move, seconds(clip), yaw(), by);
    return yaw() + by;
}

// The way must not be zero, as it is divided by below; move_to ends earlier for anything nearer
// than HERE_M.
void CrowLocomotion::walk(Tween& move, Vec3 from, Vec3 to) {
    const float way = distance(from, to), size = scale().x;
    const auto forward = [&](std::string_view clip) {
        const CrowClip* found = animator_->manifest.clip(clip);
        // Start and stop get at most a fifth of the way each, so the middle keeps three fifths or
        // more. On 0.5 m, with clips that would go 0.15 m, each takes 0.1 m and 0.3 m is left for
        // walking.
        return std::min(0.2f * way, found ? found->forward_m * size : 0.0f);
    };
    const float start = forward("walk_start"), stop = forward("walk_stop");
    const CrowClip* walking = animator_->manifest.clip("walking");
    const float speed = std::max(0.01f, (walking ? walking->speed_mps : 0.25f) * size);
    const Vec3 a = lerp(from, to, start / way), b = lerp(from, to, 1.0f - stop / way);

    add_clip(move, "walk_start");
    add_way(move, seconds("walk_start"), from, a);
    add_clip(move, "walking");
    add_way(move, (way - start - stop) / speed, a, b);
    add_clip(move, "walk_stop");
    add_way(move, seconds("walk_stop"), b, to);
}

void CrowLocomotion::hops(Tween& move, Vec3 from, Vec3 to) {
    // Rounds up, so no hop is longer than about a stride: 0.5 m at 0.22 m gives 2.27, so three
    // hops. The 0.01 keeps a rounding error from adding a hop to an exact multiple.
    const int count =
        std::max(1, static_cast<int>(std::ceil(distance(from, to) / hop_stride() - 0.01f)));
    const auto at = [&](int i) {
        return lerp(from, to, static_cast<float>(i) / static_cast<float>(count));
    };
    for (int i = 0; i < count; ++i) {
        const bool last = i == count - 1;
        // A row of four plays hop, hop_chain, hop_chain, hop_last; a single one, or a crow without
        // the chain clips, plays plain hop.
        const std::string_view clip = !chains_hops() || (i == 0 && !last) ? "hop"
                                      : count == 1                        ? "hop"
                                      : last                              ? "hop_last"
                                                                          : "hop_chain";
        hop(move, at(i), at(i + 1), clip, chains_hops() && !last);
    }
}

void CrowLocomotion::hop(Tween& move, Vec3 from, Vec3 to, std::string_view clip, bool goes_on,
                         float least_height) {
    // Only the time between takeoff and touchdown moves the crow; before and after it the feet
    // stay where they are.
    const float lift_s = event_s(clip, "takeoff", 0.2f), down_s = event_s(clip, "touchdown", 0.45f);
    const float stride = hop_stride(), reach = flat_distance(from, to) / std::max(stride, 0.001f);
    // Longer hops play slower, by the root of their length in strides: one stride plays at 1, two
    // and a quarter at 0.67, and anything up to 0.64 at 1.25.
    const float speed = 1.0f / std::clamp(std::sqrt(std::max(reach, 0.05f)), 0.8f, 1.5f);
    // One stride of 0.22 m rises 0.077 m, and a step up of 0.1 m adds 0.05. `least_height` wins
    // when larger, so the hop keeps the arc that was chosen to clear what stands there.
    const float height = std::max(
        std::clamp(reach, 0.3f, 2.0f) * 0.35f * stride + std::max(0.0f, to.y - from.y) * 0.5f,
        least_height);
    // In a row the next hop cuts in at "landed"; the last one plays its clip to the end.
    const float end_s = goes_on ? event_s(clip, "landed", seconds(clip)) : seconds(clip);

    add_clip(move, clip, speed, clip != "hop");
    move.wait(lift_s / speed);
    add_way(move, (down_s - lift_s) / speed, from, to, height);
    move.wait(std::max(goes_on ? 0.0f : 0.05f, (end_s - down_s) / speed));
}

// `yaw` is the heading it will have at takeoff, as turn_toward returned it. The flight runs at
// flight_lift_m above both ends: takeoff climbs to that height and landing sinks from it.
void CrowLocomotion::fly(Tween& move, Vec3 from, Vec3 to, Vec3 bow, float yaw) {
    const float launch_s = event_s("takeoff", "takeoff", 0.3f);
    const float landing_s = event_s("land", "touchdown", 0.4f);
    const CrowClip* flying = animator_->manifest.clip("flying");
    const float speed = std::max(0.1f, (flying ? flying->speed_mps : 1.4f) * scale().x);
    const Vec3 lift = UP * config_.flight_lift_m;

    add_clip(move, "takeoff");
    move.wait(launch_s);
    add_way(move, std::max(0.05f, seconds("takeoff") - launch_s), from, from + lift);
    add_clip(move, "flying");
    // The usual arc is timed by the straight distance; only another bow is measured along its
    // curve, or a long way round would be flown too fast.
    const float way =
        bow == UP * config_.flight_arc_m ? distance(from, to) : bowed_length(from, to, bow);
    const float flying_s = std::max(0.4f, way / speed);
    // On a way round something it turns with the curve, and leans into it.
    const float aside = bow_turn(from, to, bow);
    // The curve leaves turned by `aside` and comes in turned as much the other way. Leaving
    // exactly on it with 30 degrees, the wrapped part is 0 and the whole turn is -60. The curve's
    // share stays outside the wrap, so that it is not folded into a turn the other way.
    const float turn = wrap_angle(yaw_toward(from, to) + aside - yaw) - 2.0f * aside;
    const float turning = aside != 0.0f ? 1.0f : 0.5f;  // share of the way
    // One radian turned over a two second straight flight is done in the first second: 1 radian a
    // second, so it leans 0.25, about 14 degrees.
    const float lean = -std::clamp(LEAN_S * turn / (turning * flying_s), -MOST_LEAN, MOST_LEAN);
    move.run(flying_s, Ease::linear, [=, this](float t) {
        anchor_->set_global_position(bowed(from + lift, to + lift, t, bow));
        const float done = std::min(t / turning, 1.0f);
        // Without a turn the rotation is left alone. Otherwise the sine brings the lean from level
        // to its most and back to level as the turn ends.
        if (std::abs(turn) > 0.01f)
            anchor_->set_rotation({0.0f, yaw + turn * done, lean * std::sin(PI * done)});
    });
    // One wing in ten is forgotten for a while.
    const std::string_view lands =
        animator_->has_clip("land_late") && Random().chance(0.1f) ? "land_late" : "land";
    add_clip(move, lands);
    // Both landings come down by the touchdown time of "land".
    add_way(move, landing_s, to + lift, to);
    move.wait(std::max(0.08f, seconds(lands) - landing_s));
}

// Moves.

CrowLocomotion::Move CrowLocomotion::move_to(Vec3 target, Kind preferred) {
    if (held)
        return nullptr;
    // Only the point is kept, over any earlier one. The tween handed back is the one already
    // playing, which ends at the old target.
    if (active) {
        pending = target;
        return move_;
    }
    const Vec3 from = here();
    Way way = find_way(from, target, true);
    const CrowClip* one = animator_->manifest.clip("hop");
    // One hop is taken over the way that was found only if the clip can reach that far and that
    // high and the path is free with open wings.
    if (preferred == Kind::HOP && one &&
        distance(from, target) <= one->max_distance_m * scale().x &&
        std::abs(target.y - from.y) <= one->max_height_m * scale().y &&
        clear(from, target, Wings::OPEN, UP * HOP_ARC_M))
        way = {Kind::HOP};
    // Walking replaces only hops, only up to 0.6 m, and needs room for folded wings alone.
    if (preferred == Kind::WALK && way.kind == Kind::HOPS && flat_distance(from, target) <= 0.6f &&
        clear(from, target, Wings::FOLDED, {}))
        way = {Kind::WALK};

    // Asked for hops it springs a little way back or aside as it stands, instead of turning twice.
    std::optional<float> springs;  // at least so high
    // Applies to a near target, level within HERE_M, that lies more than 50 degrees off the
    // heading. This must be settled before `active` is set, because leap_arc gives nothing for a
    // crow on the move.
    if (preferred == Kind::HOPS && flat_distance(from, target) < SPRINGS_M &&
        std::abs(target.y - from.y) < HERE_M &&
        std::abs(wrap_angle(yaw_toward(from, target) - yaw())) > radians(50.0f))
        springs = way.kind == Kind::HOPS || way.kind == Kind::WALK
                      ? 0.0f
                      : leap_arc(target).value_or(HOP_ARC_M);

    const Move move = begin();
    destination = target;
    kind = way.kind;
    if (kind == Kind::NONE || distance(from, target) < HERE_M) {
        // Sent from the tween and not at once, so the caller has the move in hand before it ends.
        // `active` stays false.
        move->call([this] { arrived.emit(here()); });
        return move;
    }
    active = true;
    get_up(*move);
    animator_->clear_look();
    if (springs) {
        kind = Kind::HOP;
        hop(*move, from, target, "hop", false, *springs);
        finish(*move, target);
        return move;
    }
    animator_->look_at(target + UP * 0.15f);
    move->wait(config_.prepare_move_s);
    const bool flies = kind == Kind::FLY || kind == Kind::FLY_THROUGH;
    // The heading at the start counts in the bow's first direction and, for flights, the side
    // shown to the viewer; fly() turns back whatever is left over.
    const float leaves = turn_toward(
        *move, target,
        bow_turn(from, target, way.bow) + (flies ? shown_aside(parent(), from, target) : 0.0f));
    move->call([this, from, target] {
        animator_->clear_look();
        // The eyes rest on a point 1.5 m beyond the target, so the gaze does not tip straight down
        // as the crow arrives.
        const Vec3 ahead = (target - from).flat().normalized() * 1.5f;
        animator_->eyes_look_at(target + ahead + UP * (0.3f * scale().y));
    });
    switch (kind) {
        case Kind::WALK:
            walk(*move, from, target);
            break;
        case Kind::HOPS:
            hops(*move, from, target);
            break;
        case Kind::HOP:
            hop(*move, from, target, "hop", false);
            break;
        default:
            fly(*move, from, target, way.bow, leaves);
            break;
    }
    finish(*move, target);
    return move;
}

CrowLocomotion::Move CrowLocomotion::turn_to(Vec3 point) {
    if (moving() || flat_distance(here(), point) < 0.01f)
        return nullptr;
    const Vec3 from = here();
    const Move move = begin();
    const float by = wrap_angle(yaw_toward(from, point) - yaw());
    // Below 0.1 radians, about 6 degrees, only the look follows and the crow does not count as
    // moving.
    if (std::abs(by) < 0.1f) {
        move->call([this, point] { animator_->look_at(point); });
        return move;
    }
    active = true;
    kind = Kind::TURN;
    destination = from;
    animator_->look_at(point);
    const std::string_view clip = turn_clip(by);
    add_clip(*move, clip);
    add_turn(*move, seconds(clip), yaw(), by);
    finish(*move, from);
    return move;
}

CrowLocomotion::Move CrowLocomotion::hop_turn_to(float target_yaw) {
    const float angle = wrap_angle(target_yaw - yaw());
    if (moving() || std::abs(angle) < 0.15f)
        return nullptr;
    // One hop for each 55 degrees begun, three at most: 100 degrees take two hops of 50, 180 take
    // three of 60.
    const int count =
        std::clamp(static_cast<int>(std::ceil(std::abs(angle) / radians(55.0f))), 1, 3);
    const Vec3 from = here();
    const Move move = begin();
    active = true;
    kind = Kind::TURN;
    destination = from;
    const float height = 0.035f * scale().y, by = angle / static_cast<float>(count);
    for (int i = 0; i < count; ++i) {
        const bool last = i == count - 1, chained = chains_hops() && count > 1;
        const std::string_view clip = !chained || i == 0 ? "hop" : last ? "hop_last" : "hop_chain";
        const float lift_s = event_s(clip, "takeoff", 0.2f),
                    down_s = event_s(clip, "touchdown", 0.45f);
        const float end_s =
            chained && !last ? event_s(clip, "landed", seconds(clip)) : seconds(clip);
        add_clip(*move, clip, 1.0f, clip != "hop");
        move->wait(lift_s);
        // yaw() is still the yaw before the first hop for each pass of the loop, so the earlier
        // hops are added by hand.
        const float start_yaw = yaw() + by * static_cast<float>(i);
        move->run(
            std::max(0.05f, down_s - lift_s), Ease::linear,
            [this, from, start_yaw, by, height](float t) {
                anchor_->set_global_position(t == 1.0f ? from : lifted(from, from, t, height));
                anchor_->set_yaw(start_yaw + by * t);
            });
        // Plain hops stand still a moment between two of them; chained ones run straight on.
        move->wait(std::max(0.0f, end_s - down_s) + (chained || last ? 0.0f : 0.12f));
    }
    finish(*move, from);
    return move;
}

CrowLocomotion::Move CrowLocomotion::chase_hop(Vec3 target, bool chained, float pace) {
    const Vec3 from = here();
    Vec3 way = (target - from).flat();
    const CrowClip* one = animator_->manifest.clip("hop");
    const float farthest = (one ? one->max_distance_m : 0.22f) * scale().x;
    // A target farther off than one hop is only approached: at 1 m, with a reach of 0.22 m, it
    // lands 0.22 m nearer. The height is left out, so it stays on its own level.
    if (way.length() > farthest)
        way = way.normalized() * farthest;
    if (held || active || way.length() < 0.005f ||
        !clear(from, from + way, Wings::OPEN, UP * HOPS_ARC_M))
        return nullptr;
    return hop_once(from + way, chained, pace);
}

std::optional<float> CrowLocomotion::leap_arc(Vec3 target) const {
    constexpr float FARTHEST_M = 0.6f, LEVEL_M = 0.03f;
    const Vec3 from = here();
    if (held || active || flat_distance(from, target) > FARTHEST_M ||
        std::abs(target.y - from.y) > LEVEL_M)
        return std::nullopt;
    // Lowest first, so it leaps no higher than the first of these arcs that is free.
    for (const float arc_m : {HOP_ARC_M, 0.22f, 0.34f})
        if (clear(from, target, Wings::OPEN_UNDERWAY, UP * arc_m))
            return arc_m;
    return std::nullopt;
}

CrowLocomotion::Move CrowLocomotion::leap_aside(Vec3 target) {
    constexpr float PACE = 2.0f, NEAR_M = 0.4f;
    // No arc can also mean that the crow is held or busy, so that is asked again before a near
    // target is let through with the ordinary arc.
    const std::optional<float> arc_m = leap_arc(target);
    // Squeezed in it brushes what stands there: in so short a leap nobody sees it.
    if (!arc_m && (held || active || distance(here(), target) > NEAR_M))
        return nullptr;
    return hop_once(target, false, PACE, arc_m.value_or(HOP_ARC_M));
}

// Unlike the moves that end in finish(), it neither gets up first nor falls back to idle_still, so
// another hop can follow at once.
CrowLocomotion::Move CrowLocomotion::hop_once(Vec3 to, bool chained, float pace, float height) {
    const Vec3 from = here(), way = (to - from).flat();
    const Move move = begin();
    active = true;
    kind = Kind::HOP;
    destination = to;
    const std::string_view clip = chained && animator_->has_clip("hop_chain") ? "hop_chain" : "hop";
    const float lift_s = event_s(clip, "takeoff", 0.2f), down_s = event_s(clip, "touchdown", 0.45f);
    // Without the event, landing counts as done two frames after touchdown.
    const float landed_s = event_s(clip, "landed", down_s + 2.0f / animator_->manifest.fps);
    const float stride = hop_stride();
    // Zero stands for no height given: one stride of 0.22 m then rises 0.066 m.
    if (height == 0.0f)
        height = std::clamp(way.length() / stride, 0.3f, 1.6f) * 0.3f * stride;
    // Pace shortens the time in the air, but 2.4 m a second is the limit: 0.6 m takes at least
    // 0.25 s.
    const float fastest_mps = 2.4f, air_s = std::max(0.05f, (down_s - lift_s) / pace);

    add_clip(*move, clip, pace, chained);
    // It turns while it crouches for takeoff, so no turning clip is needed.
    add_turn(*move, std::max(0.04f, lift_s / pace), yaw(),
             wrap_angle(yaw_toward(from, to) - yaw()));
    add_way(*move, std::max(air_s, way.length() / fastest_mps), from, to, height);
    move->wait(std::max(0.02f, (landed_s - down_s) / pace));
    move->call([this, to] {
        anchor_->set_global_position(to);
        active = false;
        arrived.emit(to);
        serve_pending();
    });
    return move;
}

// Runs in a tween of its own and leaves `active` alone, so a real move may start at any time and
// stops it in begin().
void CrowLocomotion::swivel_to(float target_yaw, float time_s) {
    if (active)
        return;
    if (swivel_)
        swivel_->stop();
    swivel_ = tween();
    add_turn(*swivel_, std::max(0.05f, time_s), yaw(), wrap_angle(target_yaw - yaw()));
}

bool CrowLocomotion::stop_here() {
    // Dropped even when the answer is false: a hop or flight then ends at its own target and
    // nothing follows.
    pending.reset();
    if (held)
        return false;
    if (!active)
        return true;
    if (kind != Kind::WALK && kind != Kind::TURN)
        return false;
    // The stopped tween never gets to finish(), so the rest of this method clears up in its place.
    move_->stop();
    active = false;
    // A turn may stop in one of its little hops.
    if (kind == Kind::TURN)
        anchor_->set_global_position(ground_);
    destination = here();
    animator_->clear_look();
    animator_->play(kind == Kind::WALK ? "walk_stop" : "idle_still");
    arrived.emit(destination);
    return true;
}

bool CrowLocomotion::begin_hold() {
    if (moving())
        return false;
    // A move can be playing without `active`, such as the mere look of turn_to; it must not act on
    // the crow during the hold.
    if (move_)
        move_->stop();
    if (swivel_)
        swivel_->stop();
    held = true;
    return true;
}

void CrowLocomotion::hold_at(Vec3 point) {
    if (held)
        anchor_->set_global_position(point);
}

// Destination follows the hand, so it matches the place where the crow was let go. No arrival is
// announced.
void CrowLocomotion::end_hold(Vec3 point) {
    if (!held)
        return;
    anchor_->set_global_position(point);
    destination = point;
    held = false;
}

void CrowLocomotion::restore_pose(Vec3 point, float target_yaw) {
    if (active)
        return;
    anchor_->set_global_position(point);
    anchor_->set_yaw(target_yaw);
}

void CrowLocomotion::notice(Notice what) {
    // Before the first move there is no tween to pause.
    if (!move_)
        return;
    if (what == Notice::paused)
        move_->pause();
    else if (what == Notice::resumed)
        move_->resume();
}
