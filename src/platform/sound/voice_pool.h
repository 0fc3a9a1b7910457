#pragma once

#include <vector>

#include "platform/sound/sound_player.h"

// A fixed set of plain players that share all the short sounds of one module.
class VoicePool : public Node {
public:
    enum class WhenBusy {
        CUT_OLDEST,  // what has rung longest is let go
        REFUSE,      // the new sound is dropped
    };

    explicit VoicePool(int players, WhenBusy when_busy = WhenBusy::CUT_OLDEST,
                       std::string_view bus = "Main");

    // False when nothing sounds: no sound, less than `FLOOR`, or no player free. `wait_s` counts
    // from this frame, exactly.
    bool play(const Sound& sound, float gain, float semitones = 0.0f, double wait_s = 0.0);
    void stop();

    static constexpr float FLOOR = 0.0001f;

private:
    WhenBusy when_busy_;
    std::vector<SoundPlayer*> players_;  // the latest stands at the end
};

// How much faster a sound runs when it is raised by so many semitones.
[[nodiscard]] float pitch_of(float semitones);
