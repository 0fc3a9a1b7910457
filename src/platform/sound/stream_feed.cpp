/*
 * Carries unpacked frames through a ring from the filling thread to the mixing thread. `written_`
 * is stored only by `fill` and `taken_` only by `read`; both count frames and are cut to the
 * ring's size only when used as a place in it. Each is stored after the samples were copied, so
 * the other side never touches frames still in use. `read` needs `primed` first, since the first
 * `fill` that finds the data ready sets up the store and the channels.
 */
#include "platform/sound/stream_feed.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/sound/sound.h"

StreamFeed::StreamFeed(std::shared_ptr<const SoundData> data, bool loop, double from_s)
    : data_(std::move(data)), loop_(loop), from_s_(from_s) {}

void StreamFeed::fill() {
    if (at_end_.load(std::memory_order_relaxed) ||
        data_->state.load(std::memory_order_acquire) != SoundData::State::READY ||
        data_->packed.empty())
        return;
    if (!reader_) {
        reader_ = std::make_unique<OggReader>(data_->packed);
        channels_ = data_->channels;
        store_.resize(static_cast<size_t>(STORE_FRAMES) * static_cast<size_t>(channels_));
        // A loop of 2 s asked to begin at 5 s begins at 1 s. Without a loop, a start past the end
        // leaves the feed at its end with nothing to take.
        auto start = static_cast<int64_t>(from_s_ * data_->rate);
        if (loop_)
            start %= data_->frames;
        if (start >= data_->frames || (start > 0 && !reader_->seek(start)))
            at_end_.store(true, std::memory_order_relaxed);
    }
    const auto channels = static_cast<uint32_t>(channels_);
    uint32_t written = written_.load(std::memory_order_relaxed);
    bool just_rewound = false;
    while (!at_end_.load(std::memory_order_relaxed)) {
        // The counts may overflow: 10 written after the wrap and 4294967290 taken still leave 16
        // in the store.
        const uint32_t room = STORE_FRAMES - (written - taken_.load(std::memory_order_acquire));
        const uint32_t at = written % STORE_FRAMES;
        // A read stops at the end of the ring. With 2000 frames of room at place 65000, 536 are
        // read first and the rest from place 0 on the next pass.
        const uint32_t run = std::min(room, STORE_FRAMES - at);
        if (run == 0)
            break;
        const int got = reader_->read(&store_[at * channels], static_cast<int>(run));
        if (got > 0) {
            written += static_cast<uint32_t>(got);
            written_.store(written, std::memory_order_release);
            just_rewound = false;
        } else if (loop_ && !just_rewound && reader_->seek(0)) {
            just_rewound = true;  // a file that gives nothing twice would never end
        } else {
            at_end_.store(true, std::memory_order_release);
        }
    }
    primed_.store(true, std::memory_order_release);
}

bool StreamFeed::drained() const {
    // The end is looked at first: once it is seen, `written_` no longer changes and the comparison
    // is final.
    return at_end_.load(std::memory_order_acquire) &&
           taken_.load(std::memory_order_relaxed) == written_.load(std::memory_order_acquire);
}

int StreamFeed::read(int16_t* out, int frames) {
    const uint32_t taken = taken_.load(std::memory_order_relaxed);
    const uint32_t ready = written_.load(std::memory_order_acquire) - taken;
    const uint32_t count = std::min(ready, static_cast<uint32_t>(frames));
    const auto channels = static_cast<uint32_t>(channels_);
    const uint32_t at = taken % STORE_FRAMES;
    const uint32_t first = std::min(count, STORE_FRAMES - at);
    std::memcpy(out, &store_[at * channels], first * channels * sizeof(int16_t));
    std::memcpy(out + first * channels, store_.data(),
                (count - first) * channels * sizeof(int16_t));
    taken_.store(taken + count, std::memory_order_release);
    return static_cast<int>(count);
}
