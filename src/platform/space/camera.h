#pragma once

#include "platform/space/space_node.h"
#include "platform/space/visual.h"

struct Ray {
    Vec3 from;
    Vec3 direction;  // of length 1
    [[nodiscard]] Vec3 at(float metres) const { return from + direction * metres; }
};

// Sees along its -z. The last one made current shows its world. Screen points are in content
// units, y down.
class Camera : public SpaceNode {
public:
    using SpaceNode::SpaceNode;

    float fov_deg = 50.0f;  // vertical, or horizontal with `keeps_width`
    bool keeps_width = false;
    float ortho_height = 0.0f;  // metres; above 0 the view has no perspective
    float near_m = 0.05f, far_m = 20.0f;
    std::uint32_t layers = ALL_LAYERS;

    void make_current();

    // Nothing of these needs a drawn frame. The size is the view's, or the window's content.
    [[nodiscard]] Vec2 project(Vec3 point) const;
    [[nodiscard]] bool behind(Vec3 point) const;
    [[nodiscard]] Ray ray(Vec2 screen) const;
    // The point on that ray which lies `depth` metres in front of the camera.
    [[nodiscard]] Vec3 at_depth(Vec2 screen, float depth) const;
    [[nodiscard]] bool in_view(Vec3 point) const;
    [[nodiscard]] Vec2 view_size() const;

    [[nodiscard]] float vertical_fov(float aspect) const;  // radians
    [[nodiscard]] Mat4 projection(float aspect, float near, float far) const;

protected:
    void entered() final;
    void leaving() final;
};
