#include "core/boot_mark.h"

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"

void boot_mark(std::string_view stage) {
    print_line(format("BOOT_T %.*s %lld", static_cast<int>(stage.size()), stage.data(),
                      static_cast<long long>(Clock::real_us() / 1000)));
}
