/*
 * Works out which way each character of a paragraph runs and in which order the parts of a line
 * stand from left to right. Characters are first sorted into ways by their code ranges. One pass
 * then turns the ways into levels, with signs waiting for the next letter or number to settle
 * theirs. Reversing runs by level, highest first, gives the order on screen.
 */
#include "platform/canvas/writing_way.h"

#include <algorithm>
#include <numeric>

namespace {

enum class Way { RIGHTWARDS, LEFTWARDS, NUMBER, NONE };

struct Range {
    char32_t from, to;
};
constexpr Range LEFTWARDS[]{
    {0x0590, 0x08ff}, {0xfb1d, 0xfdff}, {0xfe70, 0xfefe}, {0x10800, 0x10fff}, {0x1e800, 0x1efff}};
constexpr Range NUMBERS[]{{'0', '9'}, {0x0660, 0x0669}, {0x06f0, 0x06f9}};
constexpr Range SIGNS[]{{0, '/'},         {':', '@'},       {'[', '`'},      {'{', 0xbf},
                        {0x2000, 0x2bff}, {0x3000, 0x3020}, {0xff00, 0xff20}};

template <std::size_t COUNT>
bool within(const Range (&ranges)[COUNT], char32_t c) {
    return std::ranges::any_of(
        ranges, [c](const Range& range) { return c >= range.from && c <= range.to; });
}

Way way_of(char32_t c) {
    // Numbers are asked for first, because the digits from 0x0660 and 0x06f0 also lie inside the
    // first leftwards range.
    return within(NUMBERS, c)     ? Way::NUMBER
           : within(LEFTWARDS, c) ? Way::LEFTWARDS
           : within(SIGNS, c)     ? Way::NONE
                                  : Way::RIGHTWARDS;
}

}  // namespace

bool written_leftwards(char32_t c) {
    return way_of(c) == Way::LEFTWARDS;
}

WritingLevels writing_levels(std::u32string_view paragraph) {
    WritingLevels levels(paragraph.size());
    // Past this point at least one leftwards letter exists, so the search below always finds
    // something to read.
    if (std::ranges::none_of(paragraph, written_leftwards))
        return levels;
    const auto first = std::ranges::find_if(paragraph, [](char32_t c) {
        return way_of(c) == Way::LEFTWARDS || way_of(c) == Way::RIGHTWARDS;
    });
    // In a leftwards paragraph the rightwards letters get 2, not 0, so that they stay inside its
    // run.
    const std::uint8_t usual = written_leftwards(*first) ? 1 : 0, right = usual * 2;
    std::uint8_t last = usual;  // of the last letter
    std::size_t open = 0;       // signs from here on take the way of both their neighbours
    // Goes one step past the end, where signs still waiting are settled against the paragraph's
    // usual level.
    for (std::size_t i = 0; i <= paragraph.size(); ++i) {
        const Way way = i < paragraph.size() ? way_of(paragraph[i]) : Way::NONE;
        if (way == Way::NONE && i < paragraph.size())
            continue;
        const std::uint8_t before = last;
        if (i == paragraph.size())
            last = usual;
        else if (way != Way::NUMBER)
            last = way == Way::LEFTWARDS ? 1 : right;
        // For "a אב 12" the levels become 0 0 1 1 1 2 2: the first gap lies between two ways and
        // takes the usual 0, the second takes 1, since a number leaves the last letter's level
        // standing.
        std::fill(levels.begin() + static_cast<std::ptrdiff_t>(open),
                  levels.begin() + static_cast<std::ptrdiff_t>(i), before == last ? last : usual);
        if (i < paragraph.size())
            levels[i] = way == Way::NUMBER && last % 2 ? last + 1 : last;
        open = i + 1;
    }
    return levels;
}

std::vector<std::size_t> from_left(std::span<const std::uint8_t> levels) {
    std::vector<std::size_t> order(levels.size());
    std::iota(order.begin(), order.end(), std::size_t{0});
    const int highest = levels.empty() ? 0 : *std::ranges::max_element(levels);
    // Levels 0 0 1 1 1 2 2 give 0 1 2 3 4 6 5 after level 2, then 0 1 5 6 4 3 2 after level 1: the
    // number is turned twice and reads rightwards again.
    for (int level = highest; level > 0; --level) {
        for (std::size_t from = 0; from < order.size(); ++from) {
            std::size_t to = from;
            while (to < order.size() && levels[order[to]] >= level)
                ++to;
            std::reverse(order.begin() + static_cast<std::ptrdiff_t>(from),
                         order.begin() + static_cast<std::ptrdiff_t>(to));
            from = std::max(from, to);
        }
    }
    return order;
}
