#pragma once

#include "platform/space/decal.h"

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
    Ref<SpaceNode> anchor_, crow_;
    Decal* dark_ = nullptr;
};
