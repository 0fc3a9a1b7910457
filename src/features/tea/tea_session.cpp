/*
 * Turns one finger's touches into stirring, drinking and pouring. Input picks the mode and the
 * finger's target; process() then moves things on each frame, with carry() for a dragged pot and
 * stand() for any other, and both end in tip() and pour(). A cup index equal to the number of cups
 * means that the pot is at home. The level of the tea is kept in each cup's TeaFx, which drinking
 * lowers and pouring raises.
 */
#include "features/tea/tea_session.h"

#include <cmath>

#include "features/tea/tea_fx.h"
#include "features/tea/tea_pour.h"
#include "platform/base/numbers.h"
#include "platform/canvas/control.h"
#include "platform/canvas/points.h"
#include "platform/space/space_world.h"

namespace {

constexpr float REST_TO_DRINK_S = 0.45f, ROLLS = 14.0f;  // points
// A full cup lasts 1 / 0.06, about 17 seconds of drinking. LAST_SIP is both the least that a press
// reacts to and the rest that goes at once when a sip ends.
constexpr float SIP_PER_S = 0.06f, LAST_SIP = 0.05f, FULL = 0.999f;
constexpr float STIR_TAP = 18.0f;  // points of stirring between two touches

// At 38 degrees per second the flow begins after 0.42 s and is full after 1.05 s, shortly before
// the pot stops at 46 degrees.
constexpr float TILT_MAX = radians(46.0f), FLOW_FROM = radians(16.0f), FLOW_FULL = radians(40.0f);
constexpr float TILT_SPEED = radians(38.0f), TILT_BACK = radians(70.0f);  // per second
constexpr float LIFT_M = 0.1f;  // at full tilt, in the pot's own measure
constexpr float FLOWS = 0.02f;
constexpr float FILL_PER_S = 0.29f, SIZE_FEEL = 0.12f;

constexpr float POT_HIT_M = 0.09f, POT_BODY_M = 0.05f, CUP_HIT_M = 0.045f;
constexpr float CARRY_M = 0.09f;  // over the table
constexpr float CATCH_M = 0.26f, LET_GO_M = 0.4f, SWAP_M = 0.08f, INTENT_M = 0.025f;
constexpr float OVER_CUP_M = 0.25f;
constexpr float REACH_M = 0.6f;  // the pot does not leave the table,
constexpr float BACK_M = 0.16f;  // behind which the window stands
constexpr float FAR_M = 10.0f;
constexpr float SNAP_S = 0.28f, GLIDE_S = 0.9f, HOP_M = 0.03f;

constexpr TeaCup name_of(std::size_t cup) {
    return cup == 0 ? TeaCup::PLAYER : TeaCup::CROW;
}

}  // namespace

TeaSession::TeaSession(Things things, Pouring pouring) : things_(std::move(things)), way_(pouring) {
    at_cup_ = pouring == Pouring::DRAG ? things_.cups.size() : 0;
}

void TeaSession::place_pot(const std::array<Transform, 2>& spots, const Transform& home) {
    spots_ = spots;
    home_ = home;
    // A carried or gliding pot is left alone. A glide reads its goal anew in each frame, so it
    // still ends at the new place.
    if (things_.pot && mode_ != Mode::DRAG && glide_ >= 1.0f)
        things_.pot->set_global_transform(spot(at_cup_));
}

float TeaSession::sip_floor() {
    return SIP_TO_EMPTY.get() ? 0.0f : 0.25f;
}

// ---- where things are

const SpaceNode& TeaSession::cup(std::size_t index) const {
    return *things_.cups[index]->first_above<SpaceNode>();
}

const Transform& TeaSession::spot(std::size_t cup) const {
    return cup < std::min(spots_.size(), things_.cups.size()) ? spots_[cup] : home_;
}

bool TeaSession::full(std::size_t cup) const {
    return things_.cups[cup]->fill >= FULL;
}

std::optional<Ray> TeaSession::ray(Vec2 point) const {
    const Camera* camera = inside_tree() ? SpaceWorld::of(*this).camera() : nullptr;
    return camera ? std::optional(camera->ray(point)) : std::nullopt;
}

