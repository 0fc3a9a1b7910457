#pragma once

#include "platform/space/space_node.h"
#include "platform/tree/signal.h"

// A thing that the crow can hold. Whoever lets it carry the thing moves the crow; the thing only
// hangs itself below a socket, by the point `BeakGrip` of its model, and goes home again.
class CarryProp : public SpaceNode {
public:
    // False, and nothing changes, for a socket outside the tree or in the thing itself.
    bool attach_to(SpaceNode* socket);
    // Where it was before it was first taken up. False when that is gone.
    bool return_home();

    struct Contract {
        int version = 1;
        SpaceNode* grip;  // in the beak
        SpaceNode* rest;  // on the ground
        bool carried;
        bool caller_owns_behavior = true;
    };
    [[nodiscard]] Contract carry_contract() const;
    [[nodiscard]] SpaceNode* anchor(std::string_view name) const;  // of its model
    [[nodiscard]] bool carried() const { return carried_; }

    Signal<bool> carried_changed;

private:
    Ref<Node> home_parent_;
    Transform home_pose_;
    bool carried_ = false;
};
