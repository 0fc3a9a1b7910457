#pragma once

#include <cstdint>
#include <string>

struct DateTime {
    int year = 1970, month = 1, day = 1;  // counted from 1
    int hour = 0, minute = 0, second = 0;
    int weekday = 4;  // 0 is Sunday
    [[nodiscard]] bool operator==(const DateTime&) const = default;
};

[[nodiscard]] DateTime date_time(double unix_time, int zone_minutes);
[[nodiscard]] double unix_time_of(const DateTime& local, int zone_minutes);
[[nodiscard]] std::string date_text(const DateTime& day);  // "2026-03-09"

// Time as the game sees it. Normally that is the real time; a scripted run can set the start of
// the wall clock and let both clocks advance only with its frames, so that it repeats exactly.
class Clock {
public:
    // The app's own start, and how time passes from then on.
    struct Setup {
        bool by_frames = false;  // only advance() moves the clocks
        bool set_start = false;  // the wall clock starts at `start_unix`
        double start_unix = 0.0;
        bool set_zone = false;
        int zone_minutes = 0;
    };
    static void start(const Setup& setup);
    static void advance(double seconds);
    [[nodiscard]] static bool by_frames();  // then nothing may depend on how fast the machine is

    [[nodiscard]] static std::int64_t ticks_us();  // since the app started; never goes back
    [[nodiscard]] static std::int64_t ticks_ms() { return ticks_us() / 1000; }
    [[nodiscard]] static double unix_time();  // seconds, with their fraction

    [[nodiscard]] static int zone_minutes();  // east of UTC, now
    [[nodiscard]] static int zone_minutes_at(double unix_time);
    [[nodiscard]] static std::string zone_name();  // "CST", or "UTC+8:30" when it was set

    // Always the real time since the process started: for measuring, never for the game's logic.
    [[nodiscard]] static std::int64_t real_us();
};
