/*
 * Keeps two clocks, ticks since the start and the wall clock, on one static State. Clock::start()
 * stores the setup and the moment it was called; after that the clocks follow either the steady
 * clock or, in a run by frames, the sum of what advance() was given. The zone comes from the setup
 * or else from the system. date_time() and unix_time_of() convert between Unix seconds and
 * calendar fields and do not touch the State.
 */
#include "platform/device/clock.h"

#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <ctime>

#include "platform/base/text.h"
#include "platform/device/files.h"

namespace {

using Steady = std::chrono::steady_clock;

// The moment the system made the process, so that loading the program counts as opening it. An
// iPhone does not tell.
Steady::time_point process_start() {
    // Also the answer whenever one of the steps below fails.
    const Steady::time_point now = Steady::now();
#ifdef __linux__
    std::string facts;
    if (!Files().read("/proc/self/stat", facts))
        return now;
    // The program's name stands in parentheses and may itself contain blanks or a ')', so the
    // fields are counted from the last one.
    const std::size_t name_end = facts.rfind(')');
    unsigned long long started_ticks = 0;
    if (name_end == std::string::npos ||
        std::sscanf(facts.c_str() + name_end + 1,
                    " %*c %*d %*d %*d %*d %*d %*u %*u %*u %*u %*u %*u %*u %*d %*d %*d %*d %*d %*d "
                    "%llu",
                    &started_ticks) != 1)
        return now;
    // The start is given in ticks since boot, and this clock counts from boot too, time asleep
    // included.
    timespec boot{};
    if (::clock_gettime(CLOCK_BOOTTIME, &boot) != 0)
        return now;
    const double since_boot =
        static_cast<double>(boot.tv_sec) + 1e-9 * static_cast<double>(boot.tv_nsec);
    // With 100 ticks a second, a start at tick 250000 is 2500 s after boot; if the boot clock says
    // 2500.4, the process is 0.4 s old.
    const double age = since_boot - static_cast<double>(started_ticks) /
                                        static_cast<double>(::sysconf(_SC_CLK_TCK));
    // A negative age, or one of a minute and more, is not believed.
    if (!(age >= 0.0 && age < 60.0))
        return now;
    return now - std::chrono::microseconds(std::llround(age * 1e6));
#else
    return now;
#endif
}

struct State {
    // Set once; Clock::start() leaves it alone, so real_us() runs on across a new start.
    Steady::time_point born = process_start();
    Clock::Setup setup;
    double framed_s = 0.0;      // what advance() has added
    std::int64_t began_us = 0;  // real time when start() was called
};

State& state() {
    static State it;
    return it;
}

// Early, so that the process still remembers its own start.
[[maybe_unused]] const State& born_with_the_program = state();

double system_unix_time() {
    return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch())
        .count();
}

// The zone follows a traveller's system: looked up anew now and then, for it reads a file.
void look_up_zone() {
    static std::atomic<std::int64_t> looked_s{-1};
    const std::int64_t now_s = Clock::real_us() / 1'000'000;
    // The first thread to swap in a new second calls tzset(), and the others in that second skip
    // it. localtime_r() need not look at the zone settings by itself.
    if (looked_s.exchange(now_s) != now_s)
        ::tzset();
}

}  // namespace

DateTime date_time(double unix_time, int zone_minutes) {
    using namespace std::chrono;
    using std::chrono::seconds;  // and not a sequence's
    // Rounds down, also before 1970: -0.5 becomes -1, which is 23:59:59 on 31 December 1969. The
    // zone is added before the split into days, as it can move the date.
    const sys_seconds local{seconds(std::llround(std::floor(unix_time))) + minutes(zone_minutes)};
    const sys_days day = floor<days>(local);
    const year_month_day date(day);
    const hh_mm_ss time(local - day);
    DateTime t;
    t.year = static_cast<int>(date.year());
    t.month = static_cast<int>(static_cast<unsigned>(date.month()));
    t.day = static_cast<int>(static_cast<unsigned>(date.day()));
    t.hour = static_cast<int>(time.hours().count());
    t.minute = static_cast<int>(time.minutes().count());
    t.second = static_cast<int>(time.seconds().count());
    t.weekday = static_cast<int>(weekday(day).c_encoding());
    return t;
}

std::string date_text(const DateTime& day) {
    return format("%04d-%02d-%02d", day.year, day.month, day.day);
}

double unix_time_of(const DateTime& t, int zone_minutes) {
    using namespace std::chrono;
    using std::chrono::seconds;  // and not a sequence's
    // Built from the first of the month with the days added after, so a day beyond the month's end
    // runs into the next one; read_time() relies on that. The month must be 1 to 12.
    const sys_days day = year(t.year) / month(static_cast<unsigned>(t.month)) / 1;
    const auto time = day.time_since_epoch() + days(t.day - 1) + hours(t.hour) +
                      minutes(t.minute - zone_minutes) + seconds(t.second);
    return static_cast<double>(duration_cast<seconds>(time).count());
}

void Clock::start(const Setup& setup) {
    state().setup = setup;
    state().framed_s = 0.0;
    state().began_us = real_us();
    // The system's time is read once here; from then on only frames move the wall clock.
    if (setup.by_frames && !setup.set_start) {
        state().setup.set_start = true;
        state().setup.start_unix = system_unix_time();
    }
}

void Clock::advance(double seconds) {
    state().framed_s += seconds;
}

bool Clock::by_frames() {
    return state().setup.by_frames;
}

std::int64_t Clock::real_us() {
    return std::chrono::duration_cast<std::chrono::microseconds>(Steady::now() - state().born)
        .count();
}

std::int64_t Clock::ticks_us() {
    // Rounds the sum and not each frame: 60 frames of 1/60 s make 1,000,000 us, where rounded
    // frames of 16,667 would make 1,000,020.
    return state().setup.by_frames ? std::llround(state().framed_s * 1e6) : real_us();
}

double Clock::unix_time() {
    const State& s = state();
    if (!s.setup.set_start)
        return system_unix_time();
    // Counted from start() and not from the process: started at 2 s and asked at 5 s, 3 s have
    // passed.
    const double passed =
        s.setup.by_frames ? s.framed_s : static_cast<double>(real_us() - s.began_us) * 1e-6;
    return s.setup.start_unix + passed;
}

int Clock::zone_minutes() {
    return zone_minutes_at(unix_time());
}

// The system's offset depends on the moment asked for, because of summer time; a set zone is the
// same all year. A failed lookup counts as UTC.
int Clock::zone_minutes_at(double unix_time) {
    if (state().setup.set_zone)
        return state().setup.zone_minutes;
    look_up_zone();
    const auto seconds = static_cast<std::time_t>(unix_time);
    std::tm local{};
    return ::localtime_r(&seconds, &local) ? static_cast<int>(local.tm_gmtoff / 60) : 0;
}

std::string Clock::zone_name() {
    if (!state().setup.set_zone) {
        look_up_zone();
        const auto seconds = static_cast<std::time_t>(unix_time());
        std::tm local{};
        return ::localtime_r(&seconds, &local) && local.tm_zone ? local.tm_zone : "UTC";
    }
    const int offset = state().setup.zone_minutes;
    char name[16];
    // The sign is written apart, since -30 / 60 is 0 and would lose it: -30 gives "UTC-0:30".
    std::snprintf(name, sizeof name, "UTC%c%d:%02d", offset < 0 ? '-' : '+', std::abs(offset) / 60,
                  std::abs(offset) % 60);
    return name;
}
