#pragma once

#include <functional>
#include <string>

#include "platform/tree/node.h"

class DialogueDirector;

// Brings the planter close while the crow's first talk waits for the player to pull the peanut:
// on an upright phone it stands at the very edge of the room's view.
class HarvestView final : public Node {
public:
    explicit HarvestView(DialogueDirector& director);

    std::function<void()> open, close;

private:
    void wait_for(const std::string& event);

    DialogueDirector& director_;
    int wait_ = 0;  // the newest wait; older ones open nothing
    bool opened_ = false;
};
