/*
 * Runs the crow's working hour as a state machine: a station is chosen and resolved to a spot in
 * the room, the crow travels there, turns, and repeats that station's steps until the stay is
 * over. bind comes first, then choose_destination picks the first place, start takes over on
 * arrival, advance runs once a frame, and stop gives back claim, camera and pose. station_id_ and
 * spot_ belong together and are replaced together by take, while phase_ tells advance what the
 * crow is waiting for. left_s_ times the current clip or step, and stay_left_s_ the whole stay. A
 * station may end in several rounds, since an exit clip or a summoned book must finish before
 * next_station can choose again.
 */
#include "features/companionship/study_activity.h"

#include <algorithm>

#include "core/game_session.h"
#include "features/audio/music_coordinator.h"
#include "features/audio/music_sources.h"
#include "features/companionship/companion_session.h"
#include "features/companionship/nest_keeper.h"
#include "features/companionship/sit_reading.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_landing.h"
#include "features/crow/crow_spot.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/room_set/open_book.h"
#include "features/talk_scenes/room_director.h"
#include "platform/base/frame_step.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placement.h"

namespace {

using Kind = CrowStation::Kind;

// ARRIVED_M judges the end of a way, SAME_M whether a settled crow still keeps its place. The
// first is wider, so a crow that stops 4 cm off has arrived and is not counted as blocked.
constexpr float ARRIVED_M = 0.045f, SAME_M = 0.03f;
// Seconds for which pick_station passes a station over: the first after the crow failed to reach
// it, the second when the room offered no spot for it.
constexpr double BLOCKED_S = 90.0, NO_PLACE_S = 60.0;
constexpr float AGAIN_S = 20.0f;  // until it looks for another place once more
constexpr float UP_S = 4.0f;      // until it sits down again
constexpr float RECHECK_S = 2.0f;
constexpr float TURNS_IN_NEST_S = 1.2f, SIDE_DEG = 43.0f;
constexpr float HIDDEN = 0.5f;
// Between the window and the player: who looks straight out shows them its back for minutes.
constexpr Vec3 SITS_ALONG{-0.97f, 0.0f, 0.26f}, LOOKS_ALONG{-2.0f, 0.3f, -0.07f};
// Counted from the start of a stay as well, so the first 45 seconds at a station have no
// interlude.
constexpr float INTERLUDES_APART_S = 45.0f;
constexpr float GLANCE_TILT_DEG = 14.0f, GLANCE_TILT_S = 1.4f;

// Clips that belong to its work: after them the crow is handed back standing still.
constexpr std::string_view OWN_CLIPS[]{"sorting",
                                       "idle_still",
                                       "peck",
                                       "music_listen",
                                       "dance",
                                       "preen",
                                       "shake",
                                       "read_idle",
                                       "page_turn",
                                       "scribble",
                                       "step_back_look",
                                       "push_book",
                                       "sip",
                                       "pull_book",
                                       "stretch",
                                       "sniff",
                                       "nudge_leaf",
                                       "think_tilt",
                                       "yawn",
                                       "sunbathe",
                                       "look_around",
                                       "stand_up",
                                       "drink",
                                       "splash",
                                       "toy_nudge",
                                       "toy_flick",
                                       "wind_crank",
                                       "talk_tilt",
                                       "talk_nod",
                                       "book_read_flat",
                                       "book_page_flat",
                                       "book_read_stand",
                                       "book_page_stand",
                                       "sill_sit_in",
                                       "sill_view",
                                       "rain_watch",
                                       "snow_watch",
                                       "sill_back_L",
                                       "sill_back_R",
                                       "read_sit",
                                       "read_sit_think",
                                       "read_sit_yawn",
                                       "read_sit_shift",
                                       "read_sit_waft",
                                       "book_bag_pull",
                                       "carry_liftoff",
                                       "nest_carry_fly",
                                       "nest_drop_settle",
                                       "cushion_settle",
                                       "cushion_rise"};

}  // namespace

