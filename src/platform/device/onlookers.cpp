#include "platform/device/onlookers.h"

#include <algorithm>
#include <cmath>

void Onlookers::shown(double waited_s, double now_s) {
    constexpr double LONG_S = 0.08;  // no display in use is that slow
    const bool as_before = std::abs(waited_s - last_wait_s_) < 0.1 * waited_s;
    slow_ = waited_s < LONG_S ? 0 : gone() || as_before ? std::min(slow_ + 1, SURE) : 1;
    last_s_ = now_s;
    last_wait_s_ = waited_s;
}
