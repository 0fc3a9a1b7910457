#include "platform/sound/voice_pool.h"

#include <cmath>

VoicePool::VoicePool(int players, WhenBusy when_busy, std::string_view bus)
    : when_busy_(when_busy) {
    for (int i = 0; i < players; ++i) {
        players_.push_back(&make<SoundPlayer>("Voice" + std::to_string(i + 1)));
        players_.back()->set_bus(bus);
    }
}

bool VoicePool::play(const Sound& sound, float gain, float semitones, double wait_s) {
    if (!sound || gain < FLOOR)
        return false;
    SoundPlayer* chosen = nullptr;
    for (SoundPlayer* player : players_) {
        if (!player->playing()) {
            chosen = player;
            break;
        }
    }
    if (!chosen) {
        if (when_busy_ == WhenBusy::REFUSE)
            return false;
        chosen = players_[when_busy_ == WhenBusy::CUT_FIRST ? 0 : next_++ % players_.size()];
    }
    chosen->stop(SoundKnobs::LET_GO_S);
    chosen->set_gain(gain);
    chosen->set_pitch(pitch_of(semitones));
    chosen->set_sound(sound);
    if (wait_s > 0.0)
        chosen->play_after(wait_s);
    else
        chosen->play();
    return true;
}

void VoicePool::stop() {
    for (SoundPlayer* player : players_)
        player->stop();
}

float pitch_of(float semitones) {
    return std::exp2(semitones / 12.0f);
}
