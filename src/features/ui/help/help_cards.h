#pragma once

#include <string>
#include <string_view>
#include <vector>

// One thing explained in a few pictures, from data/features/ui/help/help_cards.json.
struct HelpCard {
    struct Step {
        std::string title, line;
        std::string mark;  // its sign instead of pictures
        std::vector<std::string> pictures;
        bool small = false;
    };

    std::string id, title, next, foot;
    bool bubble = false;  // only signs and their names, for a small bubble
    std::vector<Step> steps;

    static std::vector<HelpCard> all();         // in the booklet's order
    static HelpCard find(std::string_view id);  // without an id when there is none

    // The drawing of a mark, in "ui/icons".
    static std::string_view icon_of(std::string_view mark);
};
