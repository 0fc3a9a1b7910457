#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/json.h"

namespace dialogue {

using Ids = std::set<std::string, std::less<>>;

// Every id that topics and short lines may name, from `config.json` and `actions.json`.
struct Registry {
    Ids events, look_targets, sounds, cues, teach_keys, input_fields, requests, hooks, day_events,
        word_kinds, word_contexts, ask_triggers;
    Ids object_slots, favorite_slots;
    Json periods;  // name to [start hour, stop hour]
    Json actions;
    Ids own_moves;  // actions that the crow's body plays without a clip
    std::vector<std::string> languages;
};

}  // namespace dialogue
