/*
 * Makes the crow drag the nest or the beanbag across the desk. go and go_uv turn a wish into
 * goals, and process plans a way to the first that works, then runs each pull as approach, turn,
 * latch, pull and settle, with a wait if the player asks for one. The crow is claimed only once a
 * plan is found, and the thing stays a plain moved node until put_down saves and applies its
 * place. After planning, success, failure and interruption all leave through end, which gives up
 * hold and claim.
 */
#include "features/crow_interaction/crow_haul.h"

#include <algorithm>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_landing.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow/crow_touch.h"
#include "features/crow/neighbours.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/room_set/soft_beanbag.h"
#include "platform/base/frame_step.h"
#include "platform/base/log.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "sky/sun_patch.h"

namespace {

// Seconds for one leg: the longest walk to the thing, the longest turn, the slide to the grip and
// the settling without a clip.
constexpr float APPROACH_S = 25.0f, TURN_S = 3.0f, LATCH_S = 0.3f, SETTLE_S = 0.25f;
constexpr float THERE_M = 0.03f, WALK_M = 0.25f;
constexpr float DOUBLE_TAP_S = 0.3f;
constexpr float MOVED_M = 0.01f, SMALL_STEP_M = 0.03f;
constexpr float POKE = 0.4f;
constexpr const char *PULLS = "drag_pull", *WAITS = "busy_wait", *PUTS_DOWN = "nest_drop_settle";
constexpr std::string_view BEANBAG = "beanbag_01", NEST = "cushion_nest_01";

constexpr const char* NO_SUN = "现在桌上没有阳光，或者有阳光的位置都拖不过去";

constexpr const char *NEST_TITLE = "软垫窝",
                     *BEANBAG_TITLE =
                         "懒人沙发（要先在桌面上；默认在木架顶上，先用摆放把它挪下来）";
// The pairs are x and z in the room; go turns them into places on the desk. go compares `where`
// with the third text.
constexpr CrowHaul::Place PLACES[]{
    {NEST, NEST_TITLE, "中间偏右", {0.8f, -0.27f}},
    {NEST, NEST_TITLE, "靠窗", {0.6f, -0.57f}},
    {NEST, NEST_TITLE, "左边", {-0.9f, -0.17f}},
    {BEANBAG, BEANBAG_TITLE, "右边靠窗", {0.9f, -0.46f}},
    {BEANBAG, BEANBAG_TITLE, "左边台灯后", {-1.1f, 0.14f}},
    {BEANBAG, BEANBAG_TITLE, "窗前正中", {-0.1f, -0.36f}},
};

}  // namespace

std::span<const CrowHaul::Place> CrowHaul::places() {
    return PLACES;
}

void CrowHaul::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    crow_ = gameplay.behavior;
    placement_ = gameplay.placement;
    // Refuses to begin placing the very thing that is being hauled; others may still be placed.
    // The guard holds `this`, so it must not be called once this object is gone.
    if (placement_)
        placement_->begin_guards.push_back(
            [this](const std::string& id) { return !active() || id != id_; });
}

// May it?

std::string CrowHaul::why_not() const {
    using enum CrowNow;
    // An empty answer means yes. The pointers are tested before the crow is asked anything, and
    // the first reason that fits is the one told.
    if (active())
        return "正在挪";
    if (!crow_ || !placement_)
        return "没有拖的动作";
    if (crow_->is_now(FOCUS))
        return "陪伴中不挪";
    if (crow_->is_now(TALKS))
        return "正在说话";
    if (crow_->is_now(PLACING))
        return "正在摆放";
    for (const CrowNow what : {CARRIED, PETTED, AWAY, LIES})
        if (crow_->is_now(what))
            return "鸦现在腾不出身";
    if (crow_->is_now(STAGED))
        return "鸦在忙别的";
    return crow_->has_clip(PULLS) ? "" : "没有拖的动作";
}

bool CrowHaul::interrupted() const {
    // Asked each frame after planning. Losing the claim to somebody else counts as well, so the
    // haul stops without being told.
    return !thing_ || !thing_->visible_in_tree() || !crow_->companion_mode.empty() ||
           crow_->suspended || crow_->manipulating || crow_->holder() != OWNER;
}

