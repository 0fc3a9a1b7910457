/*
 * Turns what happens to the beanbag into single sounds and one loop, the murmur. Presses, pushes,
 * rustles and releases play at once, while on_squeeze() only sets a goal that process() follows.
 */
#include "features/audio/beanbag_audio.h"

#include "platform/base/numbers.h"

namespace {

constexpr float LEAST_DEPTH = 0.08f;  // a bag hardly touched does not refill

float unit(float x) {
    return std::clamp(x, 0.0f, 1.0f);
}

}  // namespace

void BeanbagAudio::bind(Node* gameplay) {
    join_group("beanbag_audio");
    open(gameplay, "beanbag", 6);
    loop_ = &make_loop("bean_loop");
}

void BeanbagAudio::on_press(float strength) {
    if (since_press_s_ < tuning_.press_gap_s)
        return;
    since_press_s_ = 0.0;
    const float s = unit(strength);
    // The pitch goes from 0.5 for the lightest press down to -2.5 at full strength, before chance
    // is added.
    play("bean_plop", 0.5f + 0.5f * s, 0.5f - 3.0f * s + around(0.4f));
    play("bean_rustle", 0.25f + 0.35f * s, around(1.0f));
}

void BeanbagAudio::on_squeeze(float, float speed) {
    wanted_ = unit(speed);
    since_squeeze_s_ = 0.0;
}

void BeanbagAudio::on_release(float from_amount) {
    const float depth = unit(from_amount);
    if (depth < LEAST_DEPTH)
        return;
    wanted_ = 0.0f;
    play("bean_refill", 0.4f + 0.5f * depth, around(0.6f));
}

void BeanbagAudio::on_push(float strength) {
    const float s = unit(strength);
    play("bean_shove", 0.5f + 0.5f * s, around(0.5f));
    play("bean_rustle", 0.3f + 0.3f * s, random.range(-1.0f, 0.0f));
}

void BeanbagAudio::on_rustle(float strength) {
    play("bean_rustle", 0.3f + 0.5f * unit(strength), around(1.0f));
}

void BeanbagAudio::process(double dt) {
    since_press_s_ += dt;
    since_squeeze_s_ += dt;
    // A release too shallow to refill leaves the goal as it was; this is what ends the murmur
    // then.
    if (since_squeeze_s_ > tuning_.silent_after_s)
        wanted_ = 0.0f;
    // The frame in which the murmur reaches zero still drives the loop down to silence; the ones
    // after it have nothing to do.
    if (!loop_ || (wanted_ == 0.0f && murmur_ == 0.0f))
        return;
    const float time_s = wanted_ > murmur_ ? tuning_.rise_s : tuning_.fall_s;
    murmur_ = move_toward(murmur_, wanted_, static_cast<float>(dt) / time_s);
    drive(*loop_, tuning_.loop_gain * level() * murmur_ * murmur_, 0.9f + 0.2f * murmur_);
}
