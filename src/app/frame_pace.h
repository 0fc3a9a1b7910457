#pragma once

#include <cstdint>

// Holds the frames of a real-time run apart, and says how long each one lasted.
class FramePace {
public:
    // Sleeps until the next frame is due at `fps` frames a second (0: at once). Seconds since the
    // last call.
    double next(int fps);
    void skip();  // the time until now belongs to no frame: the app was paused

private:
    std::int64_t last_us_ = -1;
    std::int64_t due_us_ = 0;
};