Vec3 TeaSession::pot_centre() const {
    const SpaceNode* body = things_.pot ? things_.pot->first_below<SpaceNode>() : nullptr;
    if (!body)
        return Vec3::none();
    const Transform& place = body->global_transform();
    // The basis carries tilt and scale, so the centre leans and grows with the pot.
    return place.origin + place.basis.y * 0.065f;
}

bool TeaSession::hit_pot(Vec2 point) const {
    const auto sight = ray(point);
    // A pot that rests beside a cup leaves the cup to whoever wants to drink.
    const float reach = cup_at(point) ? POT_BODY_M : POT_HIT_M;
    // The length of the cross product is the distance from the centre to the line of sight,
    // provided that the direction has length one.
    return things_.pot && sight &&
           cross(pot_centre() - sight->from, sight->direction).length() < reach;
}

Vec3 TeaSession::tea_point(std::size_t cup, Vec2 point) const {
    return point_at(cup, point, things_.cups[cup]->surface_y());
}

Vec3 TeaSession::point_at(std::size_t index, Vec2 point, float height) const {
    const auto sight = ray(point);
    // A nearly level ray meets the plane far away or not at all, so the cup's own position stands
    // in. Otherwise, from 0.6 down to 0.1 with a slope of -0.5, the ray is followed for 1.0.
    if (!sight || std::abs(sight->direction.y) < 0.0001f)
        return cup(index).global_position();
    return sight->at((height - sight->from.y) / sight->direction.y);
}

bool TeaSession::inside(std::size_t index, Vec3 point) const {
    const SpaceNode& own = cup(index);
    return (point - own.global_position()).flat().length() < CUP_HIT_M * own.scale().x;
}

// Who looks from the side sees more of a cup's wall than of its tea, and lays the finger there.
std::optional<std::size_t> TeaSession::cup_at(Vec2 point) const {
    for (std::size_t i = 0; i < things_.cups.size(); ++i) {
        const float foot = cup(i).global_position().y;
        if (inside(i, tea_point(i, point)) || inside(i, point_at(i, point, foot)))
            return i;
    }
    return std::nullopt;
}

float TeaSession::angle_of(std::size_t index, Vec3 point) const {
    const Vec3 from = point - cup(index).global_position();
    // Runs from -PI to PI, so differences must be wrapped: from 3.1 to -3.1 is a turn of 0.08, not
    // 6.2.
    return std::atan2(from.z, from.x);
}

std::optional<TeaCup> TeaSession::pot_over() const {
    return at_cup_ < things_.cups.size() ? std::optional(name_of(at_cup_)) : std::nullopt;
}

// ---- the finger

void TeaSession::handle_input(const InputEvent& event) {
    const auto pointer = pointer_of(event);
    if (!pointer || pointer->finger < Pointer::MOUSE)
        return;
    switch (pointer->phase) {
        case Pointer::Phase::PRESS:
            return press(pointer->point);
        case Pointer::Phase::MOVE:
            return move(pointer->point);
        default:
            return release();
    }
}

void TeaSession::press(Vec2 point) {
    release();  // a second press without a lift between them
    pressed_ = true;
    rests_at_ = last_ = point;
    rests_s_ = trail_ = 0.0f;
    // The pot goes before the cups. A dragged pot may be caught in mid-glide, since pick_up() ends
    // the glide; one that is held to pour must have arrived first.
    if (hit_pot(point) && (glide_ >= 1.0f || way_ == Pouring::DRAG)) {
        if (way_ == Pouring::HOLD)
            mode_ = Mode::POT;
        else
            pick_up(point);
        return;
    }
    const auto touched = cup_at(point);
    if (!touched || things_.cups[*touched]->fill < LAST_SIP)
        return;
    // swirl() writes to the cup touched last and to no other, so the old one would keep its stir
    // if it were not cleared here.
    if (cup_ && cup_ != touched) {  // the spoon leaves the other cup
        things_.cups[*cup_]->stir = 0.0f;
        swirl_ = 0.0f;
    }
    cup_ = touched;
    mode_ = Mode::CUP;
    const Vec3 at = tea_point(*cup_, point);
    angle_ = angle_of(*cup_, at);
    things_.cups[*cup_]->poke(at, 0.7f);
    tap.emit(0.7f);
}

