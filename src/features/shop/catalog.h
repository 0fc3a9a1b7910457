#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/base/json.h"

// Something that peanuts can buy.
struct CatalogItem {
    // PLAIN things are put somewhere in the room; a ROOM item is a set of furniture.
    enum class Kind { PLAIN, ROOM, WEAR, CURTAIN, WINDOW_FRAME, WEATHER_DOLL };

    std::string id;
    Kind kind = Kind::PLAIN;
    std::string name, description;
    int price = 0;
    std::string scene;        // its model
    std::string instance_id;  // its object in the room
    bool available = true;    // on sale
    std::string shelf;        // where it stands in the shop
    std::vector<std::string> effects;

    std::string slot;                 // WEAR: one is worn in each
    bool has_mesh = true;             // WEAR: it can be seen
    std::string style;                // CURTAIN
    std::string frame;                // WINDOW_FRAME
    std::vector<std::string> wishes;  // WEATHER_DOLL
    std::vector<std::string> pieces;  // ROOM: its objects; the first stands for all
    bool fixed = false;               // ROOM: there is one place for them, out of reach
    std::vector<std::string> with;    // objects that come along with it

    // The entry as the content has it, for those who read more of it: "icon", "placement_rule",
    // "category", "ability", "preview_direction" ...
    Json entry;
};

// The id is empty when the entry has none, no whole price or a model that is missing.
[[nodiscard]] CatalogItem read_catalog_item(const Json& entry);
// Takes price, shelf and effects from the economy table.
void apply_economy(CatalogItem& item);

// All that can ever be bought, in the shop's order. `real_rules` are those of players: tests and
// tools have the whole room from the start.
[[nodiscard]] std::vector<CatalogItem> build_catalog(bool real_rules);

// A list of the economy table, as "default_owned" "ids".
[[nodiscard]] std::vector<std::string> economy_list(std::string_view section, std::string_view key);
