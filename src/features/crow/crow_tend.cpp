/*
 * Carries the crow through one stay at a time, from the walk to a place until it gets up again.
 * start() picks a place and walks the crow there, while find_at() sets it down in the middle of a
 * stay; both go through take_place(). From then on process() advances the phase each frame:
 * TRAVEL, then TURN or SUMMON, then STEP, where run_step() plays the loop until the time or the
 * step count runs out. finish() ends a stay with an exit clip, stop() drops it at once, and
 * pause() keeps its state for resume(). A stay goes on only while the brain's activity is "tend",
 * which find_in() sets itself and start() leaves to its caller. station_ points into stations_, so
 * that list must not change during a stay.
 */
#include "features/crow/crow_tend.h"

#include <algorithm>
#include <cmath>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_station_marks.h"
#include "features/crow_anim/crow_animator.h"
#include "features/room_set/open_book.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "room/camera_rig.h"

namespace {

using Kind = CrowStation::Kind;

constexpr float EARLY_BED = 0.15f;  // chance that one who sits up has gone already
// Skipped steps count too, so a short stay runs at most 3 steps of up to 7 s each, about 21 s.
constexpr int MAX_STEPS = 3;        // of a short stay
constexpr float MAX_STEP_S = 7.0f;
constexpr int SMALL_AFTER_HOUR = 5;  // things beside whom it has worked with: about a minute
constexpr float SUGGEST_S = 8.0f;
constexpr float ARRIVED_M = 0.06f;
// Time limits for the book: how long SUMMON waits for pages, and UNSUMMON for the book to be gone.
constexpr float PAGES_S = 20.0f, LEAVE_S = 12.0f;
constexpr std::size_t VISITS = 30;
constexpr const char* FROM_ITS_BACK = "beanbag_back_out";

// Stations taken over from the "study" and "relax" lists. One that has needs is left out even if
// it is named here.
constexpr std::string_view TEND[]{"study.book",       "study.write",   "study.sort",  "study.sip",
                                  "study.fetch_book", "study.clock",   "relax.plant", "relax.tea",
                                  "relax.sunbathe",   "relax.beanbag", "relax.sill"};
// Clips that leave_seat() ends with an exit clip. The beanbag's are missing because it tests for
// them first.
constexpr std::string_view SEATED[]{"sit_", "sill_", "sunbathe", "rain_watch", "snow_watch"};

bool seated_clip(std::string_view clip) {
    return std::ranges::any_of(SEATED, [&](auto begin) { return clip.starts_with(begin); });
}

// Built in code, not loaded from a list. In calm life it is a long stay; otherwise options()
// offers it only when asked for by name.
CrowStation lamp_station() {
    CrowStation lamp;
    lamp.id = "rest.lamp";
    lamp.props = {"lamp"};
    lamp.exit = {"stand_up"};
    lamp.loop = {
        {.clips = {"sit_down", "idle_still"}, .look = "look", .once = true},
        {.clips = {"sit_idle", "idle_still"}, .seconds = {25.0f, 50.0f}, .look = "look"},
        {.clips = {"sit_idle"}, .seconds = {6.0f, 12.0f}, .look = "viewer", .chance = 0.4f},
        {.clips = {"fluff_sit"}, .chance = 0.3f},
        {.clips = {"curl_up"}, .seconds = {60.0f, 110.0f}, .chance = 0.25f}};
    return lamp;
}

}  // namespace

