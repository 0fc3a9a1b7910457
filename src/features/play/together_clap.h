#pragma once

#include "platform/canvas/canvas_stage.h"

struct Household;
class RoomButton;

struct TogetherClapTuning {
    float quiet_s = 2.0f;     // after the last clap
    float no_clap_s = 12.0f;  // when there was none
    float hold_s = 1.2f;      // from the burst of confetti to the end
};

// The player claps with the crow: every press anywhere is one, and the crow answers each. When it
// grows quiet, confetti.
class TogetherClap final : public CanvasLayer {
public:
    explicit TogetherClap(Household& gameplay);

    bool start();  // false while it runs, or has not quite ended
    void stop();   // at once, without confetti
    [[nodiscard]] bool running() const { return running_; }

    Signal<int> finished;     // how often the player clapped
    Signal<> clapped, burst;  // for the ear

protected:
    void ready() override;
    void process(double dt) override;
    void unhandled_input(InputEvent& event) override;

private:
    void clap();
    void answer();  // the crow
    void ripple();
    void lay_out();
    Sequence finish();
    void close();

    TogetherClapTuning tuning_;
    Household& gameplay_;
    Control* catcher_ = nullptr;
    RoomButton* hands_ = nullptr;
    bool running_ = false;
    int lease_ = 0;
    int claps_ = 0;
    float quiet_s_ = 0.0f;
    Ticket ending_;
    std::shared_ptr<Tween> squeeze_;
};
