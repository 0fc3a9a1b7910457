#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "features/dialogue/dialogue_registry.h"

namespace dialogue {

// Errors keep a file out of the game; warnings only inform.
struct Report {
    std::vector<std::string> errors, warnings;
};

// Checks hand-written content when it is loaded, so that a slip leaves one topic out instead of
// leaving the player stuck in front of the crow.
struct Validator {
    static Registry registry_from(const Json& config, const Json& actions);
    static Report validate_topic(const Json& topic, std::string_view file_id,
                                 const Registry& registry);
    static Report validate_pool(const Json& pool, std::string_view file_id,
                                const Registry& registry);

    // Returns the placeholders that may stay without a value and so need a fallback text.
    static Ids check_text(const Json& text, const std::string& where, Report& report,
                          const std::vector<std::string>& languages);
};

}  // namespace dialogue
