#pragma once

#include "platform/space/light.h"

// The candles on their tray burn when it grows dark.
class Candles final : public Node {
public:
    Candles() : Node("Candles") {}

    bool burn_by_day = false;

protected:
    void ready() override;
    void process(double dt) override;

private:
    void light(bool on);

    Ref<PointLight> light_;
    std::vector<Ref<Node>> flames_;
    bool lit_ = false;
};
