/*
 * Handles UTF-8 text, patterns and numbers without asking the locale, apart from what printf
 * formatting does. Counting, cutting, converting and checking go through one decoder, so they
 * agree on where a code point ends and what counts as damaged. Trimming and splitting return views
 * into the caller's text, which must outlive them; the functions that change text return new
 * strings. Number reading comes in two steps: one takes a number from the start and reports its
 * length, the other insists that it fills the text.
 */
#include "platform/base/text.h"

#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <cstdint>
#include <cstdio>

namespace {

constexpr char32_t DAMAGED = 0xFFFD;

// Reads one code point and moves on; a damaged byte is one DAMAGED.
char32_t next_code_point(std::string_view text, std::size_t& at) {
    // Needs `at` inside the text. One byte is always taken, which is what brings the callers'
    // loops to an end.
    const auto lead = static_cast<unsigned char>(text[at++]);
    if (lead < 0x80)
        return lead;
    // Leads 0xC0 and 0xC1 could only begin overlong forms, and those from 0xF5 on lie beyond
    // U+10FFFF, so they count as damaged here.
    const int more = lead >= 0xF0 && lead < 0xF5   ? 3
                     : lead >= 0xE0 && lead < 0xF0 ? 2
                     : lead >= 0xC2 && lead < 0xE0 ? 1
                                                   : 0;
    if (more == 0 || at + more > text.size())
        return DAMAGED;
    // Keeps the payload bits of the lead: 5, 4 or 3 of them for one, two or three more bytes.
    char32_t point = lead & (0x3F >> more);
    for (int i = 0; i < more; ++i) {
        const auto byte = static_cast<unsigned char>(text[at + i]);
        // `at` stands just behind the lead, so the byte that broke the sequence is read afresh as
        // a possible start.
        if ((byte & 0xC0) != 0x80)
            return DAMAGED;
        point = point << 6 | (byte & 0x3F);
    }
    // Rejects longer spellings of small values, surrogates and values past the end of Unicode; the
    // two-byte overlongs already fell out by their lead.
    const bool overlong = (more == 2 && point < 0x800) || (more == 3 && point < 0x10000);
    if (overlong || point > 0x10FFFF || (point >= 0xD800 && point < 0xE000))
        return DAMAGED;
    at += more;
    return point;
}

}  // namespace

std::string format(const char* pattern, ...) {
    std::va_list arguments, again;
    va_start(arguments, pattern);
    // The first vsnprintf uses up its argument list, so a second pass needs its own copy.
    va_copy(again, arguments);
    char quick[256];
    const int length = std::vsnprintf(quick, sizeof quick, pattern, arguments);
    va_end(arguments);
    std::string text;
    if (length > 0 && length < static_cast<int>(sizeof quick)) {
        text.assign(quick, length);
    } else if (length > 0) {
        // The length leaves out the closing zero, hence 256 characters already come here. The
        // second pass writes that zero onto the string's own terminator. A negative length, an
        // error, leaves the text empty.
        text.resize(length);
        std::vsnprintf(text.data(), length + 1, pattern, again);
    }
    va_end(again);
    return text;
}

std::size_t code_point_count(std::string_view text) {
    std::size_t count = 0;
    for (std::size_t at = 0; at < text.size(); ++count)
        next_code_point(text, at);
    return count;
}

std::string first_code_points(std::string_view text, std::size_t count) {
    std::size_t at = 0;
    while (count-- > 0 && at < text.size())
        next_code_point(text, at);
    return std::string(text.substr(0, at));
}

std::u32string to_code_points(std::string_view text) {
    std::u32string points;
    // Each code point takes at least one byte, so this room is enough.
    points.reserve(text.size());
    for (std::size_t at = 0; at < text.size();)
        points.push_back(next_code_point(text, at));
    return points;
}

std::string to_utf8(std::u32string_view code_points) {
    std::string text;
    text.reserve(code_points.size() * 3);
    for (char32_t c : code_points) {
        // Surrogates and values above U+10FFFF have no UTF-8 form and are written as U+FFFD.
        if (c > 0x10FFFF || (c >= 0xD800 && c < 0xE000))
            c = DAMAGED;
        if (c < 0x80) {
            text += static_cast<char>(c);
            continue;
        }
        const int more = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
        constexpr unsigned char LEADS[] = {0, 0xC0, 0xE0, 0xF0};
        // The lead carries the top bits and each later byte six more: U+20AC becomes E2 82 AC.
        text += static_cast<char>(LEADS[more] | c >> (6 * more));
        for (int i = more - 1; i >= 0; --i)
            text += static_cast<char>(0x80 | (c >> (6 * i) & 0x3F));
    }
    return text;
}

std::string to_utf8(char32_t code_point) {
    return to_utf8(std::u32string_view(&code_point, 1));
}

bool valid_utf8(std::string_view text) {
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t from = at;
        // A U+FFFD that was really written decodes to the same value as damage, so its three bytes
        // decide.
        if (next_code_point(text, at) == DAMAGED && text.substr(from, 3) != "\xEF\xBF\xBD")
            return false;
    }
    return true;
}

std::string_view trim(std::string_view text) {
    // Without the cast, bytes from 0x80 up would be negative where char is signed, and parts of
    // letters would be trimmed as blanks.
    const auto blank = [](char c) { return static_cast<unsigned char>(c) <= 32; };
    while (!text.empty() && blank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && blank(text.back()))
        text.remove_suffix(1);
    return text;
}

