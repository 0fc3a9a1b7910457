/*
 * Adds up, per reason and per thing, how often and how much of the picture was drawn again, and
 * prints the sums: whole pictures first, then the things that cost most.
 */
#include "platform/render/redraw_log.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/base/log.h"
#include "platform/base/text.h"

void RedrawLog::part(const std::string& thing, float own, float with_shadow) {
    Part& part = parts_[thing];
    ++part.times;
    part.own += double{own};
    part.with_shadow += double{with_shadow};
}

void RedrawLog::print() const {
    constexpr std::size_t MOST = 16;
    for (const auto& [because, times] : whole_)
        print_line(format("MOSSGLADE_REDRAWN whole %d because of %s", times, because.c_str()));
    std::vector<std::pair<std::string, Part>> parts(parts_.begin(), parts_.end());
    std::ranges::sort(parts, std::greater{}, [](const auto& p) { return p.second.with_shadow; });
    // The smaller of both, as a plain resize to 16 would pad a short list with empty entries.
    parts.resize(std::min(parts.size(), MOST));
    for (const auto& [name, part] : parts)
        print_line(format("MOSSGLADE_REDRAWN %.2f pictures, %.2f with shadow, in %d frames: %s",
                          part.own, part.with_shadow, part.times, name.c_str()));
}
