#pragma once

#include <string>
#include <string_view>

#include "platform/base/json.h"
#include "platform/device/clock.h"

// The numbers that tune the little economy, from data/content/configs/economy.json; docs/economy.md
// tells what they aim at. The file is read once, and whatever it lacks falls back to a default.
struct Economy {
    static const Json& data();
    static Json value(std::string_view section, std::string_view key, Json fallback = {});

    static int stone_cost(int nth);   // sparkles for the nth stone of a day, counted from 1
    static int stone_speed(int nth);  // 1 to 3
    static int max_stones();          // 0: no limit
    // The date that a stone counts for: the night's first hours may belong to the day before.
    static std::string day_key(const DateTime& local);
    static int price(std::string_view id, int fallback);

    // Takes the place of the file; null reads the file again.
    static void use(Json table);
};