Vec2 CrowHaul::uv_of(Vec3 point) const {
    const PlacementSurface* desk = placement_->surface(HaulPlan::SURFACE);
    return desk ? desk->frame(*gameplay_->world).uv_of(point) : Vec2{};
}

std::optional<Vec3> CrowHaul::sun() const {
    for (Node* patch : tree()->group(SunPatch::GROUP))
        if (auto* light = as<SpaceNode>(patch); light && light->visible_in_tree())
            return light->global_position();
    return std::nullopt;
}

std::string CrowHaul::go(const std::string& id, std::string_view where) {
    const bool to_sun = where == "sun";
    std::vector<const Place*> places;
    // For the sun each place of the thing is a candidate; otherwise only the one with that name.
    for (const Place& place : PLACES)
        if (place.id == id && (to_sun || place.name == where))
            places.push_back(&place);
    const std::optional<Vec3> light = to_sun ? sun() : std::nullopt;
    // Nearest to the light first, and equal ones keep the order of PLACES. With light at (0.7,
    // -0.5) the nest tries (0.6, -0.57) at 0.12, then (0.8, -0.27) at 0.25, and the left one last.
    if (light)
        std::ranges::stable_sort(
            places, {}, [&](const Place* place) { return distance(place->at, light->xz()); });
    if (places.empty() || (to_sun && !light))
        return reason_ = to_sun ? NO_SUN : "没有这个位置";
    std::deque<Goal> goals;
    for (const Place* place : places)
        goals.push_back({std::string(place->name),
                         placement_ ? uv_of({place->at.x, 0.0f, place->at.y}) : Vec2{}});
    start(id, std::move(goals));
    // start clears to_sun_, so it can only be set afterwards. That is early enough, since start
    // prepares the plan but does not think yet.
    to_sun_ = to_sun;
    return reason_;
}

std::string CrowHaul::go_uv(const std::string& id, Vec2 uv) {
    // The numbers double as the goal's name, which shows up in the log.
    return start(id,
                 {{format("%.2f %.2f", static_cast<double>(uv.x), static_cast<double>(uv.y)), uv}});
}

std::string CrowHaul::start(const std::string& id, std::deque<Goal> goals) {
    if (id != BEANBAG && id != NEST)
        return reason_ = "这件现在不归鸦挪";
    // The assignment also empties reason_ on success, and the callers return that as their yes.
    if (reason_ = why_not(); !reason_.empty())
        return reason_;
    id_ = id;
    to_sun_ = false;
    clock_s_ = 0.0f;
    goals_ = std::move(goals);
    think_of_next_goal();
    return reason_;
}

void CrowHaul::think_of_next_goal() {
    // Needs at least one goal left. The former plan is replaced, so nothing may keep a reference
    // into it.
    plan_.emplace(*gameplay_->world, *crow_, *placement_, id_, goals_.front().uv);
    phase_ = Phase::PLAN;
}

// Only for the time before the claim: there is nothing to put down or to release. finished is sent
// here without a started before it.
void CrowHaul::refuse(const std::string& why) {
    reason_ = why;
    phase_ = Phase::NONE;
    finished.emit(id_, false);
}

void CrowHaul::note(const std::string& what) const {
    log_info(format("haul, %.1f s: %s", static_cast<double>(clock_s_), what.c_str()));
}

