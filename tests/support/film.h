#pragma once

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "platform/base/image.h"

// What the tools share that draw strips of the crow: their words and their sheet.

struct FilmWords {
    // Any film takes the app's switches, too: `--low`, `--without=beats`. `both_ways=3` draws every
    // third frame twice, as `--compare-pictures` does.
    static inline std::vector<std::string> switches;
    static inline int both_ways = 0;

    FilmWords(int count, char** words) {
        for (int i = 1; i < count; ++i) {
            const std::string word = words[i];
            const std::size_t sign = word.find('=');
            if (word.starts_with("--"))
                switches.push_back(word);
            else if (sign == std::string::npos)
                names.push_back(word);
            else
                options[word.substr(0, sign)] = word.substr(sign + 1);
        }
        both_ways = static_cast<int>(number("both_ways", 0.0f));
        if (both_ways)
            switches.emplace_back("--compare-pictures");
    }
    [[nodiscard]] float number(const std::string& key, float otherwise) const {
        const auto found = options.find(key);
        return found == options.end() ? otherwise : std::stof(found->second);
    }

    [[nodiscard]] std::string text(const std::string& key, const char* otherwise) const {
        const auto found = options.find(key);
        return found == options.end() ? otherwise : found->second;
    }

    std::vector<std::string> names;
    std::map<std::string, std::string> options;  // `every=5`
};

inline void paste(const Image& picture, Image& sheet, int left, int top) {
    const Image cell = picture.converted(Image::Format::RGBA);
    for (int line = 0; line < cell.height; ++line)
        std::copy_n(cell.at(0, line), cell.width * 4, sheet.at(left, top + line));
}
