#pragma once

#include "platform/tree/node.h"

class Gameplay;

// What the player writes down or brings along flies into the tin on the desk, once the room is seen
// again.
class KeptLight final : public Node {
public:
    using Node::Node;
    void bind(Gameplay& gameplay);

protected:
    void process(double dt) override;

private:
    Sequence fly();

    Gameplay* gameplay_ = nullptr;
    std::size_t kept_ = 0;
    Ticket flight_;
};
