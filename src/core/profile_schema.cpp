/*
 * Decides whether a profile is well formed, brings its numbers to one form and builds the profile
 * of a new player. `Schema::validate` goes from the general to the particular: plain JSON data,
 * version, revision, the set of sections, then the entries of `RULES` in turn, and it returns the
 * first complaint or an empty string. Sections still shared with a profile known to be valid skip
 * the costly checks. `Schema::normalize` keeps that sharing alive by replacing only records in
 * which a number has to change its kind.
 */
#include "core/profile_schema.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "core/preferences.h"
#include "core/room_clock_rules.h"
#include "core/window_state.h"
#include "platform/base/text.h"

namespace {

constexpr int DEEPEST = 24;  // levels below the profile itself

using Keys = std::initializer_list<std::string_view>;

// `validate` passes a section in at level 1, its children get level 2, and so on; what lies below
// level 24 is refused, which also bounds the recursion.
bool json_data(const Json& value, int level) {
    if (level > DEEPEST)
        return false;
    switch (value.kind()) {
        case Json::Kind::real:
            // JSON cannot write NaN or infinity.
            return std::isfinite(value.to_real());
        case Json::Kind::text:
            // Damaged text could be written but never read again.
            return valid_utf8(value.to_text());
        case Json::Kind::array:
            return std::ranges::all_of(
                value.items(), [&](const Json& item) { return json_data(item, level + 1); });
        case Json::Kind::object:
            return std::ranges::all_of(value.entries(), [&](const Json::Entry& entry) {
                return valid_utf8(entry.key) && json_data(entry.value, level + 1);
            });
        default:
            return true;
    }
}

bool whole(const Json& value) {
    return Schema::whole_number(value);
}
bool flag(const Json& value) {
    return value.is_bool();
}
bool text(const Json& value) {
    return value.is_text();
}
bool some_text(const Json& value) {
    return !value.to_text().empty();
}
bool object(const Json& value) {
    return value.is_object();
}

// The limit counts code points and not bytes: 16 letters that take two bytes each in UTF-8 fill 32
// bytes and still pass a limit of 16.
bool text_up_to(const Json& value, std::size_t longest) {
    return value.is_text() && code_point_count(value.to_text()) <= longest;
}

// An empty list passes, an empty text inside the list does not.
bool text_list(const Json& value) {
    return value.is_array() && std::ranges::all_of(value.items(), some_text);
}

bool number_within(const Json& value, double least, double most) {
    // Written so that a number that is none fails.
    return value.is_number() && value.to_real() >= least && value.to_real() <= most;
}

// Unlike in `hold_if_present`, a missing key gets no pass: whatever `record[key]` yields for it
// goes to the rule.
template <typename Rule>
bool all_hold(const Json& record, Keys keys, Rule rule) {
    return std::ranges::all_of(keys, [&](std::string_view key) { return rule(record[key]); });
}

// A key may be missing, but what is there must follow the rule.
template <typename Rule>
bool hold_if_present(const Json& record, Keys keys, Rule rule) {
    return std::ranges::all_of(keys, [&](std::string_view key) {
        const Json* value = record.find(key);
        return !value || rule(*value);
    });
}

// Both names must be there but may be empty, as they are in `empty_profile`.
std::string identity_error(const Json& identity) {
    return all_hold(identity, {"crow_name", "player_name"}, text) ? "" : "Invalid identity";
}

// Each field of a hook may be missing, so a hook that is an empty object passes. The fields are
// tested in groups so that the complaint tells which one is wrong.
std::string hooks_error(const Json& hooks) {
    if (!hooks.is_object())
        return "Invalid dialogue hooks";
    for (const auto& [id, hook] : hooks.entries()) {
        if (id.empty() || !hook.is_object())
            return "Invalid dialogue hook";
        if (!hold_if_present(hook, {"at"}, whole) || !hold_if_present(hook, {"topic"}, text))
            return "Invalid dialogue hook fields";
        if (!hold_if_present(hook, {"id"}, text))
            return "Invalid dialogue hook id";
        if (!hold_if_present(hook, {"kind"}, [](const Json& kind) {
                return kind.to_text() == "ask" || kind.to_text() == "activity";
            }))
            return "Invalid dialogue hook kind";
        if (!hold_if_present(hook, {"spot"}, text))
            return "Invalid dialogue hook spot";
        if (!hold_if_present(hook, {"marked_on"}, text))
            return "Invalid dialogue hook date";
        if (!hold_if_present(hook, {"marks"}, whole))
            return "Invalid dialogue hook count";
    }
    return "";
}

std::string records_error(const Json& records) {
    if (!records.is_object())
        return "Invalid dialogue records";
    if (!hold_if_present(records, {"visits", "low", "good"}, whole))
        return "Invalid dialogue records count";
    // Once `hours` is there it needs exactly 24 whole numbers, so a reader of a valid profile can
    // index it from 0 to 23. A list of 23 good numbers fails.
    if (!hold_if_present(records, {"hours"}, [](const Json& hours) {
            return hours.is_array() && hours.size() == 24 &&
                   std::ranges::all_of(hours.items(), whole);
        }))
        return "Invalid dialogue records hours";
    return "";
}

// Entries are keyed by a non-empty id, and their fields are optional. `by` takes one of two words,
// so a new kind of finder has to be added here before it can be stored.
std::string activity_log_error(const Json& log) {
    if (!log.is_object())
        return "Invalid dialogue activity log";
    for (const auto& [id, entry] : log.entries()) {
        if (id.empty() || !entry.is_object())
            return "Invalid dialogue activity entry";
        if (!hold_if_present(entry, {"at", "count"}, whole))
            return "Invalid dialogue activity numbers";
        if (!hold_if_present(entry, {"by"}, [](const Json& finder) {
                return finder.to_text() == "user" || finder.to_text() == "crow";
            }))
            return "Invalid dialogue activity finder";
        if (!hold_if_present(entry, {"spots"}, text_list))
            return "Invalid dialogue activity spots";
    }
    return "";
}

// Only `seen_topics` and `cooldowns` are required, and nothing here looks inside them. All the
// other parts may be missing and are checked when present.
std::string dialogue_error(const Json& dialogue) {
    if (!all_hold(dialogue, {"seen_topics", "cooldowns"}, object))
        return "Invalid dialogue state";
    if (const Json* progress = dialogue.find("progress")) {
        if (!progress->is_object())
            return "Invalid dialogue progress";
        for (const auto& [topic, checkpoint] : progress->entries()) {
            if (topic.empty() || !some_text(checkpoint))
                return "Invalid dialogue checkpoint";
        }
    }
    if (!hold_if_present(dialogue, {"pending_events"}, text_list))
        return "Invalid dialogue pending events";
    // `daily` may be missing as a whole but not in part: it needs both its date and its list of
    // flags, though the list may be empty.
    if (!hold_if_present(dialogue, {"daily"}, [](const Json& daily) {
            return text(daily["date"]) && text_list(daily["flags"]);
        }))
        return "Invalid dialogue daily state";
    // The three larger parts run as a chain: once `error` holds something the later ones are
    // skipped, so the first complaint survives.
    std::string error;
    if (const Json* hooks = dialogue.find("hooks"))
        error = hooks_error(*hooks);
    if (const Json* records = dialogue.find("records"); records && error.empty())
        error = records_error(*records);
    if (const Json* log = dialogue.find("activity_log"); log && error.empty())
        error = activity_log_error(*log);
    return error;
}

// `needs_origin` makes `lang` and `source_topic` compulsory. Without it they may be missing, but
// one that is present must still hold some text.
std::string memory_entry_error(const Json& entry, bool needs_origin) {
    if (!entry.is_object())
        return "Expected a dictionary";
    // Trimmed first, so a text of nothing but blanks counts as empty.
    if (trim(entry["text"].to_text()).empty())
        return "Empty text";
    if (!whole(entry["at"]) || !flag(entry["active"]))
        return "Invalid time or active flag";
    for (const char* key : {"lang", "source_topic"}) {
        if ((needs_origin || entry.contains(key)) && !some_text(entry[key]))
            return std::string("Invalid ") + key;
    }
    for (const char* key : {"used", "last_used_at"}) {
        if (!hold_if_present(entry, {key}, whole))
            return std::string("Invalid ") + key;
    }
    return "";
}

std::string memories_error(const Json& memories) {
    // Puts the memory's name before the complaint, as in "Invalid nickname memory: Empty text".
    // Only `greeting` has to carry its origin.
    const auto complaint = [](const std::string& key, const Json& entry) {
        const std::string error = memory_entry_error(entry, key == "greeting");
        return error.empty() ? "" : "Invalid " + key + " memory: " + error;
    };
    for (const char* key : {"greeting", "nickname", "farewell"}) {
        if (const Json* entry = memories.find(key)) {
            if (std::string error = complaint(key, *entry); !error.empty())
                return error;
        }
    }
    // These two hold a table of entries by slot instead of a single entry. The name of the group
    // is passed on as the key, so none of their entries needs an origin.
    for (const char* key : {"object_names", "favorites"}) {
        const Json* group = memories.find(key);
        if (!group)
            continue;
        if (!group->is_object())
            return std::string("Invalid memory group: ") + key;
        for (const auto& [slot, entry] : group->entries()) {
            if (slot.empty())
                return "Invalid memory slot";
            if (std::string error = complaint(key, entry); !error.empty())
                return error;
        }
    }
    return hold_if_present(memories, {"recall_off"}, flag) ? "" : "Invalid recall toggle";
}

// `RULES` runs this before the garden and the wallet, but `metadata_error` only after the
// inventory. Merging the two would change which complaint comes first for a profile with several
// faults.
std::string session_marks_error(const Json& metadata) {
    if (!hold_if_present(metadata, {"last_session_end_at"}, whole))
        return "Invalid session end timestamp";
    return hold_if_present(metadata, {"unformed_drops"}, whole) ? ""
                                                                : "Invalid unformed drop count";
}

// The first three fields are required, and `stage` may run from 0 up to and including
// `RIPE_STAGE`. Only the watering time may be missing.
std::string garden_error(const Json& garden) {
    if (!flag(garden["planted"]) || !Schema::whole_number(garden["stage"], 0, Schema::RIPE_STAGE) ||
        !whole(garden["last_growth_at"]))
        return "Invalid garden state";
    return hold_if_present(garden, {"last_watered_at"}, whole) ? "" : "Invalid last watering time";
}

// All three amounts are required. A currency added to this list must also go into `empty_profile`
// and into the wallet part of `normalize`.
std::string wallet_error(const Json& wallet) {
    for (const char* key : {"peanuts", "sparkles", "golden_drops"}) {
        if (!whole(wallet[key]))
            return std::string("Invalid wallet amount: ") + key;
    }
    return "";
}

std::string collection_error(const Json& collection) {
    if (!all_hold(collection, {"photos", "frame_bindings"}, object))
        return "Invalid collection state";
    if (const Json* entries = collection.find("entries")) {
        if (!entries->is_object())
            return "Invalid collection entries";
        for (const auto& [id, entry] : entries->entries()) {
            // `at` is required, the text may be missing; when there, it may have up to 2000 code
            // points.
            if (!entry.is_object() || !whole(entry["at"]) ||
                !hold_if_present(entry, {"text"},
                                 [](const Json& words) { return text_up_to(words, 2000); }))
                return "Invalid collection entry";
            if (!hold_if_present(entry, {"mood"},
                                 [](const Json& mood) { return text_up_to(mood, 16); }) ||
                !hold_if_present(entry, {"photo_id"}, text))
                return "Invalid collection entry field";
        }
    }
    for (const auto& [id, photo] : collection["photos"].entries()) {
        if (!photo.is_object())
            return "Invalid photo record";
        // A known side must be at least 1, so a width of 0 is refused while a record without one
        // passes.
        if (!hold_if_present(photo, {"width", "height"},
                             [](const Json& side) { return Schema::whole_number(side, 1); }) ||
            !hold_if_present(photo, {"added_at"}, whole))
            return "Invalid photo metadata";
    }
    return "";
}

// Follows `collection_error` in `RULES`, which has by then made sure that both tables are objects.
// A collection that drops a photo but leaves a frame bound to it fails here, so both have to
// change together.
std::string frames_error(const Json& collection) {
    const Json& photos = collection["photos"];
    for (const auto& [frame, photo] : collection["frame_bindings"].entries()) {
        if (!photo.is_text() || !photos.contains(photo.to_text()))
            return "Frame refers to an absent collection photo";
    }
    return "";
}

// Looks only at the fields named here; an unknown field in a record draws no complaint.
std::string inventory_error(const Json& inventory) {
    for (const auto& [id, record] : inventory.entries()) {
        if (!record.is_object())
            return "Invalid inventory record";
        if (!hold_if_present(record, {"owned", "displayed", "worn"}, flag))
            return "Invalid inventory ownership";
        if (!hold_if_present(record, {"purchased_at"}, whole))
            return "Invalid purchase timestamp";
        if (!hold_if_present(record, {"wish"}, text))
            return "Invalid weather doll wish";
    }
    return "";
}

bool photo_request(const Json& request) {
    const std::string& id = request["id"].to_text();
    // Exactly 24 hexadecimal digits in either case; one digit fewer or a dash among them fails.
    return id.size() == 24 && id.find_first_not_of("0123456789abcdefABCDEF") == std::string::npos &&
           whole(request["at"]);
}

std::string metadata_error(const Json& metadata) {
    // Only `legacy_layout_imported` is required. `metadata` has two more rules in `RULES`, for the
    // session marks and the room clock.
    if (!flag(metadata["legacy_layout_imported"]))
        return "Invalid migration metadata";
    // `HUGE_VAL` stands for no upper limit. Infinity itself would pass this test, but `json_data`
    // has refused it earlier in `validate`.
    if (!hold_if_present(metadata, {"companionship_remainder_s"},
                         [](const Json& s) { return number_within(s, 0.0, HUGE_VAL); }))
        return "Invalid companionship time remainder";
    if (!hold_if_present(metadata, {"pending_sparkles"}, whole))
        return "Invalid pending sparkle count";
    if (!hold_if_present(metadata, {"photo_import_request"}, photo_request))
        return "Invalid photo request";
    const Json* preferences = metadata.find("preferences");
    return preferences ? Preferences::error(*preferences) : "";
}

// An optional table of at most 40 rows with short keys.
template <typename Rule>
std::string hang_table_error(const Json& layout, const char* key, std::size_t longest_key,
                             const char* complaint, Rule rule) {
    const Json* table = layout.find(key);
    if (!table)
        return "";
    // The plural blames the table as a whole, the singular below a single row: "Invalid window
    // hangings" against "Invalid window hanging".
    if (!table->is_object() || table->size() > 40)
        return std::string(complaint) + "s";
    for (const auto& [id, value] : table->entries()) {
        if (id.empty() || code_point_count(id) > longest_key || !rule(value))
            return complaint;
    }
    return "";
}

// Covers the optional parts of the layout; the required `items` have their own rule, which comes
// last in `RULES`.
std::string layout_extras_error(const Json& layout) {
    if (const Json* stored = layout.find("stored")) {
        if (!stored->is_array() || stored->size() > 200)
            return "Invalid stored room items";
        for (const Json& id : stored->items()) {
            if (!some_text(id) || !text_up_to(id, 80))
                return "Invalid stored room item";
        }
    }
    // The limits are swapped between the two tables: `hangings` has keys of up to 40 code points
    // and texts of up to 80, `hang_owned` has keys of up to 80 and whole numbers from 0 to 20.
    std::string error = hang_table_error(layout, "hangings", 40, "Invalid window hanging",
                                         [](const Json& item) { return text_up_to(item, 80); });
    if (error.empty())
        error = hang_table_error(layout, "hang_owned", 80, "Invalid window hanging count",
                                 [](const Json& n) { return Schema::whole_number(n, 0, 20); });
    if (const Json* window = layout.find("window"); window && error.empty())
        error = WindowState::error(*window);
    return error;
}

// Gives `Schema::layout_error` the section-wide signature that `RULES` needs. A layout without
// `items` fails in there.
std::string items_error(const Json& layout) {
    return Schema::layout_error(layout["items"]);
}

// A rule sees its own section and nothing else. `validate` depends on that when it skips the rules
// of an unchanged section, so a check that compares two sections cannot be added as a rule here.
struct SectionRule {
    std::string_view section;
    std::string (*error)(const Json&);
};

// The first complaint counts, so the order is part of what callers see.
constexpr SectionRule RULES[] = {
    {"identity", identity_error},     {"dialogue", dialogue_error},
    {"memories", memories_error},     {"metadata", session_marks_error},
    {"garden", garden_error},         {"wallet", wallet_error},
    {"collection", collection_error}, {"inventory", inventory_error},
    {"collection", frames_error},     {"metadata", metadata_error},
    {"layout", layout_extras_error},  {"metadata", room_clock_error},
    {"layout", items_error},
};

// The same record with whole numbers under `keys`; untouched, and still shared, when they are.
Json with_wholes(Json record, Keys keys) {
    // `whole_number` also accepts a real such as 3.0, which becomes the integer 3 here. A number
    // that is an integer already is not set again, because that would end the sharing.
    for (const std::string_view key : keys) {
        const Json* value = record.find(key);
        if (value && value->kind() == Json::Kind::real)
            record.set(key, value->to_int());
    }
    return record;
}

// Runs `changed` on the value under `key` and stores the result only if it no longer shares with
// the old value. A missing key stays missing. Calls can be nested: when nothing changes deep
// inside, no level above is replaced either.
template <typename Change>
void change(Json& record, std::string_view key, Change changed) {
    const Json* old = record.find(key);
    if (!old)
        return;
    if (Json next = changed(*old); !next.shares_with(*old))
        record.set(key, std::move(next));
}

// Walks the original table while writing to the copy, so that setting a row does not disturb the
// loop. When no row changes, the copy still shares with `table` and the `change` around it leaves
// the record alone.
template <typename Change>
Json each(const Json& table, Change changed) {
    Json result = table;
    for (const auto& [key, value] : table.entries())
        change(result, key, changed);
    return result;
}

}  // namespace

