#pragma once

#include <string>

#include "features/play/play_hub.h"

class BreathLight;

// The crow breathes before the player, who may lead: a finger down is a breath in. It learns the
// player's pace and never hurries them.
class BreatheGame final : public PlayGame {
public:
    struct Mode {
        const char* id;
        float in_s, full_s, out_s, empty_s;  // a breath, and its stops
        float seconds;                       // until it ends, or
        int breaths;                         // after so many
        float first_in_s, first_out_s;
        const char* hint;
    };
    static const Mode& mode_of(std::string_view id);

    using PlayGame::PlayGame;

    void begin(const Json& options) override;
    void finish() override;
    bool pointer_down(Vec2) override;
    void pointer_up(Vec2) override;
    void step(float dt) override;

    enum class Phase { SETTLE, TURN, IN, FULL, OUT, EMPTY, ENDING };
    [[nodiscard]] Phase phase() const { return phase_; }
    [[nodiscard]] float pace_in() const { return pace_in_; }

private:
    void enter(Phase phase);
    void play_paced(const char* clip);
    void breath_done();
    void end();
    [[nodiscard]] float level() const;

    Mode mode_ = mode_of("calm");
    bool chosen_ = false;  // how long
    Phase phase_ = Phase::SETTLE;
    float phase_s_ = 0.0f, phase_length_s_ = 0.0f;
    float pace_in_ = 3.0f, pace_out_ = 4.0f;
    int breaths_ = 0;
    float elapsed_s_ = 0.0f, settle_s_ = 1.6f;
    bool holding_ = false, counted_ = false;
    float held_since_s_ = -100.0f;
    Ref<BreathLight> light_;
};
