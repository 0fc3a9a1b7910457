#pragma once

#include "platform/base/vec.h"
#include "platform/tree/node.h"

struct Household;

// What the player writes down or brings along flies into the tin on the desk, once the room is seen
// again.
class KeptLight final : public Node {
public:
    using Node::Node;
    void bind(Household& gameplay);

    // Where on the screen it begins its way. A page that has shrunk to that spot goes on as light;
    // anything else first shows as a sheet of paper.
    [[nodiscard]] Vec2 begins_at() const;
    void follow_page() { after_page_ = true; }

protected:
    void process(double dt) override;

private:
    Sequence fly();

    Household* gameplay_ = nullptr;
    std::size_t kept_ = 0;
    bool after_page_ = false;
    Ticket flight_;
};
