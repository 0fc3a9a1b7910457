#pragma once

#include <string>
#include <string_view>

#include "ui/page_kit.h"

struct CatalogItem;

// What the shop's signs on its things mean, and how a price stands on a button.
namespace shop_marks {

inline constexpr std::string_view MARKS[]{"touch", "crow", "ability"};

// The words of all effects that share a mark: "可以拨着玩，会发出声音。"
[[nodiscard]] std::string words(const CatalogItem& item, std::string_view mark);
// In the upper right corner of a card.
void put_on(Button& card, const CatalogItem& item);
Control& sign(Node& parent, const Graphic& icon);  // beside its words

// The older shop knows only what a thing does with the crow.
[[nodiscard]] const char* ability_icon(const CatalogItem& item);  // null: none

void peanut_on(PageKit& page, Button& button, std::string_view price);

}  // namespace shop_marks
