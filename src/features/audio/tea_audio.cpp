/*
 * Gives the tea table its sounds: single ones for taps, sips and china, and three loops for the
 * stream, its tone and the spoon. Signals start the single sounds directly, but for the loops they
 * only set wanted values. process() eases towards those and drives gain and pitch on every frame.
 * Sips and drips are queued as tickets in two lists, which are dropped when the drinking or
 * pouring changes.
 */
#include "features/audio/tea_audio.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/base/numbers.h"

namespace {

constexpr std::array TAP_SEMITONES{0, 2, 4, 7, 9};
constexpr float STIRRING_TAP = 0.65f;  // taps softer than that come from the spoon
constexpr float FULL = 0.995f;

float unit(float x) {
    return std::clamp(x, 0.0f, 1.0f);
}

void drop(std::vector<Ticket>& jobs) {
    for (Ticket& job : jobs)
        job.stop();
    jobs.clear();
}

}  // namespace

void TeaAudio::bind(TeaSessionSignals& session, Node* gameplay, CrowTeaSignals* crow) {
    // A second call would connect every signal again and double each sound.
    if (std::exchange(bound_, true))
        return;
    open(gameplay, "tea", 8, WhenBusy::REFUSE);
    stream_ = &make_loop("tea_pour_stream_loop");
    tone_ = &make_loop("tea_pour_tone_loop");
    spoon_ = &make_loop("tea_stir_loop");

    session.tap.connect(this, &TeaAudio::tap);
    session.stir.connect(this, &TeaAudio::stir);
    session.sip_start.connect(this, &TeaAudio::begin_sip);
    session.sip_end.connect(this, &TeaAudio::end_sip);
    session.pour_start.connect(this, &TeaAudio::begin_pour);
    session.pour_level.connect(this, [this](TeaCup cup, float fill) {
        // Levels of another cup are ignored, since only the cup being poured shapes the sound.
        if (cup == pour_.cup)
            pour_.fill_wanted = unit(fill);
    });
    session.pour_flow.connect(this, [this](float flow, float) { pour_.flow_wanted = unit(flow); });
    session.pour_end.connect(this, &TeaAudio::end_pour);
    session.pot_tilt.connect(this, [this] { play("tea_pot_tilt", 0.8f, around(0.5f)); });
    session.pot_set.connect(this, [this] { play("tea_pot_set", 0.7f, around(0.5f)); });
    if (!crow)
        return;
    const auto higher = [](TeaCup cup, float semitones) {
        return cup == TeaCup::CROW ? semitones : 0.0f;  // its cup is smaller
    };
    crow->lid_tap.connect(this, [this] { play("tea_lid", 0.8f, around(1.0f)); });
    crow->cup_push.connect(this, [this](TeaCup) { play("tea_cup_push", 0.6f, around(0.5f)); });
    crow->cup_set.connect(this, [this, higher](TeaCup cup) {
        play("tea_cup_set", 0.7f, around(0.5f) + higher(cup, 3.0f));
    });
    crow->flower_drop.connect(this, [this, higher](TeaCup cup) {
        play("tea_flower", 0.7f, around(2.0f) + higher(cup, 2.0f));
    });
    crow->crow_sip.connect(this, [this] { play("tea_crow_sip", 0.8f, around(0.5f)); });
}

// ---- cup and spoon

void TeaAudio::tap(float strength) {
    const bool stirring = strength < STIRRING_TAP;
    if (since_tap_s_ < (stirring ? tuning_.stirring_tap_gap_s : tuning_.tap_gap_s))
        return;
    since_tap_s_ = 0.0;
    constexpr int STEPS = static_cast<int>(TAP_SEMITONES.size());
    int step = random.whole(0, STEPS - 1);
    // The same note does not come twice running: drawing 4 after 4 wraps round to 0.
    if (step == tap_step_)
        step = (step + 1) % STEPS;
    tap_step_ = step;
    // Even the faintest tap keeps some body. A strength of 0.5 gives 0.675, halved to about 0.34
    // because it counts as stirring; full strength gives 1.
    const float gain = (0.35f + 0.65f * unit(strength)) * (stirring ? 0.5f : 1.0f);
    play("tea_tap", gain, static_cast<float>(TAP_SEMITONES[step]) - 2.0f + around(0.3f));
}

void TeaAudio::stir(float speed) {
    // A signal can only raise the value; process() lets it sink. At 2.2 per second a full stir
    // fades within half a second unless new signals arrive.
    stirring_ = std::max(stirring_, unit(speed));
    if (speed > tuning_.clink_speed && since_clink_s_ > tuning_.clink_gap_s &&
        random.chance(tuning_.clink_chance)) {
        since_clink_s_ = 0.0;
        play("tea_clink", random.range(0.5f, 0.7f), around(0.5f));
    }
}

// ---- drinking

void TeaAudio::later(std::vector<Ticket>& jobs, double delay_s, std::string_view group, int take,
                     float gain) {
    // The take is chosen now, while the pitch is drawn only when the sound starts.
    jobs.push_back(after(delay_s, [this, sound = sounds.take(group, take), gain] {
        play(sound, gain, around(0.5f));
    }));
}

