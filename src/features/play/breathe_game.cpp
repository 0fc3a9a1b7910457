/*
 * Leads the player through a breathing exercise with the crow's body and a light at its feet.
 * After settling and turning to the viewer, the crow goes round through IN, FULL, OUT and EMPTY,
 * leaving out holds of no length, until enough breaths or time have passed and ENDING plays out.
 * step() moves on by time, while a finger can start an inhale early, draw it out or end it. Both
 * paths change the breath through enter(), which sets the length of the phase and its clip.
 */
#include "features/play/breathe_game.h"

#include <algorithm>
#include <array>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/play/breath_light.h"
#include "features/touch/world_interactions.h"
#include "platform/base/numbers.h"

namespace {

constexpr float LEAD_STEP_S = 0.5f;   // how much a pace changes with each breath
constexpr float LEAD_LASTS_S = 5.0f;  // a finger draws a breath out no longer
constexpr float ENDING_S = 4.0f;

constexpr std::array<BreatheGame::Mode, 4> MODES{{
    {"calm", 4, 0, 6, 0, 180, 0, 3, 4, "按住屏幕吸气，松开呼气。\n也可以只是看着它。"},
    {"box", 4, 4, 4, 4, 120, 0, 4, 4, "跟着它：吸气，停一下，呼气，再停一下。"},
    {"sigh", 2, 0, 6, 0, 0, 5, 2, 5, "跟着它吸两口气，再长长地呼出来。"},
    {"scrunch", 5, 0, 6, 0, 0, 5, 5, 5, "跟它一起缩紧肩膀……再一下子放松。"},
}};

}  // namespace

// An unknown id gets the first mode, calm.
const BreatheGame::Mode& BreatheGame::mode_of(std::string_view id) {
    const auto* found = std::ranges::find(MODES, id, &Mode::id);
    return found != MODES.end() ? *found : MODES.front();
}

void BreatheGame::begin(const Json& options) {
    mode_ = mode_of(options["mode"].to_text("calm"));
    const float seconds = options["seconds"].to_float(0.0f);
    const auto rounds = static_cast<int>(options["rounds"].to_int());
    chosen_ = seconds > 0.0f || rounds > 0;
    // Both limits are replaced, even if one is 0: 60 seconds asked of sigh also clears its 5
    // breaths, so that time decides. If both are given, breath_done() goes by the breaths.
    if (chosen_) {
        mode_.seconds = seconds;
        mode_.breaths = rounds;
    }
    pace_in_ = mode_.first_in_s;
    pace_out_ = mode_.first_out_s;
    if (gameplay.interactions->camera && !gameplay.interactions->camera->following())
        gameplay.interactions->camera->start_follow();
    gameplay.behavior->stop_for_user();
    // The crow finds its place before the light is hung on its anchor.
    BreathLight::make_room(*gameplay.behavior);
    gameplay.animator->set_breathing(false);
    light_ = &gameplay.behavior->anchor->add(std::make_unique<BreathLight>());
    hub.show_caption(mode_.hint, 7.0f);
}

void BreatheGame::finish() {
    if (light_)
        light_->go_out();
}

// ---- the finger leads

bool BreatheGame::pointer_down(Vec2) {
    holding_ = true;
    held_since_s_ = elapsed_s_;
    if (light_)
        light_->show_finger(true);
    if (phase_ == Phase::SETTLE)
        settle_s_ = 0.0f;  // it only turns to the player first
    else if (phase_ == Phase::OUT || phase_ == Phase::EMPTY)
        enter(Phase::IN);
    return true;
}

void BreatheGame::pointer_up(Vec2) {
    // Ignores a release that had no press before it.
    if (!std::exchange(holding_, false))
        return;
    if (light_)
        light_->show_finger(false);
    if (phase_ != Phase::IN && phase_ != Phase::FULL)
        return;
    // During the first two breaths the finger sets the pace of the next inhales: held for 2.2 s it
    // gives 2.2, a tap of 0.4 s gives 1.5. Later the pace moves toward the mode's own.
    if (breaths_ < 2)
        pace_in_ = std::clamp(elapsed_s_ - held_since_s_, 1.5f, 8.0f);
    enter(Phase::OUT);
}

// ---- the breath

void BreatheGame::play_paced(const char* clip) {
    // The clip is stretched to the phase: one of 2 s in a phase of 4 s plays at 0.5. The lower
    // bounds keep a length of 0 from stopping the clip or being divided by.
    const float length = std::max(0.1f, gameplay.animator->manifest.seconds(clip));
    gameplay.animator->play(clip, std::clamp(length / std::max(phase_length_s_, 0.3f), 0.1f, 3.0f),
                            true);
}

void BreatheGame::enter(Phase phase) {
    const std::string_view id = mode_.id;
    phase_ = phase;
    phase_s_ = 0.0f;
    switch (phase) {
        case Phase::IN:
            phase_length_s_ = pace_in_;
            if (id == "scrunch")
                gameplay.animator->play("scrunch_ball", 1.0f, true);
            else
                play_paced(id == "sigh" ? "sigh_in" : "breathe_in");
            break;
        case Phase::FULL:
            phase_length_s_ = mode_.full_s;
            if (id != "scrunch")
                gameplay.animator->play("breathe_full");
            break;
        case Phase::OUT:
            phase_length_s_ = pace_out_;
            // Opens the count for this exhale; breath_done() may be called many times before the
            // next one.
            counted_ = false;
            if (id == "scrunch") {
                gameplay.animator->play("release_pop", 1.0f, true);
                hub.say("噗～", 1.2f);
            } else {
                play_paced("breathe_out");
            }
            break;
        case Phase::EMPTY:
            phase_length_s_ = mode_.empty_s;
            gameplay.animator->play("idle_still");
            break;
        default:
            break;
    }
}