void CrowHaul::plan() {
    // Planning is spread over frames: false means that it is called again on the next one.
    if (!plan_->think())
        return;
    if (!plan_->found()) {
        for (const auto& [why, times] : plan_->failures)
            note(format("no way to %s: %s, %d times", goals_.front().name.c_str(), why.c_str(),
                        times));
        goals_.pop_front();
        // A thing that already lies at a goal ends the search, even with goals left; for the sun
        // it would otherwise be dragged on to a place farther from the light.
        if (!goals_.empty() && !plan_->already_there)
            think_of_next_goal();
        else
            refuse(to_sun_ && !plan_->already_there ? NO_SUN : plan_->refusal);
        return;
    }
    // The crow was free while the plan was made, so it may have been taken meanwhile.
    if (!crow_->claim(OWNER, CLAIM, CrowClaims::Kind::STAGED)) {
        refuse("鸦在忙别的");
        return;
    }
    if (crow_->is_sleeping())
        crow_->wake();
    crow_->notice_user();
    thing_ = placement_->thing(id_)->node;
    // Kept from before the first leg. put_down measures the movement from it and returns the thing
    // to it if no place can be saved.
    before_ = thing_->global_transform();
    asked_ = false;
    leg_ = 0;
    const int pulls = static_cast<int>(plan_->pulls.size());
    note(format("start %s -> %s (%d pull%s)", id_.c_str(), goals_.front().name.c_str(), pulls,
                pulls > 1 ? "s" : ""));
    started.emit(id_);
    begin_leg();
}

// The way to the thing.

void CrowHaul::begin_leg() {
    // Each leg gets its own 25 s, and an empty route makes approach look for the way from where
    // the crow stands now.
    phase_ = Phase::APPROACH;
    left_s_ = APPROACH_S;
    route_.clear();
}

void CrowHaul::approach(float dt) {
    if ((left_s_ -= dt) <= 0.0f) {
        end(false, "approach timed out");
        return;
    }
    // Nothing is decided during a walk, so each call that gets past here sees the crow standing
    // still. The time limit above keeps running.
    if (crow_->is_moving() || crow_->is_now(CrowNow::RISES) ||
        (crow_->nest && !crow_->nest->prepare_to_leave()))
        return;
    const Vec3 here = crow_->position();
    const auto away = [&](Vec3 from) { return distance(here.xz(), from.xz()); };
    if (away(pull().near) < THERE_M) {
        // If turn_to has nothing to start, no time is given and turn tries for the hold at once.
        left_s_ = crow_->turn_to(pull().grip) ? TURN_S : 0.0f;
        phase_ = Phase::TURN;
        return;
    }
    if (route_.empty()) {
        const Vec3 near = pull().near;
        // The crow goes to `back` first and from there to `near`. It heads for `near` directly if
        // it already stands at `back`, or is within 25 cm and can get there.
        const bool last_steps =
            away(pull().back) < THERE_M ||
            (away(near) < WALK_M &&
             crow_->locomotion->choose_kind(here, near, false) != CrowLocomotion::Kind::NONE);
        route_ = last_steps ? std::vector<Vec3>{near} : way_to(pull().back);
        if (route_.empty()) {
            end(false, "no way to the piece");
            return;
        }
    }
    const Vec3 next = route_.front();
    // One stretch at a time: the next is taken when the crow has stopped. If it stops more than 3
    // cm from `near` the route is made anew until the time is up.
    route_.erase(route_.begin());
    crow_->move_to(next, CrowLocomotion::Kind::WALK);
}

// Straight there, or round the thing by one or two places beside it.
std::vector<Vec3> CrowHaul::way_to(Vec3 place) const {
    const Node& world = *gameplay_->world;
    const Vec3 here = crow_->position();
    if (std::vector<Vec3> way = StationResolver(world, *crow_).legs(here, place); !way.empty())
        return way;
    constexpr int PLACES_ROUND = 10;
    const Box box = PlacementJudge::occupied(*placement_->thing(id_));
    const float size =
        crow_->anchor->global_transform().basis.x.length() / CrowBoxes::NOMINAL_SCALE;
    // Half the longer side plus a margin that grows with the crow. A thing of 0.5 by 0.4 m and a
    // size of 1 give 0.45 m, with ten places 36 degrees apart.
    const float radius = std::max(box.size().x, box.size().z) / 2 + 0.2f * size;
    std::vector<Vec3> round;
    for (int i = 0; i < PLACES_ROUND; ++i) {
        const float angle = TAU * static_cast<float>(i) / PLACES_ROUND;
        Vec3 at = box.center() + Vec3{std::cos(angle), 0.0f, std::sin(angle)} * radius;
        at.y = here.y;
        // Places off the desk or taken by something else are left out before any ways are tried.
        if (CrowLanding::candidate(world, *crow_, HaulPlan::SURFACE, uv_of(at)).valid)
            round.push_back(at);
    }
    const auto can_go = [&](Vec3 from, Vec3 to) {
        return crow_->locomotion->choose_kind(from, to) != CrowLocomotion::Kind::NONE;
    };
    // One place on the way is tried before two. The first that works is taken, not the shortest.
    for (const Vec3 first : round)
        if (can_go(here, first) && can_go(first, place))
            return {first, place};
    for (const Vec3 first : round)
        for (const Vec3 second : round)
            if (can_go(here, first) && can_go(first, second) && can_go(second, place))
                return {first, second, place};
    return {};
}

