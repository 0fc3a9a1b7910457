/*
 * Hangs a thing below a socket so that its grip point meets the socket, keeps its size in the
 * world, and later puts it back under the parent and in the pose stored when it was first taken
 * up.
 */
#include "features/crow/carry_prop.h"

SpaceNode* CarryProp::anchor(std::string_view name) const {
    const Node* model = find("Model");
    return model ? model->find_below<SpaceNode>(name) : nullptr;
}

CarryProp::Contract CarryProp::carry_contract() const {
    return {.grip = anchor("BeakGrip"), .rest = anchor("RestAnchor"), .carried = carried_};
}

bool CarryProp::attach_to(SpaceNode* socket) {
    if (!socket || !socket->inside_tree() || !inside_tree())
        return false;
    // Hanging below its own child would make the tree a ring.
    for (const Node* above = socket; above; above = above->parent()) {
        if (above == this)
            return false;
    }
    // From one socket straight to another the stored home stays as it was, and no signal goes out.
    const bool taken_up = !carried_;
    if (taken_up) {
        home_parent_ = parent();
        home_pose_ = transform();
    }
    const SpaceNode* point = anchor("BeakGrip");
    const Transform grip =
        point ? global_transform().inverse() * point->global_transform() : Transform();
    const Transform& held = socket->global_transform();
    // Held turn times inverse grip turn: a grip turned by 90 degrees turns the thing back by 90.
    const Basis turned = held.basis.orthonormalized() * grip.basis.orthonormalized().transposed();
    const Vec3 size = global_transform().basis.scale();
    const Basis basis(turned.x * size.x, turned.y * size.y, turned.z * size.z);

    move_to(*socket);
    set_global_transform({basis, held.origin - basis * grip.origin});
    carried_ = true;
    if (taken_up)
        carried_changed.emit(true);
    return true;
}

bool CarryProp::return_home() {
    Node* home = home_parent_.get();
    if (!carried_ || !home || !home->inside_tree())
        return false;
    move_to(*home);
    set_transform(home_pose_);
    carried_ = false;
    carried_changed.emit(false);
    return true;
}
