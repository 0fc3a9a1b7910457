#pragma once

#include "platform/space/material.h"
#include "platform/space/space_node.h"

class Particles;
class PointLight;
class SpotLight;

// The desk at night around the shut tin: one warm lamp, dust in its light, and more light from
// inside the wider the lid stands.
class EntryStage final : public SpaceNode {
public:
    explicit EntryStage(Vec3 mouth);  // of the tin

    void set_open(float open);  // 0 is shut

private:
    void add_desk();
    void add_dust();
    void add_shaft(Vec3 mouth);

    SpotLight* lamp_ = nullptr;
    Particles* dust_ = nullptr;
    PointLight* inside_ = nullptr;
    MaterialRef shaft_;
    float open_ = 0.0f;
};
