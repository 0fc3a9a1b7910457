/*
 * Reads the processor clock of the calling thread and gives whole microseconds.
 */
#include "platform/device/processor_time.h"

#include <time.h>

std::int64_t processor_us() {
    timespec time{};
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return std::int64_t{time.tv_sec} * 1'000'000 + time.tv_nsec / 1000;
}
