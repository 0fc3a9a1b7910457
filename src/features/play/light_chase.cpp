/*
 * Lets a spot of light lead the crow over the blanket, and picks the crow's next move from how
 * far, how fast and how steady the spot is. A LightSpot draws the light on the cloth and drifts by
 * itself until the first touch, while a second lamp lights only the crow. On each step the spot is
 * moved first, then its speed and distance are measured, and then decide changes the state. Most
 * of the hunt stands still while no spot is lit. Each game needs begin before its steps and finish
 * after them, as the crow's layers are changed in between.
 */
#include "features/play/light_chase.h"

#include <algorithm>
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/play/light_spot.h"
#include "platform/base/numbers.h"
#include "platform/space/light.h"

namespace {

constexpr float HOP_PACE = 1.2f;
constexpr float REACT_S = 1.6f, COVER_S = 3.2f, SPIN_S = 2.4f, TIRED_FOR_S = 3.5f;
constexpr float LOOK_SPEED = 12.0f;

// Amber and soft, or the crow turns into a penguin. It reaches only the crow.
constexpr Color CROW_LIGHT{1.0f, 0.48f, 0.10f};
constexpr float CROW_LIGHT_ENERGY = 12.0f;
constexpr Vec3 LIGHT_FROM{0.0f, 0.55f, 0.22f};
constexpr float LIGHT_FADES_IN_M = 0.17f, LIGHT_FULL_M = 0.11f;
constexpr std::uint32_t CROW_ONLY = 1u << 17;  // a layer that nothing else uses

}  // namespace

void LightChase::begin(const Json&) {
    CrowBehavior& crow = *gameplay.behavior;
    find_blanket();
    light_ = &gameplay.world->add(std::make_unique<LightSpot>());
    // It wanders by itself until somebody takes it: that is the whole instruction.
    light_->drift(within(crow.position() + Vec3{-0.16f, 0.0f, 0.04f}));

    on_crow_ = &gameplay.world->make<SpotLight>("LightOnCrow");
    on_crow_->color = CROW_LIGHT.to_srgb();
    on_crow_->energy = 0.0f;
    on_crow_->range = 1.2f;
    on_crow_->angle_deg = 7.0f;
    on_crow_->angle_attenuation = 2.2f;
    on_crow_->layers = CROW_ONLY;
    // The bit is added to the layers the visuals already have, so other lights still reach the
    // crow. finish takes the bit off again.
    crow.anchor->visit([](Node& node) {
        if (auto* visual = as<Visual>(&node))
            visual->set_layers(visual->layers() | CROW_ONLY);
    });
    crow.stop_for_user();
}

void LightChase::finish() {
    for (Node* made : {static_cast<Node*>(light_.get()), static_cast<Node*>(on_crow_.get())}) {
        if (made)
            made->free_later();
    }
    gameplay.behavior->anchor->visit([](Node& node) {
        if (auto* visual = as<Visual>(&node))
            visual->set_layers(visual->layers() & ~CROW_ONLY);
    });
    gameplay.animator->clear_look();
    gameplay.animator->set_breath_rate(1.0f);
}

// ---- the finger

bool LightChase::pointer_down(Vec2 point) {
    const Vec3 at = on_blanket(point);
    if (state_ == State::TIRED || !at.finite())
        return true;
    finger = touched_ = true;
    // last_spot_ jumps along with the spot, so a touch at a new place isn't measured as speed and
    // can't pass for wild waving.
    goal_ = spot_ = last_spot_ = at;
    linger_left_s_ = 0.0f;
    return true;
}

void LightChase::drag(Vec2 point) {
    if (const Vec3 at = on_blanket(point); state_ != State::TIRED && at.finite())
        goal_ = at;
}

void LightChase::pointer_up(Vec2) {
    // Only a finger that held the spot starts the linger. A press that began off the blanket
    // changes nothing here.
    if (std::exchange(finger, false))
        linger_left_s_ = tuning_.linger_s;
    goal_ = Vec3::none();
}

// ---- the spot

void LightChase::enter(State state) {
    state_ = state;
    state_s_ = 0.0f;
}

