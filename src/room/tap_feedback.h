#pragma once

#include "platform/space/space_node.h"

// Lets a thing answer a tap at once: it wobbles, or pops up like somebody greeted.
class TapFeedback final : public Node {
public:
    TapFeedback() : Node("TapFeedback") {}

    void configure(SpaceNode& model);  // as it rests now
    void play(bool pop = false);
    void reset();

    [[nodiscard]] int activation_count() const { return activation_count_; }

private:
    Ref<SpaceNode> model_;
    Vec3 position_, rotation_, scale_ = Vec3::all(1.0f);
    std::shared_ptr<Tween> move_;
    int activation_count_ = 0;
};
