#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/color.h"
#include "platform/base/texture.h"

// The records of the house. Each style is an album that plays from its first track to its last: its
// own records first, then others that suit it, so that nobody has to get up for an hour's work.
// A missing or damaged file leaves an empty shelf.
struct RecordCatalog {
    struct Style {
        std::string id, name;
        Color sleeve;
        std::vector<std::string> also;  // ids of records of other styles
    };
    struct Track {
        std::string id, style, title, artist, file, cover;
        bool modern = false;  // pressed lately: the needle crackles in it
        // When each bar begins, in seconds, for those who dance to it. Some records begin in the
        // middle of a bar.
        std::vector<float> bars;
        int beats_a_bar = 4;
    };

    static RecordCatalog load();

    [[nodiscard]] int find_style(std::string_view id) const;  // -1: none
    [[nodiscard]] std::vector<const Track*> tracks_of(std::string_view style) const;
    // The front of the style's first record that has one; null when none can be read.
    [[nodiscard]] TextureRef cover_of(std::string_view style, TextureOptions options = {}) const;

    std::vector<Style> styles;  // as they stand in the crate
    std::vector<Track> tracks;
};