std::string_view trim_typed(std::string_view text) {
    constexpr std::string_view BLANKS[]{"\u3000", "\u00a0", "\u200b", "\u2800", "\u3164"};
    // Goes round until a pass takes nothing off, since plain and wide blanks may alternate.
    for (;;) {
        text = trim(text);
        const std::size_t before = text.size();
        for (const std::string_view blank : BLANKS) {
            if (text.starts_with(blank))
                text.remove_prefix(blank.size());
            else if (text.ends_with(blank))
                text.remove_suffix(blank.size());
        }
        if (text.size() == before)
            return text;
    }
}

std::vector<std::string_view> split(std::string_view text, char separator) {
    std::vector<std::string_view> parts;
    for (;;) {
        const std::size_t end = text.find(separator);
        // Empty parts stay: "a,,b" gives three parts, and an empty text gives one empty part.
        parts.push_back(text.substr(0, end));
        if (end == std::string_view::npos)
            return parts;
        text.remove_prefix(end + 1);
    }
}

std::string join(const std::vector<std::string>& parts, std::string_view between) {
    std::string text;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        if (i > 0)
            text += between;
        text += parts[i];
    }
    return text;
}

std::string replace_all(std::string text, std::string_view from, std::string_view to) {
    // An empty `from` would be found at each position, and the loop would not end.
    if (from.empty())
        return text;
    // Steps over what was just put in, so replacing "a" with "aa" does not meet its own output
    // again.
    for (std::size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size())
        text.replace(at, from.size(), to);
    return text;
}

std::string uri_encoded(std::string_view text, std::string_view spared) {
    constexpr std::string_view PLAIN =
        "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_.~";
    std::string encoded;
    for (const char c : text) {
        // Works byte by byte, so a letter of two bytes becomes two escapes: é turns into %C3%A9.
        if (PLAIN.find(c) != PLAIN.npos || spared.find(c) != spared.npos)
            encoded += c;
        else
            encoded += format("%%%02X", static_cast<unsigned char>(c));
    }
    return encoded;
}

std::string lower(std::string_view text) {
    std::string result(text);
    for (char& c : result) {
        if (c >= 'A' && c <= 'Z')
            c = static_cast<char>(c - 'A' + 'a');
    }
    return result;
}

bool matches_pattern(std::string_view text, std::string_view pattern) {
    // `star` is the last star seen and `resume` the place in the text where its run ends. For
    // "aab" and "*ab" the b fails on the second a, the star takes one character, and the rest then
    // fits. Going back to the last star is enough, as an earlier one could gain nothing more.
    std::size_t t = 0, p = 0, star = std::string_view::npos, resume = 0;
    while (t < text.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            star = p++;
            resume = t;
        } else if (p < pattern.size() && (pattern[p] == '?' || pattern[p] == text[t])) {
            ++p, ++t;
        } else if (star != std::string_view::npos) {  // let the last star take one more
            p = star + 1;
            t = ++resume;
        } else {
            return false;
        }
    }
    // Stars left over stand for empty runs.
    while (p < pattern.size() && pattern[p] == '*')
        ++p;
    return p == pattern.size();
}

std::size_t read_number(std::string_view text, double& value) {
    std::size_t at = 0;
    const auto digit = [&] { return at < text.size() && text[at] >= '0' && text[at] <= '9'; };
    const bool negative = !text.empty() && text[0] == '-';
    at += negative;

    // 18 digits fit; what follows only moves the point.
    std::uint64_t digits = 0;
    int power = 0, seen = 0;
    const auto take = [&](int before_point) {
        for (; digit(); ++at, ++seen) {
            // Below 10^17 one more digit still stays under 10^18, well inside 64 bits.
            const bool fits = digits < 100'000'000'000'000'000;
            if (fits)
                digits = digits * 10 + static_cast<std::uint64_t>(text[at] - '0');
            // A digit kept after the point lowers the power by one; a digit dropped before it
            // raises the power by one. So 12.5 is held as 125 with power -1.
            power += fits ? before_point - 1 : before_point;
        }
    };
    take(1);
    if (at < text.size() && text[at] == '.') {
        ++at;
        take(0);
    }
    if (seen == 0)
        return 0;
    if (at + 1 < text.size() && (text[at] == 'e' || text[at] == 'E')) {
        const std::size_t before = at++;
        const bool down = text[at] == '-';
        at += down || text[at] == '+';
        // An e without digits is not part of the number: "2em" gives 2 and takes one character.
        if (!digit())
            at = before;
        int exponent = 0;
        for (; at != before && digit(); ++at)
            exponent = std::min(exponent * 10 + (text[at] - '0'), 9999);
        power += down ? -exponent : exponent;
    }
    // Dividing by a whole power of ten keeps 0.1 what the compiler makes of it.
    const double whole = static_cast<double>(digits);
    // Zero is set apart because 0e999 would otherwise be zero times infinity, which is not a
    // number.
    const double size = digits == 0 ? 0.0
                        : power < 0 ? whole / std::pow(10.0, -power)
                                    : whole * std::pow(10.0, power);
    value = negative ? -size : size;
    return at;
}

bool is_number(std::string_view text, double& value) {
    double number = 0.0;
    // Turns down "12px", where characters remain, and "1e999", which becomes infinite; `value` is
    // then left as it was.
    if (text.empty() || read_number(text, number) != text.size() || !std::isfinite(number))
        return false;
    value = number;
    return true;
}