void CrowTend::bind(CrowBehavior& actor, CrowBrain& brain) {
    actor_ = &actor;
    brain_ = &brain;
    calm = brain.calm;
    mark_stations(actor.world());
    for (const char* mode : {"study", "relax"}) {
        for (CrowStation& station : CrowStations::load(mode).stations) {
            if (std::ranges::count(TEND, station.id) > 0 && station.needs.empty())
                stations_.push_back(std::move(station));
        }
    }
    stations_.push_back(lamp_station());
    acts_ = &make<StationActs>("Acts");
    acts_->bind(actor);
    acts_->book().on_pages.connect(this, [this](OpenBook& book) {
        // The pages may come after the stay has been stopped; then they must not start a step.
        if (phase != Phase::SUMMON)
            return;
        // The place to stand is known only once the book is there. The look point lies 0.3 m ahead
        // of it, so that face_of() has a direction to work with.
        spot_.stand = acts_->book().stand;
        spot_.look = spot_.contact = spot_.stand + book.seat_facing() * 0.3f;
        spot_.prop = &book;
        arrive();
    });
    // Second half of finish(), which sends the book away first and gets no further until this
    // signal or LEAVE_S.
    acts_->book().left.connect(this, [this] {
        if (phase == Phase::UNSUMMON)
            finish(true);
    });
    // Where it stays anyway, there may be something to do.
    brain.stay_started.connect(this, [this](const CrowBrain::Stay& stay) {
        if (active())
            return;
        for (const CrowStation& station : stations_) {
            const auto near = [&](const std::string& thing) {
                return !thing.empty() && std::ranges::count(station.props, thing) > 0;
            };
            // The first match wins. It is only suggested: start() still drops it if options() does
            // not offer the place.
            if ((near(stay.near_object) || near(stay.object_id)) &&
                !used_within(station.id, STATION_COOLDOWN_S)) {
                suggest(station.id, SUGGEST_S);
                return;
            }
        }
    });
}

bool CrowTend::start(std::string_view wished) {
    // An interrupted stay comes before any wish. If it cannot be resumed, this call starts nothing
    // else.
    if (phase == Phase::PAUSED || (!active() && cushion_cut_))
        return resume();
    if (active() || actor_->is_moving() || !actor_->ambient_allowed())
        return false;
    if (wished == NEST)
        return go_to_bed();
    // A crow that was got out of bed in the dark goes back there or nowhere. The next test is
    // milder: if bed fails, it goes on to the other places.
    if (wished.empty() && back_to_bed_ && dark())
        return bedtime() && go_to_bed();
    if (wished.empty() && bedtime() && go_to_bed())
        return true;

    std::vector<Offer> all = options(wished);
    if (all.empty())
        return false;
    // The random choice stands unless the wish is among the offers, so a wish that is cooling down
    // is quietly replaced.
    Offer* chosen = &pick(all);
    // A copy, because suggested_ is cleared below. A suggestion is used up by this start even if
    // something else was wished for.
    std::string wish(wished);
    if (wish.empty() && clock < suggested_until_)
        wish = suggested_;
    suggested_.clear();
    for (Offer& offer : all) {
        if (offer.id() == wish)
            chosen = &offer;
    }
    if (!chosen->station)
        return go_rest();

    // Must come before the legs are worked out, since they lead to the spot_ that it sets.
    take_place(*chosen->station, std::move(chosen->spot));
    legs_ = StationResolver(actor_->world(), *actor_).legs(actor_->position(), spot_.stand);
    enter(Phase::TRAVEL);
    return true;
}

void CrowTend::take_place(const CrowStation& station, StationSpot spot) {
    station_ = &station;
    station_id = station.id;
    spot_ = std::move(spot);
    // For a short stay the cooldown runs from setting out; finish() sets it again at the end of a
    // long one.
    used_at_[station_id] = clock;
    // Set for long stays too: if calm is switched off at the lamp, its row is gone and step()
    // counts steps instead.
    steps_left_ = MAX_STEPS;
    step_ = 0;
    stay_left_s_ = 0.0f;
    napping_ = resumed_ = false;
    if (const LongStay* row = long_stay(station_id)) {
        stay_left_s_ = draw_stay(station_id, row->stay_s);
        // No nap within three hours of the last one in calm life, nor in the dark, when bed is the
        // place for it.
        napping_ = row->nap_chance > 0.0f && !rested() && !(calm && dark()) &&
                   random_.chance(afternoon() ? row->nap_chance_pm : row->nap_chance);
        if (napping_) {
            napped_at_ = clock;
            // A drawn stay of 400 s becomes 600 s with a nap.
            stay_left_s_ *= 1.5f;
        }
    }
}

// From one visit of the player to the next.

std::string CrowTend::stays_at() const {
    // Gives an id that find_at() accepts. It is empty for short stays, in lively mode and while
    // the crow is still on its way.
    if (bedded_)
        return std::string(NEST);
    const bool there = phase == Phase::STEP || (phase == Phase::PAUSED && resumable());
    return calm && there && long_stay(station_id) ? station_id : "";
}