void CrowHaul::turn(float dt) {
    // Goes on below 0: after the turn there are 2 more seconds in which begin_hold is tried each
    // frame before the haul gives up.
    left_s_ -= dt;
    if (crow_->is_moving() && left_s_ > 0.0f)
        return;
    if (!crow_->locomotion->begin_hold()) {
        if (left_s_ < -2.0f)
            end(false, "could not take hold");
        return;
    }
    crow_->animator->clear_look();
    // Set outright, so what the turn left over does not skew the pull. A way of (1, 0, 0) gives a
    // yaw of -90 degrees.
    crow_->anchor->set_yaw(std::atan2(-pull().way.x, -pull().way.z));
    crow_->animator->play(PULLS);
    latched_from_ = crow_->position();
    left_s_ = LATCH_S;
    phase_ = Phase::LATCH;
}

void CrowHaul::latch(float dt) {
    left_s_ -= dt;
    // Eases from the crow's place to the stand: k is 0.5 with 0.15 s left, and 1 at the end
    // however long the last frame was.
    const float k = smoothstep(0.0f, 1.0f, 1.0f - std::max(left_s_, 0.0f) / LATCH_S);
    Vec3 stand = pull().stand;
    stand.y = latched_from_.y;
    crow_->locomotion->hold_at(lerp(latched_from_, stand, k));
    if (left_s_ > 0.0f)
        return;
    pulled_m_ = 0.0f;
    // Clip time and beak are noted only when the crow is at the stand, so the slide there counts
    // neither as a step nor as movement of the thing.
    clip_s_ = crow_->animator->clip_position();
    bitten_from_ = crow_->animator->beak_tip().origin;
    phase_ = Phase::PULL;
    if (SoftBeanbag* bag = beanbag())
        bag->poke(pull().way, POKE);
}

// Pulling: the thing goes as far as the beak does, and both as the feet step.

float CrowHaul::travelled_at(float clip_s) const {
    const float scale = crow_->anchor->global_transform().basis.x.length();
    float metres = 0.0f;
    // Sums how far the feet have come by this time in the clip. A step counts 0 before from_s, all
    // of it after to_s and a smooth share between. At scale 0.6 a step of 0.05 counts 0.03, while
    // one of 0.02 is below the limit and stays 0.02.
    for (const CrowClip::Step& step : crow_->animator->manifest.clip(PULLS)->step_travel) {
        const float far = std::abs(step.forward_m);
        metres +=
            (far < SMALL_STEP_M ? far : far * scale) * smoothstep(step.from_s, step.to_s, clip_s);
    }
    return metres;
}

SoftBeanbag* CrowHaul::beanbag() const {
    return id_ == BEANBAG ? tree()->first<SoftBeanbag>(SoftBeanbag::GROUP) : nullptr;
}

