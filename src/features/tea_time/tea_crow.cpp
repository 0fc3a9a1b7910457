/*
 * Plays the crow's part in a tea as errands, gestures and clips. bind() comes first, begin()
 * claims the crow, step() moves everything on, and finish() gives the crow back. An errand is a
 * way and what to do at its end: set_out() stores it, step() walks the legs, and do_errand() acts.
 * Most gestures turn the body first and then play a clip, whose events come back through MOMENTS
 * as signals and calls on the table. Without a table the crow makes do with the room's pot, if
 * there is one.
 */
#include "features/tea_time/tea_crow.h"

#include <algorithm>
#include <utility>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_spot.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/play/play_toys.h"
#include "features/tea_time/tea_time_stage.h"

namespace {

constexpr float THERE_M = 0.03f, HOME_M = 0.05f;
constexpr float ABOVE_POT_M = 0.06f;
constexpr const char* ROOM_POT = "shop_teapot_01";
// Between the cups and the panes, round its own cup.
constexpr Vec3 BEHIND_CUPS{-0.25f, 0.9f, -1.01f}, AT_PLAYERS_CUP{-0.1f, 0.9f, -0.975f};

// Some clips set the table by themselves.
struct ClipMoment {
    const char *clip, *event;
    // The table is null when the crow drinks alone, so an act checks it before calling it.
    void (*act)(TeaCrow& crow, TeaTimeStage* table);
};

void push(TeaCrow& crow, TeaTimeStage* table, TeaCup cup) {
    crow.cup_push.emit(cup);
    if (table)
        table->push_cup(cup);
}
void put(TeaCrow& crow, TeaTimeStage* table, TeaCup cup) {
    crow.cup_set.emit(cup);
    if (table)
        table->set_cup(cup);
}
// Comes from the events of the knocking clips, or straight from knock() when neither of them
// plays.
void tap_lid(TeaCrow& crow, TeaTimeStage* table) {
    crow.lid_tap.emit();
    if (table)
        table->lid_tap();
    else
        crow.rock_pot();
}

constexpr float LAST_SIP = 0.15f;

using enum TeaCup;
// Clip and event must both match. tea_serve sets down both cups at one event, while tea_cups has
// an event for each cup.
constexpr ClipMoment MOMENTS[]{
    {"tea_cups", "push_user", [](auto& crow, auto* table) { push(crow, table, PLAYER); }},
    {"tea_cups", "set_user", [](auto& crow, auto* table) { put(crow, table, PLAYER); }},
    {"tea_cups", "push_crow", [](auto& crow, auto* table) { push(crow, table, CROW); }},
    {"tea_cups", "set_crow", [](auto& crow, auto* table) { put(crow, table, CROW); }},
    {"tea_serve", "cup_touch", [](auto& crow, auto* table) { push(crow, table, CROW); }},
    {"tea_serve", "cup_set",
     [](auto& crow, auto* table) {
         put(crow, table, CROW);
         put(crow, table, PLAYER);
     }},
    {"tea_knock", "tap", tap_lid},
    {"tea_lid", "lid_tap", tap_lid},
    {"tea_sip", "sip", [](auto& crow, auto*) { crow.crow_sip.emit(); }},
    {"tea_sip_in", "sip", [](auto& crow, auto*) { crow.crow_sip.emit(); }},
    {"sill_sip", "sip", [](auto& crow, auto*) { crow.crow_sip.emit(); }},
};

}  // namespace

void TeaCrow::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    crow_ = gameplay.behavior;
    gameplay.animator->clip_event.connect(this, &TeaCrow::on_clip_event);
    gameplay.animator->clip_finished.connect(this, &TeaCrow::on_clip_finished);
}

void TeaCrow::begin(TeaTimeStage* table, SpaceNode* room_pot) {
    table_ = table;
    room_pot_ = room_pot;
    // The claim is held under CLAIM until finish() releases it by the same name.
    crow_->claim(CLAIM, CrowBehavior::PRIORITY_PLAY, CrowBehavior::Kind::STAGED, true);
    crow_->stop_for_user();
    here_ = true;
    awake_ = sipped_ = sitting_ = stretching_ = false;
    errand_ = Errand::NONE;
    way_.clear();
    if (auto* toys = gameplay_->modules->find<PlayToys>(PlayToys::NODE))
        if (PlayToy* dish = toys->toy("water_dish"); dish && dish->visible()) {
            // Only a dish that was visible is remembered, so finish() doesn't bring out one that
            // was already hidden.
            dish_ = dish;
            dish->set_visible(false);
        }
}