// Without a crow this returns early and acts_ and reading_ stay null, which is why stop looks at
// crow_ before it touches them.
void StudyActivity::bind(Household& gameplay, CompanionSession& session) {
    gameplay_ = &gameplay;
    session_ = &session;
    crow_ = gameplay.behavior;
    study_ = CrowStations::load("study");
    relax_ = CrowStations::load("relax");
    if (!crow_)
        return;
    acts_ = &make<StationActs>("Acts");
    acts_->bind(*crow_);
    // The summoned book becomes the station's prop once it lies open. The spot takes over its
    // stand and transform, so moved_or_blocked compares with the book itself, and the second
    // arrive finds a book and goes on to TURN instead of summoning again.
    acts_->book().on_pages.connect(this, [this](OpenBook& book) {
        if (!active_ || phase_ != Phase::SUMMON)
            return;
        spot_.stand = acts_->book().stand;
        spot_.look = spot_.contact = spot_.stand + book.seat_facing() * 0.3f;
        spot_.prop = &book;
        spot_.pose = book.global_transform();
        arrive();
    });
    // next_station broke off to let the book go and resumes here. exited_ is still set from before
    // if an exit clip has played, so going back to LOOP does not play it twice.
    acts_->book().left.connect(this, [this] {
        if (!active_)
            return;
        enter(Phase::LOOP);
        next_station();
    });
    // This just raises a flag. The next loop does the checking, when the crow stands at its
    // station.
    if (gameplay.placement)
        gameplay.placement->placement_finished.connect(
            this, [this](const std::string&, bool) { recheck_ = true; });
    reading_ = &make<SitReading>("BookSitReading");
    reading_->bind(*crow_, *session.nest);
}

bool StudyActivity::on_sill() const {
    return spot_.kind == Kind::PERCH || spot_.kind == Kind::SILL;
}

Vec3 StudyActivity::to_its_book() const {
    return reading_->to_book();
}

const CrowStations& StudyActivity::stations() const {
    return mode_ == "relax" ? relax_ : study_;
}

StationResolver StudyActivity::places() const {
    return {*gameplay_->world, *crow_};
}

double StudyActivity::now_s() const {
    return session_->time().elapsed_s();
}

bool StudyActivity::awake() const {
    return !crow_->is_sleeping();
}

// Choosing.

bool StudyActivity::missing_prop(const CrowStation& station) const {
    // Opens a station that is not meant for focus when at least one of the things listed in
    // focus_without is absent from the room.
    return CrowStation::FOCUS_WITHOUT.get() &&
           std::ranges::any_of(station.focus_without,
                               [&](const auto& id) { return !places().prop_node(id); });
}

bool StudyActivity::music_plays() const {
    const RecordMusic* record = gameplay_->music_coordinator->record();
    return record && record->playing();
}

// Zero rules a station out. Fatigue shifts the weight with the session's length: at 60 minutes a
// fatigue of 0.5 doubles it (1 + 0.5 * 60 / 30), and a fatigue of -1 would give -1 and is held at
// 0.15, so a tiring station stays possible.
float StudyActivity::weight(const CrowStation& s) const {
    const float minutes = static_cast<float>(now_s() / 60.0);
    if ((!s.focus && !missing_prop(s)) || minutes < s.after_min ||
        (s.needs == "music" && !music_plays()))
        return 0.0f;
    float weight = s.weight * std::clamp(1.0f + s.fatigue * minutes / 30.0f, 0.15f, 3.0f);
    if (std::ranges::count(stations().signature, s.id) > 0)
        weight *= stations().signature_boost;
    return weight * s.sky_factor(StationActs::sky(*gameplay_->world));
}

