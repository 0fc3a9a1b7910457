#include "app/frame_pace.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "platform/device/clock.h"

double FramePace::next(int fps) {
    std::int64_t now = Clock::real_us();
    if (fps > 0) {
        // The display waits too; coming a little early leaves the last wait to it.
        constexpr std::int64_t EARLY_US = 1500;
        if (due_us_ - EARLY_US > now) {
            std::this_thread::sleep_for(std::chrono::microseconds(due_us_ - EARLY_US - now));
            now = Clock::real_us();
        }
        const std::int64_t length = 1'000'000 / fps;
        due_us_ = std::max(due_us_ + length, now);  // no catching up after a long frame
    }
    const std::int64_t passed = last_us_ < 0 ? 0 : now - last_us_;
    last_us_ = now;
    return static_cast<double>(passed) * 1e-6;
}

void FramePace::skip() {
    last_us_ = Clock::real_us();
}
