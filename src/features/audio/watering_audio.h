#pragma once

#include <deque>
#include <vector>

#include "features/audio/effect_sounds.h"
#include "features/garden/garden_signals.h"
#include "platform/sound/sound_player.h"

struct WateringAudioTuning {
    int drops_a_second = 6;  // more are seen than heard
    double drop_gap_s = 0.06;
    float follow_s = 0.15f;        // in which the spray follows the hand
    double silent_after_s = 0.12;  // without a word from the can
};

// Water from the can: a soft spray that a fuller one joins, and the drops where they fall.
class WateringAudio final : public EffectSounds {
public:
    using EffectSounds::EffectSounds;

    void bind(Node& gameplay);
    void process(double dt) override;

private:
    void listen_to(WateringSignals& watering);
    void spray(float rate);
    void stop_spray();
    void drop(Vec3 at);

    WateringAudioTuning tuning_;
    Ref<Node> world_;
    Ref<WateringSignals> watering_;
    SoundPlayer *soft_ = nullptr, *full_ = nullptr;
    std::vector<Ref<PlacedSoundPlayer>> drop_players_;
    std::deque<double> drops_s_;  // when those of the last second fell
    double now_s_ = 0.0, since_report_s_ = 0.0;
    float rate_ = 0.0f, wanted_ = 0.0f;
};
