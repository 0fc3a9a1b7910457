#pragma once

#include <string>
#include <string_view>

#include "features/ui/page.h"

class HangingDecor;
class ShopService;

// The shop's shelf of small things that hang by the window: seven places, what hangs there, and
// more of each.
class HangingShelf {
public:
    static constexpr const char *ID = "hanging", *NAME = "窗边挂饰";

    HangingShelf(Gameplay& gameplay, WorldUi& ui);

    [[nodiscard]] bool offered() const { return decor() != nullptr; }
    void build(PageSpace& page);
    void forget();  // what was picked

private:
    [[nodiscard]] HangingDecor* decor() const;
    [[nodiscard]] int spare(std::string_view item) const;
    void places(PageSpace& page);
    void place(PageSpace& page, Row& row, const std::string& id);
    void things(PageSpace& page);
    void picked(PageSpace& page);
    void tap(const std::string& place);
    void pick(const std::string& item);

    Gameplay& gameplay_;
    WorldUi& ui_;
    ShopService& shop_;
    std::string item_;   // to be hung
    std::string place_;  // to be cleared
};
