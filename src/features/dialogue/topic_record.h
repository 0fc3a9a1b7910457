#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/json.h"

namespace dialogue {

// Reading a topic's record. A node's place in the list matters: without a `next` of its own the
// talk goes on at the node below it.

inline constexpr std::size_t NO_NODE = static_cast<std::size_t>(-1);
inline constexpr std::string_view CHECKPOINT = "$checkpoint";  // a target: where we last were

[[nodiscard]] std::size_t node_index(const Json& topic, std::string_view node_id);
[[nodiscard]] const Json& node_of(const Json& topic, std::string_view node_id);  // null if missing
[[nodiscard]] const std::string& start_of(const Json& topic);
[[nodiscard]] const std::string& next_of(const Json& topic, const Json& node);  // "" for the last

// True when the topic counts as seen as soon as its first line shows.
[[nodiscard]] bool seen_at_first_line(const Json& topic);

}  // namespace dialogue