float BreatheGame::level() const {
    // A drawn-out inhale runs past its length, and the limit of 1 then keeps the flower fully
    // open. Smoothing makes it turn gently: a quarter of the way in, the level is about 0.16.
    const float u = std::clamp(phase_s_ / std::max(phase_length_s_, 0.01f), 0.0f, 1.0f);
    const float full = phase_ == Phase::IN     ? u
                       : phase_ == Phase::FULL ? 1.0f
                       : phase_ == Phase::OUT  ? 1.0f - u
                                               : 0.0f;
    return smoothstep(0.0f, 1.0f, full);
}

void BreatheGame::step(float dt) {
    elapsed_s_ += dt;
    if (light_)
        light_->set_level(level());
    CrowBehavior& crow = *gameplay.behavior;
    if (phase_ == Phase::SETTLE) {
        settle_s_ -= dt;
        // The crow is asked to get ready only once the wait is over, and again each step until it
        // agrees.
        if (settle_s_ <= 0.0f && crow.prepare_for_dialogue()) {
            crow.present_to(crow.viewer());
            phase_ = Phase::TURN;
        }
        return;
    }
    if (phase_ == Phase::TURN) {
        if (!crow.is_moving()) {
            // Otherwise the time spent turning would count as part of the held breath.
            held_since_s_ = elapsed_s_;  // for a finger that is already down
            enter(Phase::IN);
        }
        return;
    }
    phase_s_ += dt;
    if (phase_ == Phase::ENDING) {
        done = phase_s_ >= ENDING_S;
        return;
    }
    if (phase_s_ < phase_length_s_)
        return;
    switch (phase_) {
        case Phase::IN: {
            // With a pace of 3 s, a finger down from the start holds the inhale until 5 s; then
            // the breath goes on though the finger stays. Scrunch keeps to its own time.
            const bool drawn_out = holding_ && elapsed_s_ - held_since_s_ < LEAD_LASTS_S &&
                                   std::string_view(mode_.id) != "scrunch";
            if (!drawn_out)
                enter(mode_.full_s > 0.0f ? Phase::FULL : Phase::OUT);
            break;
        }
        case Phase::FULL:
            enter(Phase::OUT);
            break;
        case Phase::OUT:
            breath_done();
            break;
        case Phase::EMPTY:
            // A finger that is still down holds off the next inhale until it is lifted.
            if (!holding_)
                enter(Phase::IN);
            break;
        default:
            break;
    }
}

void BreatheGame::breath_done() {
    // While a finger rests through an exhale with no EMPTY after it, the phase stays OUT and this
    // runs each step; the flag lets the breath count once.
    if (!std::exchange(counted_, true)) {
        ++breaths_;
        if (breaths_ >= 2) {
            // The exhale only grows: calm goes from 4 s by halves to 6, reached after the fifth
            // breath, and a pace already above the goal stays. The inhale moves either way toward
            // its goal.
            pace_out_ = std::min(pace_out_ + LEAD_STEP_S, std::max(pace_out_, mode_.out_s));
            pace_in_ = move_toward(pace_in_, mode_.in_s, LEAD_STEP_S);
        }
        // The time limit is looked at when an exhale is over, so no breath is broken off in the
        // middle.
        if (mode_.breaths > 0 ? breaths_ >= mode_.breaths : elapsed_s_ >= mode_.seconds) {
            end();
            return;
        }
    }
    if (mode_.empty_s > 0.0f)
        enter(Phase::EMPTY);
    else if (!holding_)
        enter(Phase::IN);
}

void BreatheGame::end() {
    // Set without enter(), as this phase has no pace; step() waits ENDING_S and then reports done.
    phase_ = Phase::ENDING;
    phase_s_ = 0.0f;
    const std::string_view id = mode_.id;
    CrowAnimator& body = *gameplay.animator;
    body.set_breathing(true);
    if (id == "calm" || id == "box") {
        body.play("idle_still");
        gameplay.behavior->face_viewer(gameplay.behavior->viewer());
        if (id == "calm") {
            body.blink_double();
            hub.say("……嗯。", 2.0f);
        } else {
            // Study is offered only when the caller set no length or number of breaths.
            if (!chosen_)
                hub.offer_button("开始学习", [this] {
                    // Looked up when the button is pressed, since the quiet hour may not exist.
                    if (QuietHour* hour = gameplay.interactions->quiet_hour.get())
                        hour->request("study");
                });
            hub.say("准备好了。", 2.0f);
        }
    } else if (id == "sigh") {
        body.play("sigh");
        hub.say("呼——", 1.6f);
    } else {
        body.play("sit_down");
        hub.say("困了……", 2.2f);
    }
    hub.remember("play_breathe_last");
}