// Puts the crow in place without a walk. An empty id means that it may be anywhere; a named place
// has to be a long stay with a weight above zero, but its cooldown is not asked.
bool CrowTend::find_at(const std::string& id) {
    if (active() || !calm)
        return false;
    if (id == NEST)
        return find_in_bed();
    if (id.empty()) {
        const GameSession* session = actor_->session();  // by now it has been somewhere else
        // The place where it was last seen counts as its last long stay, so weight_of() makes it
        // less likely now.
        last_long_ = session ? session->view("metadata")["crow_state"]["station"].to_text() : "";
        const bool night = StationActs::sky(actor_->world()).time == "night";
        const float in_bed = StationActs::sits_up(actor_->world()) ? EARLY_BED : NIGHT_BED;
        if (night && random_.chance(in_bed) && find_in_bed())
            return true;
        std::vector<Offer> all = options();
        if (all.empty())
            return false;
        Offer& chosen = pick(all);
        if (chosen.station)
            return find_in(*chosen.station, std::move(chosen.spot));
        // The nest is there: options() offers the cushion only if there is one.
        actor_->nest->found_there();
        rest_on_cushion(draw_stay(CUSHION, CUSHION_S), 0.0f);
        return true;
    }
    const auto station = std::ranges::find(stations_, id, &CrowStation::id);
    if (station == stations_.end() || !long_stay(id) || weight_of(id) <= 0.0f)
        return false;
    StationSpot spot = StationResolver(actor_->world(), *actor_).resolve(*station);
    return spot.valid && find_in(*station, std::move(spot));
}

bool CrowTend::find_in(const CrowStation& station, StationSpot spot) {
    take_place(station, std::move(spot));
    // Part of the stay is already over: 600 s drawn leaves between 240 and 600 s.
    stay_left_s_ *= random_.range(0.4f, 1.0f);
    const Vec3 faces = StationResolver::face_of(spot_) - spot_.stand;
    actor_->locomotion->restore_pose(spot_.stand, std::atan2(faces.x, faces.z));
    // No brain has started this stay, and without the activity the next process() would end it.
    brain_->activity = "tend";
    if (spot_.kind == Kind::SUMMON) {  // it opens its book
        // With no legs to walk, travel() goes straight on to SUMMON.
        enter(Phase::TRAVEL);
        return true;
    }
    enter(Phase::STEP);
    // Settling in is run through within this call, so that the player finds the crow in a timed
    // step and not sitting down.
    const CrowStation::Loop& steps = loop();  // it has sat down long ago, or fallen asleep
    while (step_ < static_cast<int>(steps.size()) && !(left_s_ > 0.0f && steps[step_ - 1].timed()))
        run_step();
    return true;
}

// The stay.

void CrowTend::enter(Phase next) {
    phase = next;
    // PAGES_S and LEAVE_S count from here, so a phase has to be changed through enter().
    phase_s_ = 0.0f;
}

void CrowTend::process(double frame_s) {
    if (!actor_)
        return;
    const float dt = frame_step(frame_s);
    clock += dt;
    // These and the book run without a stay as well, hence before the active() test.
    watch_bed();
    watch_cushion();
    acts_->book().tick(dt, spot_.valid ? spot_.stand : Vec3::none());
    // Held at this value as long as the companion mode lasts; the countdown by did_small() begins
    // after it.
    if (!actor_->companion_mode.empty())
        small_left_ = SMALL_AFTER_HOUR;
    if (!active())
        return;
    phase_s_ += dt;
    // Bed and pause come before the test for interruptions, which would otherwise stop them.
    if (phase == Phase::NEST) {
        nest_step();
    } else if (phase == Phase::PAUSED) {
        wait_for_return();
    } else if (!actor_->ambient_allowed() || brain_->activity != "tend") {
        // Only a calm long stay that has begun is worth coming back to; the others are dropped.
        if (calm && phase == Phase::STEP && long_stay(station_id)) {
            pause();
            return;
        }
        if (calm && phase == Phase::TRAVEL)
            used_at_.erase(station_id);  // it never got there
        stop();
    } else {
        // Keeps the brain's own countdown from running out and starting something else during the
        // stay.
        brain_->left = std::max(brain_->left, HOLD_BRAIN_S);
        go_on(dt);
    }
}

