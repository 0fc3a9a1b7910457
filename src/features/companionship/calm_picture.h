#pragma once

#include <memory>

#include "platform/tree/node.h"

class CalmAir;

// Whoever works looks up from time to time. What moves slowly in the room may then take larger
// steps.
class CalmPicture final : public Node {
public:
    void set_calm(bool on);  // it works, and nobody touches anything
    void set_air_calm(bool on);

private:
    bool calm_ = false;
    int usual_fps_ = 0;  // 0: frames come as often as usual
    std::unique_ptr<CalmAir> air_;
};
