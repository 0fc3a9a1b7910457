// The crow on its cushion, by day and by night.

#include "core/input_coordinator.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_tend.h"
#include "features/dialogue/dialogue_director.h"

namespace {

using Range = CrowStation::Span;

constexpr float CUT_WORTH_S = 20.0f;  // less of a rest than this is not taken up again
constexpr float EVENING_BED = 0.05f;  // chance, asked before each stay
constexpr Range LIES_IN_S{0.0f, 2400.0f}, COMES_TO_S{60.0f, 300.0f};  // once it is light
// Counted from a waking in the dark: the short wait applies when calm is set, the long one
// otherwise.
constexpr double BED_AGAIN_S = 600.0, BED_AGAIN_USER_S = 40.0;
constexpr float CUSHION_NAP = 0.5f;              // chance, in the afternoon
constexpr Range CUSHION_NAP_IN_S{20.0f, 90.0f};  // once it sits there
constexpr float ON_CUSHION_M = 0.08f;
constexpr float TO_NEST_S = 2.5f;

}  // namespace

// Asks the nest for its perch before it touches any state, so a refusal leaves everything as it
// was. A negative stay_s means that a length is drawn here; nest_step() hands it to the cushion
// once the crow sits.
bool CrowTend::go_rest(float stay_s) {
    if (!actor_->nest || !actor_->nest->request_perch())
        return false;
    brain_->activity = "tend";
    stay_left_s_ = stay_s >= 0.0f ? stay_s : draw_stay(CUSHION, CUSHION_S);
    station_id = CUSHION;
    used_at_[station_id] = clock;
    enter(Phase::NEST);
    return true;
}

bool CrowTend::bedtime() {
    const CrowNest* nest = actor_->nest.get();
    if (!nest || bedded_ || clock < bed_after_ || !nest->available())
        return false;
    const std::string time = StationActs::sky(actor_->world()).time;
    // A crow that was woken goes back without a draw and without the check for company, as long as
    // it is dark. The first asking that gets this far in the light drops the wish.
    if (back_to_bed_ && dark())
        return true;
    back_to_bed_ = false;
    if (brain_->met_lately())
        return false;  // it does not go the moment somebody comes home
    if (time == "night" && !StationActs::sits_up(actor_->world()))
        return random_.chance(NIGHT_BED);
    // 1260 is 21:00, as 21 * 60. A night on which sits_up() holds comes down to here too and so
    // gets the smaller evening chance.
    constexpr double LATE = 1260.0;  // in minutes: who comes home in the evening finds it up
    return dark() && StationActs::room_minutes(actor_->world()) >= LATE &&
           random_.chance(EVENING_BED);
}

bool CrowTend::go_to_bed() {
    if (!actor_->nest || !actor_->nest->request_perch())
        return false;
    brain_->activity = "tend";
    back_to_bed_ = false;
    // This is what tells nest_step() that the way ends in sleep and not in a timed stay.
    station_id = NEST;
    enter(Phase::NEST);
    return true;
}

void CrowTend::nest_step() {
    CrowNest* nest = actor_->nest.get();
    if (!nest || (brain_->activity != "tend" && !nest->controls_pose())) {
        stop();
        return;
    }
    // Holds the brain's remaining time up while the crow is on its way; end() cuts it back to one
    // second.
    brain_->left = std::max(brain_->left, HOLD_BRAIN_S);
    if (nest->phase() == CrowNest::Phase::SETTLING)
        return;
    const bool to_bed = station_id == NEST;
    const auto end = [&] {
        stop();
        brain_->activity.clear();
        brain_->last_activity = "tend";
        brain_->left = 1.0f;
        rest();
    };
    if (nest->phase() == CrowNest::Phase::PERCHING) {
        const std::string id = station_id;
        if (to_bed) {
            // A false from sleep() still counts as bedded when the phase says that it sleeps.
            bedded_ = nest->sleep() || nest->phase() == CrowNest::Phase::SLEEPING;
        } else {
            rest_on_cushion(stay_left_s_, CUSHION_NAP_IN_S.draw(random_));
            last_long_ = id;
        }
        note_visit(id, "cushion_nest_01");
        tended.emit(id, "cushion_nest_01");
        end();
    } else if (actor_->is_moving()) {
        // Moving keeps setting the timer back, so it gives up only after 2.5 s in which it neither
        // moves nor perches.
        phase_s_ = 0.0f;
    } else if (phase_s_ > TO_NEST_S) {
        end();
    }
}

