/*
 * The bounds take in every copy, even those `count` leaves undrawn.
 */
#include "platform/space/batch_node.h"

Box BatchNode::mesh_bounds() const {
    Box box;
    if (mesh_)
        for (const Copy& copy : copies_)
            box.add(copy.place * mesh_->bounds());
    return box;
}
