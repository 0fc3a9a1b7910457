#pragma once

#include <vector>

#include "features/audio/effect_sounds.h"
#include "features/tea/tea_signals.h"

struct TeaAudioTuning {
    double tap_gap_s = 0.07, stirring_tap_gap_s = 0.22;
    double clink_gap_s = 3.0;
    float clink_speed = 0.6f, clink_chance = 0.25f;
    float stir_gain = 0.8f, stir_decay_per_s = 2.2f;

    float pour_gain = 1.5f;
    float rise_octaves = 1.25f;  // of the tone while a cup fills
    float fade_in_s = 0.08f, fade_out_s = 0.45f;
    float landing_s = 0.22f;  // until the stream reaches the cup
    float crow_cup_pitch = 1.45f, crow_cup_gain = 0.8f;
};

// An hour of tea: china, spoon, stream, and two who drink. A child of the tea table.
class TeaAudio final : public EffectSounds {
public:
    using EffectSounds::EffectSounds;

    // `gameplay` and the crow may be missing.
    void bind(TeaSessionSignals& session, Node* gameplay, CrowTeaSignals* crow = nullptr);
    void process(double dt) override;

private:
    void tap(float strength);
    void stir(float speed);
    void begin_sip();
    void drink_on();
    void end_sip();
    void begin_pour(TeaCup cup);
    void end_pour(TeaCup cup, bool full);
    void drips(int count);
    void follow_pour(float dt);
    void later(std::vector<Ticket>& jobs, double delay_s, std::string_view group, int take,
               float gain);

    TeaAudioTuning tuning_;
    bool bound_ = false;
    SoundPlayer *stream_ = nullptr, *tone_ = nullptr, *spoon_ = nullptr;

    double since_tap_s_ = 9.0, since_clink_s_ = 99.0;
    int tap_step_ = -1;
    float stirring_ = 0.0f;
    std::vector<Ticket> drink_, drips_;

    struct Pour {
        TeaCup cup = TeaCup::PLAYER;
        bool on = false;
        float landing_s = 0.0f;  // left until it is heard
        float heard = 0.0f;
        float flow = 1.0f, flow_wanted = 1.0f;
        float fill = 0.0f, fill_wanted = 0.0f;
    } pour_;
};
