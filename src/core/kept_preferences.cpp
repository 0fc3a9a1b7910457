/*
 * Looks a preference up among the tried values first, then in the profile's `metadata`, then takes
 * the fallback. Trying only fills `tried_`; `save_tried` passes each value to `set_preference`,
 * which commits the whole `metadata` section.
 */
#include "core/kept_preferences.h"

#include <utility>

#include "core/game_session.h"

Json KeptPreferences::preference(std::string_view key, const Json& fallback) const {
    if (const auto tried = tried_.find(key); tried != tried_.end())
        return tried->second;
    const Json* value = session ? session->view("metadata")["preferences"].find(key) : nullptr;
    return value ? *value : fallback;
}

bool KeptPreferences::set_preference(std::string_view key, const Json& value) {
    const std::optional<Json> checked = Preferences::checked(key, value);
    // Dropped even when the new value is refused, so reads fall back to the profile.
    if (const auto tried = tried_.find(key); tried != tried_.end())
        tried_.erase(tried);
    if (!checked || !session)
        return false;
    Json metadata = session->section("metadata");
    if (metadata["preferences"][key] == *checked)
        return true;
    metadata.edit("preferences").set(key, *checked);
    return session->commit_sections({{"metadata", metadata}});
}

void KeptPreferences::try_preference(std::string_view key, const Json& value) {
    if (const std::optional<Json> checked = Preferences::checked(key, value))
        tried_.insert_or_assign(std::string(key), *checked);
}

void KeptPreferences::save_tried() {
    // Emptied beforehand, as `set_preference` erases from `tried_`.
    for (const auto& [key, value] : std::exchange(tried_, {}))
        set_preference(key, value);
}
