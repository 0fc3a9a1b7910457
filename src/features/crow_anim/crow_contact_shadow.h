#pragma once

#include "platform/space/decal.h"
#include "platform/space/light.h"

class Skeleton;

// The soft dark under the crow. It follows, turns and grows with it.
class CrowContactShadow final : public Node {
public:
    [[nodiscard]] static TextureRef picture();  // round and soft

    // Null when the room has no crow.
    static CrowContactShadow* make(Node& world);

    void process(double dt) override;

protected:
    void ready() override;

private:
    [[nodiscard]] Vec3 lean();
    [[nodiscard]] float upright();

    Ref<SpaceNode> anchor_, crow_;
    Ref<Skeleton> skeleton_;
    Ref<SunLight> light_;  // by day and by night it falls in at the window
    Decal* dark_ = nullptr;
};