void CrowTend::go_on(float dt) {
    switch (phase) {
        case Phase::TRAVEL:
            travel();
            return;
        case Phase::TURN:
            if (!actor_->is_moving())
                arrive();
            return;
        case Phase::SUMMON:
            if (phase_s_ > PAGES_S)
                finish(false);
            return;
        case Phase::UNSUMMON:
            if (phase_s_ > LEAVE_S) {
                // finish() would otherwise leave a book that does not go away by itself standing
                // open.
                acts_->book().stop_now();
                finish(true);
            }
            return;
        case Phase::STEP:
            step(dt);
            return;
        default:
            return;
    }
}

// Gives out one leg each time the crow stands still. If it is more than 6 cm off after the last
// leg, the stay ends without counting as done.
void CrowTend::travel() {
    if (actor_->is_moving())
        return;
    if (!legs_.empty()) {
        actor_->move_to(legs_.front());
        legs_.erase(legs_.begin());
    } else if (distance(actor_->position(), spot_.stand) > ARRIVED_M) {
        finish(false);
    } else if (spot_.kind == Kind::SUMMON && !acts_->book().book()) {
        enter(Phase::SUMMON);
        acts_->book().begin(spot_.book, acts_->player());
    } else {
        enter(Phase::TURN);
        actor_->face_body(StationResolver::face_of(spot_));
    }
}

void CrowTend::arrive() {
    enter(Phase::STEP);
    stirred_at_ = clock;
    left_s_ = 0.0f;
    step_ = 0;
    // After an interruption it is still the same visit: the time left goes on, and neither the
    // list nor the signal hears of it again.
    if (std::exchange(resumed_, false))
        return;
    note_visit(station_id, spot_.prop_id);
    brain_->save_resting_pose();
    tended.emit(station_id, spot_.prop_id);
}

void CrowTend::note_visit(std::string_view station, std::string_view prop) {
    visits.push_back({std::round(clock * 10.0) / 10.0, std::string(station), std::string(prop)});
    if (visits.size() > VISITS)
        visits.erase(visits.begin());
}

void CrowTend::step(float dt) {
    // Somebody moves the crow, so the stay is over. With its book open it may move, and the clocks
    // stand still meanwhile.
    if (actor_->is_moving()) {
        if (!acts_->book().book())
            finish(false);
        return;
    }
    left_s_ -= dt;
    stay_left_s_ -= dt;
    // A stay ends only between steps. If 5 s are left when a 50 s step begins, the crow stays the
    // full 50 s.
    if (left_s_ > 0.0f)
        return;
    const bool stays_long = long_stay(station_id) != nullptr;
    if (stays_long ? stay_left_s_ <= 0.0f : steps_left_-- <= 0)
        finish(true);
    else
        run_step();
}

// Asked anew for each step, so a change of sky can change the loop in the middle of a stay. The
// row's loop, or its nap, goes before the station's.
const CrowStation::Loop& CrowTend::loop() const {
    if (const LongStay* row = long_stay(station_id)) {
        if (const CrowStation::Loop& own = napping_ ? row->nap : row->loop; !own.empty())
            return own;
    }
    return station_->loop_in(StationActs::sky(actor_->world()));
}

// A crow that sits for half an hour is no picture.
bool CrowTend::stirs() {
    constexpr double STILL_S = 50.0;
    if (clock - stirred_at_ < STILL_S)
        return false;
    left_s_ = actor_->stir(random_);
    // Set even if nothing came of it, so the next try is another 50 s away.
    stirred_at_ = clock;
    return left_s_ > 0.0f;
}

