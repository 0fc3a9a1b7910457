#pragma once

#include <array>
#include <memory>

#include "features/play/play_toy.h"

// Five round birds in a row. Whoever lifts one and lets go sees as many fly off at the other end.
class NewtonCradle final : public PlayToy {
public:
    static constexpr int BALLS = 5;

    NewtonCradle() : PlayToy("newton_cradle", 0.052f) {}

    [[nodiscard]] float energy() const override;
    [[nodiscard]] bool crow_can_use() const override { return true; }
    bool crow_use() override;
    [[nodiscard]] CrowPlay crow_play() const override { return {.ways = {{{"toy_nudge"}}}}; }
    void cancel(Reason reason) override;
    void setup() override;
    void tap(const ToyTouch& touch) override;
    void drag_begin(const ToyTouch& touch) override;
    void drag(const ToyTouch& touch) override;
    void drag_end(const ToyTouch&, bool) override { let_go(false); }

    [[nodiscard]] int grabbed() const { return count_; }
    [[nodiscard]] float swing() const { return swing_; }  // radians
    [[nodiscard]] float angle(int ball) const;            // as it hangs, positive to the right

protected:
    void process(double dt) override;

private:
    void grab(float x);
    void hold(float angle, bool crow = false);
    void let_go(bool crow);
    void lift_and_drop(float side, float angle, bool crow = false);
    void rest();
    void pose(float right, float left);

    std::array<Ref<SpaceNode>, BALLS> pivots_;
    float top_ = 0.168f, gap_ = 0.034f;
    float swing_ = 0.0f, phase_ = 0.0f;
    float held_ = 0.0f;  // how far it is lifted
    int count_ = 1;      // balls that fly together
    float side_ = 1.0f;
    bool holding_ = false, lifted_ = false;
    std::shared_ptr<Tween> lifting_;
};
