#pragma once

#include "platform/base/transform.h"
#include "platform/tree/node.h"

class SpaceWorld;

// A node with a place in the 3D world. Places count from the nearest SpaceNode above.
class SpaceNode : public Node {
public:
    using Node::Node;

    [[nodiscard]] const Transform& transform() const { return local_; }
    void set_transform(const Transform& transform);
    [[nodiscard]] Vec3 position() const { return local_.origin; }
    void set_position(Vec3 position);
    // {pitch, yaw, roll} in radians. What was set comes back unchanged.
    [[nodiscard]] Vec3 rotation() const;
    void set_rotation(Vec3 angles);
    [[nodiscard]] Vec3 scale() const;
    void set_scale(Vec3 scale);
    void set_scale(float scale) { set_scale(Vec3::all(scale)); }
    void set_yaw(float angle) { set_rotation({0.0f, angle, 0.0f}); }

    const Transform& global_transform() const;
    void set_global_transform(const Transform& transform);
    [[nodiscard]] Vec3 global_position() const { return global_transform().origin; }
    void set_global_position(Vec3 position);
    [[nodiscard]] Vec3 to_global(Vec3 point) const { return global_transform() * point; }
    [[nodiscard]] Vec3 to_local(Vec3 point) const { return global_transform().inverse() * point; }
    // Turns its -z there.
    void look_at(Vec3 target, Vec3 up = UP);

    // Its place counts from the world's own origin, whatever stands above.
    void set_top_level(bool on);

    // The world it stands in; null outside the tree.
    [[nodiscard]] SpaceWorld* world() const;

protected:
    void moved() final { place_changed(); }
    // Its global place is not what it was. Called at the change, perhaps several times a frame.
    virtual void placed() {}

private:
    void place_changed();
    static void tell_below(const Node& node);
    [[nodiscard]] const SpaceNode* above() const;
    void take_apart() const;

    Transform local_;
    mutable Transform global_;
    mutable Vec3 angles_, scale_ = Vec3::all(1.0f);
    mutable bool apart_ = true;  // angles_ and scale_ say the same as local_
    mutable bool global_known_ = false;
    bool top_level_ = false;
};
