/*
 * Turns the settings of a player into voices on the mixer of the current sound system. A start
 * makes room among the voices still held, asks the system for a new one and keeps its id at the
 * end of `voices_`. Later changes of gain, pitch or pause go to the voices in that list. `follow`
 * has to run each frame to bring the levels up to date and to notice the end. Without a sound
 * system starts do nothing.
 */
#include "platform/sound/sound_player.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "platform/space/camera.h"
#include "platform/space/space_world.h"

namespace {

constexpr float SILENCE_DB = -80.0f;

}  // namespace

void SoundKnobs::play(double from_s, float fade_in_s) {
    start(from_s, fade_in_s, 0.0);
}

void SoundKnobs::play_after(double wait_s) {
    if (const SoundSystem* system = SoundSystem::current())
        start(0.0, 0.0f, system->frame_s() + wait_s);
}

void SoundKnobs::start(double from_s, float fade_in_s, double at_s) {
    SoundSystem* system = SoundSystem::current();
    if (!system || !node().inside_tree())
        return;
    Mixer& mixer = system->mixer();
    // Voices that have ended go first, so that they do not count as overlap. With an overlap of 2
    // and two still sounding, the older is faded out and forgotten, and the new one takes its
    // place.
    std::erase_if(voices_, [&](VoiceId voice) { return !mixer.sounding(voice); });
    while (static_cast<int>(voices_.size()) >= overlap_) {
        mixer.stop(voices_.front(), LET_GO_S);
        voices_.erase(voices_.begin());
    }
    paused_ = false;
    const Ears heard = ears();
    const VoiceId voice = system->play({.sound = sound_,
                                        .bus = bus_,
                                        .left = heard.left * gain_,
                                        .right = heard.right * gain_,
                                        .pitch = pitch_,
                                        .from_s = from_s,
                                        .fade_in_s = fade_in_s,
                                        .at_s = at_s},
                                       gain_, node().name());
    if (voice.slot >= 0)
        voices_.push_back(voice);
}

void SoundKnobs::play(Sound sound, double from_s, float fade_in_s) {
    set_sound(std::move(sound));
    play(from_s, fade_in_s);
}

void SoundKnobs::stop(float fade_s) {
    if (SoundSystem* system = SoundSystem::current()) {
        for (const VoiceId voice : voices_)
            system->mixer().stop(voice, fade_s);
    }
    // The ids go at once although the fade goes on, so `playing` is false from here and `follow`
    // emits no `finished` for a stop.
    voices_.clear();
    paused_ = false;
}

void SoundKnobs::set_paused(bool paused) {
    paused_ = paused;
    if (SoundSystem* system = SoundSystem::current()) {
        for (const VoiceId voice : voices_)
            system->mixer().hold(voice, paused);
    }
}

bool SoundKnobs::playing() const {
    const SoundSystem* system = SoundSystem::current();
    return system && std::ranges::any_of(
                         voices_, [&](VoiceId voice) { return system->mixer().sounding(voice); });
}

double SoundKnobs::position_s() const {
    const SoundSystem* system = SoundSystem::current();
    return system && !voices_.empty() ? system->mixer().position_s(voices_.back()) : 0.0;
}

void SoundKnobs::set_gain(float gain) {
    gain_ = std::max(0.0f, gain);
    turn_levels();
}

void SoundKnobs::set_volume_db(float db) {
    // -20 dB gives a factor of 0.1. At -80 dB the factor would still be 0.0001, so silence is set
    // to 0 outright.
    set_gain(db <= SILENCE_DB ? 0.0f : std::pow(10.0f, db / 20.0f));
}

void SoundKnobs::set_pitch(float pitch) {
    pitch_ = pitch;
    if (SoundSystem* system = SoundSystem::current()) {
        for (const VoiceId voice : voices_)
            system->mixer().set_pitch(voice, pitch);
    }
}

void SoundKnobs::set_bus(std::string_view name) {
    const SoundSystem* system = SoundSystem::current();
    bus_ = system ? std::max<int>(Mixer::MAIN, system->mixer().find_bus(name)) : Mixer::MAIN;
}

void SoundKnobs::turn_levels() {
    SoundSystem* system = SoundSystem::current();
    if (!system || voices_.empty())
        return;
    const Ears heard = ears();
    for (const VoiceId voice : voices_)
        system->mixer().set_levels(voice, heard.left * gain_, heard.right * gain_);
}

void SoundKnobs::follow() {
    if (voices_.empty())
        return;
    turn_levels();
    if (!playing()) {
        // Emptied before the signal, so that a sound started by a listener stays in the list and
        // the end is told once.
        voices_.clear();
        finished.emit();  // last: a listener may start the next sound or free this player
    }
}

SoundKnobs::Ears PlacedSoundPlayer::ears() const {
    const SpaceWorld* in = world();
    const Camera* listener = in ? in->camera() : nullptr;
    // `Ears` starts at 1 on both sides, so without a camera the sound is at full level.
    if (!listener)
        return {};
    const Vec3 place = listener->to_local(global_position());
    const float distance = place.length();
    if (distance >= reach_m_)
        return {0.0f, 0.0f};
    // With a unit of 1 m and a reach of 10 m, a distance of 5 m gives 0.2 * (1 - 0.0625) = 0.1875.
    // The second factor brings the level down to 0 at the reach without a jump.
    const float share = distance / reach_m_;
    const float level = std::min(1.0f, unit_m_ / std::max(distance, 1e-3f)) *
                        (1.0f - share * share * share * share);

    // Equal power from side to side. Both ears always hear something, and what is in front or
    // very near stands in the middle at full level.
    constexpr float WIDTH = 0.6f;
    constexpr float NEAR_M = 0.4f;
    // 2 m straight to the right gives a side of 0.6, an angle of 72 degrees and factors of about
    // 0.44 left and 1.34 right.
    const float side = WIDTH * place.x / std::max(distance, NEAR_M);
    const float angle = (1.0f + side) * std::numbers::pi_v<float> / 4.0f;
    return {level * std::numbers::sqrt2_v<float> * std::cos(angle),
            level * std::numbers::sqrt2_v<float> * std::sin(angle)};
}