void TeaSession::move(Vec2 point) {
    if (!pressed_)
        return;
    // Measured from where the rest began, not from the last point, so a slow creep also ends the
    // rest and the sip.
    if (distance(point, rests_at_) > ROLLS * point_size(*this)) {
        rests_at_ = point;
        rests_s_ = 0.0f;
        stop_drinking();
    }
    if (mode_ == Mode::DRAG)
        follow_finger(point);
    else if (mode_ == Mode::CUP)
        stir_tea(point);
    last_ = point;
}

void TeaSession::stir_tea(Vec2 point) {
    const Vec3 at = tea_point(*cup_, point);
    if (!inside(*cup_, at))
        return;
    const float angle = angle_of(*cup_, at);
    // A steady 0.05 radians per move draws swirl_ toward 60 * 0.05 = 3, which is a stir of 3 / 5 =
    // 0.6. The quarter step evens out jerky moves.
    swirl_ = lerp(swirl_, 60.0f * std::abs(wrap_angle(angle - angle_)), 0.25f);
    angle_ = angle;
    stir.emit(std::clamp(swirl_ / 5.0f, 0.0f, 1.0f));
    trail_ += distance(point, last_) / point_size(*this);
    if (trail_ <= STIR_TAP)
        return;
    // 30 points give 0.5, and from 36 on it stays at 0.6, below the 0.7 of a press, so that
    // listeners can tell the two apart.
    const float strength = std::clamp(trail_ / 60.0f, 0.25f, 0.6f);
    trail_ = 0.0f;
    things_.cups[*cup_]->poke(at, strength);
    tap.emit(strength);
}

void TeaSession::release() {
    if (!pressed_)
        return;
    pressed_ = false;
    stop_drinking();
    // go_on() needs to know what was let go, so the mode is kept before it is cleared.
    const Mode was = released_ = std::exchange(mode_, Mode::IDLE);
    // The index after the last cup is home, so a pot that filled the last one goes back there. A
    // cup that is not full keeps the pot.
    if (was == Mode::POT && at_cup_ < things_.cups.size() && full(at_cup_))
        send_pot(at_cup_ + 1);
    if (was == Mode::DRAG) {
        carried_.latched.reset();
        end_pour();
        send_pot(things_.cups.size());
    }
}

// The pot comes back to where it hung below the finger.
void TeaSession::go_on(Vec2 point) {
    if (released_ != Mode::DRAG)
        return press(point);
    pressed_ = true;
    rests_at_ = last_ = point;
    // pick_up() takes a new grip from wherever the pot has glided to since, so the old one is
    // saved and put back.
    const Vec3 grip = carried_.grip;
    pick_up(point);
    carried_.grip = grip;
}

void TeaSession::drink(float dt) {
    if (!pressed_ || mode_ != Mode::CUP)
        return;
    rests_s_ += dt;
    TeaFx& tea = *things_.cups[*cup_];
    const float least = sip_floor();
    // Only the player's cup, index 0, can be drunk from. In CUP mode cup_ is always set, because
    // press() sets both together.
    if (!drinking_ && rests_s_ > REST_TO_DRINK_S && *cup_ == 0 && tea.fill > least) {
        drinking_ = true;
        tea.steam = 1.0f;
        sip_start.emit();
    }
    if (!drinking_)
        return;
    // The inner min keeps a level that is already under the floor from being raised: with a floor
    // of 0.25, a fill of 0.1 stays at 0.1.
    tea.fill = std::max(tea.fill - SIP_PER_S * dt, std::min(tea.fill, least));
    if (tea.fill <= least)
        stop_drinking();  // the last drop
}

