#pragma once

#include "features/play/play_toy.h"

// Rides the crow's cushion: whoever sat on it leaves a dent, and the player pats it plump again.
class CushionToy final : public PlayToy {
public:
    static constexpr const char* CUSHION = "cushion_nest_01";  // below which it stands

    CushionToy() : PlayToy("cushion", 0.03f) {}

    void setup() override;
    void tap(const ToyTouch&) override;
    void cancel(Reason) override {}
    [[nodiscard]] bool drags() const override { return false; }
    [[nodiscard]] float slump() const { return slump_; }

protected:
    void process(double dt) override;

private:
    void on_occupied(bool occupied);
    void slump_to(float amount, float seconds);
    void show(float amount);

    RestingCushion* cushion_ = nullptr;  // its parent
    bool was_occupied_ = false;
    float slump_ = 0.0f;
    int pats_ = 0;
    double since_pat_s_ = 10.0;
    std::shared_ptr<Tween> settling_;
};
