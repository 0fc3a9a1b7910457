#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "platform/space/space_node.h"
#include "room/touch.h"

struct Household;

// A cup of tea for somebody who works for long. It stands in the lower right of the view, whatever
// the camera does, and a tap drinks from it.
class QuietCup final : public Node, public DirectHandler {
public:
    using MakeCup = std::function<std::unique_ptr<SpaceNode>()>;

    QuietCup(Household& gameplay, MakeCup make_cup);

    void bring(std::string_view flower);
    void take_away();
    bool tap(Vec2 point) override;

protected:
    void process(double dt) override;

private:
    void place();
    [[nodiscard]] bool hit(Vec2 point) const;
    void sip();

    Household& gameplay_;
    MakeCup make_cup_;
    Ref<SpaceNode> cup_;
    float grown_ = 1.0f;
    float lift_ = 0.0f;  // toward the player, while they sip
};