// Integers are compared as integers, since a double cannot hold each of them beyond 2^53:
// 9007199254740993 would turn into 9007199254740992. A real must lie within the limits and have no
// fraction, so 2.0 passes and 2.5 does not.
bool Schema::whole_number(const Json& value, std::int64_t minimum, std::int64_t maximum) {
    if (value.is_integer())
        return value.to_int() >= minimum && value.to_int() <= maximum;
    const double real = value.to_real();
    return number_within(value, static_cast<double>(minimum), static_cast<double>(maximum)) &&
           std::trunc(real) == real;
}

std::string Schema::layout_error(const Json& items) {
    if (!items.is_object())
        return "layout.items must be a dictionary";
    for (const auto& [id, item] : items.entries()) {
        if (id.empty() || !item.is_object())
            return "Invalid layout item";
        if (!some_text(item["surface_id"]))
            return "Invalid layout surface";
        // Exactly two finite numbers, with no range set for them.
        const Json& uv = item["uv"];
        if (!uv.is_array() || uv.size() != 2)
            return "Invalid layout coordinates";
        for (const Json& coordinate : uv.items()) {
            // Within `validate` the section has been through `json_data` already; a direct call of
            // `layout_error` has not, so finiteness is tested here as well.
            if (!coordinate.is_number() || !std::isfinite(coordinate.to_real()))
                return "Invalid layout coordinate";
        }
        if (!whole_number(item["turns"], 0, 3))
            return "Invalid layout rotation";
        // Both ends count, so -180 and 180 are each accepted.
        if (!hold_if_present(item, {"yaw_offset_deg"},
                             [](const Json& yaw) { return number_within(yaw, -180.0, 180.0); }))
            return "Invalid layout yaw offset";
    }
    return "";
}

