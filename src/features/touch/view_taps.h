#pragma once

#include "features/touch/world_interactions.h"

// While the player looks out of the window with the crow, a tap on a thing in the room turns back
// to it.
class ViewTaps final : public Node, public DirectHandler {
public:
    static constexpr int PRIORITY = -100;

    void bind(Household& gameplay);
    bool tap(Vec2 point) override;

private:
    Household* gameplay_ = nullptr;
};
