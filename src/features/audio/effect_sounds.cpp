/*
 * Plays short and looping sounds for the modules derived from it; open() has to come first, since
 * play() returns false and silence() does nothing without the pool made there.
 */
#include "features/audio/effect_sounds.h"

#include "core/preferences.h"
#include "core/sound_mix.h"

namespace {

constexpr float LOOP_IN_S = 0.015f;  // its first sample is no beginning

}  // namespace

void EffectSounds::open(Node* gameplay, const std::string& folder, int voices, WhenBusy when_busy) {
    preferences_ = as<Preferences>(gameplay);
    sounds.gather("features/audio/" + folder + "/");
    voices_ = &make<VoicePool>("Voices", voices, when_busy);
}

float EffectSounds::level() const {
    return sound_mix::level(preferences_, "effects");
}

bool EffectSounds::play(const Sound& sound, float gain, float semitones, double wait_s) {
    return voices_ && voices_->play(sound, gain * level(), semitones, wait_s);
}

void EffectSounds::silence() {
    if (voices_)
        voices_->stop();
}

SoundPlayer& EffectSounds::make_loop(std::string_view group) {
    auto& loop = make<SoundPlayer>(group);
    loop.set_sound(sounds.take(group).looping());
    loop.set_gain(0.0f);
    return loop;
}

void EffectSounds::drive(SoundPlayer& loop, float amount, float pitch, float from_s) {
    // Stops the loop instead of leaving it to run unheard, so the next audible call starts it
    // again at from_s.
    if (amount < LOOP_FLOOR) {
        if (loop.playing())
            loop.stop();
        return;
    }
    loop.set_gain(amount);
    loop.set_pitch(pitch);
    // Gain and pitch follow every audible call, but a loop already playing is not started over.
    if (!loop.playing())
        loop.play(from_s, LOOP_IN_S);
}