void CrowTend::run_step() {
    const CrowStation::Loop& steps = loop();
    const int count = static_cast<int>(steps.size());
    const bool stays_long = long_stay(station_id) != nullptr;
    left_s_ = 0.0f;
    if (count == 0 || (!stays_long && step_ >= count)) {
        // Both counters go to zero, so whichever one step() looks at ends the stay on its next
        // turn.
        steps_left_ = 0;
        stay_left_s_ = 0.0f;
        return;
    }
    // A long stay goes round and round, and the remainder also holds if the loop has become
    // shorter.
    const CrowStation::Step& now = steps[step_ % count];
    if (stays_long && now.timed() && stirs())  // an act of the loop's own is enough
        return;
    // Counted on even if the step is then skipped, or the crow would be stuck at it. With three
    // steps, 0 to 2 are the first round and 3 is the first step again.
    const bool first_round = step_++ < count;
    const std::string clip = acts_->first_known(now.clips);
    const bool hides = clip == "curl_up" && brain_->met_lately();
    // left_s_ is still 0 here, so the following step gets its turn in the next frame. Sitting down
    // belongs to the first round alone.
    if (acts_->skips(now, first_round, spot_, random_) || hides ||
        (clip == "sit_down" && !first_round))
        return;
    turn_back();
    acts_->face(now.look, spot_, random_);
    // Remembered because this look outlasts the step; stop() and pause() clear it.
    looking_ = looking_ || now.look == "view";
    if (clip.empty())
        return;
    // A timed clip that is already playing runs on without a restart; an untimed one is an act and
    // is played each time.
    if (!now.timed() || !acts_->plays(clip))
        acts_->play(clip);
    left_s_ = now.timed() ? now.seconds.draw(random_) : seconds_of(clip, 1.5f);
    if (!now.timed())
        stirred_at_ = clock;
    if (!stays_long)
        left_s_ = std::min(left_s_, MAX_STEP_S);
    if (now.tilt_deg != 0.0f)
        acts_->tilt(now.tilt_deg, left_s_, random_);
}

// It has turned to somebody who sat down beside it, and they have gone.
void CrowTend::turn_back() {
    constexpr float ASIDE = radians(75.0f);
    const CameraRig* rig = actor_->rig();
    const Vec3 way = StationResolver::face_of(spot_) - actor_->position();
    const float yaw = std::atan2(way.x, way.z);
    // Smaller turns are left alone. The angle is wrapped, so 170° and -170° are 20° apart, not
    // 340°.
    if (actor_->seated() && !actor_->animator->playing().soft && rig &&
        rig->mode == CameraRig::Mode::ROOM &&
        std::abs(wrap_angle(yaw - actor_->anchor->rotation().y)) > ASIDE)
        actor_->shuffle_round(yaw);
}

float CrowTend::seconds_of(std::string_view clip, float unknown) const {
    const float seconds = actor_->animator->manifest.seconds(clip);
    return seconds > 0.0f ? seconds : unknown;
}

void CrowTend::finish(bool done) {
    // With a book out, this call only sends it away. The stay ends when finish() is called again
    // in UNSUMMON.
    if (acts_->book().book() && phase != Phase::UNSUMMON) {
        enter(Phase::UNSUMMON);
        acts_->book().leave(acts_->player());
        return;
    }
    std::string exit;
    // The exit has to be found before stop(), which clears the station and its id.
    if (const LongStay* row = long_stay(station_id)) {
        exit = acts_->first_known(row->exit);
        if (done) {
            last_long_ = station_id;
            used_at_[station_id] = clock;
        }
    }
    if (exit.empty() && station_)
        exit = acts_->first_known(station_->exit);
    stop();
    rest();
    // If the brain has moved on to something else, the body is no longer ours to move.
    if (brain_->activity == "tend")
        leave_seat(exit);
}

void CrowTend::leave_seat(const std::string& exit) {
    // Must be empty before climb_out(), whose clips play only while the brain has no activity.
    brain_->activity.clear();
    brain_->last_activity = "tend";
    const std::string& clip = actor_->animator->current();
    if (in_beanbag()) {
        brain_->left = climb_out();
    } else if (seated_clip(clip)) {
        actor_->animator->clear_look();
        brain_->left = 0.6f;
        // If it is already getting up, the clip is not started over.
        if (!exit.empty() && clip != exit) {
            acts_->play(exit);
            brain_->left = seconds_of(exit, 0.5f) + 0.1f;
        }
    } else {
        actor_->idle();
        brain_->left = brain_->random_time(actor_->config.action_gap);
    }
}

bool CrowTend::on_its_back() const {
    return actor_->animator->playing().rise == FROM_ITS_BACK;
}

bool CrowTend::in_beanbag() const {
    return actor_->animator->current().starts_with("beanbag_");
}

