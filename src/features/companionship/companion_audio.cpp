/*
 * Keeps the kind of quiet hour that is on and plays its looping track where the table has one. The
 * mode is held apart from the sound, so an hour can run in silence. bind() has to come first,
 * because starting and stopping use the player unchecked.
 */
#include "features/companionship/companion_audio.h"

#include <algorithm>
#include <array>

#include "core/sound_mix.h"
#include "features/household/household.h"
#include "platform/sound/sound_player.h"

namespace {

struct Track {
    std::string_view mode, file;
};
constexpr std::array<Track, 0> MUSIC{};

constexpr float GAIN = 0.35f, FADE_S = 0.4f;

const Track* track_of(std::string_view mode) {
    const auto* row = std::ranges::find(MUSIC, mode, &Track::mode);
    return row == MUSIC.end() ? nullptr : row;
}

}  // namespace

void CompanionAudio::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    player_ = &make<SoundPlayer>("Player");
}

bool CompanionAudio::has_music() const {
    return track_of(mode_) != nullptr;
}

// True means that the mode is known, not that anything is heard. The old track is stopped first,
// so a mode without a track also ends it.
bool CompanionAudio::start(std::string_view mode) {
    if (mode != "study" && mode != "relax")
        return false;
    mode_ = mode;
    player_->stop();
    SoundSystem* sounds = SoundSystem::current();
    if (const Track* track = track_of(mode); track && sounds)
        player_->play(sounds->load(std::string(track->file)).looping(), 0.0, FADE_S);
    mode_changed.emit(mode_);
    return true;
}

void CompanionAudio::silence(float fade_s) {
    player_->stop(fade_s);
    // The signal goes out only if a mode was on, so stopping twice tells listeners once.
    if (!std::exchange(mode_, "").empty())
        mode_changed.emit(mode_);
}

void CompanionAudio::stop() {
    silence(FADE_S);
}
void CompanionAudio::stop_at_once() {
    silence(0.0f);
}

void CompanionAudio::process(double) {
    // The level is read again each frame, so a change in the mix reaches a track that is already
    // playing.
    if (player_ && player_->playing())
        player_->set_gain(sound_mix::level(gameplay_) * GAIN);
}
