/*
 * Plays the reading scene as a chain of steps, with `step_s_` counting the time in the current
 * one. begin() notes where the cushion belongs and looks for a place; process() then moves the
 * steps on, together with the animator's clip events and the signals of the bag. Reading itself
 * has no time limit: finish() starts the way back, and stop_now() cuts the scene short. A running
 * scene closes in end(), which puts the cushion home, gives the crow back and emits `done`. bind()
 * must come before all of this.
 */
#include "features/companionship/sit_reading.h"

#include <algorithm>
#include <cmath>

#include "features/companionship/nest_keeper.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_landing.h"
#include "features/crow/crow_spot.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_book_from_bag.h"
#include "features/crow_anim/crow_reader.h"
#include "features/dialogue/dialogue_director.h"
#include "features/room_set/open_book.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "room/inspection.h"

namespace {

constexpr float BOOK_AHEAD_M = 0.3f;
constexpr float FLY_MPS = 0.45f, FLY_ARC_M = 0.12f, SHORTEST_FLIGHT_S = 0.8f;
constexpr float GRAB_S = 8.0f, TURN_S = 3.0f, RISE_S = 0.9f, VANISH_S = 0.8f;
constexpr float LEFT = -1.0f, RIGHT = 1.0f;
// Off the way to the player, who sees a face and what it reads: the crow sits half turned to them
// and looks round at its book, which stands aslant.
constexpr float BODY_DEG = 40.0f, BOOK_DEG = 65.0f, ASLANT_DEG = 45.0f;

Vec3 turned(Vec3 way, float angle_deg) {
    return Quat::axis_angle(UP, radians(angle_deg)) * way;
}

float eased(float k) {  // slow at both ends, quicker between than a sine
    constexpr float POWER = 1.6f;
    // At a quarter of the time 0.5 to the power of 1.6, halved, gives about 0.16 of the way; at
    // three quarters it is about 0.84.
    return k < 0.5f ? std::pow(2.0f * k, POWER) / 2.0f
                    : 1.0f - std::pow(2.0f - 2.0f * k, POWER) / 2.0f;
}

}  // namespace

void SitReading::bind(CrowBehavior& actor, NestKeeper& nest) {
    actor_ = &actor;
    nest_ = &nest;
    actor.animator->clip_event.connect(
        this, [this](const std::string&, const std::string& event) { hear(event); });
    CrowBookFromBag& bag = *actor.animator->book_from_bag();
    bag.done.connect(this, [this] {
        // The bag's signals only matter while this scene waits for its book.
        if (step_ != Step::PULL)
            return;
        enter(Step::FACE);
        actor_->face_body(place_.point + place_.facing);
    });
    bag.cancelled.connect(this, [this] {
        if (step_ == Step::PULL)
            stop_now();
    });
}

void SitReading::enter(Step step) {
    step_ = step;
    step_s_ = 0.0f;
}

float SitReading::seconds(std::string_view clip) const {
    return actor_->locomotion->seconds(clip);
}

Vec3 SitReading::seat_offset() const {
    const auto* spot = cushion_->find<SpaceNode>("CrowSpot");
    return spot ? spot->global_position() - cushion_->global_position() : Vec3{};
}

// Where to read.

SitReading::Place SitReading::place_at(Vec3 point, float side) const {
    // From where they see it now: the view goes along with the crow.
    const Vec3 way = (actor_->viewer() - actor_->position()).flat().normalized();
    // The book is 25 degrees further round than the body. Straight at the crow its pages would
    // look 115 degrees off the way to the player; the slant brings that down to 70.
    const Vec3 ahead = turned(way, side * BOOK_DEG);
    return {.valid = true,
            .point = point,
            .facing = turned(way, side * BODY_DEG),
            .foot = point + ahead * BOOK_AHEAD_M,
            .pages = turned(-ahead, side * ASLANT_DEG)};
}

SitReading::Place SitReading::any_place(Vec3 point) const {
    // Away from the nearer side: left of the middle the scene opens to the other side. The place
    // counts as valid without any check of the ground.
    return place_at(point, point.x < 0.0f ? RIGHT : LEFT);
}

