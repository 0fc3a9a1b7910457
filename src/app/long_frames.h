#pragma once

#include <cstdint>

// For developers: names each frame that a player would feel, and who worked in it.
class LongFrames {
public:
    void begin();
    void logic_done();
    void drawn(std::uint64_t frame);

private:
    std::int64_t began_us_ = 0, logic_us_ = 0;
};
