#pragma once

#include "platform/space/light.h"

// The candles on their tray burn when it grows dark, lit one after another.
class Candles final : public Node {
public:
    Candles() : Node("Candles") {}

    bool burn_by_day = false;

protected:
    void ready() override;
    void process(double dt) override;

private:
    void show();

    Ref<PointLight> light_;
    struct Flame {
        Ref<SpaceNode> node;
        Vec3 size;
    };
    std::vector<Flame> flames_;
    bool lit_ = false, begun_ = false;
    float burning_ = 0.0f;  // how many of them; the last one may still be small
};
