#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "platform/sound/ogg_reader.h"

// Carries a long sound from the thread that unpacks it to the thread that mixes it.
// One side calls `fill`, the other `read`; neither ever waits for the other.
class StreamFeed {
public:
    StreamFeed(std::shared_ptr<const struct SoundData> data, bool loop, double from_s);

    // Unpacks until the store is full. The first call opens the file.
    void fill();

    [[nodiscard]] bool primed() const { return primed_.load(std::memory_order_acquire); }
    // Everything was unpacked and taken.
    [[nodiscard]] bool drained() const;
    [[nodiscard]] int channels() const { return channels_; }

    // Takes up to `frames` interleaved frames.
    int read(int16_t* out, int frames);

private:
    static constexpr uint32_t STORE_FRAMES = 1u
                                             << 16;  // 1.4 s, or 0.4 s at the highest pitch in use

    std::shared_ptr<const SoundData> data_;
    std::unique_ptr<OggReader> reader_;
    std::vector<int16_t> store_;
    int channels_ = 1;
    bool loop_;
    double from_s_;
    std::atomic<bool> primed_{false};
    std::atomic<bool> at_end_{false};
    std::atomic<uint32_t> written_{0};
    std::atomic<uint32_t> taken_{0};
};
