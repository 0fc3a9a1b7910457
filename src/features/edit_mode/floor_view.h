#pragma once

#include "platform/space/space_node.h"

struct Household;

// The desk hides most of the floor: what stands nowhere else is placed with a view from above.
class FloorView {
public:
    // For the thing that is being placed; nothing happens when it may stand elsewhere too.
    bool begin(Household& gameplay);
    void end(Household& gameplay);

private:
    Ref<SpaceNode> anchor_;  // what the camera looks at
};