std::string Schema::validate(const Json& value, const Json& known_valid) {
    // A section is known when it shares its data with the same section of `known_valid`. Its
    // contents are then not looked at again, so `known_valid` must have passed this check itself.
    // Without such a profile everything is examined.
    const auto known = [&](std::string_view section) {
        return known_valid.is_object() && value[section].shares_with(known_valid[section]);
    };

    if (!value.is_object())
        return "Profile must contain only JSON data";
    for (const auto& [key, section] : value.entries()) {
        if (!valid_utf8(key) || (!known(key) && !json_data(section, 1)))
            return "Profile must contain only JSON data";
    }
    // Comes before the sections, so that a profile of another version is reported as such and not
    // for a field which that version keeps differently.
    if (value["schema_version"] != VERSION)
        return "Unsupported profile version";
    if (!whole_number(value["revision"]))
        return "Invalid profile revision";
    // Asked of known sections too. The rules further down count on getting an object.
    for (const std::string_view section : SECTIONS) {
        if (!value[section].is_object())
            return "Missing profile section: " + std::string(section);
    }
    // With the loop above, this pins the top level down to the two numbers and `SECTIONS`, no more
    // and no less.
    for (const auto& [key, section] : value.entries()) {
        if (key != "schema_version" && key != "revision" && !std::ranges::count(SECTIONS, key))
            return "Unknown profile section: " + key;
    }
    // No rule names `events`, so its contents are only checked as JSON data.
    for (const SectionRule& rule : RULES) {
        if (known(rule.section))
            continue;
        if (std::string error = rule.error(value[rule.section]); !error.empty())
            return error;
    }
    return "";
}

