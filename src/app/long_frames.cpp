#include "app/long_frames.h"

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/processor_time.h"

namespace {

constexpr std::int64_t FELT_US = 50'000;

}  // namespace

void LongFrames::begin() {
    began_us_ = processor_us();
}

void LongFrames::logic_done() {
    logic_us_ = processor_us() - began_us_;
}

void LongFrames::drawn(std::uint64_t frame) {
    const std::int64_t all_us = processor_us() - began_us_;
    if (all_us >= FELT_US)
        print_line(format("MOSSGLADE_LONG frame %llu logic %lld ms pictures %lld ms",
                          static_cast<unsigned long long>(frame),
                          static_cast<long long>(logic_us_ / 1000),
                          static_cast<long long>((all_us - logic_us_) / 1000)));
}