SitReading::Place SitReading::find_place() const {
    constexpr Vec2 OFFSETS[]{{0, 0},          {-0.25f, 0},    {0.25f, 0},   {0, -0.2f},
                             {-0.25f, -0.2f}, {0.25f, -0.2f}, {-0.45f, 0},  {0.45f, 0},
                             {0, 0.2f},       {-0.25f, 0.2f}, {0.25f, 0.2f}};
    const StationResolver room(actor_->world(), *actor_);
    // The crow's own position comes first, then the desk spots. With eleven offsets and two sides
    // each, the first place that fits wins, so the crow does not go further than the list makes
    // it.
    std::vector<Vec3> bases{actor_->position()};
    for (const char* id : {"desk.home", "desk.left", "desk.right"}) {
        if (const CrowSpot* spot = actor_->spots->get_spot(id))
            bases.push_back(spot->global_position());
    }
    for (const Vec3 base : bases) {
        for (const Vec2 offset : OFFSETS) {
            const Vec3 point = base + Vec3{offset.x, 0.0f, offset.y};
            const std::string surface = room.support_of(Box::around(point, Vec3::all(0.02f)));
            if (surface.empty())
                continue;
            // Free means on the same surface as the cushion, so that nothing hangs over an edge or
            // stands on another level, and with room for the crow.
            const auto free = [&](Vec3 at) {
                return room.support_of(Box::around(at, Vec3::all(0.02f))) == surface &&
                       CrowLanding::clear(actor_->world(), *actor_,
                                          at + UP * StationResolver::FIT_LIFT_M);
            };
            for (const float side : {RIGHT, LEFT}) {
                const Place place = place_at(point, side);
                // Sideways along the open book, 20 cm to each hand. Tested are the seat, the foot
                // of the book, both its sides, and a point two thirds of the way between seat and
                // book.
                const Vec3 half = cross(place.pages, UP) * 0.2f;
                if (free(point) && free(place.foot) && free(place.foot + half) &&
                    free(place.foot - half) && free(lerp(point, place.foot, 0.67f)))
                    return place;
            }
        }
    }
    // Not valid: begin() then leaves the cushion where it is and reads there.
    return {};
}

void SitReading::begin(SpaceNode& cushion) {
    // Must come before the claim, because end() gives the claim back and sets `carried` to false.
    if (busy())
        end();
    actor_->claim(CLAIM, CrowClaims::PRIORITY_STAGED + 1, CrowClaims::Kind::STAGED, true);
    // Stops NestKeeper's own frames, which would otherwise release or settle the crow in the
    // middle of the scene.
    nest_->carried = true;
    cushion_ = &cushion;
    home_ = cushion.global_transform();
    place_ = find_place();
    if (place_.valid) {
        enter(Step::LIFT);
        actor_->face_body(cushion.global_position());
    } else {
        place_ = any_place(nest_->rest_point().finite() ? nest_->rest_point()
                                                        : cushion.global_position());
        pull_book();
    }
}

// Frame by frame.