void CrowHaul::drag() {
    CrowAnimator& body = *crow_->animator;
    // The wish is used up here even if the clip is missing, and then the pull just goes on.
    if (std::exchange(asked_, false) && crow_->has_clip(WAITS)) {
        body.play(WAITS);
        // The half second is only a margin; wait ends sooner when the clip has given way to
        // another.
        left_s_ = crow_->locomotion->seconds(WAITS) + 0.5f;
        phase_ = Phase::WAIT;
        note(WAITS);
        asked_to_wait.emit(id_);
        if (auto* touch = gameplay_->modules->first_below<CrowTouch>())
            touch->float_text("等一下", 22.0f, 1.1f, 0.22f);
        return;
    }
    // After a wait the pull starts again from the beginning of its clip, and this frame adds no
    // distance.
    if (body.current() != PULLS) {
        body.play(PULLS);
        clip_s_ = 0.0f;
        return;
    }
    const float now_s = body.clip_position();
    float step = travelled_at(now_s) - travelled_at(clip_s_);
    // The clip has begun again. A time of 1000 s lies past all its steps and so gives one full
    // round: from 0.09 to 0.01 with 0.10 a round is -0.08 + 0.10 = 0.02 m.
    if (now_s < clip_s_)
        step += travelled_at(1000.0f);
    clip_s_ = now_s;
    // Never goes backward, and stops at the length of the pull, so the last step cannot carry the
    // crow too far.
    pulled_m_ = std::min(pulled_m_ + std::max(step, 0.0f) * stride, pull().length);
    Vec3 stand = pull().stand + pull().way * pulled_m_;
    stand.y = crow_->position().y;
    crow_->locomotion->hold_at(stand);

    const Vec3 beak = body.beak_tip().origin;
    // The thing follows the real beak and not pulled_m_, so it moves with the nodding head. Only
    // the share along the way counts, with 2 cm to spare at either end.
    const float moved =
        std::clamp(dot(beak - bitten_from_, pull().way), -0.02f, pull().length + 0.02f);
    thing_->set_global_position(pull().from + pull().way * moved);
    if (SoftBeanbag* bag = beanbag())
        bag->press_at(beak, POKE);
    // Half a millimetre of tolerance, so rounding in the sums cannot keep the pull from ending.
    if (pulled_m_ < pull().length - 0.0005f)
        return;

    const bool last = leg_ + 1 == plan_->pulls.size();
    settle_s_ = drop_s_ = SETTLE_S;
    // Only the last leg has the clip for putting down; the thing then reaches its place at the
    // drop event, while the crow plays on to the end of the clip. Without it both take 0.25 s.
    if (last && body.play(PUTS_DOWN)) {
        const CrowClip& clip = body.playing();
        const CrowClip::Event* drop = clip.event("drop");
        drop_s_ = body.manifest.event_seconds(drop ? drop->frames.front() : 8);
        settle_s_ = clip.seconds;
        note("put down");
    } else {
        body.play("idle_still");
    }
    if (SoftBeanbag* bag = beanbag())
        bag->release();
    note(format("pulled %.3f m", static_cast<double>(pull().length)));
    // Held the crow's place during latch; from here on it is the thing's, where settle starts.
    latched_from_ = thing_->global_position();
    left_s_ = 0.0f;
    phase_ = Phase::SETTLE;
}

void CrowHaul::wait(float dt) {
    if ((left_s_ -= dt) <= 0.0f || crow_->animator->current() != WAITS)
        phase_ = Phase::PULL;
}

void CrowHaul::settle(float dt) {
    left_s_ += dt;
    // Closes the gap between where the beak left the thing and the planned end, so that errors do
    // not add up over the legs. The floor keeps the range from being empty.
    const float k = smoothstep(0.0f, std::max(drop_s_, 0.01f), left_s_);
    thing_->set_global_position(lerp(latched_from_, pull().to, k));
    if (left_s_ < settle_s_)
        return;
    // Between legs too, since the crow must walk to the next grip by itself.
    crow_->locomotion->end_hold(crow_->position());
    if (++leg_ < plan_->pulls.size())
        begin_leg();
    else
        end(true);
}

// The end.