void TeaAudio::begin_sip() {
    // Ends a chain that may still be running, or two would drink over each other.
    drop(drink_);
    play("tea_warm", 0.6f);
    drink_on();
}

// Whoever keeps the cup at their lips takes one sip after the other.
void TeaAudio::drink_on() {
    play(sounds.take("tea_sip", 1), 0.8f, around(0.5f));
    later(drink_, 0.5, "tea_swallow", 1, 0.8f);
    later(drink_, 1.7, "tea_sip", 2, 0.65f);
    later(drink_, 2.2, "tea_swallow", 2, 0.7f);
    // The next round queues itself after the last swallow at 2.2 s, and so on until end_sip()
    // drops the tickets.
    drink_.push_back(after(random.range(3.2f, 3.8f), [this] { drink_on(); }));
}

void TeaAudio::end_sip() {
    drop(drink_);
    play("tea_exhale", 1.0f, around(0.4f));
}

// ---- pouring

void TeaAudio::begin_pour(TeaCup cup) {
    drop(drips_);
    const float heard = pour_.heard;  // a new stream takes over from one that still fades
    // Everything but the heard level starts afresh: the cup counts as empty, the flow as full, and
    // the stream has yet to land.
    pour_ = {.cup = cup, .on = true, .landing_s = tuning_.landing_s, .heard = heard};
}

void TeaAudio::end_pour(TeaCup cup, bool full) {
    if (!pour_.on || cup != pour_.cup)
        return;
    // Only marks the end. The loops go on fading in follow_pour(), where `heard` sinks to zero.
    pour_.on = false;
    drop(drips_);
    if (pour_.landing_s > 0.0f)  // it never reached the cup
        return;
    // A full cup ends with two drips, any other with three.
    drips(full || pour_.fill_wanted >= FULL ? 2 : 3);
}

void TeaAudio::drips(int count) {
    const bool small = pour_.cup == TeaCup::CROW;
    for (int drip = 0; drip < count; ++drip) {
        const auto k = static_cast<float>(drip);
        // The drips grow fainter, 0.6, 0.45 and 0.3, and come about 0.3, 0.5 and 0.7 s after the
        // pour. The random delay of at most 0.06 s cannot change their order.
        const float gain = (0.6f - 0.15f * k) * (small ? 1.1f : 1.0f);
        drips_.push_back(after(0.3f + 0.2f * k + random.range(0.0f, 0.06f), [this, gain, small] {
            play("tea_pour_drip", gain, (small ? 3.0f : 0.0f) + around(1.0f));
        }));
    }
}

void TeaAudio::follow_pour(float dt) {
    // Rests only after the fade has reached zero, by which time the loops have been driven once
    // with no gain.
    if (!pour_.on && pour_.heard == 0.0f)
        return;
    // The countdown stops at exactly zero, which the comparison below relies on.
    if (pour_.on)
        pour_.landing_s = std::max(0.0f, pour_.landing_s - dt);
    const bool live = pour_.on && pour_.landing_s == 0.0f;
    pour_.heard = move_toward(pour_.heard, live ? 1.0f : 0.0f,
                              dt / (live ? tuning_.fade_in_s : tuning_.fade_out_s));
    // Each frame covers a share of the distance left. unit() caps that share at 1, so a frame
    // longer than 0.1 s lands on the target instead of shooting past it.
    pour_.flow += (pour_.flow_wanted - pour_.flow) * unit(10.0f * dt);
    pour_.fill += (pour_.fill_wanted - pour_.fill) * unit(12.0f * dt);

    const bool small = pour_.cup == TeaCup::CROW;
    const float pitch = small ? tuning_.crow_cup_pitch : 1.0f;
    const float amount = level() * tuning_.pour_gain * pour_.heard * (0.35f + 0.65f * pour_.flow) *
                         (small ? tuning_.crow_cup_gain : 1.0f);
    // Filling raises the stream by up to 30 percent but the tone by 1.25 octaves, a factor of
    // about 2.4. That climbing tone is what lets a cup be heard filling.
    drive(*stream_, amount, pitch * (1.0f + 0.3f * pour_.fill));
    drive(*tone_, amount * (0.55f + 0.25f * pour_.fill),
          pitch * std::exp2(tuning_.rise_octaves * pour_.fill));
}

void TeaAudio::process(double dt) {
    if (!bound_)
        return;
    since_tap_s_ += dt;
    since_clink_s_ += dt;
    const auto seconds = static_cast<float>(dt);
    follow_pour(seconds);
    // A spoon that still plays is driven on after the stirring has sunk to zero, so that it also
    // receives the final zero gain. Squaring makes slow stirring much quieter: 0.5 gives a
    // quarter.
    if (stirring_ > 0.0f || spoon_->playing()) {
        stirring_ = std::max(0.0f, stirring_ - tuning_.stir_decay_per_s * seconds);
        drive(*spoon_, level() * tuning_.stir_gain * stirring_ * stirring_,
              0.92f + 0.22f * stirring_);
    }
}
