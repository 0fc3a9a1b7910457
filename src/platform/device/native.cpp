#include "platform/device/native.h"

#include <algorithm>

#ifdef __GLIBC__
#include <malloc.h>
#endif

// The one of the system this was built for.
Native& system_native();

#if !defined(__ANDROID__) && !defined(__APPLE__)
Native& system_native() {
    static Native desktop;
    return desktop;
}
#endif

namespace {

Native* chosen = nullptr;

}  // namespace

void Native::give_back_memory() {
#ifdef __GLIBC__
    malloc_trim(0);
#endif
}

void Native::give_pages_from(std::size_t bytes) {
#ifdef __GLIBC__
    mallopt(M_MMAP_THRESHOLD, static_cast<int>(bytes));
#else
    (void)bytes;
#endif
}

Native& native() {
    return chosen ? *chosen : system_native();
}

void use_native(Native* stand_in) {
    chosen = stand_in;
}

int even_rate(int cap, int refresh) {
    if (cap <= 0 || refresh <= cap)
        return cap;
    const int pictures = (refresh + cap - 1) / cap;  // refreshes for each picture
    return std::max(1, refresh / pictures);
}
