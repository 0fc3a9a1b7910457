#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

// UTF-8. Lengths that a player sees are code points.

[[gnu::format(printf, 1, 2)]] std::string format(const char* pattern, ...);

[[nodiscard]] std::size_t code_point_count(std::string_view text);
[[nodiscard]] std::string first_code_points(std::string_view text, std::size_t count);
// Damaged bytes become U+FFFD.
[[nodiscard]] std::u32string to_code_points(std::string_view text);
[[nodiscard]] std::string to_utf8(std::u32string_view code_points);
[[nodiscard]] std::string to_utf8(char32_t code_point);
[[nodiscard]] bool valid_utf8(std::string_view text);

// Takes off code points up to 32 at both ends; an ideographic space is content.
[[nodiscard]] std::string_view trim(std::string_view text);
// Of what somebody typed: also without the wide blanks of East Asian keyboards, and letters that
// show nothing.
[[nodiscard]] std::string_view trim_typed(std::string_view text);
[[nodiscard]] std::vector<std::string_view> split(std::string_view text, char separator);
[[nodiscard]] std::string join(const std::vector<std::string>& parts, std::string_view between);
[[nodiscard]] std::string replace_all(std::string text, std::string_view from, std::string_view to);
// As a part of a link; characters of `spared` stay.
[[nodiscard]] std::string uri_encoded(std::string_view text, std::string_view spared = {});
[[nodiscard]] std::string lower(std::string_view text);  // the Latin letters a to z
// A decimal number at the start of the text, the same in every language. Returns how many
// characters it takes; 0 leaves `value` alone. (Phones' C++ libraries lack std::from_chars for it.)
[[nodiscard]] std::size_t read_number(std::string_view text, double& value);
// The same for a text that holds nothing else.
[[nodiscard]] bool is_number(std::string_view text, double& value);
// `*` stands for any run of characters, `?` for one.
[[nodiscard]] bool matches_pattern(std::string_view text, std::string_view pattern);