// A second call does nothing. Clearing here_ first also silences the clip handlers and whatever
// turn_then() still has waiting, so the stand_up clip below sets off nothing more.
void TeaCrow::finish() {
    if (!std::exchange(here_, false))
        return;
    for (Ticket& ticket : later_)
        ticket.stop();
    later_.clear();
    sits_.stop();
    way_.clear();
    errand_ = Errand::NONE;
    table_ = nullptr;
    if (std::exchange(rocks_, {}) && room_pot_)
        room_pot_->set_rotation(pot_stood_);
    if (dish_)
        std::exchange(dish_, {})->set_visible(true);
    crow_->release(CLAIM);
    crow_->animator->clear_look();
    if (std::exchange(sitting_, false))
        crow_->animator->play("stand_up");
}

void TeaCrow::go_home() {
    const CrowSpot* home = crow_->spots ? crow_->spots->get_spot("desk.home") : nullptr;
    // Compares where the crow is heading, not where it is, so a walk already bound for home isn't
    // started again.
    if (home && distance(crow_->destination(), home->global_position()) > HOME_M)
        crow_->move_to(home->global_position());
}

// ---- ways

bool TeaCrow::underway() const {
    return crow_->is_moving() || !way_.empty();
}

// Splits the way into legs, starts the first and leaves the rest in way_ for step(). If the
// resolver finds no legs, the place itself is the only one.
void TeaCrow::walk_to(Vec3 place) {
    using Kind = CrowLocomotion::Kind;
    way_ = {place};  // round whatever stands there it flies in one go
    if (crow_->locomotion->choose_kind(crow_->position(), place) != Kind::FLY)
        way_ = StationResolver(crow_->world(), *crow_).legs(crow_->position(), place);
    if (way_.empty())
        way_.push_back(place);
    crow_->move_to(way_.front());
    way_.erase(way_.begin());
}

// Replaces any errand before it and restarts its clock. A crow not yet awake only keeps the place,
// and step() starts the walk once it is ready. A place that isn't finite means the caller sees to
// the movement.
void TeaCrow::set_out(Errand errand, Vec3 where) {
    errand_ = errand;
    errand_s_ = 0.0f;
    if (where.finite())
        way_ = {where};
    if (awake_ && where.finite())
        walk_to(where);
}

// One branch is taken per call, in this order: time is up, still waking, moving, next leg,
// arrived. The errand's clock runs while the crow wakes up too, so a crow that never gets ready
// still acts in the end.
void TeaCrow::step(float dt) {
    for (float* left : {&nudge_left_, &glance_left_, &beat_left_})
        *left -= dt;
    errand_s_ += dt;
    const float cap = errand_ == Errand::COME ? tuning.come_cap_s : tuning.walk_cap_s;
    // Never cuts off a movement: past the cap it waits until the crow stands still, then drops the
    // remaining legs and acts on the spot.
    if (errand_ != Errand::NONE && errand_s_ > cap && !crow_->is_moving()) {
        way_.clear();
        awake_ = true;
        do_errand();
    } else if (!awake_) {
        awake_ = crow_->prepare_for_dialogue();
        if (awake_ && !way_.empty())
            walk_to(way_.back());
    } else if (crow_->is_moving()) {
        // It has touched down: the cups need not wait until its feathers lie.
        if (errand_ == Errand::SERVE &&
            distance(crow_->position(), StationResolver::sill_points().stand) < THERE_M)
            do_errand();
    } else if (!way_.empty()) {
        const Vec3 next = way_.front();
        way_.erase(way_.begin());
        crow_->move_to(next);
    } else if (errand_ != Errand::NONE) {
        do_errand();
    }
}

void TeaCrow::do_errand() {
    // The errand is cleared before it is carried out, so has_errand() is already false during the
    // act. COME has no act of its own: its end shows only in that.
    switch (std::exchange(errand_, Errand::NONE)) {
        case Errand::KNOCK:
            return knock();
        case Errand::SERVE:
            return serve();
        case Errand::DRINK_UP:
            return drink_up_now();
        case Errand::BACK:
            return face_player();
        default:
            return;
    }
}

