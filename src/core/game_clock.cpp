#include "core/game_clock.h"

#include <algorithm>

std::int64_t GameClock::now_unix() const {
    const double now = source ? source() : Clock::unix_time();
    latest_ = std::max(latest_, static_cast<std::int64_t>(now));
    return latest_;
}

std::int64_t GameClock::elapsed_since(std::int64_t unix_time) const {
    return std::max<std::int64_t>(0, now_unix() - unix_time);
}

LocalTime GameClock::local_datetime() const {
    const Zone zone = zone_source ? zone_source() : Zone{Clock::zone_minutes(), Clock::zone_name()};
    return {date_time(static_cast<double>(now_unix()), zone.bias), zone.bias, zone.name};
}