// Out of the beanbag: from its back first, then up. Seconds until it stands.
float CrowTend::climb_out() {
    // The first clip plays at once, the next when the time so far is over. With unknown lengths of
    // 1 s each, a crow on its back turns out at 0 s, rises at 1 s, stands at 2 s, and 2.3 s are
    // returned.
    float total = 0.0f;
    const auto then = [&](const char* next) {
        const auto play = [this, next] {
            // Asked when the clip is due, not when it is planned: by then the crow may have work
            // or be somewhere else.
            if (brain_->activity.empty() && in_beanbag())
                acts_->play(next);
        };
        if (total == 0.0f)
            play();
        else
            after(total, play);
        total += seconds_of(next, 1.0f);
    };
    if (on_its_back())
        then(FROM_ITS_BACK);
    then("beanbag_rise");
    after(total, [this] {
        if (brain_->activity.empty() && actor_->animator->current() == "beanbag_rise")
            actor_->idle();
    });
    return total + 0.3f;
}

// Leaves the running clip and the brain alone and sets no rest; callers that want those do it
// themselves.
void CrowTend::stop() {
    enter(Phase::NONE);
    pause_.reset();
    resumed_ = false;
    legs_.clear();
    station_ = nullptr;
    station_id.clear();
    spot_ = {};
    acts_->book().stop_now();
    if (std::exchange(looking_, false))
        actor_->animator->clear_look();
}

// Interrupted, it comes back.

void CrowTend::pause() {
    // Station, spot, step and time left stay as they are for resume(). pause_ has to be set
    // whenever the phase is PAUSED, since wait_for_return() reads it unasked.
    enter(Phase::PAUSED);
    pause_ = Pause{.since = clock};
    if (std::exchange(looking_, false))
        actor_->animator->clear_look();
}

void CrowTend::wait_for_return() {
    // Both flags stick: once carried or busy elsewhere, the crow does not resume, even if it ends
    // up in the same place.
    pause_->carried = pause_->carried || actor_->locomotion->held || actor_->manipulating;
    pause_->elsewhere = pause_->elsewhere || actor_->claimed_kind(CrowClaims::Kind::STAGED) ||
                        actor_->claimed_kind(CrowClaims::Kind::OBSERVE) ||
                        !actor_->companion_mode.empty() ||
                        (actor_->nest && actor_->nest->controls_pose());
    // Only gives up here; coming back is left to start().
    if (clock - pause_->since > PAUSE_MAX_S ||
        (actor_->ambient_allowed() && !actor_->is_moving() && !resumable()))
        give_up();
}

bool CrowTend::resumable() const {
    if (phase != Phase::PAUSED)
        return cut_resumable();
    // On the spot the pause may last up to PAUSE_MAX_S. Away from it, 45 s are still an
    // interruption, 70 s are not.
    return !pause_->carried && !pause_->elsewhere && station_ && spot_.valid &&
           (distance(actor_->position(), spot_.stand) <= ARRIVED_M ||
            clock - pause_->since <= RESUME_S);
}

bool CrowTend::resume() {
    if (phase != Phase::PAUSED) {
        // Taken out first, so a cut cushion rest gets one try, whether it succeeds or not.
        const std::optional<Cut> cut = std::exchange(cushion_cut_, std::nullopt);
        return cut && !cut->carried && !actor_->is_moving() && go_rest(cut->left_s);
    }
    if (!resumable() || actor_->is_moving()) {
        give_up();
        return false;
    }
    pause_.reset();
    if (distance(actor_->position(), spot_.stand) <= ARRIVED_M) {
        enter(Phase::STEP);
        left_s_ = 0.0f;
        napping_ = napping_ && on_its_back();  // unless somebody has woken it
        // On its feet again, it has to sit down first, so the loop starts over. Still seated, it
        // goes on with the next step.
        if (!actor_->seated())
            step_ = 0;
        return true;
    }
    legs_ = StationResolver(actor_->world(), *actor_).legs(actor_->position(), spot_.stand);
    if (legs_.empty()) {
        give_up();
        return false;
    }
    // Tells arrive() that this is no new visit.
    resumed_ = true;
    enter(Phase::TRAVEL);
    return true;
}

void CrowTend::give_up() {
    stop();
    rest();
}