void LightChase::step(float dt) {
    state_s_ += dt;
    CrowBehavior& crow = *gameplay.behavior;
    if (state_ == State::TIRED) {
        done = state_s_ >= TIRED_FOR_S;
        return;
    }
    if (!touched_) {  // only its head follows
        gameplay.animator->look_at(light_->find<SpaceNode>("Spot")->global_position(), 1.0f, 6.0f);
        return;
    }
    follow_spot(dt);
    // The spot has already moved by now, so it follows the finger even when the crow isn't there.
    // States other than WATCH don't ask and carry on.
    if (state_ == State::WATCH && !crow_is_there())
        return;
    const bool on = spot_.finite();
    if (was_on_ && !on)
        spot_went_off();
    was_on_ = on;
    if (on)
        lit_s_ += dt;
    if (lit_s_ > tuning_.tired_s && !crow.is_moving()) {
        get_tired();
        return;
    }
    if (!on)
        return;

    const float moved = last_spot_.finite()
                            ? distance(spot_.flat(), last_spot_.flat()) / std::max(dt, 1e-4f)
                            : 0.0f;
    last_spot_ = spot_;
    // Smoothing keeps one jerky step from deciding much. A spot that moves 12 mm in 1/60 s does
    // 0.72 m/s, above the wild limit of 0.6, but speed_ takes over only 8 / 60, about 13 %, of the
    // difference.
    speed_ += (moved - speed_) * std::min(1.0f, 8.0f * dt);
    // Wild time drains 1.5 times as fast as it fills instead of dropping to zero, so a short pause
    // in the waving doesn't clear it. Stillness starts over at the first quick move.
    wild_for_s_ =
        speed_ > tuning_.wild_mps ? wild_for_s_ + dt : std::max(0.0f, wild_for_s_ - 1.5f * dt);
    still_for_s_ = speed_ < tuning_.still_mps ? still_for_s_ + dt : 0.0f;
    cooldown_s_ = std::max(0.0f, cooldown_s_ - dt);

    const float far = distance(crow.position().flat(), spot_.flat());
    // True only for a leap: the spot was at least 8 cm away when last measured and is now within 4
    // cm. Creeping onto the crow doesn't count. last_far_ starts at 1000, so a first touch right
    // on the crow does.
    const bool arrived = far < tuning_.on_crow_m && last_far_ >= 2.0f * tuning_.on_crow_m;
    last_far_ = far;
    light_the_crow(far);
    if (state_ != State::SIT)
        gameplay.animator->look_at(spot_ + UP * 0.01f, 1.0f, LOOK_SPEED);
    decide(far, arrived);
}

void LightChase::follow_spot(float dt) {
    if (finger) {
        if (goal_.finite())
            spot_ = goal_;
    } else if (spot_.finite()) {
        linger_left_s_ -= dt;
        if (linger_left_s_ <= 0.0f) {
            spot_ = last_spot_ = Vec3::none();
            light_->release();
            on_crow_->energy = 0.0f;
            spot_event.emit("spot_off");
        }
    }
    if (spot_.finite())
        light_->place(spot_);
}

// Light cannot be covered: it lies on the crow that sits on it.
void LightChase::light_the_crow(float far) {
    // The edges run downward, so nearer means brighter: nothing from 17 cm outward, the full 12
    // from 11 cm inward, and half of it, 6, at 14 cm.
    on_crow_->energy = CROW_LIGHT_ENERGY * smoothstep(LIGHT_FADES_IN_M, LIGHT_FULL_M, far);
    const Vec3 aim = spot_ + UP * (state_ == State::COVER ? 0.0f : 0.07f);
    on_crow_->set_global_position(spot_ + LIGHT_FROM);
    on_crow_->look_at(aim);
}

void LightChase::spot_went_off() {
    CrowBehavior& crow = *gameplay.behavior;
    enter(State::SEARCH);
    chained_ = false;
    if (!crow.is_moving()) {
        const std::string& clip = gameplay.animator->current();
        gameplay.animator->play(clip == "sit_down" || clip == "sit_idle" ? "stand_up"
                                                                         : "look_around");
    }
    after(1.6, [this] {
        if (state_ != State::SEARCH || spot_.finite())
            return;
        gameplay.behavior->present_to(gameplay.behavior->viewer());
        gameplay.animator->tilt_head(13.0f, 1.6f);
        hub.say("……没了", 1.4f);
    });
}

void LightChase::get_tired() {
    enter(State::TIRED);
    // Once TIRED, step returns before follow_spot, so both lights have to be put out here.
    spot_ = goal_ = Vec3::none();
    finger = false;
    light_->release();
    on_crow_->energy = 0.0f;
    gameplay.animator->clear_look();
    gameplay.animator->play("sit_down");
    gameplay.animator->set_breath_rate(2.2f);
    hub.say("呼.. 呼..", 2.0f);
    hub.remember("first_light_tired");
}

// ---- the hunter

