/*
 * Runs the crow's own life as a countdown. process() adds each frame to `elapsed` and takes it
 * from `left`; when `left` has run out it resumes a long stay, gets the crow up, ends the activity
 * under way or chooses the next. choose_activity() leads through start_activity() to a clip, a
 * nap, a long stay or go_somewhere(), whose walk ends in arrived(). Cooldowns and deadlines are
 * points on `elapsed`, so they stand still with it. bind() must come first, and the resting place
 * is saved on arrival and when the app pauses or closes.
 */
#include "features/crow/crow_brain.h"

#include <algorithm>
#include <cmath>

#include "core/game_session.h"
#include "core/setting.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_landing.h"
#include "features/crow/crow_spot.h"
#include "features/crow/crow_station_acts.h"
#include "features/crow/crow_tend.h"
#include "features/crow/crow_why.h"
#include "features/crow/neighbours.h"
#include "features/crow_anim/crow_animator.h"
#include "platform/base/frame_step.h"
#include "platform/device/arguments.h"
#include "platform/space/space_node.h"
#include "room/camera_rig.h"
#include "sky/sky_clock.h"
#include "ui/dev_tools.h"

namespace {

constexpr Setting<bool> CALM_LIFE{"crow", "calm_life", true};
// Metres from a spot within which the crow has arrived there, stays there, and is saved as resting
// there.
constexpr float AT_SPOT_M = 0.02f, STAY_M = 0.03f, SAVE_M = 0.04f;
constexpr float WAIT_S = 3.0f;      // after the user, and until an arrival decides
constexpr double COMPANY_S = 75.0;  // it stays with somebody who has sat down beside it

// fits_in() alternates between these and the small things. A nap counts as a small thing, and so
// does an empty name, so calm life begins with a rest.
bool rests(std::string_view activity) {
    return activity == "idle" || activity == "sit";
}

}  // namespace

void CrowBrain::bind(CrowBehavior& actor, CrowSpotRegistry& spots) {
    actor_ = &actor;
    spots_ = &spots;
    enabled = !arguments().has("--qa");
    calm = CALM_LIFE.get();
    left = random_time(actor.config.first_action_delay);
    awake_until_ = actor.config.awake_s / 4.0f;  // whoever comes at night still meets it
    actor.locomotion->arrived.connect(this, [this](Vec3) { arrived(); });
    make<CrowTend>("CrowTend").bind(actor, *this);
    add_page();
}

void CrowBrain::add_page() {
    DevTools::register_page(
        this, "乌鸦日常",
        [this](Column& page) {
            auto& toggle = page.make<Button>(
                "Calm",
                "安静的日常（多半在一处久待，两次久待之间原地做两三件小事，被打断后接着待）");
            toggle.set_toggle(true);
            toggle.set_on(calm);
            toggle.toggled.connect(this, [this](bool on) { set_calm(on); });
            page.make<CrowWhy>("Why", *actor_);
        },
        120);
}

// The mode lives in three places that must agree: here, in the long stays if there are any, and in
// the setting that bind() reads.
void CrowBrain::set_calm(bool on) {
    calm = on;
    if (LongStays* stays = tend())
        stays->set_calm(on);
    CALM_LIFE.set(on);
}

LongStays* CrowBrain::tend() const {
    return find<LongStays>("CrowTend");
}

const std::vector<CrowLifeSettings::Weight>& CrowBrain::weights() const {
    return calm ? actor_->config.calm_weights : actor_->config.weights;
}

CrowLifeSettings::Range CrowBrain::idle_duration() const {
    return calm ? actor_->config.calm_idle_duration : actor_->config.idle_duration;
}

void CrowBrain::keep_company() {
    // A new visit moves the end and does not add to it: called at 100 s it gives 175, called again
    // at 130 s it gives 205.
    company_until_ = elapsed + COMPANY_S;
}

// Not for ever: then they go along to where it has something to do.
bool CrowBrain::in_company() const {
    // This holds choose_activity() back from long stays and habits only; the weighted choice still
    // runs.
    const CameraRig* rig = actor_->rig();
    return met_lately() && rig && rig->mode == CameraRig::Mode::FOLLOW;
}

