/*
 * Breaks speech into rows, shrinks its type until it fits and finds the place of a line that
 * floats by the head. `balanced` works on code points, so that an index counts characters and not
 * bytes. A text slightly too wide for one row gets a scored search for a single break; a longer
 * one is filled row by row in `whole_words`. Both ask `may_break` about the punctuation at a place
 * and `inside_words` whether it lies within a word.
 */
#include "features/dialogue/speech_layout.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <set>
#include <vector>

#include "platform/base/text.h"
#include "platform/canvas/text_layout.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"

namespace dialogue {

namespace {

constexpr std::u32string_view PAUSES = U"，。、！？…～,.!? ", CLOSING = U"，。、！？…～”）,.!?",
                              OPENING = U"“（", ENDS = U"。！？";

bool one_of(std::u32string_view signs, char32_t sign) {
    return signs.find(sign) != std::u32string_view::npos;
}

bool sentence_ends(std::u32string_view before) {
    if (before.ends_with(U'”'))
        before.remove_suffix(1);
    return !before.empty() && one_of(ENDS, before.back());
}

// What is said after a silence takes its dots along.
bool may_break(std::u32string_view signs, std::size_t at) {
    // `at` is the first sign of the next row and must lie between 1 and the last index, since both
    // neighbours are read.
    return !one_of(OPENING, signs[at - 1]) &&
           (!one_of(CLOSING, signs[at]) ||
            (signs[at] == U'…' && sentence_ends(signs.substr(0, at))));
}

// Chinese has no spaces: these are the words of the crow's talk, listed by tools/talk_words.
const std::set<std::u32string, std::less<>>& known_words() {
    // Read once, at the first call. Without words no lookup succeeds, and no place counts as
    // inside one.
    static const auto WORDS = [] {
        std::set<std::u32string, std::less<>> words;
        std::string list;
        Files().read(data_path("content/dialogue/words.txt"), list);
        for (const std::string_view word : split(list, '\n'))
            words.insert(to_code_points(word));
        return words;
    }();
    return WORDS;
}

// For each place in the text, whether a row that ends there would tear a word apart.
std::vector<bool> inside_words(std::u32string_view signs) {
    constexpr std::size_t LONGEST = 4;
    std::vector<bool> inside(signs.size() + 1);
    for (std::size_t at = 0; at < signs.size();) {
        // Takes the longest known word from here, or else a single sign. A word of three signs at
        // 5 marks 6 and 7, while 5 and 8 stay free for a break.
        std::size_t length = std::min(LONGEST, signs.size() - at);
        while (length > 1 && !known_words().contains(signs.substr(at, length)))
            --length;
        std::fill_n(inside.begin() + static_cast<std::ptrdiff_t>(at) + 1, length - 1, true);
        at += length;
    }
    return inside;
}

// Rows as full as they may be, which end between words; nothing when they were no better.
std::string whole_words(const std::u32string& signs, const std::vector<bool>& inside,
                        const std::function<float(std::size_t, std::size_t)>& width_of, float width,
                        int most_rows) {
    std::string rows;
    std::size_t begin = 0;
    int count = 1;
    bool torn = false;
    while (width_of(begin, signs.size()) > width) {
        // A row takes at least one sign, even one wider than the row, or the loop would not move
        // on.
        std::size_t end = begin + 1;
        while (width_of(begin, end + 1) <= width)
            ++end;
        const auto may_end = [&](std::size_t at) { return !inside[at] && may_break(signs, at); };
        // Noted before `end` moves back: it tells whether plainly filled rows would cut a word
        // here.
        torn = torn || inside[end];
        while (end > begin + 1 && !may_end(end))
            --end;
        rows += to_utf8(std::u32string_view(signs).substr(begin, end - begin)) + "\n";
        begin = end;
        ++count;
    }
    // The empty string tells `balanced` to keep the text, because no word was in danger or the
    // rows became too many.
    return torn && count <= most_rows ? rows + to_utf8(std::u32string_view(signs).substr(begin))
                                      : std::string();
}

}  // namespace

std::string balanced(const std::string& text, const FontPtr& font, float size, float width,
                     int most_rows) {
    constexpr std::size_t SHORTEST = 4;
    constexpr float TWO_ROWS = 1.9f;
    constexpr float FOR_A_PAUSE = 4.0f, FOR_AN_END = 7.0f, FOR_A_WORD = 40.0f;  // in font sizes
    const std::u32string signs = to_code_points(text);
    if (width <= 0.0f || !font || signs.size() < SHORTEST || text.find('\n') != std::string::npos)
        return text;
    const auto width_of = [&](std::size_t from, std::size_t to) {
        return text_width(to_utf8(std::u32string_view(signs).substr(from, to - from)), font, size);
    };
    const float full = width_of(0, signs.size());
    if (full <= width)
        return text;
    const std::vector<bool> inside = inside_words(signs);
    if (full > TWO_ROWS * width) {
        const std::string rows = whole_words(signs, inside, width_of, width, most_rows);
        return rows.empty() ? text : rows;
    }

    std::size_t best = 0;
    float lowest = std::numeric_limits<float>::max();
    for (std::size_t i = 2; i + 2 <= signs.size(); ++i) {
        const float left = width_of(0, i), right = full - left;
        if (left > width || right > width || !may_break(signs, i))
            continue;
        // The lowest score wins, the earlier place on a tie. At size 20 a comma takes 80 off, so
        // rows that differ by 60 score -20 and beat equal rows without a pause; a torn word adds
        // 800.
        float score = std::abs(left - right);
        if (sentence_ends(std::u32string_view(signs).substr(0, i)))
            score -= FOR_AN_END * size;
        else if (one_of(PAUSES, signs[i - 1]))
            score -= FOR_A_PAUSE * size;
        if (inside[i])
            score += FOR_A_WORD * size;
        if (score < lowest) {
            lowest = score;
            best = i;
        }
    }
    return best == 0 ? text
                     : to_utf8(std::u32string_view(signs).substr(0, best)) + "\n" +
                           to_utf8(std::u32string_view(signs).substr(best));
}

float fitting_size(const std::string& text, const FontPtr& font, float size, float width,
                   int rows) {
    constexpr float SMALLEST = 0.5f, STEP = 0.94f;
    float fitting = size;
    const auto fits = [&] {
        const TextLayout set(text, font, fitting, {.width = width, .wrap = true});
        return static_cast<int>(set.lines().size()) <= rows;
    };
    // Ends after at most twelve steps, at about 0.48 of the wanted size, even if the text still
    // needs more rows.
    while (!fits() && fitting > SMALLEST * size)
        fitting *= STEP;
    return fitting;
}

MutterPlace mutter_layout(Vec2 view, Vec2 size, const HeadPoint& head, float margin, float gap) {
    const Vec2 edge{margin, margin};
    if (head.on_screen) {
        const Vec2 above = head.point - Vec2{size.x / 2.0f, gap + size.y};
        const float under = head.point.y + head.face + gap;
        // With margin 10, gap 8 and height 40, a head at 50 would put the line at 2, which is too
        // high; with a face of 30 it goes to 88, if the view is at least 138 high.
        const bool below =
            head.face > 0.0f && above.y < margin && under + size.y <= view.y - margin;
        const Vec2 wanted{above.x, below ? under : above.y};
        const Vec2 position = max(edge, min(wanted, view - edge - size));
        // The inner `max` keeps the upper bound from falling below the lower one, which
        // `std::clamp` does not allow.
        const float tail = std::clamp(head.point.x, position.x + margin,
                                      std::max(position.x + margin, position.x + size.x - margin));
        return {position, false, below, tail, {}};
    }
    const Vec2 middle = view / 2.0f;
    Vec2 toward = head.point - middle;
    if (toward.length() < 1.0f)
        toward = {0.0f, 1.0f};
    const Vec2 half = max(middle - edge - size / 2.0f, Vec2{});
    // The side met first sets the reach: with room (140, 370) and a way of (700, 370) it is 0.2,
    // and the middle of the line moves by (140, 74).
    const float reach = std::min(half.x / std::max(std::abs(toward.x), 0.001f),
                                 half.y / std::max(std::abs(toward.y), 0.001f));
    return {middle + toward * reach - size / 2.0f, true, false, 0.0f, toward.normalized()};
}

}  // namespace dialogue
