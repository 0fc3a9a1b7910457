#include "core/game_clock.h"

#include <algorithm>

std::int64_t GameClock::now_unix() const {
    const double now = source ? source() : Clock::unix_time();
    const std::int64_t ticks = Clock::ticks_us();
    // Set back, it goes on from where it was: a plant must not wait for the day to come again.
    const std::int64_t missed_us = now < latest_ ? ticks - ticks_us_ : 0;
    latest_ = std::max(now, latest_ + static_cast<double>(missed_us) * 1e-6);
    ticks_us_ = ticks;
    return static_cast<std::int64_t>(latest_);
}

std::int64_t GameClock::elapsed_since(std::int64_t unix_time) const {
    return std::max<std::int64_t>(0, now_unix() - unix_time);
}

LocalTime GameClock::local_datetime() const {
    const Zone zone = zone_source ? zone_source() : Zone{Clock::zone_minutes(), Clock::zone_name()};
    return {date_time(static_cast<double>(now_unix()), zone.bias), zone.bias, zone.name};
}

DateTime GameClock::local_datetime_of(std::int64_t unix_time) const {
    const auto then = static_cast<double>(unix_time);
    return date_time(then, zone_source ? zone_source().bias : Clock::zone_minutes_at(then));
}
