#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "features/dialogue/dialogue_conditions.h"

namespace dialogue {

// A change of the profile as a record: {"op": "today", "id": "focus_long"}. Topics, the director
// and other features all change the dialogue's part of the profile with these, in order. Records
// with an unknown `op` change nothing.
//
//   event {id, at}            name_crow, name_player {value}      today {id}
//   teach {key, slot, text, lang, source_topic, at}               word_use {name, param, at}
//   visit {hour}              mood {value}                        pick {key, value}
//   hook {id, at, topic}      unhook {id}                         last_seen {value}
//   day {id, at}              tell {id}
//   word {id, text, by, kind, context, at, lang, source_topic, meaning?, feeling?}
//   word_meta {id, field, value}          word_confirm, word_fix {id}
//   ask_raise {topic, at}     ask_done {topic, at, declined}      ask_clear
//   activity_raise {id, topic, at, date, keep?}                   activity_clear
//   peanut_spot {spot}        peanut_found {at, by}
Json change(std::string_view name, std::vector<Json::Entry> fields = {});
void apply_ops(Json& state, std::span<const Json> ops, const LocalTime& today);

// The profile's tallies with all their fields: 24 `hours`, `visits`, `low` and `good`.
[[nodiscard]] Json default_records(const Json& state);

// Where a taught thing lies in `memories`: under a key, or under a slot of a group.
struct MemoryPlace {
    std::string_view key, slot;
};
// Of a placeholder or an input field: `object_name` with its slot lies in `object_names`.
[[nodiscard]] MemoryPlace memory_place(std::string_view name, std::string_view parameter);

}  // namespace dialogue
