#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/json.h"

class GameSession;

namespace dialogue {

// What the player has taught the crow, as one list: both names, the greeting, nickname and
// farewell, names of things, favourites, and words of the player's own.
struct WordStore {
    static constexpr int DEFAULT_MAX = 8;

    struct Entry {
        std::string ref;    // its address: "name:crow", "greeting", "object:lamp", "word:w17_0"
        std::string kind;   // "name", "object", "favorite", "word", or the key itself
        std::string label;  // what it is the word for
        std::string text;
        std::int64_t used = 0;  // times the crow said it
        std::int64_t at = 0;    // when it was taught; 0 for names
        bool active = true;
    };

    static std::vector<Entry> entries(const Json& state);
    static int count(const Json& state);
    static int limit(const Json& config);
    static bool is_full(const Json& state, const Json& config);
    static bool has(const Json& state, std::string_view ref);

    // False when there is no such entry, the text is blank, or it could not be saved. Names can
    // be changed, never removed.
    static bool edit(GameSession& session, std::string_view ref, std::string_view text);
    static bool remove(GameSession& session, std::string_view ref);
};

}  // namespace dialogue