// At once to where it knocks: the player waits for their cup meanwhile. Alone it has the room's
// pot.
void TeaCrow::go_to_table() {
    const Vec3 stand = StationResolver::sill_points().stand;
    if (table_)
        return set_out(Errand::COME, lid_point(stand));
    const StationResolver ways(crow_->world(), *crow_);
    const std::vector<Vec3> places =
        room_pot_ ? ways.beside(ROOM_POT, *room_pot_) : std::vector<Vec3>();
    // Takes the first place beside the pot that the crow can reach without a way through
    // something. If there is none, or no pot, it goes to its stand on the sill.
    const auto free = std::ranges::find_if(places, [this](Vec3 place) {
        const CrowLocomotion::Kind way = crow_->locomotion->choose_kind(crow_->position(), place);
        return way != CrowLocomotion::Kind::NONE && !CrowLocomotion::is_through(way);
    });
    set_out(Errand::COME, free == places.end() ? stand : *free);
}

void TeaCrow::go_and_knock() {
    // Without a table there is no place to go to, and it knocks from where it stands. The same
    // holds when it is within 3 cm of the right place.
    const Vec3 place = table_ ? lid_point(crow_->position()) : Vec3::none();
    if (place.finite() && distance(place, crow_->position()) > THERE_M)
        set_out(Errand::KNOCK, place);
    else
        knock();
}

void TeaCrow::go_and_serve() {
    if (!table_)
        return;  // nobody needs a cup
    const Vec3 stand = StationResolver::sill_points().stand;
    if (!awake_ || distance(crow_->position(), stand) > tuning.step_back_m)
        return set_out(Errand::SERVE, stand);
    // Close by, the errand is set without a way and the crow hops there directly; step() still
    // sees it arrive and serves.
    set_out(Errand::SERVE, Vec3::none());
    crow_->move_to(stand, CrowLocomotion::Kind::HOPS);
}

Vec3 TeaCrow::pot_centre() const {
    if (table_)
        return table_->pot_centre();
    return room_pot_ ? room_pot_->global_position() : Vec3::none();
}

Vec3 TeaCrow::lid_point(Vec3 from) const {
    const Vec3 pot = pot_centre();
    if (!pot.finite())
        return pot;
    const Vec3 toward = (from - pot).flat();
    // Straight above or below the pot there is no direction to take, so +z stands in. Otherwise,
    // with the pot at x 1, z -1 and the crow at x 1, z 0, the point is x 1, z -0.8, at the height
    // of from.
    const Vec3 way = toward.length() < 0.001f ? Vec3{0.0f, 0.0f, 1.0f} : toward.normalized();
    return Vec3{pot.x, from.y, pot.z} + way * tuning.lid_m;
}

// ---- gestures

bool TeaCrow::play_first(std::initializer_list<const char*> clips) {
    // Stops at the first clip that plays, so the order is the order of preference; false means
    // that none did.
    return std::ranges::any_of(clips,
                               [this](const char* clip) { return crow_->animator->play(clip); });
}

// The act runs once the body has turned, and is dropped if the tea has ended or this node is gone
// by then.
void TeaCrow::turn_then(Vec3 point, std::function<void()> act) {
    crow_->face_body(point, [me = Ref(this), act = std::move(act)] {
        if (me && me->here_ && act)
            act();
    });
}

void TeaCrow::face_player(std::function<void()> then) {
    turn_then(StationResolver::sill_points().face, std::move(then));
}

void TeaCrow::in_a_while(double delay_s, std::function<void()> act) {
    // The tickets are kept so that finish() can stop whatever is still outstanding.
    later_.push_back(after(delay_s, std::move(act)));
}

void TeaCrow::face_player_after(double delay_s) {
    in_a_while(delay_s, [this] {
        if (!underway())
            face_player();
    });
}

void TeaCrow::knock() {
    turn_then(pot_centre() + UP * ABOVE_POT_M, [this] {
        if (play_first({"tea_knock", "tea_lid"}))
            return;  // they tell when the beak strikes
        play_first({"tea_want", "peck"});
        tap_lid(*this, table_);
    });
}

void TeaCrow::serve() {
    put(*this, table_, PLAYER);
    put(*this, table_, CROW);
    face_player();
}

// ---- while the player pours, or does not

void TeaCrow::begin_waiting() {
    if (!table_)
        return;  // for whom?
    slowed_ = 1.0f;
    nudge_left_ = tuning.nudge_every_s;
    glance_left_ = 2.5f;
    beat_left_ = 4.0f;
    face_player([this] {
        // If the proud clip can't play, the waiting pose follows without the 1.6 seconds.
        const float wait_s = crow_->animator->play("tea_proud") ? tuning.proud_s : 0.0f;
        in_a_while(wait_s, [this] { crow_->animator->play("tea_wait"); });
    });
}