void SitReading::process(double frame_s) {
    if (!busy())
        return;
    // A flight goes on even when something else wants the crow, since its hold has to end on the
    // ground.
    const bool flying = step_ == Step::FLY || step_ == Step::HOME_FLY;
    if (!cushion_) {
        end();
        return;
    }
    if (!flying && !actor_->free_for(CrowWish::WORK)) {
        // The scene stands still here: `step_s_` does not grow, and the claim below is taken again
        // once the crow is free.
        actor_->release(CLAIM);
        return;
    }
    actor_->claim(CLAIM, CrowClaims::PRIORITY_STAGED + 1, CrowClaims::Kind::STAGED, true);
    step_s_ += frame_step(frame_s);
    const bool still = !actor_->is_moving();
    switch (step_) {
        case Step::LIFT:
        case Step::HOME_LIFT:
            lift();
            return;
        case Step::FLY:
        case Step::HOME_FLY:
            fly();
            return;
        case Step::DROP:
            if (step_s_ >= seconds("nest_drop_settle"))
                pull_book();
            return;
        case Step::HOME_DROP:
            if (step_s_ >= seconds("nest_drop_settle"))
                end();
            return;
        case Step::PULL: {
            CrowBookFromBag& bag = *actor_->animator->book_from_bag();
            // The bag is asked once, after the crow has had 0.3 s to start turning and has come to
            // rest. The step then ends with the bag's own signal.
            if (!asked_ && book_ && !bag.busy() && still && step_s_ > 0.3f) {
                asked_ = true;
                // It stands beside the cushion, not in the air before the crow that sits on top.
                place_.foot.y = cushion_->global_position().y;
                bag.pull_out(*book_, place_.foot, place_.pages);
            }
            return;
        }
        case Step::FACE:
            // After 3 s the crow sits down even if its turn has not come to rest.
            if (still || step_s_ >= TURN_S) {
                enter(Step::SIT);
                actor_->animator->play("cushion_settle");
                if (auto* soft = as<RestingCushion>(cushion_.get()))
                    soft->set_occupied(true);
            }
            return;
        case Step::SIT:
            if (step_s_ >= seconds("cushion_settle") && book_) {
                enter(Step::READ);
                actor_->animator->reader()->start(*book_);
            }
            return;
        case Step::RISE:
            rise();
            return;
        // READ ends up here and lasts until finish() or stop_now().
        default:
            return;
    }
}

void SitReading::lift() {
    const bool home = step_ == Step::HOME_LIFT;
    if (!home && step_s_ > GRAB_S && !in_beak_) {  // it stays where it is, and so does the crow
        nest_->carried = false;
        place_ = any_place(actor_->position());
        pull_book();
        return;
    }
    // First the lift-off clip is played, whose grab event sets `in_beak_` through hear(). The
    // flight waits for both the grab and the carrying clip.
    const std::string& clip = actor_->animator->current();
    if (in_beak_ && clip == "nest_carry_fly")
        take_off(home ? home_.origin + seat_offset() : place_.point + UP * seat_offset().y);
    else if (step_s_ > 0.2f && !actor_->is_moving() && clip != "carry_liftoff" &&
             clip != "nest_carry_fly")
        actor_->animator->play("carry_liftoff");
}

void SitReading::take_off(Vec3 to) {
    // If the hold is refused the step stays the same, and lift() tries again in the next frame.
    if (!actor_->locomotion->begin_hold())
        return;
    from_ = actor_->position();
    to_ = to;
    // 0.9 m take 2 s. 0.2 m would take 0.44 s and are stretched to 0.8 s.
    flight_s_ = std::max(SHORTEST_FLIGHT_S, distance(from_, to_) / FLY_MPS);
    const Vec3 way = (to_ - from_).flat();
    // Almost straight up or down there is no direction to face, so the yaw is kept.
    if (way.length() > 0.02f)
        actor_->anchor->set_yaw(std::atan2(way.x, way.z));
    enter(step_ == Step::HOME_LIFT ? Step::HOME_FLY : Step::FLY);
}

void SitReading::fly() {
    const float k = std::min(step_s_ / flight_s_, 1.0f);
    // The arc adds nothing at either end and 12 cm halfway, on top of the straight line.
    actor_->locomotion->hold_at(lerp(from_, to_, eased(k)) + UP * (FLY_ARC_M * std::sin(PI * k)));
    if (k >= 1.0f)
        land();
}

void SitReading::land() {
    actor_->locomotion->end_hold(to_);
    // Set before the clip starts, as its drop event asks the step whether the cushion is put down
    // at home.
    enter(step_ == Step::HOME_FLY ? Step::HOME_DROP : Step::DROP);
    actor_->animator->play("nest_drop_settle");
}

void SitReading::hear(const std::string& event) {
    if (event == "grab" && (step_ == Step::LIFT || step_ == Step::HOME_LIFT) && cushion_) {
        actor_->animator->hold_in_beak(*cushion_, Transform{}, true);
        in_beak_ = true;
    } else if (event == "drop" && in_beak_) {
        drop_cushion(step_ == Step::HOME_DROP);
    }
}

