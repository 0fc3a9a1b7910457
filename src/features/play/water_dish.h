#pragma once

#include <array>

#include "features/play/play_toy.h"
#include "platform/base/random.h"
#include "platform/space/material.h"

// A dish of water: each touch runs out as a ring, comes back from the rim and is gone.
class WaterDish final : public PlayToy {
public:
    static constexpr float LIFE_S = 2.5f;  // of a ring

    WaterDish() : PlayToy("water_dish", 0.033f) {}

    [[nodiscard]] float energy() const override;
    [[nodiscard]] bool crow_can_use() const override { return true; }
    bool crow_use() override;
    [[nodiscard]] CrowPlay crow_play() const override {
        return {.ways = {{{"drink", 3.0f}, {"splash"}}},
                .again_chance = 0.5f,
                .likes = 3.0f,
                .any_side = true};
    }
    [[nodiscard]] std::vector<std::string> watch_clips() const override {
        return {"look_around", "talk_tilt"};
    }
    [[nodiscard]] std::string react_clip(std::string_view kind) const override {
        return kind == "swish" ? "shake" : "";
    }
    void cancel(Reason) override;
    void setup() override;
    void tap(const ToyTouch& touch) override;
    void drag_begin(const ToyTouch& touch) override;
    void drag(const ToyTouch& touch) override;

    [[nodiscard]] const std::array<Vec4, 8>& ripples() const { return ripples_; }

protected:
    void process(double dt) override;

private:
    void ring(Vec3 at, float strength);
    [[nodiscard]] bool over_water(Vec3 at) const;
    void show();

    MaterialRef water_;
    float radius_ = 0.09f, level_ = 0.033f;
    std::array<Vec4, 8> ripples_{};  // where (u, v), when, how strongly
    std::size_t slot_ = 0;
    float clock_ = 0.0f;  // its own; it stands still while the water does
    float last_ring_ = -100.0f, last_swish_ = -100.0f;
    Vec3 trail_ = Vec3::none();
    Random random_;
};