// Stations that come by the clock go before the weighted draw. An empty result means that no
// station has a place now.
std::string StudyActivity::pick_station() {
    const double now = now_s();
    const CrowStations& all = stations();
    for (const CrowStation& s : all.stations) {
        // With every_min at 25 a station is due from minute 25 and, once counted, from minute 50.
        // The count is shared by all clocked stations, so one taking its turn also puts off the
        // others.
        if (s.every_min <= 0.0f || s.id == station_id_ ||
            now / 60.0 < s.every_min * static_cast<float>(clock_done_ + 1))
            continue;
        // Counted before the place is resolved: a clocked station without a place loses this turn
        // and is not tried again at each pick.
        ++clock_done_;
        if (places().resolve(s).valid)
            return s.id;
    }
    struct Candidate {
        const CrowStation* station;
        float weight;
    };
    std::vector<Candidate> candidates;
    for (const CrowStation& s : all.stations) {
        const auto used = last_used_.find(s.id);
        const auto blocked = blocked_.find(s.id);
        const float w = weight(s);
        // The current station is left out, so a pick always means a change. Blocked stations wait
        // for their time to pass, used ones for the cooldown.
        if (s.id == station_id_ || w <= 0.0f ||
            (blocked != blocked_.end() && blocked->second > now) ||
            (used != last_used_.end() && now - used->second < all.station_cooldown_s))
            continue;
        candidates.push_back({&s, w});
    }
    // Just the station drawn is resolved, not the whole list. One without a place is blocked for a
    // minute and removed, so each pass either returns or shortens the list, and the loop ends.
    while (!candidates.empty()) {
        const CrowStation* chosen = random_.pick(candidates, &Candidate::weight).station;
        if (places().resolve(*chosen).valid)
            return chosen->id;
        blocked_[chosen->id] = now + NO_PLACE_S;
        std::erase_if(candidates, [&](const Candidate& one) { return one.station == chosen; });
    }
    return "";
}

// Writes station_id_ and spot_ only after the place has proved valid. On failure both keep their
// old values, and next_station relies on that when it falls back to the station it is at.
bool StudyActivity::take(std::string_view id) {
    const CrowStation* wanted = stations().find(id);
    StationSpot spot = wanted ? places().resolve(*wanted) : StationSpot();
    if (!spot.valid)
        return false;
    if (spot.kind == Kind::PERCH || spot.kind == Kind::SILL) {
        spot.face = spot.stand + SITS_ALONG;
        spot.look = spot.stand + LOOKS_ALONG;
    }
    station_id_ = id;
    spot_ = std::move(spot);
    return true;
}

// Clears what an earlier session left behind and sets mode_ before stations() is used, because
// mode_ decides which set of stations is read. If no station has a place, spot_ stays empty, the
// crow is sent to its home spot and start leaves the activity inactive.
Vec3 StudyActivity::choose_destination() {
    mode_ = !session_->mode().empty()           ? session_->mode()
            : !session_->pending_mode().empty() ? session_->pending_mode()
                                                : "study";
    last_used_.clear();
    blocked_.clear();
    clock_done_ = 0;
    station_id_.clear();
    spot_ = {};
    // The opening stations are tried in their listed order, without weights or cooldowns.
    for (const std::string& id : stations().first) {
        if (take(id))
            return spot_.stand;
    }
    if (take(pick_station()))
        return spot_.stand;
    const CrowSpot* home = crow_->spots->get_spot("desk.home");
    return home ? home->global_position() : crow_->position();
}

// Coming and going.

void StudyActivity::enter(Phase phase) {
    phase_ = phase;
    phase_s_ = 0.0f;
}

void StudyActivity::start() {
    // Done even when the activity stays inactive; stop undoes it in either case.
    crow_->animator->quiet(true);
    active_ = spot_.valid && spot_.prop;
    if (!active_)
        return;
    crow_->notice_user();
    crow_->claim(CLAIM, CrowClaims::PRIORITY_STAGED, CrowClaims::Kind::STAGED, true);
    glance_left_s_ = stations().glance_s.draw(random_);
    if (distance(crow_->position(), spot_.stand) > ARRIVED_M)
        go();
    else
        arrive();
}

