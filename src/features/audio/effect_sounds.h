#pragma once

#include <string>
#include <string_view>

#include "platform/sound/sound_groups.h"
#include "platform/sound/voice_pool.h"

class Preferences;

// What every module of small sounds stands on: the takes of its folder, a few voices that share
// them, and how loud the player wants effects to be.
class EffectSounds : public Node {
public:
    using Node::Node;

protected:
    using WhenBusy = VoicePool::WhenBusy;

    // `gameplay` may be null: then everything sounds in full.
    void open(Node* gameplay, const std::string& folder, int voices,
              WhenBusy when_busy = WhenBusy::CUT_OLDEST);

    [[nodiscard]] float level() const;
    bool play(const Sound& sound, float gain, float semitones = 0.0f, double wait_s = 0.0);
    // Any take of a group, never the same twice running.
    bool play(std::string_view group, float gain, float semitones = 0.0f) {
        return play(sounds.draw(group, random), gain, semitones);
    }
    void silence();  // whatever still rings
    float around(float semitones) { return random.range(-semitones, semitones); }

    // A player of its own for a sound that goes on and on.
    SoundPlayer& make_loop(std::string_view group);
    // `amount` is what is heard of it; too little of it stops the loop.
    static void drive(SoundPlayer& loop, float amount, float pitch = 1.0f, float from_s = 0.0f);
    static constexpr float LOOP_FLOOR = 0.004f;

    SoundGroups sounds;
    Random random;

private:
    const Preferences* preferences_ = nullptr;  // the gameplay node itself, above this one
    VoicePool* voices_ = nullptr;
};