void LightChase::decide(float far, bool arrived) {
    const bool moving = gameplay.behavior->is_moving();
    const bool wild = wild_for_s_ > tuning_.wild_s;
    const auto sit_and_watch = [this] {
        enter(State::SIT);
        chained_ = false;
        gameplay.animator->play("sit_down");
        spot_event.emit("give_up");
    };
    switch (state_) {
        case State::WATCH:
        case State::SEARCH:
        case State::CHASE:
            if (moving)
                return;
            // The order of these tests matters. Wildness beats everything, and a leap onto the
            // crow has to come before the catch, because it lies within catch_m too and would
            // otherwise be taken for one.
            if (wild) {
                sit_and_watch();
            } else if (arrived && cooldown_s_ == 0.0f && state_ != State::CHASE) {
                enter(State::SPIN);
                cooldown_s_ = 3.0f;
                gameplay.animator->clear_look();
                gameplay.animator->play("dizzy_spin");
                spot_event.emit("spin");
            } else if (far <= tuning_.catch_m) {
                // A spot left under the crow is caught about every 2.5 s: REACT uses up 1.6 s of
                // the cooldown, and the other 0.9 s pass here with no other move chosen.
                if (cooldown_s_ == 0.0f)
                    caught();
            } else if (still_for_s_ > tuning_.still_s && far < tuning_.near_m) {
                enter(State::COVER);
                gameplay.animator->clear_look();
                gameplay.animator->play("wing_cover");
                spot_event.emit("cover");
                after(2.6, [this] {
                    if (state_ != State::COVER)
                        return;
                    gameplay.animator->play("peck");
                    gameplay.animator->tilt_head(14.0f, 1.2f);
                });
            } else if (far > tuning_.near_m) {
                chase_after();
            } else if (state_ == State::CHASE || state_s_ > 0.25f) {
                stalk();
            }
            break;
        case State::STALK:
            // A crouched crow goes back to chasing only beyond 1.6 * 0.13, about 21 cm, though a
            // chase starts at 13 cm. The gap keeps a spot near the border from flipping it to and
            // fro.
            if (wild)
                sit_and_watch();
            else if (far > 1.6f * tuning_.near_m)
                chase_after();
            else if (state_s_ >= stalk_s_)
                pounce();
            break;
        case State::POUNCE:
            if (moving)
                return;
            if (far <= 1.4f * tuning_.catch_m) {
                caught();
            } else {
                enter(State::REACT);
                gameplay.animator->play("look_around", 1.6f);
                spot_event.emit("miss");
            }
            break;
        case State::REACT:
        case State::COVER:
        case State::SPIN:
            if (state_s_ >= (state_ == State::REACT   ? REACT_S
                             : state_ == State::COVER ? COVER_S
                                                      : SPIN_S))
                enter(State::WATCH);
            break;
        case State::SIT:
            gameplay.animator->look_at(spot_, 1.0f, 6.0f);
            // It sat down with more than 2 s of wild time and gets up at 0.5 s or less, so at
            // least a second of calmer light lies between. That stops it from bobbing up and down.
            if (wild_for_s_ <= 0.5f && state_s_ > 1.2f) {
                gameplay.animator->play("stand_up");
                enter(State::WATCH);
            }
            break;
        case State::TIRED:
            break;
    }
}

void LightChase::chase_after() {
    if (state_ != State::CHASE)
        enter(State::CHASE);
    // chained_ is false for the first hop of a run and true for those that follow, until a crouch,
    // a catch, sitting down or lost light clears it. If the hop is refused, the crow crouches
    // instead.
    if (!gameplay.behavior->locomotion->chase_hop(spot_, chained_)) {
        stalk();
        return;
    }
    chained_ = true;
}

void LightChase::stalk() {
    enter(State::STALK);
    chained_ = false;
    stalk_s_ = random_.range(0.3f, 0.55f);
    gameplay.animator->play("stalk_crouch");
}

void LightChase::pounce() {
    enter(State::POUNCE);
    if (gameplay.behavior->locomotion->chase_hop(within(spot_), false, HOP_PACE))
        return;
    gameplay.animator->play("stalk_rise");
    enter(State::WATCH);
}

void LightChase::caught() {
    enter(State::REACT);
    chained_ = false;
    cooldown_s_ = 2.5f;
    gameplay.animator->play("look_under_foot");
    spot_event.emit("catch");
    // The event goes out for each catch, the memory and the words only for the first.
    if (++catches_ > 1)
        return;
    hub.remember("first_light_catch");
    hub.say("嘎？", 1.0f);
}