// Starts the way to spot_, which take must have filled before. A book or a reading from the last
// station is broken off first, or it would go on steering the crow during the journey.
void StudyActivity::go() {
    acts_->book().stop_now();
    reading_->stop_now();
    enter(Phase::TRAVEL);
    route_.clear();  // of a way that was never finished
    crow_->animator->clear_look();
    Inspection& inspection = *gameplay_->inspection;
    if (mode_ == "relax" && spot_.kind == Kind::PERCH && spot_.prop_id == "window") {
        // Looking out may already have set the crow moving, so it is sent off here only if it
        // still stands.
        away_from_window_ = false;
        if (!inspection.window_mode())
            session_->look_out();
        if (!crow_->is_moving())
            session_->travel_to(spot_.stand);
        return;
    }
    if (mode_ == "relax" && inspection.window_mode()) {
        // Tells the outside that the view went back to the room by the crow's own doing, not by
        // the player's.
        away_from_window_ = true;
        inspection.return_to_room();
    }
    if (spot_.kind != Kind::SILL) {
        session_->travel_to(spot_.stand);
        return;
    }
    // The sill is reached in legs: the first starts here and travel starts the others. With no
    // legs at all the crow stays where it is, and travel then finds it too far away and blocks the
    // station.
    route_ = places().legs(crow_->position(), spot_.stand);
    if (!route_.empty()) {
        crow_->move_to(route_.front());
        route_.erase(route_.begin());
    }
}

// Called each time the crow has come to rest on its way. With three legs, go starts the first, two
// calls start the rest, and the third call measures the distance to the stand.
void StudyActivity::travel() {
    if (!route_.empty()) {
        crow_->move_to(route_.front());
        route_.erase(route_.begin());
    } else if (distance(crow_->position(), spot_.stand) > ARRIVED_M) {
        // It stopped short of its place. Blocking the station keeps the next picks from sending it
        // the same way for 90 seconds.
        blocked_[station_id_] = now_s() + BLOCKED_S;
        next_station();
    } else {
        arrive();
    }
}

void StudyActivity::arrive() {
    if (spot_.kind == Kind::SIT_READ) {
        enter(Phase::SIT_READ);
        reading_->begin(*spot_.prop);
        frame_camera();
    } else if (spot_.kind == Kind::SUMMON && !acts_->book().book()) {
        // The book leads from here until on_pages calls arrive again. Its clips go through play so
        // that action_ stays the last clip the crow was given.
        enter(Phase::SUMMON);
        acts_->book().begin(spot_.book,
                            [this](const std::string& clip, float speed) { play(clip, speed); });
    } else {
        // advance calls begin_loop as soon as the crow no longer moves.
        enter(Phase::TURN);
        crow_->face_body(StationResolver::face_of(spot_));
    }
}

// Resets what belongs to one stay. left_s_ at zero lets the first step begin on the next frame.
void StudyActivity::begin_loop() {
    enter(Phase::LOOP);
    ++stays_;
    action_.clear();
    step_ = 0;
    left_s_ = 0.0f;
    exited_ = false;
    sits_still_s_ = INTERLUDES_APART_S;
    stay_left_s_ = station()->stay_s.draw(random_);
    crow_->face_point(spot_.look);
    // Has to follow the reset of left_s_, since settling sets it to the length of its clip.
    if (spot_.kind == Kind::NEST || spot_.kind == Kind::SLEEP)
        settle_in_nest();
    frame_camera();
}

// The hour, frame by frame.

void StudyActivity::advance(double frame_s) {
    if (!active_)
        return;
    // Ticked before the crow's freedom is checked, so a book on its way in or out does not freeze
    // while something else has the crow.
    acts_->book().tick(frame_s, spot_.stand);
    // While something more important holds the crow, the claim is dropped and the timers below
    // stand still. The stay resumes where it was on the first free frame.
    if (!crow_->free_for(CrowWish::WORK)) {
        crow_->release(CLAIM);
        return;
    }
    crow_->claim(CLAIM, CrowClaims::PRIORITY_STAGED, CrowClaims::Kind::STAGED, true);
    const float dt = frame_step(frame_s);
    phase_s_ += dt;
    if (phase_ == Phase::SUMMON || phase_ == Phase::UNSUMMON || phase_ == Phase::SIT_READ)
        return;
    // LOOP is entered just to let next_station go on; exited_ is set by now, so it passes the exit
    // clip and chooses.
    if (phase_ == Phase::EXITING) {
        if ((left_s_ -= dt) <= 0.0f) {
            enter(Phase::LOOP);
            next_station();
        }
        return;
    }
    // The phases below each begin something new, which must not cut off a walk or a turn.
    if (crow_->is_moving())
        return;
    switch (phase_) {
        case Phase::ESCAPE:
            next_station();
            return;
        case Phase::TRAVEL:
            travel();
            return;
        case Phase::TURN:
            begin_loop();
            return;
        case Phase::LOOP:
            loop(dt);
            return;
        default:
            return;
    }
}