// Converts just the fields listed here; a `count` of 2.0 in the dialogue's activity log stays a
// real. Sections in which nothing had to change still share with the profile passed in, so
// `validate` can recognise them.
Json Schema::normalize(Json profile) {
    profile = with_wholes(std::move(profile), {"schema_version", "revision"});
    change(profile, "wallet", [](const Json& wallet) {
        return with_wholes(wallet, {"peanuts", "sparkles", "golden_drops"});
    });
    change(profile, "garden", [](const Json& garden) {
        return with_wholes(garden, {"stage", "last_growth_at", "last_watered_at"});
    });
    change(profile, "metadata", [](const Json& metadata) {
        Json next = with_wholes(metadata, {"last_session_end_at", "room_time_offset_minutes"});
        // Works on `next` and not on `metadata`, so that the numbers converted in the line before
        // are kept.
        change(next, "weather_override",
               [](const Json& weather) { return with_wholes(weather, {"until"}); });
        return next;
    });
    // The copy taken by value goes on sharing with the old section until a nested `change` sets
    // something in it. Of all the memories only the greeting's time is converted.
    change(profile, "memories", [](Json memories) {
        change(memories, "greeting",
               [](const Json& greeting) { return with_wholes(greeting, {"at"}); });
        return memories;
    });
    change(profile, "collection", [](Json collection) {
        change(collection, "entries", [](const Json& entries) {
            return each(entries, [](const Json& entry) { return with_wholes(entry, {"at"}); });
        });
        change(collection, "photos", [](const Json& photos) {
            return each(photos, [](const Json& photo) {
                return with_wholes(photo, {"width", "height", "added_at"});
            });
        });
        return collection;
    });
    change(profile, "inventory", [](const Json& inventory) {
        return each(inventory,
                    [](const Json& record) { return with_wholes(record, {"purchased_at"}); });
    });
    change(profile, "layout", [](Json layout) {
        change(layout, "items", [](const Json& items) {
            return each(items, [](const Json& item) {
                Json next = with_wholes(item, {"turns"});
                // Goes the other way than the rest: an integer 15 becomes the real 15.0.
                change(next, "yaw_offset_deg", [](const Json& yaw) { return yaw.to_real(); });
                return next;
            });
        });
        return layout;
    });
    return profile;
}

// Holds the fields that the rules in this file demand, with empty, zero or false values. Optional
// ones are left out, and a field that a rule newly requires has to be added here, or the profile
// of a new player would no longer pass `validate`.
Json Schema::empty_profile() {
    const Json none = Json::object();
    return Json::object({
        {"schema_version", VERSION},
        {"revision", 0},
        {"identity", Json::object({{"crow_name", ""}, {"player_name", ""}})},
        {"events", none},
        {"dialogue", Json::object({{"seen_topics", none}, {"cooldowns", none}})},
        {"memories", none},
        {"garden", Json::object({{"planted", false}, {"stage", 0}, {"last_growth_at", 0}})},
        {"wallet", Json::object({{"peanuts", 0}, {"sparkles", 0}, {"golden_drops", 0}})},
        {"inventory", none},
        {"layout", Json::object({{"items", none}})},
        {"collection", Json::object({{"photos", none}, {"frame_bindings", none}})},
        {"metadata", Json::object({{"legacy_layout_imported", false}})},
    });
}
