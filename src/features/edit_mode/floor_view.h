#pragma once

#include "platform/space/space_node.h"

class Gameplay;

// The desk hides most of the floor: what stands nowhere else is placed with a view from above.
class FloorView {
public:
    // For the thing that is being placed; nothing happens when it may stand elsewhere too.
    bool begin(Gameplay& gameplay);
    void end(Gameplay& gameplay);

private:
    Ref<SpaceNode> anchor_;  // what the camera looks at
};
