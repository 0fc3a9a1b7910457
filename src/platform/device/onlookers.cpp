#include "platform/device/onlookers.h"

#include <algorithm>

void Onlookers::shown(double waited_s, double now_s) {
    constexpr double LONG_S = 0.08;  // no display in use is that slow
    slow_ = waited_s < LONG_S ? 0 : std::min(slow_ + 1, SURE);
    last_s_ = now_s;
}