// At most one thing per call, the nudge before the fidget and the fidget before the glance. While
// the player pours, only glances are left, and the pauses return to their shortest.
void TeaCrow::wait_for_tea(bool player_pours) {
    if (player_pours)
        slowed_ = 1.0f;
    if (has_errand() || underway())
        return;
    if (nudge_left_ <= 0.0f && !player_pours) {
        nudge();
        face_player_after(2.0);
    } else if (beat_left_ <= 0.0f && !player_pours) {
        expect();
    } else if (glance_left_ <= 0.0f) {
        glance();
    }
}

// From its own place: the cups stand between it and the pot.
void TeaCrow::nudge() {
    // The pause is set before it is lengthened: with the default tuning the next ones are 9, 10.8
    // and 12.96 seconds, and the factor stops at 6, which makes 54.
    nudge_left_ = tuning.nudge_every_s * slowed_;
    slowed_ = std::min(slowed_ * tuning.slower, tuning.slowest);
    turn_then(pot_centre() + UP * ABOVE_POT_M,
              [this] { play_first({"tea_pot_nudge", "tea_want", "peck"}); });
    if (table_)
        table_->hint_pot();
}

void TeaCrow::expect() {
    beat_left_ = random_.range(5.0f, 8.0f) * slowed_;
    crow_->animator->set_mood("curious", 2.5f);
    if (random_.chance(0.5f) || !crow_->animator->play("happy_hop"))
        crow_->animator->play_action("tilt_head");
    face_player_after(1.6);
}

void TeaCrow::glance() {
    glance_left_ = random_.range(2.0f, 4.0f);
    // Takes turns between the pot and the player; without a pot both turns go to the player.
    glances_at_pot_ = !glances_at_pot_;
    if (const Vec3 pot = pot_centre(); glances_at_pot_ && pot.finite()) {
        crow_->animator->look_at(pot + UP * (ABOVE_POT_M + 0.05f));
        return;
    }
    crow_->animator->clear_look();
    face_player();
    if (random_.chance(0.35f))
        crow_->animator->tilt_head(random_.range(10.0f, 16.0f) * (random_.chance(0.5f) ? 1 : -1),
                                   1.2f);
}

void TeaCrow::push_pot() {
    crow_->animator->play("tea_push_pot");
    in_a_while(0.8, [this] { rock_pot(); });
}

void TeaCrow::rock_pot() {
    if (!room_pot_)
        return;
    // rocks_ stays set until finish(), so the resting rotation is taken once per tea. Taking it
    // again in the middle of a swing would make the tilt permanent.
    if (rocks_)
        rocks_->stop();
    else
        pot_stood_ = room_pot_->rotation();
    rocks_ = room_pot_->tween();
    rocks_->run(0.6f, Ease::linear, [this](float t) {
        // Three swings that die away: at t = 1/12 the lean is 5 * 11/12, about 4.6 degrees, and at
        // t = 1 it is 0, so the pot ends as it stood.
        const float lean = radians(5.0f) * std::sin(3.0f * TAU * t) * (1.0f - t);
        room_pot_->set_rotation(pot_stood_ + Vec3{0.0f, 0.0f, lean});
    });
}

void TeaCrow::set_pot_down() {
    crow_->animator->play("tea_pot_push_out");
}

// ---- together

void TeaCrow::rejoice(bool then_sits) {
    crow_->animator->set_mood("happy", 3.0f);
    play_first({"happy_hop", "tea_proud"});
    // Has a ticket of its own, apart from later_, so that a sip can call off the sitting down
    // alone.
    if (then_sits)
        sits_ = after(tuning.sits_after_s, [this] { sit_down(); });
}

void TeaCrow::sit_down() {
    face_player([this] {
        // The clip is asked for first, so it is tried even when the crow already sits; if it
        // doesn't play, the old state stays.
        sitting_ = crow_->animator->play("sill_sit_in") || sitting_;
        crow_->face_point(StationResolver::sill_points().view);
    });
}

void TeaCrow::stand_up() {
    sitting_ = false;
    crow_->animator->clear_look();
    crow_->animator->play("stand_up");
}

// By itself the crow sips once until forget_sip(); a sip together with the player goes ahead
// regardless.
void TeaCrow::sip(bool with_player) {
    if (sipped_ && !with_player)
        return;
    sits_.stop();
    crow_->animator->set_mood("happy", 3.0f);
    if (sitting_)
        drink({"sill_sip"});
    else
        turn_then(table_ ? table_->cup_place(CROW) : pot_centre(),
                  [this] { drink({"tea_sip_in", "tea_sip"}); });
    sipped_ = true;
    if (table_)
        table_->crow_sip(CROW);
}

