#pragma once

#include <memory>
#include <string>

#include "ui/page_kit.h"
#include "ui/sheet.h"

struct Household;
class KeptPreferences;
class RoomChrome;
class WorldUi;

// What a page gets to fill: the list of its sheet, the sheet's head, and its foot.
struct PageSpace : PageKit {
    PageSpace(Sheet& sheet, ButtonsById& buttons, bool low, KeptPreferences& choices,
              RoomChrome& room)
        : PageKit(*sheet.column, buttons),
          header(*sheet.header),
          title(*sheet.heading),
          top(*sheet.above, buttons),
          foot(low ? static_cast<LineBox&>(*sheet.beside) : *sheet.below),
          choices_(choices),
          room_(room) {}

    Row& header;
    Label& title;
    PageKit top;  // stays in sight above the list
    // Stays in sight, above the keyboard; on a low screen beside the list. Empty, it is not there.
    LineBox& foot;

    // The way back to the page's own first list, before the heading.
    Button& add_back(std::string_view id, Action action);
    Button& add_help(Action action);  // a "?" beside the heading

    // A switch of the player's own choices, a row of `core/preference_rows.h`. It saves itself, and
    // turns back when that failed.
    SwitchRow& preference(std::string_view name, std::string_view title, std::string_view key,
                          bool usual = false);

private:
    KeptPreferences& choices_;
    RoomChrome& room_;
};

// One page of the sheet. It stands with its feature, keeps its own state, and is offered to the
// world's UI in gameplay/pages.cpp.
class Page {
public:
    struct Look {
        std::string title;
        bool whole_screen = false;  // instead of a sheet over the visible room
        bool tall = false;          // a bottom sheet as high as may be, whatever is on it
        bool wide = false;          // pictures that may fill a tablet, not lines to read
        Color tint = Tokens::MENU_BG;
    };

    virtual ~Page() = default;
    [[nodiscard]] virtual Look look() const = 0;
    virtual void build(PageSpace& page) = 0;  // anew at each refresh
    virtual void closed() {}
    [[nodiscard]] virtual std::string detail() const { return {}; }  // the one thing it shows
};

using MakePage = std::unique_ptr<Page> (*)(Household&, WorldUi&);
template <typename T>
std::unique_ptr<Page> make_page(Household& gameplay, WorldUi& ui) {
    return std::make_unique<T>(gameplay, ui);
}
struct PageRow {
    const char* id;
    MakePage make;
};