// Checks the place first, then runs the timers, and decides only when the current clip or step is
// over. The order of the choices is their rank: leaving, sitting down again, a glance, an
// interlude, the next step.
void StudyActivity::loop(float dt) {
    if ((recheck_left_s_ -= dt) <= 0.0f) {
        recheck_left_s_ = RECHECK_S;
        recheck_ = true;
    }
    if (moved_or_blocked()) {
        retarget();
        return;
    }
    // Debug speed hurries the stay but not the running clip: at speed 10 a frame of 0.1 s takes a
    // whole second off the stay and 0.1 s off left_s_. Timed steps are shortened in run_step
    // instead.
    const float hurried = dt * static_cast<float>(session_->debug_speed());
    stay_left_s_ -= hurried;
    sits_still_s_ -= hurried;
    if ((glance_left_s_ -= hurried) <= 0.0f)
        glance_due_ = true;
    // Something else has made it stand. A long step is cut to 4 seconds, so it does not stand
    // about for the rest of it.
    if (got_up())
        left_s_ = std::min(left_s_, UP_S);
    if ((left_s_ -= dt) > 0.0f || crow_->animator->current() == "happy_flap")  // a harvest
        return;
    // Sleep does not end by the clock; the crow stays until the place changes or the activity is
    // stopped.
    if (stay_left_s_ <= 0.0f && spot_.kind != Kind::SLEEP) {
        next_station();
    } else if (got_up()) {
        // Both ways lead through begin_loop again, so a new stay is drawn and the steps start from
        // the first.
        distance(crow_->position(), spot_.stand) > SAME_M ? go() : arrive();
    } else if (glance_due_ && awake()) {
        // A sleeping crow skips glances and interludes but still runs its steps. A glance that
        // falls due meanwhile waits until it is awake.
        glance();
    } else if (!awake() || !interlude()) {
        run_step();
    }
}

// True when its last clip left it sitting or lying but the animator now shows it standing. Clips
// that rise are excepted, as standing is how they end.
bool StudyActivity::got_up() const {
    const CrowClip* last = crow_->animator->manifest.clip(action_);
    return last && last->pose != CrowClip::Pose::STANDS && last->pose != CrowClip::Pose::RISES &&
           crow_->animator->playing().pose == CrowClip::Pose::STANDS;
}

void StudyActivity::glance() {
    glance_due_ = false;
    glance_left_s_ = stations().glance_s.draw(random_);
    // Where the present pose has a clip for looking back, that is enough; otherwise the whole body
    // turns to the viewer and the head tilts.
    if (const std::string clip = crow_->look_back(); !clip.empty()) {
        play(clip);
        left_s_ = crow_->locomotion->seconds(clip);
        return;
    }
    crow_->face_viewer(crow_->viewer());
    crow_->animator->tilt_head(random_.range(-GLANCE_TILT_DEG, GLANCE_TILT_DEG), GLANCE_TILT_S);
    left_s_ = random_.range(1.5f, 2.5f);
}

// Nobody yawns sitting down who stands, nor hard who lies soft.
bool StudyActivity::fits(const std::string& clip) const {
    const CrowClip& now = crow_->animator->playing();
    const CrowClip* extra = crow_->animator->manifest.clip(clip);
    return extra && extra->pose == now.pose && extra->soft == now.soft;
}

bool StudyActivity::interlude() {
    if (spot_.kind == Kind::NEST || spot_.kind == Kind::SLEEP || sits_still_s_ > 0.0f)
        return false;
    const float half_hours = static_cast<float>(now_s() / 1800.0);
    for (const CrowStations::Interlude& extra : stations().interludes) {
        // Each call rolls a quarter of the chance. With a chance of 0.4 and a fatigue of 0.5, an
        // hour gives 0.4 * (1 + 0.5 * 2) = 0.8, so one roll in five succeeds. The first success in
        // listed order wins, which favours the earlier entries.
        const float chance =
            extra.chance * std::clamp(1.0f + extra.fatigue * half_hours, 0.2f, 3.0f);
        const std::string clip = acts_->first_known(extra.clips);
        if (random_.unit() >= chance / 4 || clip.empty() || !fits(clip))
            continue;
        play(clip);
        left_s_ = crow_->locomotion->seconds(clip);
        sits_still_s_ = INTERLUDES_APART_S;
        return true;
    }
    return false;
}

