#pragma once

#include <optional>

#include "platform/space/space_node.h"

class Skeleton;

// The tip of the beak, and what the crow holds in it.
class CrowBeak final : public Object {
public:
    void setup(Skeleton& skeleton, Vec3 tip_at_rest);

    [[nodiscard]] Transform tip() const;  // in the world
    void hold(SpaceNode& item, std::optional<Transform> grip, bool upright);
    SpaceNode* release();
    [[nodiscard]] SpaceNode* held() const { return item_.get(); }

private:
    [[nodiscard]] Transform frame() const;
    void follow();

    Ref<Skeleton> skeleton_;
    int head_ = -1;
    Vec3 tip_at_rest_;
    Ref<SpaceNode> item_;
    Transform grip_;
    bool upright_ = false;
};
