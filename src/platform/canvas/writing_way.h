#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// Arabic and Hebrew run from right to left, the numbers and names in them from left to right. Each
// character gets a level, odd where it runs leftwards; Chinese has 0 throughout.
using WritingLevels = std::vector<std::uint8_t>;

[[nodiscard]] bool written_leftwards(char32_t c);
[[nodiscard]] WritingLevels writing_levels(std::u32string_view paragraph);

// The parts of a line from left to right, given the level of each in reading order.
[[nodiscard]] std::vector<std::size_t> from_left(std::span<const std::uint8_t> levels);