void SitReading::drop_cushion(bool home) {
    if (std::exchange(in_beak_, false))
        actor_->animator->release_from_beak();
    if (!cushion_)
        return;
    if (home) {
        cushion_->set_global_transform(home_);
        return;
    }
    // Height and rotation stay those of home; only the level position changes, shifted by the seat
    // offset so that the crow's spot lies under the crow.
    Transform under = home_;
    under.origin =
        Vec3{actor_->position().x, home_.origin.y, actor_->position().z} - seat_offset().flat();
    cushion_->set_global_transform(under);
}

Vec3 SitReading::to_book() const {
    // Relies on the order of Step: PULL, FACE, SIT and READ must stay next to each other.
    return step_ >= Step::PULL && step_ <= Step::READ ? (place_.foot - place_.point).flat()
                                                      : Vec3{};
}

void SitReading::pull_book() {
    enter(Step::PULL);
    asked_ = false;
    OpenBook& made = actor_->world().make<OpenBook>("FocusBook");
    made.set_visible(false);
    book_ = &made;
    actor_->face_body(place_.foot);
}

// The end.

void SitReading::lose_book() {
    // `book_` is let go at once, while the node lives on for 0.8 s to fade. A second call does
    // nothing, so finish() and end() may both ask.
    if (!book_)
        return;
    book_->vanish();
    book_->after(VANISH_S, [book = book_.get()] { book->free_later(); });
    book_ = nullptr;
}

void SitReading::finish() {
    // Tells `done` even when nothing runs, so that whoever waits for it is not left waiting.
    if (step_ == Step::NONE) {
        done.emit();
    } else if (step_ == Step::READ) {
        actor_->animator->reader()->stop();
        lose_book();
        if (auto* soft = as<RestingCushion>(cushion_.get()))
            soft->set_occupied(false);
        actor_->animator->play("cushion_rise");
        enter(Step::RISE);
    } else if (step_ != Step::RISE) {
        // Before the reading, or on the way home, there is nothing to get up from, so the scene is
        // cut short.
        stop_now();
    }
}

void SitReading::rise() {
    if (step_s_ < RISE_S)
        return;
    // The cushion was never carried off, so no flight home is needed.
    if (distance(cushion_->global_position(), home_.origin) < 0.01f) {
        end();
        return;
    }
    enter(Step::HOME_LIFT);
    actor_->face_body(cushion_->global_position());
}

void SitReading::stop_now() {
    if (!busy())
        return;
    CrowAnimator& body = *actor_->animator;
    const bool flying = step_ == Step::FLY || step_ == Step::HOME_FLY;
    // Worked out while `step_` still tells which way the crow flies: out from `from_` to the
    // place, or home from the place to `to_`.
    const Vec3 behind = step_ == Step::FLY ? from_ : place_.point;
    const Vec3 ahead = step_ == Step::FLY ? place_.point : to_;
    if (step_ == Step::READ)
        body.reader()->stop();
    // Has to be known before drop_cushion() puts the cushion home, after which the distance would
    // be 0.
    const bool away = !in_beak_ && cushion_ && place_.valid &&
                      distance(cushion_->global_position(), home_.origin) > 0.01f;
    step_ = Step::NONE;  // before the bag answers
    if (body.book_from_bag()->busy())
        body.book_from_bag()->cancel();
    drop_cushion(true);
    if (flying) {
        // Both ends of the flight are ground; it comes down at the nearer one.
        const Vec3 here = actor_->position();
        actor_->locomotion->end_hold(here);
        actor_->move_to(distance(here, behind) < distance(here, ahead) ? behind : ahead);
    } else if (away && actor_->locomotion->begin_hold()) {
        actor_->locomotion->end_hold(place_.point);  // the seat has gone from under it
    }
    if (auto* soft = as<RestingCushion>(cushion_.get()))
        soft->set_occupied(false);
    end();
}

void SitReading::end() {
    lose_book();
    if (cushion_)
        cushion_->set_global_transform(home_);
    enter(Step::NONE);
    nest_->carried = false;
    actor_->release(CLAIM);
    // Comes last: a listener finds busy() false and the claim returned, and may begin() again.
    done.emit();
}