void CrowBrain::notice_user() {
    keep_company();
    awake_until_ = elapsed + actor_->config.awake_s;
    // A touch may lengthen the wait but not shorten it: 0.5 s becomes 3 s, 60 s stays 60 s.
    left = std::max(left, WAIT_S);
    // A sleeping crow must keep "nap", for process() counts down to its waking only under that
    // name. Once cleared, the activity does not reach `last_activity`, so the turn between rests
    // and small things stays as it was.
    if (!actor_->is_moving() && !actor_->is_sleeping() && !actor_->is_waking())
        activity.clear();
}

void CrowBrain::process(double dt) {
    if (!actor_)
        return;
    // Stays are tracked even while the brain is off, so this comes before the check of `enabled`.
    track_stay(dt);
    if (!enabled)
        return;
    const float step = frame_step(dt);
    elapsed += step;
    // Comes before the question for GO, because a nap has its own condition, WAKE, and must count
    // down under it.
    if (activity == "nap" && nap(step))
        return;
    // While somebody else has the crow `left` does not run, and the wait goes on afterwards where
    // it stopped.
    if (!actor_->free_for(CrowWish::GO))
        return;
    if ((left -= step) > 0.0f)
        return;
    if (LongStays* stays = tend();
        stays && stays->resumable() && actor_->activity_allowed("tend")) {
        // Cleared again if the stay does not start; the code below then finds no activity to end
        // and can choose another in this same frame.
        activity = "tend";
        if (stays->start()) {
            left = 1.0f;
            return;
        }
        activity.clear();
    }
    const std::string& clip = actor_->animator->current();
    // Sitting ends in steps. When "sit" runs out the crow is told to get up and asked again every
    // 0.6 s; once none of these clips is current, the next branch ends "sit", and after a gap
    // something new is chosen.
    if (clip == "sit_down" || clip == "sit_idle" || clip == "stand_up") {
        actor_->prepare_for_dialogue();  // gets up
        left = 0.6f;
    } else if (!activity.empty()) {
        // The emptied name is what sends the next run-out of `left` to choose_activity(), so a gap
        // lies between two activities.
        last_activity = std::exchange(activity, "");
        actor_->idle();
        left = random_time(actor_->config.action_gap);
    } else {
        choose_activity();
    }
}

// Whoever has the crow meanwhile may let it sleep. True while it does.
bool CrowBrain::nap(float dt) {
    if (actor_->is_sleeping()) {
        // The order of the two conditions matters: while it may not be woken the countdown stands
        // still. Afterwards `left` stays at or below zero, so wake() is repeated until it no
        // longer sleeps.
        if (actor_->free_for(CrowWish::WAKE) && (left -= dt) <= 0.0f)
            actor_->wake();
        return true;
    }
    if (!actor_->is_waking()) {  // woken: the rest of the nap is no reason to stand about
        last_activity = std::exchange(activity, "");
        left = random_time(actor_->config.action_gap);
    }
    return false;
}

// Choosing.

float CrowBrain::score(const CrowLifeSettings::Weight& option, bool quiet_time) {
    // A weight of 10 draws 8 to 12 by day. In the evening or at night that becomes 16 to 24 for a
    // quiet activity and 5.6 to 8.4 for another.
    const float drawn = option.weight * random_.range(0.8f, 1.2f);
    if (!quiet_time)
        return drawn;
    const bool quiet = option.activity == "idle" || option.activity == "sit" ||
                       option.activity == "preen" || option.activity == "nap";
    return drawn * (quiet ? 2.0f : 0.7f);
}

DayPhase CrowBrain::time_of_day() const {
    const auto* sky = actor_->world().find<SkyClock>("SkyClock");
    // A room without a sky counts as day, so the crow has no night there.
    return sky ? sky->state().time : DayPhase::DAY;
}

bool CrowBrain::settled() const {
    // A long stay counts for as long as it lasts; otherwise the time drawn in arrived() does.
    return calm && (activity == "tend" || elapsed < settled_until_);
}

