#pragma once

#include "features/audio/effect_sounds.h"
#include "features/room_set/beanbag.h"

struct BeanbagAudioTuning {
    double press_gap_s = 0.06;  // between two presses that are both heard
    float rise_s = 0.08f;       // of the beans' murmur while the bag is kneaded
    float fall_s = 0.25f;
    double silent_after_s = 0.2;  // without being moved
    float loop_gain = 0.9f;
};

// The beanbag: a plop, beans that find new places, and their murmur as long as a hand kneads it.
class BeanbagAudio final : public EffectSounds, public BeanbagSounds {
public:
    using EffectSounds::EffectSounds;

    void bind(Node* gameplay);

    void on_press(float strength) override;
    void on_squeeze(float amount, float speed) override;
    void on_release(float from_amount) override;
    void on_push(float strength) override;
    void on_rustle(float strength) override;

    void process(double dt) override;

private:
    BeanbagAudioTuning tuning_;
    SoundPlayer* loop_ = nullptr;
    float murmur_ = 0.0f, wanted_ = 0.0f;
    double since_press_s_ = 9.0, since_squeeze_s_ = 9.0;
};
