/*
 * Reads the help cards from their data file into plain structs and puts the game's current numbers
 * into their texts. Nothing is cached: all() reads the file at each call, and find() goes through
 * all() to pick a single card.
 */
#include "features/ui/help/help_cards.h"

#include <algorithm>

#include "core/economy.h"
#include "platform/device/folders.h"

namespace {

// The numbers that a text names in braces.
std::string filled(std::string text) {
    const std::pair<std::string_view, std::int64_t> numbers[]{
        {"{max_held}", Economy::max_stones()},
        {"{yield_max}", Economy::value("garden", "buff_yield_max", 3).to_int(3)},
    };
    for (const auto& [name, number] : numbers)
        for (std::size_t at; (at = text.find(name)) != text.npos;)
            text.replace(at, name.size(), std::to_string(number));
    return text;
}

// Only the line has its numbers filled in; a title is shown as it is written, braces included.
HelpCard::Step read_step(const Json& step) {
    HelpCard::Step made{.title = step["title"].to_text(),
                        .line = filled(step["line"].to_text()),
                        .mark = step["mark"].to_text(),
                        .small = step["small"].to_bool()};
    for (const Json& picture : step["pic"].items())
        made.pictures.push_back(picture.to_text());
    return made;
}

}  // namespace

std::vector<HelpCard> HelpCard::all() {
    const Json file = read_data("features/ui/help/help_cards.json");
    std::vector<HelpCard> cards;
    for (const Json& card : file["cards"].items()) {
        // The reference stays good while the steps are added, since the next card is appended only
        // in the next round.
        HelpCard& made = cards.emplace_back(HelpCard{.id = card["id"].to_text(),
                                                     .title = card["title"].to_text(),
                                                     .next = card["next"].to_text(),
                                                     .foot = filled(card["foot"].to_text()),
                                                     .bubble = card["bubble"].to_bool()});
        for (const Json& step : card["steps"].items())
            made.steps.push_back(read_step(step));
    }
    return cards;
}

HelpCard HelpCard::find(std::string_view id) {
    std::vector<HelpCard> cards = all();
    const auto found = std::ranges::find(cards, id, &HelpCard::id);
    // The list is local, so the card can be moved out of it. An unknown id gives an empty card,
    // which callers tell by its empty id.
    return found == cards.end() ? HelpCard{} : std::move(*found);
}

std::string_view HelpCard::icon_of(std::string_view mark) {
    // Any other mark, even an empty one, gets the star.
    return mark == "touch" ? "white/fx_touch" : mark == "crow" ? "white/heart" : "white/star";
}