bool CrowBrain::fits_in(const std::string& id) const {
    if (!calm)
        return true;
    if (id == "wander" || id == "visit")
        return !settled();
    // After "preen" only "idle" and "sit" fit, and after either of those only something else.
    return rests(id) != rests(last_activity);
}

// At night it sleeps, and without long stays it still has its places for the hour.
bool CrowBrain::follow_habit() {
    if (!calm)
        return false;
    if (time_of_day() == DayPhase::NIGHT && elapsed >= awake_until_ &&
        !StationActs::sits_up(actor_->world())) {
        // A long stay in the nest comes first; the nap on the spot is for when that cannot start.
        if (LongStays* stays = tend(); stays && stays->start("nest")) {
            activity = "tend";
            left = 1.0f;
            return true;
        }
        if (start_activity("nap")) {  // where it is, without a bed
            // Must follow start_activity(), which has just set `left` to the length of an ordinary
            // nap.
            left = random_time(actor_->config.night_duration);
            return true;
        }
    }
    // start_activity() moves the crow, so it is asked last, when there are no long stays and the
    // last stay is over. If no way leads anywhere it fails, and the weighted choice follows.
    return !tend() && !settled() && start_activity("visit") && !activity.empty() &&
           activity != "idle";
}

void CrowBrain::choose_activity() {
    LongStays* stays = tend();
    // Tried in order: a long stay, the habits of the hour, sitting here in place of the long stay,
    // and last the weighted draw. Each step is reached only if those before it did not start.
    const bool due =
        stays && !in_company() && actor_->activity_allowed("tend") && stays->wants_suggested();
    if (due && start_activity("tend"))
        return;
    if (!in_company() && follow_habit())
        return;
    if (calm && due && last_activity != "sit" && start_activity("sit")) {
        left =
            random_time(actor_->config.stay_duration);  // no place has room for it: it stays here
        return;
    }
    const DayPhase time = time_of_day();
    const bool quiet_time = time == DayPhase::NIGHT || time == DayPhase::EVENING;

    struct Option {
        std::string id;
        float score;
    };
    std::vector<Option> options;
    for (const CrowLifeSettings::Weight& option : weights()) {
        const std::string& id = option.activity;
        const auto cooldown = cooldowns.find(id);
        // A weight of zero or less switches an option off. "idle" may follow itself here, but in
        // calm life fits_in() refuses that as well.
        if (option.weight <= 0.0f || !actor_->activity_allowed(id) || !fits_in(id) ||
            (id == last_activity && id != "idle") ||
            (cooldown != cooldowns.end() && cooldown->second > elapsed))
            continue;
        options.push_back({id, score(option, quiet_time)});
    }
    // Only the three best stay in the draw: of scores 12, 9, 5 and 3 the last has no chance. With
    // nothing left the crow idles.
    std::ranges::stable_sort(options, std::greater{}, &Option::score);
    if (options.size() > 3)
        options.resize(3);
    start_activity(options.empty() ? "idle" : random_.pick(options, &Option::score).id);
}

