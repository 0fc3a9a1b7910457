#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/base/json.h"

// What a saved profile must look like. Every read and every write passes `validate`, so code that
// reads a profile may rely on it. Sections may hold further keys of any kind.
struct Schema {
    static constexpr std::int64_t VERSION = 1;
    static constexpr std::array<std::string_view, 10> SECTIONS{
        "identity", "events",    "dialogue", "memories",   "garden",
        "wallet",   "inventory", "layout",   "collection", "metadata"};
    static constexpr int RIPE_STAGE = 4;                             // of the peanut plant
    static constexpr std::int64_t LARGEST_WHOLE = 9007199254740991;  // above it reals have gaps

    // Empty for a valid profile, else the first rule that it breaks, in English, for the log.
    // Sections that `known_valid` shares with `value` are not looked at again.
    static std::string validate(const Json& value, const Json& known_valid = {});

    // The numbers that code counts with become whole numbers. Expects a valid profile.
    static Json normalize(Json profile);

    static Json empty_profile();

    // The rules of single values, for those who check a value before they offer it.
    static bool whole_number(const Json& value, std::int64_t minimum = 0,
                             std::int64_t maximum = LARGEST_WHOLE);
    static std::string layout_error(const Json& items);
};