// Tea must not get cold.
void TeaCrow::drink_up() {
    if (distance(crow_->position(), AT_PLAYERS_CUP) < THERE_M)
        return drink_up_now();
    if (std::exchange(sitting_, false))
        crow_->animator->play("stand_up");
    set_out(Errand::DRINK_UP, BEHIND_CUPS);
    // Must follow set_out(), which replaces way_. The first point leads the crow round behind the
    // cups.
    way_.push_back(AT_PLAYERS_CUP);
}

void TeaCrow::drink_up_now() {
    crow_->animator->set_mood("happy", 3.0f);
    turn_then(table_->cup_place(PLAYER), [this] { drink({"tea_sip_in", "tea_sip"}); });
    table_->crow_sip(PLAYER);
}

// The clip tells when its beak is in the tea.
void TeaCrow::drink(std::initializer_list<const char*> clips) {
    // With a clip, crow_sip comes from its event through MOMENTS; only when none plays is it sent
    // here.
    if (!play_first(clips))
        crow_sip.emit();
}

void TeaCrow::breathe_out() {
    crow_->animator->set_mood("calm");
    if (!sitting_)
        play_first({"tea_sigh_with", "tea_sigh"});
}

void TeaCrow::begin_rest() {
    // Has to come before next_beat(), which multiplies by it.
    slowed_ = 1.0f;
    beat_left_ = next_beat();
    warmed_ = false;
    const Vec3 stand = StationResolver::sill_points().stand;
    if (distance(crow_->position(), stand) < tuning.lid_m)
        return;
    set_out(Errand::BACK, BEHIND_CUPS);
    way_.push_back(stand);
}

// Talk brings the crow to its feet, and it sits down again only when the talk is over. The stretch
// in small_thing() also keeps it standing until its time is up.
void TeaCrow::rest(bool talking) {
    if (talking) {
        if (sitting_)
            stand_up();
    } else if (underway() || stretching_) {
        return;
    } else if (!sitting_) {
        beat_left_ = next_beat();
        sit_down();
    } else if (beat_left_ <= 0.0f) {
        small_thing();
    }
}

// Each pause grows by a fifth: 8 to 15 seconds at first, then 9.6 to 18, up to 48 to 90. Dozing
// off, possible once per rest, doubles the pause that follows.
void TeaCrow::small_thing() {
    slowed_ = std::min(slowed_ * tuning.slower, tuning.slowest);
    beat_left_ = next_beat();
    if (!warmed_ && random_.chance(tuning.warms_itself)) {
        warmed_ = true;
        beat_left_ *= 2.0f;
        crow_->animator->clear_look();
        crow_->animator->play("tea_cup_sit_in");
        return;
    }
    if (random_.chance(0.7f)) {
        // With its cup nearly empty, it stirs in six of ten cases instead of drinking; if the stir
        // comes to nothing, it sips after all.
        if (table_ && table_->fill(CROW) < LAST_SIP && random_.chance(0.6f) &&
            crow_->stir(random_) > 0.0f)
            return;
        drink({"sill_sip"});
        if (table_)
            table_->crow_sip(CROW);
        return;
    }
    stand_up();
    // Tells on_clip_finished() that this stand_up is a stretch, after which the crow turns to the
    // player. When it is cleared after 4 seconds, rest() may sit the crow down again.
    stretching_ = true;
    in_a_while(1.4, [this] {
        if (random_.chance(0.5f) || !crow_->animator->play("happy_hop"))
            crow_->animator->play_action("nod");
    });
    in_a_while(4.0, [this] { stretching_ = false; });
}

// ---- clips

void TeaCrow::on_clip_event(const std::string& clip, const std::string& event) {
    if (!here_)
        return;
    for (const ClipMoment& moment : MOMENTS)
        if (clip == moment.clip && event == moment.event)
            moment.act(*this, table_);
}

void TeaCrow::on_clip_finished(const std::string& clip) {
    if (!here_)
        return;
    // A stir while sitting ends in the plain idle pose, so the view from the window is put back.
    if (sitting_ && crow_->animator->current() == "sit_idle")
        crow_->animator->play("sill_view");  // it had stirred
    if (sitting_ && (clip == "sill_sit_in" || clip == "sill_sip"))
        crow_->face_point(StationResolver::sill_points().view);
    else if (stretching_ && clip == "stand_up")
        face_player();
}
