/*
 * Declares a toy that keeps a fixed set of flakes, one swirl and one lean. The touch and crow
 * hooks stir them and process() lets them calm down.
 */
#pragma once

#include <array>

#include "features/play/play_toy.h"
#include "platform/base/random.h"

class BatchNode;

// A little house in a ball of glass. Shaken it snows, longer the harder, and then it settles.
class SnowGlobe final : public PlayToy {
public:
    static constexpr int FLAKES = 70;

    SnowGlobe() : PlayToy("snow_globe", 0.098f) {}

    // The share of flakes in the air: 35 of 70 gives 0.5.
    [[nodiscard]] float energy() const override {
        return static_cast<float>(airborne_) / static_cast<float>(FLAKES);
    }
    [[nodiscard]] bool crow_can_use() const override { return true; }
    bool crow_use() override;
    [[nodiscard]] CrowPlay crow_play() const override {
        return {.ways = {{{"toy_nudge"}}}, .any_side = true};
    }
    [[nodiscard]] std::string react_clip(std::string_view kind) const override {
        // The kinds are the ones told by the shake and by the settling; others get an empty name.
        return kind == "shake" ? "surprised" : kind == "settle" ? "talk_tilt" : "";
    }
    void cancel(Reason reason) override;
    void setup() override;
    void tap(const ToyTouch& touch) override;
    void drag_begin(const ToyTouch& touch) override;
    void drag(const ToyTouch& touch) override;

    [[nodiscard]] int airborne() const { return airborne_; }

protected:
    void process(double dt) override;

private:
    struct Flake {
        Vec3 at, speed;
        float fall, seed;
        // Change it together with airborne_, which counts the flakes where it is set.
        bool up = false;
    };
    void shake(float strength, Vec2 push = {}, bool crow = false);
    void move(Flake& flake, float dt);
    void show_flakes();
    void show_lean();

    // Made in setup() and held by the node tree, not by this pointer.
    BatchNode* snow_ = nullptr;
    std::array<Flake, FLAKES> flakes_{};
    int airborne_ = 0;
    float swirl_ = 0.0f, swirl_way_ = 1.0f;
    Vec2 lean_, lean_speed_;
    int strokes_ = 0;
    Vec2 stroke_;  // the way of the last one
    // The early start means no shake counts as recent when the clock is at zero.
    double clock_ = 0.0, last_shake_ = -10.0;
    Random random_;
};