void TeaSession::stop_drinking() {
    // The exchange lets this be called at any time and still gives one sip_end for each sip_start.
    if (!std::exchange(drinking_, false))
        return;
    TeaFx& tea = *things_.cups[*cup_];
    if (sip_floor() == 0.0f && tea.fill < LAST_SIP)
        tea.fill = 0.0f;
    tea.steam = 0.4f;
    tea.poke(cup(*cup_).global_position() + UP * 0.06f, 0.5f);
    sip_end.emit();
}

void TeaSession::swirl(float dt) {
    if (!cup_)
        return;
    // Fades by time, not by frames: after one second about 0.22 is left. It goes on after the
    // finger has lifted, as cup_ is kept.
    swirl_ *= std::exp(-1.5f * dt);
    if (swirl_ < 0.01f)
        swirl_ = 0.0f;
    things_.cups[*cup_]->stir = std::clamp(swirl_ / 5.0f, 0.0f, 1.0f);
}

void TeaSession::process(double dt) {
    const auto seconds = static_cast<float>(dt);
    drink(seconds);
    swirl(seconds);
    if (!things_.pot)
        return;
    if (mode_ == Mode::DRAG)
        carry(seconds);
    else
        stand(seconds);
}

// ---- the pot

void TeaSession::send_pot(std::size_t to) {
    glide_from_ = things_.pot->global_transform();
    at_cup_ = std::min(to, things_.cups.size());
    glide_ = 0.0f;
}

void TeaSession::tip(float wanted, float dt) {
    const float before = tilt_;
    tilt_ = move_toward(tilt_, wanted, (wanted > tilt_ ? TILT_SPEED : TILT_BACK) * dt);
    // A dragged pot has already sent pot_tilt in pick_up(), so here it is sent only for one that
    // is held at its cup.
    if (before == 0.0f && tilt_ > 0.0f && way_ == Pouring::HOLD)
        pot_tilt.emit();
    if (before > 0.0f && tilt_ == 0.0f)
        pot_set.emit();
}

// The spout dips toward the cup, and the pot rises so that it stays over the rim.
Transform TeaSession::tipped(const Transform& base, float near) const {
    // The rise runs ahead of the tilt: at half tilt k * (2 - k) is already 0.75. `near` scales the
    // rise alone, not the turn.
    const float k = tilt_ / TILT_MAX;
    return base * Transform{Quat::axis_angle({0.0f, 0.0f, 1.0f}, -tilt_),
                            {0.0f, LIFT_M * k * (2.0f - k) * near, 0.0f}};
}

void TeaSession::stand(float dt) {
    const bool at_a_cup = at_cup_ < things_.cups.size();
    if (at_a_cup && things_.stream)
        things_.stream->target = things_.cups[at_cup_];
    const bool gliding = glide_ < 1.0f;
    if (gliding) {
        glide_ = std::min(glide_ + dt / GLIDE_S, 1.0f);
        const float way = smoothstep(0.0f, 1.0f, glide_);
        Transform place = mix(glide_from_, spot(at_cup_), way);
        place.origin.y += HOP_M * std::sin(PI * way);
        things_.pot->set_global_transform(place);
    }
    const bool leans = mode_ == Mode::POT && at_a_cup && !full(at_cup_) && !gliding;
    const float before = tilt_;
    tip(leans ? TILT_MAX : 0.0f, dt);
    // During a glide the tilt is already part of glide_from_ and is mixed away with it. Checking
    // `before` too draws the last step, in which the pot becomes upright.
    if (!gliding && (tilt_ != 0.0f || before != 0.0f))
        things_.pot->set_global_transform(tipped(spot(at_cup_), 1.0f));
    pour(at_a_cup && !gliding ? std::optional(at_cup_) : std::nullopt,
         smoothstep(FLOW_FROM, FLOW_FULL, tilt_), dt);
}