bool CrowBrain::start_activity(std::string_view wanted) {
    // prepare_for_dialogue() comes last because it wakes the crow and gets it up, which must not
    // happen for something refused anyway. It may need several calls; until then this function
    // sets neither `activity` nor `left`, so process() can try again.
    if (!actor_->activity_allowed(wanted) || !actor_->ambient_allowed() || actor_->is_moving() ||
        !actor_->prepare_for_dialogue())
        return false;
    const std::string id(wanted);
    activity = id;
    // In calm life it may always rest again, and its small things take turns.
    const CrowLifeSettings& rhythm = actor_->config;
    // Counted from the start of the activity, not its end. With 0 the entry equals the present
    // time, and choose_activity() bars only entries later than that.
    cooldowns[id] = elapsed + (!calm       ? rhythm.activity_cooldown
                               : rests(id) ? 0.0f
                                           : rhythm.calm_cooldown);
    LongStays* stays = tend();
    // The long stays are told of each small thing begun between them; in calm life a rest is not
    // one.
    if (stays && id != "tend" && !(calm && rests(id)))
        stays->did_small();

    CrowAnimator& body = *actor_->animator;
    // A clip of 4 s with a gap drawn as 6 s gives 10 s until process() ends the activity.
    const auto play_out = [&](bool with_gap) {
        body.play(id);
        left = actor_->locomotion->seconds(id) +
               (with_gap ? random_time(actor_->config.action_gap) : 0.0f);
    };
    if (id == "wander" || id == "visit")
        return go_somewhere(id == "visit");
    if (id == "tend") {
        const bool started = stays && stays->start();
        if (!started)
            activity.clear();
        left = started ? 1.0f : WAIT_S;
        return started;
    }
    if (id == "sit") {
        body.play("sit_down");
        left = random_time(idle_duration());
        return true;
    }
    if (id == "sorting") {
        body.set_breathing(true);
        play_out(false);
        return true;
    }
    if (id == "nap") {
        left = random_time(actor_->config.nap_duration);
        // Replaces the general cooldown set above with the nap's own.
        cooldowns[id] = elapsed + actor_->config.nap_gap;
        return actor_->request_sleep();
    }
    // Asked only after the names handled above, so a clip of the same name cannot take their
    // place.
    if (actor_->has_clip(id)) {  // a small thing that is just this clip
        // From its right some show a ball of feathers: then it turns round first.
        const bool hides = body.manifest.clip(id)->one_sided && !actor_->shows_left_side();
        if (const auto turn = hides ? actor_->turn_left_side() : nullptr) {
            left = WAIT_S;
            turn->finished.connect(this, [this, id] {
                // During the turn a touch may have cleared the activity or a feature may have
                // claimed the crow; the clip must not start then.
                if (activity != id || !actor_->ambient_allowed())
                    return;
                actor_->animator->play(id);
                left = actor_->locomotion->seconds(id) + random_time(actor_->config.action_gap);
            });
            return true;
        }
        play_out(true);
        return true;
    }
    const CameraRig* rig = actor_->rig();
    if (id == "stare" && (!rig || rig->mode != CameraRig::Mode::FOLLOW)) {
        actor_->face_viewer(actor_->viewer());
        body.tilt_head(random_.range(-16.0f, 16.0f), 2.0f);
        left = random_.range(3.0f, 8.0f);
        return true;
    }
    // Also reached by "stare" while the camera follows, and by a name without a clip. It counts as
    // started, but under the name "idle".
    activity = "idle";
    actor_->idle();
    left = random_time(idle_duration());
    return true;
}

// Going places.

std::vector<CrowSpot*> CrowBrain::places_to_go(bool far) const {
    const CrowSpot* here = spots_->get_spot(current_spot);
    CrowSpotRegistry::Filter filter{"", ""};
    // A near walk keeps to the surface of the present spot; if that spot is unknown, all surfaces
    // are open.
    if (!far && here)
        filter.surface = here->surface;
    std::vector<CrowSpot*> places = spots_->spots(filter);
    std::erase_if(places, [&](const CrowSpot* spot) {
        const auto cooldown = spot_cooldowns_.find(spot->spot_id);
        return spot->spot_id == current_spot ||
               (cooldown != spot_cooldowns_.end() && cooldown->second > elapsed);
    });
    return places;
}

