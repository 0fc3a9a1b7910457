/*
 * Plays short sounds on a fixed row of players, kept in the order of their last start. The first
 * idle one found is therefore the one unused longest, and when all are busy the front is the
 * oldest.
 */
#include "platform/sound/voice_pool.h"

#include <algorithm>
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
    auto place = std::ranges::find_if(players_, [](auto* player) { return !player->playing(); });
    if (place == players_.end()) {
        if (when_busy_ == WhenBusy::REFUSE || players_.empty())
            return false;
        place = players_.begin();
    }
    SoundPlayer* const chosen = *place;
    // Of players 1, 2, 3 with 2 chosen, the row becomes 1, 3, 2. `chosen` was taken before, as
    // `place` now points at another.
    std::rotate(place, place + 1, players_.end());
    // Stopped before the knobs are turned, so that the old sound fades out with its own gain and
    // pitch.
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
