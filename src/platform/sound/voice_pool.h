#pragma once

#include <vector>

#include "platform/sound/sound_player.h"

// A fixed set of plain players that share all the short sounds of one module.
class VoicePool : public Node {
public:
    enum class WhenBusy {
        CUT_FIRST,  // the first player starts anew
        CUT_NEXT,   // each player in turn
        REFUSE,     // the new sound is dropped
    };

    explicit VoicePool(int players, WhenBusy when_busy = WhenBusy::CUT_FIRST,
                       std::string_view bus = "Main");

    // False when nothing sounds: no sound, less than `FLOOR`, or no player free. `wait_s` counts
    // from this frame, exactly.
    bool play(const Sound& sound, float gain, float semitones = 0.0f, double wait_s = 0.0);
    void stop();

    static constexpr float FLOOR = 0.0001f;

private:
    WhenBusy when_busy_;
    std::vector<SoundPlayer*> players_;
    std::size_t next_ = 0;
};

// How much faster a sound runs when it is raised by so many semitones.
[[nodiscard]] float pitch_of(float semitones);
