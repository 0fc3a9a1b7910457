#pragma once

#include "features/play/play_toy.h"

class Visual;

// Flicked it gets up and spins, harder flicked longer; then it staggers, falls and rolls to rest.
class SpinningTop final : public PlayToy {
public:
    static constexpr float MOST = 62.0f;  // radians a second

    SpinningTop() : PlayToy("spinning_top", 0.045f) {}

    enum class Phase { REST, SPIN, FALL, ROLL };
    [[nodiscard]] Phase phase() const { return phase_; }
    [[nodiscard]] float turning() const { return omega_; }

    [[nodiscard]] float energy() const override;
    [[nodiscard]] bool crow_can_use() const override { return true; }
    bool crow_use() override;
    [[nodiscard]] CrowPlay crow_play() const override {
        return {.ways = {{{"toy_flick"}}}, .any_side = true, .trick = "trick_top"};
    }
    [[nodiscard]] std::string react_clip(std::string_view kind) const override {
        return kind == "fall" ? "surprised" : kind == "knock" ? "tap_head_duck" : "";
    }
    void cancel(Reason) override;
    void setup() override;
    void tap(const ToyTouch&) override;
    void drag_begin(const ToyTouch&) override { whipped_ = false; }
    void drag(const ToyTouch& touch) override;
    void drag_end(const ToyTouch& touch, bool cancelled) override;

protected:
    void process(double dt) override;

private:
    void whip(float strength, bool crow = false);
    void halt();
    void tip();
    void spin_on(float dt);
    void fall_on(float dt);
    void roll_on(float dt);
    void pose();

    Visual* wood_ = nullptr;
    Phase phase_ = Phase::REST;
    float omega_ = 0.0f;    // radians a second
    float spin_ = 0.0f;     // turn about its own axis
    float lean_;            // of that axis from upright
    float around_ = 0.9f;   // where the axis leans to
    float way_ = 1.0f;      // sense of the spin
    float since_s_ = 0.0f;  // in this fall or roll
    float knock_turn_ = 0.0f;
    Vec3 drift_;
    bool whipped_ = false;  // by this drag
};
