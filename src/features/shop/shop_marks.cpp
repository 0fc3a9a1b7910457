/*
 * Turns an item's effects into small signs and sentences, and draws a price with its peanut. One
 * table ties each effect to a mark and to its words; a mark is shown when `words` finds something
 * to say for it, so sign and sentence cannot disagree. The item's own list of effects decides, and
 * its kind and ability stand in when that list is empty.
 */
#include "features/shop/shop_marks.h"

#include <algorithm>
#include <vector>

#include "features/shop/catalog.h"
#include "features/ui/help/help_cards.h"
#include "platform/base/text.h"
#include "platform/canvas/picture_box.h"

namespace {

struct Effect {
    const char *id, *mark, *words;
};
// The order here is the order of the words in a sentence.
constexpr Effect EFFECTS[]{
    {"play", "touch", "可以拨着玩"},  {"photo", "touch", "可以放照片"},
    {"sound", "touch", "会发出声音"}, {"activity", "crow", "能和乌鸦一起玩"},
    {"talk", "crow", "乌鸦会聊起它"}, {"weather", "ability", "可以换天气"},
};
constexpr float MARK = 14, MARK_GAP = 3, MARK_EDGE = 6, PRICE_GAP = 5;

bool has(const CatalogItem& item, std::string_view effect) {
    // A list that is not empty has the last word: a weather doll with effects of its own gets
    // "weather" only if that is among them.
    if (!item.effects.empty())
        return std::ranges::count(item.effects, effect) > 0;
    return item.kind == CatalogItem::Kind::WEATHER_DOLL
               ? effect == "weather"
               : effect == "activity" && item.entry["ability"].to_text() == "activity";
}

}  // namespace

std::string shop_marks::words(const CatalogItem& item, std::string_view mark) {
    std::vector<std::string> words;
    for (const Effect& effect : EFFECTS)
        if (effect.mark == mark && has(item, effect.id))
            words.emplace_back(effect.words);
    // A plain item with no effects listed but the ability "activity" gives "能和乌鸦一起玩。" for "crow"
    // and an empty text for the other marks.
    return words.empty() ? "" : join(words, "，") + "。";
}

void shop_marks::put_on(Button& card, const CatalogItem& item) {
    float right = MARK_EDGE;
    // Placed from the right edge inwards, so the marks are taken backwards to read in their usual
    // order from the left.
    for (auto mark = std::rbegin(MARKS); mark != std::rend(MARKS); ++mark) {
        if (words(item, *mark).empty())
            continue;
        auto& sign = card.make<PictureBox>("Mark_" + std::string(*mark),
                                           PageKit::icon(HelpCard::icon_of(*mark)));
        sign.set_color(Tokens::PANEL_INK2);
        sign.set_size({MARK, MARK});
        // The place depends on the card's width, so it is set whenever that changes. On a card 104
        // wide the first sign stands at x = 84 and the next at 67. `right` is copied, as it moves
        // on for the next sign.
        card.resized.connect(&sign, [&card, &sign, right] {
            sign.set_position({card.size().x - right - MARK, MARK_EDGE});
        });
        right += MARK + MARK_GAP;
    }
}

Control& shop_marks::sign(Node& parent, const Graphic& icon) {
    auto& sign = parent.make<PictureBox>("Mark", icon);
    sign.set_color(Tokens::PANEL_INK2);
    sign.set_min_size({Tokens::ICON.small, Tokens::ICON.small});
    sign.set_fit(Fit::CENTER, Fit::CENTER);
    return sign;
}

const char* shop_marks::ability_icon(const CatalogItem& item) {
    const std::string& ability = item.entry["ability"].to_text();
    return ability == "crow" ? "heart_mark" : ability == "activity" ? "activities" : nullptr;
}

void shop_marks::peanut_on(PageKit& page, Button& button, std::string_view price) {
    auto& inside = button.make<Row>("PriceInside");
    // The row covers the whole button; without this it could take the taps meant for the button.
    inside.set_pointer_mode(PointerMode::IGNORE);
    inside.set_align(Align::CENTER);
    inside.set_gap(PRICE_GAP);
    inside.fill_parent();
    // The colour is chosen once, here, so the button has to be enabled or disabled before this is
    // called.
    Label& words = page.text(inside, price, Tokens::TYPE.body,
                             button.disabled() ? Tokens::PANEL_INK3 : Tokens::PANEL_INK);
    words.set_wrap(false);
    words.set_font(Tokens::bold_font());
    words.set_fit(Fit::START, Fit::CENTER);
    auto& peanut = inside.make<PictureBox>("Peanut", PageKit::icon("peanut"));
    peanut.set_color(Tokens::PEANUT);
    peanut.set_min_size({Tokens::ICON.small, Tokens::ICON.small});
    peanut.set_fit(Fit::START, Fit::CENTER);
}