// Plays one step and sets left_s_ to its length; loop calls again when that has run out.
void StudyActivity::run_step() {
    const CrowStation& now = *station();
    const CrowStation::Loop& steps = spot_.standing && !now.loop_standing.empty()
                                         ? now.loop_standing
                                         : now.loop_in(StationActs::sky(*gameplay_->world));
    const int count = static_cast<int>(steps.size());
    // Without this wait an empty list would bring loop back here on every frame.
    if (count == 0) {
        left_s_ = 5.0f;
        return;
    }
    // Sleep goes through its steps once and then repeats the last: with three steps, step_ runs 0,
    // 1, 2 and from 3 on stays with the third. Other stations start over.
    const bool asleep_by_now = spot_.kind == Kind::SLEEP && step_ >= count;
    const bool first_round = step_ < count;
    const CrowStation::Step& step = asleep_by_now ? steps.back() : steps[step_ % count];
    ++step_;
    // A skipped step leaves this at zero, and step_ has already moved on, so the following step is
    // tried on the next frame.
    left_s_ = 0.0f;
    const std::string clip = acts_->first_known(step.clips);
    if (acts_->skips(step, first_round, spot_, random_) || (clip.empty() && step.tilt_deg == 0.0f))
        return;
    acts_->face(step.look, spot_, random_);
    // A timed step whose clip is already running lets it run on; starting it anew would show as a
    // jerk.
    if (!clip.empty() && (!step.timed() || !acts_->plays(clip)))
        play(clip, step.speed);
    if (step.use)
        use_at_contact(clip, step.speed);
    // A step may be a mere tilt of the head, which gets 1.5 seconds. A clip of 3 seconds at speed
    // 1.5 gets 2.
    const float length = clip.empty() ? 1.5f : crow_->locomotion->seconds(clip) / step.speed;
    left_s_ = step.timed()
                  ? step.seconds.draw(random_) / static_cast<float>(session_->debug_speed())
                  : length;
    if (step.tilt_deg != 0.0f)
        acts_->tilt(step.tilt_deg, left_s_, random_);
    if (nest_) {
        // Asks the animator too, since play may have refused the wanted clip and left the crow
        // asleep on its belly.
        const std::string& plays = crow_->animator->current();
        const bool sleeps = clip == "cushion_sleep" || plays == "cushion_belly_roll" ||
                            plays == "cushion_belly_sleep";
        session_->nest->set_phase(sleeps ? CrowNest::Phase::SLEEPING : CrowNest::Phase::PERCHING);
    }
}

void StudyActivity::play(const std::string& clip, float speed) {
    // On its belly it already lies down. Curling up from there is dropped, and action_ keeps the
    // clip before it.
    if ((clip == "curl_up" || clip == "cushion_sleep") &&
        crow_->animator->current().starts_with("cushion_belly_"))
        return;
    action_ = clip;
    acts_->play(clip, speed);
    if (clip == "sunbathe")
        note_sunbathing();
}

// Lets the toy react when the clip touches it, not when the clip starts. That moment is the
// earliest event frame; a clip without events counts as touching after 40 percent: 2 seconds long
// at speed 2, it touches after 0.4 s. Each event must hold at least one frame.
void StudyActivity::use_at_contact(const std::string& clip, float speed) {
    auto* toy = as<CrowToy>(spot_.prop.get());
    if (!toy)
        return;
    const CrowClip* row = crow_->animator->manifest.clip(clip);
    float at_s = row ? row->seconds * 0.4f : 0.0f;
    if (row && !row->events.empty()) {
        int first = row->events.front().frames.front();
        for (const CrowClip::Event& event : row->events)
            first = std::min(first, std::ranges::min(event.frames));
        at_s = crow_->animator->manifest.event_seconds(first);
    }
    after(at_s / std::max(speed, 0.1f), [this, prop = spot_.prop, toy] {
        // The crow may have left or changed its station during the delay, so the toy is used only
        // if it is still the prop.
        if (active_ && prop && prop == spot_.prop)
            toy->crow_use();
    });
}