void TeaSession::pick_up(Vec2 point) {
    mode_ = Mode::DRAG;
    glide_ = 1.0f;
    const Transform& now = things_.pot->global_transform();
    // The height goes into lift instead, so that the pot does not jump when taken: 0.045 above
    // home gives a lift of 0.5.
    const Vec3 place{now.origin.x, home_.origin.y, now.origin.z};
    carried_ = {.finger = place, .place = place, .start = place, .turn = now.basis.rotation()};
    carried_.lift = std::clamp((now.origin.y - home_.origin.y) / CARRY_M, 0.0f, 1.0f);
    follow_finger(point);
    // Must follow follow_finger(), which sets the finger. carry() takes the grip off again, so its
    // first goal is where the pot already is.
    carried_.grip = (carried_.finger - place).flat();
    pot_tilt.emit();
    pot_picked_up.emit();
}

void TeaSession::follow_finger(Vec2 point) {
    const auto sight = ray(point);
    if (!sight)
        return;
    carried_.sight = *sight;
    const auto [from, way] = *sight;
    // The finger lies on the carrying plane or on the upright plane at the back, whichever its ray
    // meets first. A ray that does not run toward a plane gets FAR_M, so a finger above the
    // horizon moves along the back.
    const float down = way.y < 0.0f ? (home_.origin.y + CARRY_M - from.y) / way.y : FAR_M;
    const float out = way.z < 0.0f ? (home_.origin.z - BACK_M - from.z) / way.z : FAR_M;
    const Vec3 aside = (sight->at(std::min(down, out)) - home_.origin).flat();
    // Keeps the direction and shortens the way: 0.9 m from home is scaled by 0.6 / 0.9 and ends at
    // 0.6 m.
    carried_.finger = home_.origin + aside * std::min(1.0f, REACH_M / aside.length());
}

// A pot that is seen over a cup is meant for it, though from the player's seat it then hangs
// behind.
float TeaSession::pot_to(std::size_t index) const {
    const Vec3 place = cup(index).global_position();
    const float far = std::min((carried_.place - spot(index).origin).flat().length(),
                               (carried_.place - place).flat().length());
    const Ray& sight = carried_.sight;
    const Vec3 way = sight.direction.flat();
    // The point of the ray that passes closest to the cup when seen from above. It counts only if
    // it lies over the cup by less than OVER_CUP_M.
    const Vec3 over =
        sight.at(dot(place - sight.from, way) / std::max(way.length_squared(), 0.0001f));
    const bool above = over.y > place.y && over.y < place.y + OVER_CUP_M;
    return above ? std::min(far, (over - place).flat().length()) : far;
}

std::optional<std::size_t> TeaSession::nearest_cup() const {
    if (carried_.lift < 0.3f || !carried_.moved)
        return std::nullopt;
    std::optional<std::size_t> now = carried_.latched;
    // Caught below 0.26 m but let go only beyond 0.4 m, so a pot near the edge does not flicker
    // between the two.
    if (now && pot_to(*now) > LET_GO_M)
        now.reset();
    std::optional<std::size_t> best;
    float least = 0.0f;
    for (std::size_t i = 0; i < things_.cups.size(); ++i) {
        // The surcharge only ranks the cups; the catch below uses the true distance. A full cup at
        // 0.05 counts as 0.55 and loses to an unfilled one at 0.2.
        const float far = pot_to(i) + (full(i) ? 0.5f : 0.0f);  // one that is full can wait
        if (pot_to(i) < CATCH_M && (!best || far < least)) {
            best = i;
            least = far;
        }
    }
    // A cup that was full on arrival gives way at once to an unfilled one in reach. One that was
    // filled during the visit holds the pot until another is nearer by more than SWAP_M.
    const bool passes = carried_.found_full && best && !full(*best);
    if (!now || passes || (best && best != now && pot_to(*best) < pot_to(*now) - SWAP_M))
        return best;
    return now;
}

void TeaSession::latch(std::optional<std::size_t> cup) {
    if (cup == carried_.latched)
        return;
    end_pour();
    // Straight from cup to cup, half the snap is given up, so the pot leaves the old place softly
    // and has to settle again before it pours.
    if (cup && carried_.latched)
        carried_.snap *= 0.5f;
    carried_.latched = cup;
    if (!cup)
        return;
    // latched_last outlives the latch, because carry() still blends away from that spot while snap
    // runs back to 0.
    carried_.latched_last = at_cup_ = *cup;
    carried_.found_full = full(*cup);
    pot_latched.emit(name_of(*cup));
}

