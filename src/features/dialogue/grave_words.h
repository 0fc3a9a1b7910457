#pragma once

#include <string_view>

#include "platform/base/json.h"

namespace dialogue {

// Whether this is what people type who do not want to live, or, in the field for one's own name,
// an insult. The words are in `grave_words.json`; `field` is an input field of a topic.
[[nodiscard]] bool is_grave(const Json& words, std::string_view field, std::string_view typed);

}  // namespace dialogue