void StudyActivity::note_sunbathing() {
    GameSession& profile = *gameplay_->session;
    const Json now = Json::object({{"at", profile.clock.now_unix()}});
    Json events = profile.section("events");
    // The first time is written once and kept, the last time is replaced on each sunbath.
    if (!events.contains("first_sunbathe"))
        events.set("first_sunbathe", now);
    events.set("last_sunbathe", now);
    profile.commit_sections({{"events", events}});
}

// Somebody rearranges the room.

bool StudyActivity::moved_or_blocked() {
    const Node* model = spot_.prop ? spot_.prop->find("Model") : nullptr;
    // Cheap enough for every frame. The transform must equal the one stored with the spot exactly,
    // so the smallest shift of the prop counts as moved.
    if (!spot_.prop || !spot_.prop->visible_in_tree() || (model && !model->visible()) ||
        spot_.prop->global_transform() != spot_.pose)
        return true;
    // The flag is cleared for each kind of station, but the costly checks below concern only a
    // crow standing in the room.
    if (!std::exchange(recheck_, false) || spot_.kind != Kind::STAND)
        return false;
    const StationResolver room = places();
    const CrowSpot* home = crow_->spots->get_spot("desk.home");
    // The stand counts as lost when something fills it, when no way leads from it to the home
    // spot, or when it is too well hidden.
    return !CrowLanding::clear(*gameplay_->world, *crow_,
                               spot_.stand + UP * StationResolver::FIT_LIFT_M) ||
           (home && !room.one_way(spot_.stand, home->global_position())) ||
           room.hidden(spot_.stand) >= HIDDEN;
}

// Resolves the same station again after a change. take also stores the prop's new transform,
// without which moved_or_blocked would report the same change on the next frame.
void StudyActivity::retarget() {
    const Vec3 before = spot_.stand;
    const std::string id = station_id_;
    if (!take(id)) {
        release_nest(true);
        next_station();
        return;
    }
    const float away = distance(crow_->position(), spot_.stand);
    // A nudge that shifts the stand by 1 cm is ignored while the crow is within 3 cm of it: the
    // stay and its step run on.
    if (distance(before, spot_.stand) <= 0.02f && away <= SAME_M)
        return;
    release_nest(true);
    if (away > SAME_M)
        go();
    else
        arrive();
}

void StudyActivity::stay_longer() {
    enter(Phase::LOOP);
    stay_left_s_ = AGAIN_S;
}

// Leaves in stages and returns after each one that takes time: first the exit clip, then the book,
// then a way out if the crow is shut in, and only then the choice. advance or the book's left
// signal calls it again for the next stage.
void StudyActivity::next_station() {
    const CrowStation* now = station();
    const std::string exit = now ? acts_->first_known(now->exit) : "";
    if (phase_ == Phase::LOOP && !exited_ && !exit.empty()) {
        exited_ = true;
        crow_->animator->clear_look();
        play(exit);
        enter(Phase::EXITING);
        // The extra tenth lets the clip reach its end before the crow moves off.
        left_s_ = crow_->locomotion->seconds(exit) + 0.1f;
        return;
    }
    if (acts_->book().book()) {
        // Asked again while the book is already going, it just waits.
        if (phase_ != Phase::UNSUMMON) {
            enter(Phase::UNSUMMON);
            acts_->book().leave(
                [this](const std::string& clip, float speed) { play(clip, speed); });
        }
        return;
    }
    last_used_[station_id_] = now_s();
    const Vec3 here = crow_->position();
    if (places().trapped(here)) {
        const Vec3 out = places().escape(here);
        // A place that is not finite means no way out was found, so it stays and tries again in 20
        // seconds.
        if (!out.finite()) {
            stay_longer();
            return;
        }
        release_nest(true);
        enter(Phase::ESCAPE);
        crow_->move_to(out);
        return;
    }
    if (take(pick_station())) {
        release_nest(true);
        // With nothing else to go to, the same station is resolved afresh. A copy of the id is
        // passed because take writes station_id_ while it reads its argument.
        go();
    } else if (take(std::string(station_id_))) {
        if (distance(here, spot_.stand) > SAME_M)
            go();
        else
            arrive();
    } else {
        stay_longer();
    }
}