// A nap makes the stay longer. With 100 s asked, a nap due after 30 s and 200 s drawn for it, the
// stay is 330 s and the nap gets the last 300.
void CrowTend::rest_on_cushion(float seconds, float until_nap_s) {
    const bool naps = afternoon() && !rested() && random_.chance(CUSHION_NAP);
    if (naps)
        seconds += until_nap_s + CUSHION_S.draw(random_);
    actor_->nest->stay_for(seconds);
    // The visit is stamped with its end, not its beginning.
    used_at_[std::string(CUSHION)] = cushion_until_ = clock + seconds;
    if (!naps)
        return;
    after(until_nap_s, [this] {
        // If the stay was broken off, watch_cushion() has set cushion_until_ to -1, so nothing is
        // left and no nap begins.
        const auto left = static_cast<float>(cushion_until_ - clock);
        if (left > 0.0f && actor_->free_for(CrowWish::NEST) && actor_->nest->nap(left))
            napped_at_ = clock;
    });
}

void CrowTend::watch_cushion() {
    using enum CrowNest::Phase;
    if (cushion_cut_) {
        // Once carried, the cut stays marked so, even after the crow is put down.
        cushion_cut_->carried =
            cushion_cut_->carried || actor_->locomotion->held || actor_->manipulating;
        if (clock - cushion_cut_->since > PAUSE_MAX_S)
            cushion_cut_.reset();
    }
    if (cushion_until_ < 0.0 || !actor_->nest)
        return;
    const CrowNest::Phase now = actor_->nest->phase();
    if (now == SETTLING || now == PERCHING || now == SLEEPING)
        return;
    // The exchange makes the end of a stay count once. Leaving at 450 s from a stay until 500 s
    // leaves 50 s, enough to keep; leaving at 490 s does not.
    const auto left = static_cast<float>(std::exchange(cushion_until_, -1.0) - clock);
    if (calm && left > CUT_WORTH_S)
        cushion_cut_ = Cut{.left_s = left, .since = clock};
}

bool CrowTend::cut_resumable() const {
    return !active() && cushion_cut_ && !cushion_cut_->carried && actor_->nest &&
           (distance(actor_->position(), actor_->nest->rest_point()) <= ON_CUSHION_M ||
            clock - cushion_cut_->since <= RESUME_S);
}

void CrowTend::watch_bed() {
    if (!bedded_)
        return;
    napped_at_ = clock;
    if (!actor_->nest || actor_->nest->phase() != CrowNest::Phase::SLEEPING) {  // somebody woke it
        bedded_ = false;
        if (dark()) {
            bed_after_ = clock + (calm ? BED_AGAIN_USER_S : BED_AGAIN_S);
            back_to_bed_ = calm;
        }
        return;
    }
    if (dark()) {
        // Set anew at each call in the dark, so the last draw before it gets light is the one that
        // counts. Without calm it may wake at once.
        wakes_at_ = clock + (calm ? LIES_IN_S.draw(random_) : 0.0f);
        return;
    }
    const auto* words = actor_->world().find<DialogueDirector>("DialogueDirector");
    if (clock >= wakes_at_ && (!words || !words->is_busy()) &&
        InputCoordinator::room_is_free(actor_->world())) {
        bedded_ = false;
        if (actor_->wake() && calm)
            actor_->nest->stay_for(COMES_TO_S.draw(random_));
    }
}

// Puts the crow to bed with no way to walk: it is placed first, then sleeps. From then on bedded_
// lets watch_bed() look after it.
bool CrowTend::find_in_bed() {
    if (!dark() || !actor_->nest || !actor_->nest->available())
        return false;
    actor_->nest->found_there();
    return bedded_ = actor_->nest->sleep();
}
