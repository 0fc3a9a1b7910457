#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "platform/device/clock.h"

struct LocalTime : DateTime {
    int utc_offset_minutes = 0;
    std::string timezone_name;
};

// The one source of the current time for every feature. It never runs backwards and never stands
// still while the player is there, even when the device's clock is set back.
class GameClock {
public:
    struct Zone {
        int bias = 0;  // minutes east of UTC
        std::string name;
    };
    using Source = std::function<double()>;  // Unix seconds
    using ZoneSource = std::function<Zone()>;

    explicit GameClock(Source time = {}, ZoneSource zone = {})
        : source(std::move(time)), zone_source(std::move(zone)) {}

    [[nodiscard]] std::int64_t now_unix() const;
    [[nodiscard]] std::int64_t elapsed_since(std::int64_t unix_time) const;  // never negative
    void begin_anew() { latest_ = 0.0; }  // with the device's time, whatever it was before
    [[nodiscard]] LocalTime local_datetime() const;
    // A moment that has passed, as clocks showed it then: summer time moves no evening to the next
    // day.
    [[nodiscard]] DateTime local_datetime_of(std::int64_t unix_time) const;

    // Without one, the device's own. May be replaced at any time.
    Source source;
    ZoneSource zone_source;

private:
    mutable double latest_ = 0.0;        // Unix seconds ...
    mutable std::int64_t ticks_us_ = 0;  // ... and when that was, since the app started
};