// The cushion.

void StudyActivity::settle_in_nest() {
    auto* cushion = as<RestingCushion>(spot_.prop.get());
    if (!cushion)
        return;
    cushion->set_occupied(true);
    nest_ = spot_.prop;
    session_->nest->set_phase(CrowNest::Phase::SETTLING);
    crow_->animator->clear_look();
    // However it has come, for minutes the player sees its face.
    const Vec3 way = crow_->viewer() - crow_->position();
    // Turns to 43 degrees beside the viewer, not straight at them. A viewer along +x lies at 90
    // degrees, so the crow comes to rest at 47.
    crow_->locomotion->swivel_to(std::atan2(way.x, way.z) - radians(SIDE_DEG), TURNS_IN_NEST_S);
    play("cushion_settle");
    left_s_ = crow_->locomotion->seconds("cushion_settle");
}

// The exchange makes a second call do nothing. With stand_up false the cushion is merely forgotten
// and the keeper is not told to release.
void StudyActivity::release_nest(bool stand_up) {
    if (std::exchange(nest_, nullptr) && stand_up)
        session_->nest->release();
}

// The view.

void StudyActivity::frame_camera() {
    CameraRig& rig = gameplay_->inspection->rig();
    if (rig.mode != CameraRig::Mode::ROOM)
        return;
    // The player's own view is kept once, before the first framing; later stations must not
    // overwrite it with a view made here.
    if (!bookmark_)
        bookmark_ = View{rig.room_angles, rig.room_seat, rig.room_zoom};
    else if (rig.room_angles != framed_angles_)
        return;  // the player has chosen another view
    const Vec3 crow = crow_->position() + UP * 0.13f;
    // Aims about a third of the way from the crow to what it looks at, so both have a chance to be
    // in view.
    rig.look_at_room_point(lerp(crow, spot_.look, 0.35f));
    framed_angles_ = rig.room_angles;
}

void StudyActivity::restore_camera() {
    // The bookmark is used up even if the view is left alone. It is left alone when the angles
    // differ from the last framing, because the player has turned the camera since.
    const std::optional<View> before = std::exchange(bookmark_, std::nullopt);
    CameraRig& rig = gameplay_->inspection->rig();
    if (!before || rig.mode != CameraRig::Mode::ROOM || rig.room_angles != framed_angles_)
        return;
    rig.room_angles = before->angles;
    rig.room_seat = before->seat;
    rig.room_zoom = before->zoom;
}

void StudyActivity::stop() {
    if (!crow_)
        return;
    acts_->book().stop_now();
    if (reading_->busy())
        reading_->finish();
    crow_->animator->quiet(false);
    // Cleared early but remembered, since the steps below depend on whether an activity was
    // running.
    const bool was_active = std::exchange(active_, false);
    if (was_active)
        last_used_[station_id_] = now_s();
    crow_->release(CLAIM);
    release_nest(false);
    restore_camera();

    const std::string& clip = crow_->animator->current();
    const bool talking = gameplay_->director->is_busy();
    // Puts the crow back to standing only when the clip shown is one of its work. A talk, a walk,
    // a hand on it or sleep keeps what it is playing.
    if ((was_active || !action_.empty()) && !talking && !crow_->is_moving() && !crow_->petting &&
        !crow_->manipulating && awake() && std::ranges::count(OWN_CLIPS, clip) > 0)
        crow_->idle();
    // The sill is a place for this activity alone, so the crow is sent home from it.
    if (was_active && spot_.kind == Kind::SILL && !talking && awake()) {
        crow_->animator->clear_look();
        if (const CrowSpot* home = crow_->spots->get_spot("desk.home"))
            session_->travel_to(home->global_position());
    }
    action_.clear();
    enter(Phase::NONE);
    away_from_window_ = false;
}
