/*
 * Plays the curl at once and the tear 0.32 seconds later; the tear's take and speed are drawn
 * beforehand and wait with it.
 */
#include "features/audio/calendar_audio.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double TEAR_AFTER_S = 0.32;

// These sounds are told how much faster they run, not how much higher they are.
float semitones_of(float speed) {
    // A speed of 0.92 gives about -1.4 semitones. It must be above zero, where the logarithm ends.
    return 12.0f * std::log2(speed);
}

}  // namespace

void CalendarAudio::bind(Node* gameplay) {
    join_group("calendar_audio");
    open(gameplay, "calendar", 4);
}

void CalendarAudio::on_tear(float strength) {
    const float s = std::clamp(strength, 0.3f, 1.0f);
    play("calendar_curl", 0.8f * (0.5f + 0.5f * s));

    const Sound tear = sounds.draw("calendar_tear", random);
    const float speed = 1.0f - 0.08f * s + around(0.03f);
    tear_.stop();
    tear_ = after(TEAR_AFTER_S,
                  [this, tear, s, speed] { play(tear, 0.6f + 0.4f * s, semitones_of(speed)); });
}

void CalendarAudio::on_tug() {
    play("calendar_tug", 0.9f, semitones_of(1.0f + around(0.04f)));
}
