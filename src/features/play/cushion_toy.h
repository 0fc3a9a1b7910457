#pragma once

#include "features/play/play_toy.h"

class SoftCushion;

// Rides the crow's cushion: whoever sat on it leaves a dent, and the player pats it plump again.
class CushionToy final : public PlayToy {
public:
    explicit CushionToy(SoftCushion& cushion);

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

    SoftCushion& cushion_;
    bool was_occupied_ = false;
    float slump_ = 0.0f;
    int pats_ = 0;
    double since_pat_s_ = 10.0;
    std::shared_ptr<Tween> settling_;
};
