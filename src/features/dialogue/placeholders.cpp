/*
 * Finds the next well-formed placeholder at or after a place in the text, trying each "{" in turn
 * and passing over those that do not fit.
 */
#include "features/dialogue/placeholders.h"

namespace dialogue {

namespace {

std::size_t end_of_name(std::string_view text, std::size_t at, bool colons) {
    while (at < text.size() &&
           ((text[at] >= 'a' && text[at] <= 'z') || text[at] == '_' || (colons && text[at] == ':')))
        ++at;
    return at;
}

}  // namespace

// In "hi {crow_name}!" begin is 3 and end is 14, one past the brace, so `end` can be the next
// `from`. The views point into `text`, which must outlive them.
std::optional<Placeholder> next_placeholder(std::string_view text, std::size_t from) {
    for (std::size_t open = text.find('{', from); open != std::string_view::npos;
         open = text.find('{', open + 1)) {
        const std::size_t name_end = end_of_name(text, open + 1, false);
        if (name_end == open + 1)
            continue;
        Placeholder found{open, 0, text.substr(open + 1, name_end - open - 1), {}};
        std::size_t close = name_end;
        if (close < text.size() && text[close] == ':') {
            // Colons belong to the parameter: {word:kind:food} gives "kind:food".
            close = end_of_name(text, name_end + 1, true);
            found.parameter = text.substr(name_end + 1, close - name_end - 1);
            if (found.parameter.empty())
                continue;
        }
        if (close >= text.size() || text[close] != '}')
            continue;
        found.end = close + 1;
        return found;
    }
    return {};
}

}  // namespace dialogue