bool CrowBrain::go_somewhere(bool far) {
    std::vector<CrowSpot*> places = places_to_go(far);
    const std::string_view time = name_of(time_of_day());
    std::vector<std::pair<float, CrowSpot*>> wishes;
    // Liking shifts the odds without deciding: likings 3 and 1 with draws 0.2 and 0.9 give 0.6 and
    // 0.9, and the less liked place comes first.
    for (CrowSpot* spot : places)
        wishes.emplace_back(actor_->config.liking(time, spot->spot_id) * random_.unit(), spot);
    std::ranges::sort(wishes, std::greater{}, &std::pair<float, CrowSpot*>::first);
    // Writes the ranking back into `places`, which has exactly one entry for each wish. The search
    // below then stops at the best-ranked place that has a way.
    std::ranges::transform(wishes, places.begin(), &std::pair<float, CrowSpot*>::second);
    // By itself it only goes where a way leads round the furniture.
    const auto reachable = std::ranges::find_if(places, [&](const CrowSpot* spot) {
        return actor_->locomotion->choose_kind(actor_->position(), spot->global_position(),
                                               false) != CrowLocomotion::Kind::NONE;
    });
    // Holds for each outcome below: a failed try is not repeated at once, and a walk has time
    // until arrived() sets a new wait.
    left = WAIT_S;
    if (reachable == places.end()) {
        activity = "idle";
        return false;
    }
    const CrowSpot& goal = **reachable;
    if (!spots_->reserve(goal.spot_id, this))
        return false;
    // Set before move_to(), since arrived() reads it to know which reservation to settle.
    destination_spot_ = goal.spot_id;
    CrowLocomotion::Kind preferred = CrowLocomotion::Kind::NONE;
    // A near walk prefers a hop in 20% of cases, walking in 32% (0.4 of the other 80%) and nothing
    // in 48%; a far one prefers walking in 40%.
    if (!far && random_.chance(0.2f))
        preferred = CrowLocomotion::Kind::HOP;
    else if (random_.chance(0.4f))
        preferred = CrowLocomotion::Kind::WALK;
    actor_->move_to(goal.global_position(), preferred);
    return true;
}

CrowSpot* CrowBrain::spot_within(float metres) const {
    const std::vector<CrowSpot*> all = spots_->spots();
    const auto found = std::ranges::find_if(all, [&](const CrowSpot* spot) {
        return distance(spot->global_position(), actor_->position()) <= metres;
    });
    return found == all.end() ? nullptr : *found;
}

void CrowBrain::arrived() {
    // Runs for each arrival that the locomotion reports; without a destination of the brain's own
    // only the spot, the waits and the save are brought up to date.
    settled_until_ = elapsed + random_time(actor_->config.stay_duration);
    if (!destination_spot_.empty()) {
        const std::string goal = std::exchange(destination_spot_, "");
        const CrowSpot* spot = spots_->get_spot(goal);
        if (spot && distance(spot->global_position(), actor_->position()) <= AT_SPOT_M) {
            // The spot it came from gets the cooldown, so it does not go straight back.
            spot_cooldowns_[current_spot] = elapsed + actor_->config.visit_cooldown;
            if (current_spot != goal)
                spots_->release(current_spot);
            current_spot = goal;
        } else {
            // It ended somewhere else, so the reserved spot is given back.
            spots_->release(goal);
        }
    }
    // Away from all spots `current_spot` keeps its old name.
    if (const CrowSpot* spot = spot_within(AT_SPOT_M))
        current_spot = spot->spot_id;
    left = random_time(actor_->config.action_gap);
    save_resting_pose();
}

// Staying.

std::string CrowBrain::thing_near() const {
    // Height is left out: a thing 0.3 m to the side and 0.5 m higher is 0.58 m away, yet counts as
    // near.
    const auto flat_way = [&](const CrowBehavior::Thing& thing) {
        return distance(thing.at.xz(), actor_->position().xz());
    };
    const std::vector<CrowBehavior::Thing> things = actor_->things_within(1.0f);
    const auto nearest = std::ranges::min_element(things, {}, flat_way);
    return nearest != things.end() && flat_way(*nearest) <= NEAR_M ? nearest->id : "";
}

void CrowBrain::track_stay(double dt) {
    if (actor_->is_moving()) {
        // The exchange makes the end of a stay known once, not in each frame of the move.
        if (std::exchange(staying_, false))
            stay_ended.emit(Stay(stay_));
        return;
    }
    if (staying_) {
        stay_.seconds += static_cast<float>(dt);
        return;
    }
    staying_ = true;
    const CrowSpot* spot = spot_within(STAY_M);
    // The place is fixed when the stay begins; the fields not named here start again at zero and
    // false.
    stay_ = {spot ? spot->spot_id : "", spot ? spot->object_id : "", thing_near()};
    stay_started.emit(Stay(stay_));
}

CrowBrain::Stay CrowBrain::stay_info() const {
    if (staying_)
        return stay_;
    Stay none;
    none.moving = actor_->is_moving();
    return none;
}

