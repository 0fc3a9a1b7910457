#pragma once

#include <span>

#include "platform/space/camera.h"

inline constexpr std::uint32_t PICK_LAYER = 2;  // what a tap can reach

// An invisible box that rays find, turned and scaled with its node, unless that is hidden. Notes
// such as `target_id` are its metadata.
class PickBox final : public SpaceNode {
public:
    using SpaceNode::SpaceNode;

    Vec3 size = Vec3::all(1.0f);        // around the node's origin
    std::uint32_t layers = PICK_LAYER;  // 0 cannot be hit

    // Metres along the ray to where it enters. Rays that begin inside do not hit.
    [[nodiscard]] std::optional<float> hit(const Ray& ray, float reach) const;

protected:
    void entered() final;
    void leaving() final;
};

struct PickHit {
    PickBox* box = nullptr;
    Vec3 point;
    float distance = 0.0f;
    explicit operator bool() const { return box != nullptr; }
};

struct PickQuery {
    std::uint32_t layers = PICK_LAYER;
    float reach = 40.0f;  // metres
    std::span<PickBox* const> except;
};
