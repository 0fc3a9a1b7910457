/*
 * Brings typed text to one plain spelling and then looks for listed words in it. is_grave folds
 * the text, blanks out the harmless phrases and only then searches, so a harmless phrase can hide
 * a grave word inside it. The lists are compared as they stand, so their entries must already be
 * in the folded spelling.
 */
#include "features/dialogue/grave_words.h"

#include <algorithm>
#include <string>

#include "platform/base/text.h"

namespace dialogue {

namespace {

constexpr char32_t FULL_WIDTH = 0xFEE0;  // between "Ａ" and "A"

bool is_digit(char32_t c) {
    return c >= '0' && c <= '9';
}

bool is_letter(char32_t c) {
    return is_digit(c) || (c >= 'a' && c <= 'z') || (c >= 0x3400 && c < 0xA000) || c >= 0x20000;
}

// Bare letters in one spelling, whatever stands between them: " 不想, 活 了！" is "^不想活$".
std::string folded(const Json& words, std::string_view typed) {
    const std::u32string from = to_code_points(words["traditional"].to_text());
    const std::u32string to = to_code_points(words["simplified"].to_text());
    const std::u32string endings = to_code_points(words["endings"].to_text());
    std::u32string letters;
    for (char32_t c : to_code_points(typed)) {
        // Full-width forms come first, so that "Ａ" (0xFF21) becomes "A" (0x41) and the next step
        // can lower it.
        if (c > 0xFF00 && c < 0xFF5F)
            c -= FULL_WIDTH;
        if (c >= 'A' && c <= 'Z')
            c += 'a' - 'A';
        // For a character that is not listed, find gives npos, which fails this test just as a
        // place past the end of `to` does.
        if (const std::size_t at = from.find(c); at < to.size())
            c = to[at];
        if (is_letter(c))
            letters += c;
    }
    // One letter stays, even when it is an ending itself.
    while (letters.size() > 1 && endings.find(letters.back()) != endings.npos)
        letters.pop_back();
    for (std::size_t i = 1; i + 1 < letters.size();) {  // "自1杀"; in "想4" it is a letter
        if (is_digit(letters[i]))
            letters.erase(i, 1);
        else
            ++i;
    }
    return "^" + to_utf8(letters) + "$";
}

}  // namespace

bool is_grave(const Json& words, std::string_view field, std::string_view typed) {
    std::string text = folded(words, typed);
    // The "_" keeps the letters on both sides from joining into a listed word.
    for (const Json& harmless : words["harmless"].items())
        text = replace_all(text, harmless.to_text(), "_");
    const auto holds = [&](const char* list) {
        return std::ranges::any_of(words[list].items(), [&](const Json& word) {
            return text.find(word.to_text()) != text.npos;
        });
    };
    return holds("grave") || ((field == "player_name" || field == "nickname") && holds("insults"));
}

}  // namespace dialogue
