/*
 * Runs the light chase as a small state machine: the finger sets a goal, the lit spot creeps
 * toward it, and the crow crouches, hops at the spot and reacts to a hit or a miss. The finger
 * methods write only the goal and the spot. On each step the lamp moves first, and then the state
 * picks what the crow does. The lamp is made in begin, so that has to come before the first step.
 * Lit time adds up until the crow sits down tired, and the game is done soon after.
 */
#include "features/play/lamp_chase.h"

#include <algorithm>
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/touch/world_interactions.h"
#include "platform/space/light.h"

namespace {

constexpr float SPOT_MPS = 0.35f;
constexpr float CATCH_M = 0.05f;
constexpr float TIRED_S = 110.0f, TIRED_FOR_S = 3.5f;
constexpr float HOP_SHARE = 0.9f;  // of the farthest it can hop
constexpr float LIGHT_PER_S = 40.0f;
constexpr Vec3 LIGHT_FROM{0.0f, 0.55f, 0.22f};
constexpr Color SUN{1.0f, 0.86f, 0.55f}, POCKET_LAMP{0.92f, 0.96f, 1.0f};

}  // namespace

void LampChase::begin(const Json&) {
    find_blanket();
    sunny_ = hub.sunny();
    lamp_ = &gameplay.world->make<SpotLight>("ChaseLamp");
    lamp_->color = (sunny_ ? SUN : POCKET_LAMP).to_srgb();
    lamp_->energy = 0.0f;
    lamp_->range = 1.2f;
    lamp_->angle_deg = 5.5f;
    lamp_->angle_attenuation = 0.35f;
    gameplay.behavior->stop_for_user();
    if (gameplay.interactions->camera)
        gameplay.interactions->camera->start_follow();
    hub.show_caption(sunny_ ? "用小镜子把阳光照到毯子上，按住拖动" : "用小手电照到毯子上，按住拖动",
                     5.0f);
}

void LampChase::finish() {
    if (lamp_)
        lamp_->free_later();
    gameplay.animator->clear_look();
}

// ---- the finger

bool LampChase::pointer_down(Vec2 point) {
    const Vec3 at = on_blanket(point);
    if (state_ == State::TIRED || !at.finite())
        return true;
    goal_ = at;
    // With no spot lit, the light starts right under the finger. Otherwise only the goal moves,
    // and light() carries the spot there.
    if (!spot_.finite())
        spot_ = at;
    return true;
}

void LampChase::drag(Vec2 point) {
    if (const Vec3 at = on_blanket(point); state_ != State::TIRED && at.finite())
        goal_ = at;
}

void LampChase::pointer_up(Vec2) {
    spot_ = goal_ = Vec3::none();
}

// ---- the spot

void LampChase::enter(State state) {
    state_ = state;
    state_s_ = 0.0f;
}

void LampChase::light(float dt) {
    const bool on = spot_.finite();
    if (on && goal_.finite()) {
        const Vec3 way = goal_ - spot_;
        const float far = way.length(), step = SPOT_MPS * dt;
        // The last bit lands on the goal itself, so the spot can't overshoot and tremble around
        // it. At 60 steps a second it covers at most 0.35 / 60, about 6 mm, per step.
        spot_ = far > step ? spot_ + way * (step / far) : goal_;
    }
    const float wanted = on ? (sunny_ ? 9.0f : 7.0f) : 0.0f;
    lamp_->energy += std::clamp(wanted - lamp_->energy, -LIGHT_PER_S * dt, LIGHT_PER_S * dt);
    if (on) {
        lamp_->set_global_position(spot_ + LIGHT_FROM);
        lamp_->look_at(spot_);
    }
}

