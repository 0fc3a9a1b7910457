#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "features/ui/page.h"

class HangingDecor;
class ShopService;
struct CatalogItem;

// Small things that hang by the window: seven places, what hangs there, and more of each.
class HangingShelf {
public:
    static constexpr const char* ID = "hanging";

    HangingShelf(Household& gameplay, WorldUi& ui);

    [[nodiscard]] std::vector<CatalogItem> offers() const;  // as the other shelves show them
    void build(PageSpace& page);
    void begin_with(std::string_view item);  // already picked
    void forget() { begin_with(""); }
    [[nodiscard]] const std::string& picked_item() const { return item_; }

private:
    [[nodiscard]] HangingDecor* decor() const;
    [[nodiscard]] int spare(std::string_view item) const;
    void places(PageSpace& page);
    void place(PageSpace& page, Row& row, const std::string& id);
    void things(PageSpace& page);
    void picked(PageSpace& page);
    void tap(const std::string& place);
    void pick(const std::string& item);

    Household& gameplay_;
    WorldUi& ui_;
    ShopService& shop_;
    std::string item_;   // to be hung
    std::string place_;  // to be cleared
};
