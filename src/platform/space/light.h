#pragma once

#include "platform/base/box.h"
#include "platform/base/color.h"
#include "platform/space/space_node.h"
#include "platform/space/visual.h"

// Lights shine along their -z. A white surface that faces one takes color x energy.
class Light : public SpaceNode {
public:
    using SpaceNode::SpaceNode;

    Color color;
    float energy = 1.0f;
    std::uint32_t layers = ALL_LAYERS;  // the things that it reaches
    bool shadows = false;

protected:
    void entered() final;
    void leaving() final;
};

class SunLight final : public Light {
public:
    SunLight() { shadows = true; }

    float size_deg = 1.2f;     // a larger sun has softer shadows
    float shadow_blur = 1.0f;  // softer still
    // The part of the world where its shadows fall.
    Box shadow_box{{-1.87f, 0.0f, -1.3f}, {1.87f, 3.3f, 2.4f}};
};

class PointLight : public Light {
public:
    using Light::Light;

    float range = 2.0f;        // metres; nothing beyond
    float attenuation = 1.0f;  // higher falls off sooner
    float specular = 1.0f;
};

class SpotLight final : public PointLight {
public:
    using PointLight::PointLight;

    float angle_deg = 45.0f;  // from the middle to the edge
    float angle_attenuation = 1.0f;
    float shadow_blur = 1.0f;
    float shadow_opacity = 1.0f;
};
