#pragma once

#include "platform/figure/rig.h"
#include "platform/tree/node.h"

class Skeleton;
class SpaceNode;

// Bends the pose of the skeleton that it is a child of, every frame, after the clips and before
// the picture. Each sees what those before it have left.
class PoseModifier : public Node {
public:
    using Node::Node;

    bool active = true;

    virtual void modify(RigPose& pose) = 0;

protected:
    [[nodiscard]] Skeleton* skeleton() const;  // null while it has no place
};
