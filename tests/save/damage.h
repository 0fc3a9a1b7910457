/*
 * Spoils input for fuzzers on two levels: `disturb` alters a parsed Json tree, so that its content
 * rather than its syntax gets broken, while `damaged` edits raw text, which may then no longer
 * parse. A caller can use both in turn, first on the tree and then on its dump. The choices are
 * drawn from the Random passed in, so an equally seeded generator brings the same damage back. A
 * check that fails hands its input to `give_up`, which ends the process.
 */
#pragma once

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "platform/base/json.h"
#include "platform/base/random.h"

// What the programs share that feed damaged files to the game.

[[noreturn]] inline void give_up(const std::string& why, const std::string& text) {
    // Goes to stdout, as the fuzzers send stderr to /dev/null. std::exit flushes it before the
    // process ends with status 1.
    std::printf("%s with:\n%s\n", why.c_str(), text.c_str());
    std::exit(1);
}

// Values that tend to stand at the edge of some rule.
inline Json odd_value(Random& random) {
    // 9007199254740992 is 2^53, beyond which a double no longer holds every whole number, and 1e19
    // is above INT64_MAX. The string of one zero byte needs its length, or it would be empty.
    static const Json all[] = {nullptr,
                               true,
                               false,
                               0,
                               1,
                               -1,
                               0.5,
                               -0.0,
                               4.0,
                               24,
                               181,
                               1e308,
                               5e-324,
                               1e19,
                               9007199254740991,
                               9007199254740992,
                               INT64_MIN,
                               INT64_MAX,
                               "",
                               " ",
                               "fixed",
                               "ask",
                               "p1",
                               "\xff",
                               std::string("\0", 1),
                               std::string(2001, 'x'),
                               "鸦",
                               Json::array(),
                               Json::array({nullptr}),
                               Json::array({0.5, 0.5}),
                               Json::object(),
                               Json::object({{"", 1}}),
                               Json::object({{"left", 1.0}, {"right", 2}}),
                               Json::object({{"at", 1}, {"text", "x"}, {"active", true}}),
                               std::nan(""),
                               HUGE_VAL};
    return random.pick(all);
}

// Replaces, removes or adds something at a random place.
inline void disturb(Json& value, Random& random) {
    // An empty value has no child to go down to. Others are replaced outright in 15% of cases at
    // each level; in an object 0.85 * 0.95 * 0.95, about 77%, go one level deeper.
    if (value.empty() || random.chance(0.15f)) {
        value = odd_value(random);
    } else if (value.is_array()) {
        disturb(value.edit(static_cast<std::size_t>(random.whole(0, int(value.size()) - 1))),
                random);
    } else {
        const auto entries = value.entries();
        const std::string key = random.pick(entries).key;
        if (random.chance(0.05f))
            value.erase(key);
        else if (random.chance(0.05f))
            value.set(key + "2", odd_value(random));
        else
            disturb(value.edit(key), random);
    }
}

inline std::string damaged(std::string text, Random& random) {
    static const std::string tokens[] = {"{",
                                         "}",
                                         "[",
                                         "]",
                                         "\"",
                                         ":",
                                         ",",
                                         "=",
                                         "\n",
                                         "\\u0000",
                                         "1e999",
                                         "-",
                                         "null",
                                         "\xc3",
                                         "\\ud800",
                                         "99999999999999999999",
                                         std::string(300, '[')};
    for (int edits = random.whole(1, 4); edits > 0; --edits) {
        // May equal the length, which insert, erase and substr accept as the end; only the
        // overwrite below has to rule it out. Drawn anew each round because the edit before may
        // have changed the length.
        const auto at = static_cast<std::size_t>(random.whole(0, static_cast<int>(text.size())));
        const auto some = static_cast<std::size_t>(random.whole(1, 40));
        switch (random.whole(0, 4)) {
            case 0:
                text.insert(at, random.pick(tokens));
                break;
            case 1:
                text.erase(at, some);
                break;
            case 2:
                // substr makes a copy first, so the text can go into itself: "abcdefgh" with
                // `some` 3 repeats "efg".
                text.insert(at, text.substr(text.size() / 2, some));
                break;
            case 3:
                // Four times in five this keeps the length and changes nothing.
                text.resize(random.chance(0.2f) ? at : text.size());
                break;
            default:
                if (at < text.size())
                    text[at] = static_cast<char>(random.whole(0, 255));
        }
    }
    return text;
}
