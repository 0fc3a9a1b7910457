#include "core/economy.h"

#include <algorithm>
#include <optional>

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/folders.h"

namespace {

std::optional<Json> table;

Json read_table() {
    const Json file = read_data("content/configs/economy.json");
    if (file.is_object())
        return file;
    log_error("economy.json could not be read");
    return Json::object();
}

int whole(const Json& value, int fallback, int least, int most) {
    return static_cast<int>(std::clamp<std::int64_t>(value.to_int(fallback), least, most));
}

// The nth entry of a list of days, or what holds for all days after it.
int for_nth(int nth, std::string_view list, std::string_view after, int fallback, int most) {
    const Json& stones = Economy::data()["stones"];
    const Json& listed = stones[list];
    const bool within = nth >= 1 && static_cast<std::size_t>(nth) <= listed.items().size();
    return whole(within ? listed[nth - 1] : stones[after], fallback, 1, most);
}

constexpr int MANY = 1'000'000'000;

}  // namespace

const Json& Economy::data() {
    if (!table)
        table = read_table();
    return *table;
}

Json Economy::value(std::string_view section, std::string_view key, Json fallback) {
    const Json* found = data()[section].find(key);
    return found ? *found : fallback;
}

int Economy::stone_cost(int nth) {
    return for_nth(nth, "per_day", "after", 180, MANY);
}
int Economy::stone_speed(int nth) {
    return for_nth(nth, "speed", "speed_after", 1, 3);
}
int Economy::max_stones() {
    return whole(data()["stones"]["max_held"], 0, 0, MANY);
}

std::string Economy::day_key(const DateTime& local) {
    const int starts = whole(data()["stones"]["day_starts_hour"], 0, 0, 23);
    DateTime hour = local;
    hour.minute = hour.second = 0;
    const DateTime day = date_time(unix_time_of(hour, 0) - starts * 3600.0, 0);
    return date_text(day);
}

int Economy::price(std::string_view id, int fallback) {
    return whole(data()["prices"][id], fallback, 0, MANY);
}

void Economy::use(Json replacement) {
    table = replacement.is_null() ? std::nullopt : std::optional(std::move(replacement));
}