// Where it rests, from one day to the next.

bool CrowBrain::save_resting_pose(bool force) {
    GameSession* session = actor_->session();
    // Nothing is kept before the player has met the crow, nor in the middle of a move. `force`
    // skips only the interval between saves.
    if (!session || !session->view("events").find("met") || actor_->is_moving() ||
        (!force && elapsed - last_save_ < actor_->config.save_interval_s))
        return false;
    const std::vector<CrowSpot*> all = spots_->spots();
    const auto away = [&](const CrowSpot* s) {
        return distance(s->global_position(), actor_->position());
    };
    const auto nearest = std::ranges::min_element(all, {}, away);
    if (nearest == all.end())
        return false;
    const LongStays* stays = tend();
    const std::string station = stays ? stays->stays_at() : "";
    const bool on_spot = away(*nearest) <= SAVE_M;
    if (!on_spot && station.empty())
        return false;
    // At a station away from all spots the first spot is written, so that restore_resting_pose()
    // has one to find; the station then leads go_on_with_day() to the real place.
    const CrowSpot& spot = on_spot ? **nearest : *all.front();
    Json state = Json::object({{"spot_id", spot.spot_id},
                               {"yaw", actor_->anchor->rotation().y},
                               {"saved_at", session->clock.now_unix()}});
    if (!station.empty())
        state.set("station", station);
    // This spot has to be registered anew at restoring, which needs the surface and the point on
    // it.
    if (spot.spot_id == CrowLanding::ID && !spot.surface_id.empty()) {
        state.set("surface_id", spot.surface_id);
        state.set("uv", Json::array({spot.uv.x, spot.uv.y}));
    }
    // The whole section is taken and one key replaced, so the other metadata survives the commit.
    Json metadata = session->section("metadata");
    metadata.set("crow_state", state);
    if (!session->commit_sections({{"metadata", metadata}}))
        return false;
    // Only after a successful commit, so a failed one does not use up the interval.
    last_save_ = elapsed;
    return true;
}

bool CrowBrain::restore_resting_pose() {
    const GameSession* session = actor_->session();
    if (!session || !session->view("events").find("met"))
        return false;
    const Json state = session->view("metadata")["crow_state"];
    const std::string& id = state["spot_id"].to_text();
    const Json& yaw = state["yaw"];
    if (id.empty() || !yaw.is_number() || !std::isfinite(yaw.to_real()))
        return false;
    // The landing must be registered before get_spot() below can find it.
    if (id == CrowLanding::ID) {
        const CrowLanding landing = CrowLanding::saved(actor_->world(), *actor_, state);
        if (!landing.valid)
            return false;
        CrowLanding::register_spot(actor_->world(), *actor_, landing);
    }
    const CrowSpot* spot = spots_->get_spot(id);
    if (!spot || !spot->visible_in_tree())
        return false;
    actor_->locomotion->restore_pose(spot->global_position(), yaw.to_float());
    current_spot = id;
    return true;
}

// Where the player has put it, or left it a moment ago, the crow still is. Otherwise its day has
// gone on meanwhile.
void CrowBrain::go_on_with_day() {
    const GameSession* session = actor_->session();
    const Json state = session ? session->view("metadata")["crow_state"] : Json();
    LongStays* stays = tend();
    if (!stays || !enabled || !actor_->met() || state["spot_id"].to_text() == CrowLanding::ID ||
        !state["saved_at"].is_number())
        return;
    // A clock that was set back gives a negative time, which counts as a short absence.
    const double away_s =
        static_cast<double>(session->clock.now_unix()) - state["saved_at"].to_real();
    const std::string& station = state["station"].to_text();
    // After a long absence no station is named; after a short one it returns to the saved station,
    // or stays at its spot if none was saved.
    if (away_s > actor_->config.lives_on_s)
        stays->find_at("");
    else if (!station.empty())
        stays->find_at(station);
}

void CrowBrain::notice(Notice what) {
    // Forced, because the interval could otherwise swallow the last chance to save.
    if (actor_ && (what == Notice::paused || what == Notice::close_request))
        save_resting_pose(true);
}
