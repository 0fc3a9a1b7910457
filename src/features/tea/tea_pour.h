#pragma once

#include "platform/space/visual.h"

class TeaFx;

// The thin ribbon of tea from the spout into a cup. It stands in the world by itself, whatever it
// is below.
class TeaPour final : public MeshNode {
public:
    TeaPour();

    float flow = 0.0f;                 // wanted, 0 to 1
    const SpaceNode* spout = nullptr;  // its x axis is the way out
    TeaFx* target = nullptr;

    // Its front has reached the cup.
    [[nodiscard]] bool landed() const { return flowing_ && head_ >= 1.0f; }

protected:
    void process(double dt) override;

private:
    struct Arc {
        Vec3 from, speed;
        float fall_s = 0.01f;  // until it lands
        [[nodiscard]] Vec3 at(float t) const;
        [[nodiscard]] Vec3 speed_at(float t) const;
    };
    [[nodiscard]] Arc aim() const;
    void draw(const Arc& arc);
    void touch_tea(float dt);

    MeshRef ribbon_;
    MaterialRef look_;
    Arc arc_;  // of the last moment in which it flowed: its end falls where its front did
    bool flowing_ = false;
    float shown_ = 0.0f;
    float head_ = 0.0f, tail_ = 0.0f;  // how far front and end have fallen, 0 to 1
    float ring_s_ = 0.0f;              // until the next one
};