void TeaSession::carry(float dt) {
    Carried& pot = carried_;
    const Vec3 goal = pot.finger - pot.grip;
    pot.place = lerp(pot.place, {goal.x, home_.origin.y, goal.z}, smooth_weight(14.0f, dt));
    pot.lift = lerp(pot.lift, 1.0f, smooth_weight(7.0f, dt));
    pot.moved |= distance(pot.place, pot.start) > INTENT_M;
    // Needs this frame's place, lift and moved, and must come before snap, which runs toward what
    // is latched now.
    latch(nearest_cup());
    pot.snap = move_toward(pot.snap, pot.latched ? 1.0f : 0.0f, dt / SNAP_S);
    const float near = smoothstep(0.0f, 1.0f, pot.snap);
    pot.turn = slerp(pot.turn, home_.basis.rotation(), smooth_weight(7.0f, dt));

    Transform base{pot.turn, pot.place + UP * (CARRY_M * pot.lift), home_.basis.scale()};
    if (pot.latched_last && (pot.latched || pot.snap > 0.0f)) {
        Transform over = spot(*pot.latched_last);
        over.origin.y += CARRY_M * pot.lift * (1.0f - near);
        base = mix(base, over, near);
        if (things_.stream)
            things_.stream->target = things_.cups[*pot.latched_last];
    }
    const bool wants = pot.latched && !full(*pot.latched);
    // Upright until halfway in: at near 0.7 the wish is 23 degrees, and tip() still limits the
    // speed.
    tip(wants ? TILT_MAX * smoothstep(0.5f, 0.9f, near) : 0.0f, dt);
    things_.pot->set_global_transform(
        mix(things_.pot->global_transform(), tipped(base, near), smooth_weight(9.0f, dt)));
    // On its way from one cup to the other it spills nothing.
    pour(near > 0.5f ? pot.latched : std::nullopt, smoothstep(FLOW_FROM, FLOW_FULL, tilt_), dt);
}

float TeaSession::fill_rate(std::size_t cup) const {
    if (cup >= things_.cups.size())
        return FILL_PER_S;
    // Smaller cups fill only a little faster: half the capacity gives 2 to the power 0.12, about
    // 1.09, so 0.315 per second instead of 0.29.
    const float ratio =
        things_.cups[0]->capacity() / std::max(things_.cups[cup]->capacity(), 1e-9f);
    return FILL_PER_S * std::pow(ratio, SIZE_FEEL);
}

void TeaSession::pour(std::optional<std::size_t> cup, float flow, float dt) {
    if (!cup || full(*cup))
        flow = 0.0f;
    if (things_.stream)
        things_.stream->flow = flow;
    if (flow <= FLOWS)
        return end_pour();
    if (!pours_into_) {
        pours_into_ = cup;
        pour_start.emit(name_of(*cup));
    }
    TeaFx& tea = *things_.cups[*cup];
    // The level waits until the stream's front has landed; without a stream it rises at once.
    if (!things_.stream || things_.stream->landed())
        tea.fill = std::min(tea.fill + fill_rate(*cup) * flow * dt, 1.0f);
    pour_flow.emit(flow, tea.fill);
    pour_level.emit(name_of(*cup), tea.shown_fill());
    // Comes once for a pour: in the next frame the full cup sets the flow to 0, and end_pour()
    // reports the end.
    if (full(*cup))
        cup_full.emit(name_of(*cup));
}

void TeaSession::end_pour() {
    if (things_.stream)
        things_.stream->flow = 0.0f;
    // Emptying pours_into_ first means that repeated calls, one per frame while nothing flows,
    // send no second pour_end.
    if (const auto cup = std::exchange(pours_into_, {}))
        pour_end.emit(name_of(*cup), full(*cup));
}
