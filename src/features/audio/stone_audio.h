#pragma once

#include <vector>

#include "features/audio/effect_sounds.h"
#include "features/sparkle/stone_sounds.h"

struct StoneAudioTuning {
    int steps = 8;                // of the ladder that drops climb as they arrive
    double ladder_lasts_s = 1.2;  // then it begins again
    double drop_gap_s = 0.05;
    double burst_s = 0.6;  // stones that condense so close belong together

    // Who reads across the room looks up at the first stroke, and is sure at the second.
    float focus_end_gain = 0.4f;
    double strokes_apart_s = 1.6;

    int run_notes = 12;
    double run_start_s = 0.35, run_span_s = 1.25;
};

// Pebbles that learnt to ring. Drops that follow each other climb a ladder of notes, stones open
// with a chord, and the ritual runs up to its bell.
class StoneAudio final : public EffectSounds, public StoneSounds {
public:
    using EffectSounds::EffectSounds;

    void bind(Node* gameplay);

    void on_received(int drops = 1) override;
    void on_condense() override;
    void on_full() override { play("stone_full", 1.0f); }
    void on_stone_start() override;
    void on_stone_skip() override;
    void on_stone_bell() override;
    void on_magic(float gain) override { play("stone_full", gain); }
    void on_focus_start() override { play("stone_full", 0.45f); }
    void on_focus_end() override;

    void process(double dt) override;

private:
    void ding(int step, float gain);

    StoneAudioTuning tuning_;
    int step_ = 0, extra_ = 0;
    double since_drop_s_ = 99.0, since_stone_s_ = 99.0;
    std::vector<Ticket> run_;
};