void LampChase::went_off() {
    CrowBehavior& crow = *gameplay.behavior;
    // A hop under way plays on: a new clip here would break it off in mid-air.
    if (crow.is_moving())
        return;
    enter(State::SEARCH);
    const std::string& clip = gameplay.animator->current();
    gameplay.animator->play(clip.starts_with("stalk_") ? "stalk_rise" : "look_around");
    after(1.6, [this] {
        if (state_ != State::SEARCH || spot_.finite())
            return;
        gameplay.behavior->face_viewer(gameplay.behavior->viewer());
        gameplay.animator->tilt_head(13.0f, 1.6f);
        hub.say("……？", 1.4f);
    });
}

void LampChase::get_tired() {
    enter(State::TIRED);
    // With the spot gone, light() fades the lamp during the rest, because step calls it before the
    // TIRED return.
    spot_ = goal_ = Vec3::none();
    gameplay.animator->clear_look();
    gameplay.animator->play("sit_down");
    gameplay.animator->set_breath_rate(2.2f);
    hub.say("呼……玩够啦。", 2.4f);
    hub.remember("first_light_tired");
}

// ---- the hunter

void LampChase::step(float dt) {
    state_s_ += dt;
    light(dt);
    if (state_ == State::TIRED) {
        done = state_s_ >= TIRED_FOR_S;
        return;
    }
    // A pounce goes on even if the crow isn't there, since its landing still has to be judged.
    if (!crow_is_there() && state_ != State::POUNCE)
        return;
    const bool on = spot_.finite(), moving = gameplay.behavior->is_moving();
    // was_on_ takes its new value in the same expression, so went_off is called once per loss of
    // light, not on each dark step.
    if (std::exchange(was_on_, on) && !on)
        went_off();
    if (!on)
        return;
    lit_s_ += dt;
    if (lit_s_ > TIRED_S && !moving) {
        get_tired();
        return;
    }
    gameplay.animator->look_at(spot_, 1.0f, 9.0f);
    const float far = distance(gameplay.behavior->position().flat(), spot_.flat());
    switch (state_) {
        case State::WATCH:
        case State::SEARCH:
            if (moving)
                return;
            // This test has no wait before it: a spot that stays under the crow is caught again as
            // soon as REACT is over.
            if (far <= CATCH_M) {
                caught();
            } else if (state_s_ > 0.3f) {
                enter(State::STALK);
                stalk_s_ = random_.range(0.45f, 0.9f);
                gameplay.animator->play("stalk_crouch");
            }
            break;
        case State::STALK:
            if (state_s_ >= stalk_s_)
                pounce();
            break;
        case State::POUNCE:
            if (moving)
                return;
            if (far <= 1.3f * CATCH_M) {
                caught();
            } else {
                enter(State::REACT);
                react_s_ = 0.7f;
                gameplay.animator->play("look_around", 1.4f);
            }
            break;
        case State::REACT:
            if (state_s_ >= react_s_)
                enter(State::WATCH);
            break;
        case State::TIRED:
            break;
    }
}

void LampChase::pounce() {
    const Vec3 here = gameplay.behavior->position();
    Vec3 way = (spot_ - here).flat();
    const CrowClip* hop = gameplay.animator->manifest.clip("hop");
    // The reach grows with the crow's scale. With the fallback at scale 1 it is 0.9 * 0.22, about
    // 0.2 m, so for a spot 0.5 m away the crow lands some 0.3 m short, counts a miss and tries
    // again.
    const float most =
        HOP_SHARE * (hop ? hop->max_distance_m : 0.22f) * gameplay.behavior->anchor->scale().x;
    if (way.length() > most)
        way = way.normalized() * most;
    enter(State::POUNCE);
    if (gameplay.behavior->locomotion->move_to(within(here + way), CrowLocomotion::Kind::HOP))
        return;
    // The hop was refused. Going back to WATCH puts a 0.3 s wait before the next crouch.
    gameplay.animator->play("stalk_rise");
    enter(State::WATCH);
}

void LampChase::caught() {
    enter(State::REACT);
    react_s_ = gameplay.animator->play("look_under_foot") ? 1.8f : 0.7f;
    if (++catches_ > 1)
        return;
    hub.remember("first_light_catch");
    hub.say("嗒？", 1.2f);
}
