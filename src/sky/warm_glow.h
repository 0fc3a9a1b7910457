#pragma once

#include <vector>

#include "platform/space/visual.h"

class LampSwitch;
class OutsideVista;
class RoomLights;

// Soft halos round the lamps and candles of the room, and light that gathers in the lit shade.
// By day they are faint.
class WarmGlow final : public Node {
public:
    WarmGlow() : Node("WarmGlow") {}

protected:
    void ready() override;
    void process(double dt) override;

private:
    enum class Kind { LAMP, ROOM, CANDLE };
    struct Halo {
        Ref<MeshNode> mesh;
        MaterialRef look;
        Kind kind;
        float gain;
    };
    void add_halo(SpaceNode& on, Vec3 at, float size_m, Kind kind, float gain, Color tint);
    void build();
    void find_flames();
    void dress_shade();
    void show();

    OutsideVista* outside_ = nullptr;
    RoomLights* lights_ = nullptr;
    LampSwitch* lamp_ = nullptr;
    std::vector<Halo> halos_;
    Ref<Visual> shade_;
    MaterialRef shade_glow_;
    float look_s_ = 0.0f;
};
