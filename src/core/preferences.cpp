/*
 * Measures preference values against their rows in `PREFERENCES`. `checked` is for a new value and
 * bends a number into the player's limits, while `error` only judges stored ones and returns the
 * fault of the first row that fails.
 */
#include "core/preferences.h"

#include <algorithm>
#include <cmath>

#include "core/preference_rows.h"
#include "core/profile_schema.h"

namespace {

using Kind = PreferenceRow::Kind;

constexpr std::int64_t MOST_STORED_MIN = 120;  // earlier versions let the player choose more

bool holds(const PreferenceRow& row, const Json& value) {
    switch (row.kind) {
        case Kind::SWITCH:
            return value.is_bool();
        case Kind::SHARE:
            return value.is_number() && value.to_real() >= row.low && value.to_real() <= row.high;
        case Kind::MINUTES:
            // Wider than the row: a stored `companion_segment_min` of 3 passes, though `checked`
            // would make it 5.
            return Schema::whole_number(value, 0, MOST_STORED_MIN);
    }
    return false;
}

}  // namespace

std::optional<Json> Preferences::checked(std::string_view key, const Json& value) {
    const auto* row = std::ranges::find(PREFERENCES, key, &PreferenceRow::key);
    if (row == std::end(PREFERENCES))
        return std::nullopt;
    if (row->kind == Kind::SWITCH)
        return value.is_bool() ? std::optional(value) : std::nullopt;
    // The NaN fallback lets the next test refuse a value that is no number.
    const double given = value.to_real(NAN);
    if (!std::isfinite(given))
        return std::nullopt;
    if (row->kind == Kind::SHARE)
        return Json(std::clamp(given, row->low, row->high));
    // Rounded to whole minutes: 4.6 gives 5, 200 gives 120.
    return Json(static_cast<std::int64_t>(std::clamp(std::round(given), row->low, row->high)));
}

std::string Preferences::error(const Json& stored) {
    if (!stored.is_object())
        return "Invalid preferences";
    for (const PreferenceRow& row : PREFERENCES) {
        if (const Json* value = stored.find(row.key); value && !holds(row, *value))
            return row.fault;
    }
    return "";
}
