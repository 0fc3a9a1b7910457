/*
 * Finds the skeleton to bend by casting the node's parent.
 */
#include "platform/figure/pose_modifier.h"

#include "platform/figure/skeleton.h"

Skeleton* PoseModifier::skeleton() const {
    return as<Skeleton>(parent());
}
