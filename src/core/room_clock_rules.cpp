/*
 * Checks the optional clock offset and weather override in a profile's `metadata`, stopping at the
 * first broken rule.
 */
#include "core/room_clock_rules.h"

#include "core/profile_schema.h"
#include "core/weather.h"

namespace {

constexpr int FULL_DAY_MINUTES = 1440;

}  // namespace

std::string room_clock_error(const Json& metadata) {
    const Json* offset = metadata.find("room_time_offset_minutes");
    // Both ends count: -1440 and 1440 pass, 1441 fails.
    if (offset && !Schema::whole_number(*offset, -FULL_DAY_MINUTES, FULL_DAY_MINUTES))
        return "Invalid room time offset";
    if (const Json* weather = metadata.find("weather_override")) {
        if (!weather_named((*weather)["kind"].to_text()))
            return "Invalid weather override";
        // The default bounds apply, so a negative expiry is refused.
        if (!Schema::whole_number((*weather)["until"]))
            return "Invalid weather expiry";
    }
    return "";
}
