#pragma once

#include <array>

#include "platform/space/visual.h"

class OutsideVista;

// Curtains hang as cloth and move with the air that comes in; the sashes stand open on dry days.
class CurtainWind final : public Node {
public:
    CurtainWind() : Node("CurtainWind") {}

protected:
    void ready() override;
    void process(double dt) override;

private:
    void show();

    OutsideVista* outside_ = nullptr;
    std::array<Ref<SpaceNode>, 2> hinges_;  // left, right
    std::vector<Ref<MeshNode>> cloths_;
    float open_ = 0.0f;
};