bool CrowHaul::put_down(bool done) {
    // Tells whether the thing has a new saved place. Up to 1 cm counts as not moved, and nothing
    // is saved.
    if (!thing_ || distance(thing_->global_position(), before_.origin) <= MOVED_M)
        return false;
    const PlacementEvaluation& goal = plan_->goal;
    // A finished haul aims at the planned goal, a broken one at the spot where the thing was left.
    const Vec2 from = done ? goal.uv : uv_of(thing_->global_position());
    constexpr int DIRECTIONS = 12, RINGS = 8;
    for (int i = 0; i <= DIRECTIONS * RINGS; ++i) {
        const float angle = TAU * static_cast<float>(i) / DIRECTIONS;
        // First the spot itself, then eight rings of twelve directions: tries 1 to 12 lie 0.03
        // out, 13 to 24 0.06 and the last twelve 0.24.
        const float out = i == 0 ? 0.0f : 0.03f * static_cast<float>((i - 1) / DIRECTIONS + 1);
        const PlacementEvaluation there =
            placement_->evaluate({.id = id_,
                                  .surface_id = HaulPlan::SURFACE,
                                  .uv = from + Vec2{std::cos(angle), std::sin(angle)} * out,
                                  .turns = goal.turns,
                                  .yaw_offset_deg = goal.yaw_offset_deg});
        if (!there.valid())
            continue;
        // Saved before it is applied, so what stands in the room matches the saved layout. If
        // saving fails no other place is tried, and the thing goes back to where the haul found
        // it.
        if (!placement_->save_layout(id_, &there))
            break;
        placement_->apply_placement(id_, there);
        return true;
    }
    thing_->set_global_transform(before_);
    return false;
}

void CrowHaul::end(bool done, const std::string& why) {
    if (!why.empty())
        note(why);
    // CrowCarry sets manipulating when it takes the crow in hand; that hold is not ended here.
    if (crow_->locomotion->held && !crow_->manipulating)
        crow_->locomotion->end_hold(crow_->position());
    crow_->animator->clear_look();
    // Only the haul's own clips are stopped, so whatever has taken over the crow keeps its
    // movement.
    for (const char* clip : {PULLS, WAITS, PUTS_DOWN})
        if (crow_->animator->current() == clip)
            crow_->animator->play("idle_still");
    if (SoftBeanbag* bag = beanbag())
        bag->release();
    crow_->release(OWNER);
    touched_ = false;
    // Needs plan_ and thing_, so it comes before both are cleared.
    const bool moved = put_down(done);
    note(format("end moved=%s done=%s", moved ? "true" : "false", done ? "true" : "false"));
    phase_ = Phase::NONE;
    plan_.reset();
    thing_ = nullptr;
    // Sent last, with the phase already NONE, so a listener finds the haul over.
    finished.emit(id_, moved);
}

void CrowHaul::cancel() {
    // While planning nothing is claimed or moved, so it stops without end and without sending
    // finished.
    if (phase_ == Phase::PLAN)
        phase_ = Phase::NONE;
    else if (active())
        end(false);
}

void CrowHaul::process(double dt) {
    const float step = frame_step(dt);
    // Runs down even when nothing is hauled, so an old tap cannot make a pair with a later one.
    tap_left_s_ = std::max(0.0f, tap_left_s_ - step);
    if (phase_ == Phase::NONE)
        return;
    clock_s_ += step;
    // Planning is left out because thing_ and the claim are set only at its end.
    if (phase_ != Phase::PLAN && interrupted()) {
        end(false, "interrupted");
        return;
    }
    switch (phase_) {
        case Phase::PLAN:
            plan();
            break;
        case Phase::APPROACH:
            approach(step);
            break;
        case Phase::TURN:
            turn(step);
            break;
        case Phase::LATCH:
            latch(step);
            break;
        case Phase::PULL:
            drag();
            break;
        case Phase::WAIT:
            wait(step);
            break;
        case Phase::SETTLE:
            settle(step);
            break;
        case Phase::NONE:
            break;
    }
}

// A finger on the busy crow.

bool CrowHaul::on_crow(Vec2 point) const {
    return active() && phase_ != Phase::PLAN && gameplay_->inspection->target_at(point) == "crow";
}

bool CrowHaul::tap(Vec2 point) {
    if (!on_crow(point))
        return false;
    // Each tap starts the 0.3 s anew, so a third quick tap makes a pair with the second. A single
    // tap asks for nothing but is still reported as taken.
    if (std::exchange(tap_left_s_, DOUBLE_TAP_S) > 0.0f) {
        ask_to_wait();
        // A blink answers the player when the wish to wait was not accepted.
        if (!asked_)
            crow_->animator->blink();
    }
    return true;
}

void CrowHaul::begin_pointer(Vec2 point) {
    touched_ = on_crow(point);
}

bool CrowHaul::end_pointer(bool) {
    touched_ = false;
    return false;
}
