/*
 * Keeps a node's local transform and works out the global one when asked. Local setters end in
 * place_changed(), which drops the cached global place, calls placed() and passes the news down;
 * global setters convert to local and go the same way. Angles and scale are a second form of the
 * local basis, split off on demand.
 */
#include "platform/space/space_node.h"

#include "platform/space/space_world.h"

void SpaceNode::set_transform(const Transform& transform) {
    if (local_ == transform)
        return;
    local_ = transform;
    // The kept angles and scale belong to the old basis, so the next question must split the new
    // one.
    apart_ = false;
    place_changed();
}

void SpaceNode::set_position(Vec3 position) {
    if (local_.origin == position)
        return;
    // The basis stays, so apart_ and the kept angles remain valid.
    local_.origin = position;
    place_changed();
}

void SpaceNode::take_apart() const {
    if (apart_)
        return;
    angles_ = local_.basis.euler();
    scale_ = local_.basis.scale();
    apart_ = true;
}

Vec3 SpaceNode::rotation() const {
    take_apart();
    return angles_;
}

void SpaceNode::set_rotation(Vec3 angles) {
    take_apart();
    if (angles_ == angles)
        return;
    angles_ = angles;
    // Built from the kept angles and scale, not from the old matrix: what was set comes back
    // exactly, where euler() might name the same turn by other angles.
    local_.basis = Basis(Quat::from_euler(angles_), scale_);
    place_changed();
}

Vec3 SpaceNode::scale() const {
    take_apart();
    return scale_;
}

void SpaceNode::set_scale(Vec3 scale) {
    take_apart();
    if (scale_ == scale)
        return;
    scale_ = scale;
    local_.basis = Basis(Quat::from_euler(angles_), scale_);
    place_changed();
}

const SpaceNode* SpaceNode::above() const {
    return top_level_ ? nullptr : first_above<SpaceNode>();
}

const Transform& SpaceNode::global_transform() const {
    if (global_known_ && inside_tree())  // outside, nobody tells of changes above
        return global_;
    const SpaceNode* parent = above();
    global_ = parent ? parent->global_transform() * local_ : local_;
    global_known_ = true;
    return global_;
}

void SpaceNode::set_global_transform(const Transform& transform) {
    const SpaceNode* parent = above();
    // Solves global = parent * local for the local part, so the node lands there whatever stands
    // above.
    set_transform(parent ? parent->global_transform().inverse() * transform : transform);
}

void SpaceNode::set_global_position(Vec3 position) {
    const SpaceNode* parent = above();
    set_position(parent ? parent->to_local(position) : position);
}

void SpaceNode::look_at(Vec3 target, Vec3 up) {
    const Transform& here = global_transform();
    const Vec3 size = here.basis.scale();
    const Basis turned = Basis::looking(target - here.origin, up);
    // The looking basis carries no scale, so each axis gets its old length back.
    set_global_transform({{turned.x * size.x, turned.y * size.y, turned.z * size.z}, here.origin});
}

void SpaceNode::set_top_level(bool on) {
    if (top_level_ == on)
        return;
    top_level_ = on;
    place_changed();
}

SpaceWorld* SpaceNode::world() const {
    return inside_tree() ? &SpaceWorld::of(*this) : nullptr;
}

// A known place means that all places above are known, so where it is unknown already, everyone
// below has been told.
void SpaceNode::place_changed() {
    // Read before the flag is cleared, and before placed(), which may ask for the global place and
    // make it known again.
    const bool told = !global_known_;
    global_known_ = false;
    if (!inside_tree())
        return;
    // Called even if those below were told already; only the walk down is spared.
    placed();
    if (!told)
        tell_below(*this);
}

void SpaceNode::tell_below(const Node& node) {
    for (const auto& child : node.children()) {
        auto* below = as<SpaceNode>(child.get());
        // Nodes without a place are passed through, since a SpaceNode beneath them still counts
        // from one farther up. A top-level node ends the walk: nothing above moves it.
        if (!below)
            tell_below(*child);
        else if (!below->top_level_)
            below->place_changed();
    }
}
