#pragma once

#include <algorithm>

// What a frame counts for whatever moves or counts down. After a stall everything goes on where it
// was, rather than jump to its end.
constexpr float frame_step(double dt, float longest_s = 0.1f) {
    return std::clamp(static_cast<float>(dt), 0.0f, longest_s);
}
