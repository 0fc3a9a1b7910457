// The shop's lists: its shelves, and the older tabs by kind.
#include <algorithm>

#include "core/game_session.h"
#include "features/household/household.h"
#include "features/shop/item_pictures.h"
#include "features/shop/shop_marks.h"
#include "features/shop/shop_page.h"
#include "features/shop/shop_service.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/canvas/picture_box.h"
#include "ui/sliding_tabs.h"

using Kind = CatalogItem::Kind;

namespace {

// Display text and id of one shelf; the id is what chosen_list and Offer::shelf are compared with.
struct Shelf {
    const char *id, *name;
};
// Tabs and sections come in this order. "wall" stays listed although shelf_of sends catalog items
// from there to "decor": only a hanging offer that names it can fill it.
constexpr Shelf SHELVES[]{
    {"furniture", "家具"}, {"decor", "装饰"}, {"wall", "墙面"},       {"window", "窗"},
    {"plant", "植物"},     {"toy", "玩具"},   {"crow", "乌鸦的饰品"}, {"ability", "特殊功能"},
};

struct KindTab {
    const char *id, *icon, *name;
};
// "all" has to stay first: kinds() falls back to entry 0 for an unknown chosen_list and compares
// with its address to leave out the filter. Kinds without a tab of their own, such as "room" and
// "weather_doll", show up under it alone.
constexpr KindTab KIND_TABS[]{
    {"all", "shop", "全部"},
    {"daily", "drawn/cup", "日常"},
    {"wear", "drawn/bow", "鸦的装饰"},
    {"window_frame", "drawn/window_frame", "窗框"},
    {"curtain", "drawn/curtain", "窗帘"},
    {HangingShelf::ID, "drawn/hang_star", "窗边挂饰"},
};

constexpr float CARD = 76, CARD_ON_TABLET = 104, TABLET = 600;  // a card's least, a view's
constexpr float BADGE = 14, BADGE_EDGE = 5;
constexpr Vec2 KIND_TAB{52, 44}, KIND_BAR{14, 4};
constexpr float KIND_GAP = 6;

// One variable for both views and for each ShopPage. It may hold a shelf's id, a kind's id or
// HangingShelf::ID; an id that the present view does not know counts there as "all".
std::string chosen_list = "all";  // the shop opens where it was left

// What hangs by the window has a wall of its own; for all else that is decoration.
std::string_view shelf_of(const CatalogItem& item) {
    // Two sources feed the "crow" shelf: this name, and "crow" itself for items that can be worn.
    // Anything else filed under "crow" is furniture.
    if (item.shelf == "crow_wear")
        return "crow";
    if (item.shelf == "crow" && item.kind != Kind::WEAR)
        return "furniture";
    // A shelf that is not in SHELVES, an empty one included, ends up in "decor", so no item on
    // sale drops out of the page. The view returned may point into the item, which is why offers()
    // copies it into a string.
    return item.shelf == "wall" || !std::ranges::count(SHELVES, item.shelf, &Shelf::id)
               ? std::string_view("decor")
               : std::string_view(item.shelf);
}

// The item's kind decides first, and only a PLAIN one goes by its category: a curtain with some
// category still lands under "curtain". Without a category a plain item is "daily".
std::string_view kind_of(const CatalogItem& item) {
    switch (item.kind) {
        case Kind::WEAR:
            return "wear";
        case Kind::CURTAIN:
            return "curtain";
        case Kind::WINDOW_FRAME:
            return "window_frame";
        case Kind::WEATHER_DOLL:
            return "weather_doll";
        case Kind::ROOM:
            return "room";
        case Kind::PLAIN:
            break;
    }
    const std::string& category = item.entry["category"].to_text();
    return category.empty() ? std::string_view("daily") : std::string_view(category);
}

}  // namespace

// The two views use different ids, so a choice made in one means nothing in the other; "all" is
// known to both.
void ShopPage::use_shelves(bool on) {
    SHELVES_ON.set(on);
    chosen_list = "all";
}

// Among the shelves the hanging places are a page behind "window", and opening starts in front of
// it. The tabs by kind have a tab for them, so there the choice may stay.
void ShopPage::open_on_a_shelf() {
    if (chosen_list == HangingShelf::ID && SHELVES_ON.get())
        chosen_list = "window";
}

// The new list is in place, and the hangings' own state dropped, before the page is turned.
void ShopPage::choose_list(const std::string& id) {
    chosen_list = id;
    hangings_.forget();
    ui_.turn_page(0);
}

// Catalog items that are on sale come first, then the hangings. Both views keep this order inside
// a list, and the affordable row falls back to it for equal prices.
std::vector<ShopPage::Offer> ShopPage::offers() const {
    std::vector<Offer> offers;
    for (const CatalogItem& item : shop_.catalog)
        if (shop_.on_sale(item))
            offers.push_back({item, std::string(shelf_of(item))});
    for (CatalogItem& item : hangings_.offers()) {
        // Copied before the item is moved from in the next line; afterwards item.shelf could no
        // longer be relied on.
        std::string shelf = item.shelf.empty() ? "window" : item.shelf;
        offers.push_back({std::move(item), std::move(shelf), true});
    }
    return offers;
}

void ShopPage::shelves(PageSpace& page) {
    const std::vector<Offer> offered = offers();
    const auto on = [&](std::string_view shelf) {
        return std::ranges::count(offered, shelf, &Offer::shelf);
    };
    // These two run in parallel: tab i shows names[i] and chooses ids[i]. Empty shelves are left
    // out, so a tab's index is not an index into SHELVES.
    std::vector<std::string> names{"全部"}, ids{"all"};
    for (const Shelf& shelf : SHELVES) {
        if (on(shelf.id)) {
            names.emplace_back(shelf.name);
            ids.emplace_back(shelf.id);
        }
    }
    const bool hanging = chosen_list == HangingShelf::ID;
    // HangingShelf::ID is no shelf, so "window" stays marked while its places are open. With only
    // furniture and toys on offer, ids is all, furniture, toy: "toy" gives 2, while "plant" is not
    // found and gives 0, which is all.
    const auto at = std::ranges::find(ids, hanging ? "window" : chosen_list);
    const auto chosen = at == ids.end() ? 0 : at - ids.begin();
    balance(page);
    SlidingTabs& tabs = page.top.tabs(names, static_cast<int>(chosen));
    // ids is captured by copy, because the tabs call this long after shelves() has returned.
    const auto turn_to = [this, ids](int tab) { choose_list(ids[static_cast<std::size_t>(tab)]); };
    tabs.chosen.connect(turn_to);
    // A rebuilt page gets new tabs, so the place they were scrolled to is kept in tabs_at_ and
    // given back here, before the listener that overwrites it is connected.
    tabs.start_at(tabs_at_);
    tabs.scrolled.connect([this, &tabs] { tabs_at_ = tabs.position_now(); });
    for (std::size_t i = 0; i < ids.size(); ++i)
        page.keep("shelf_" + ids[i], tabs.tab(static_cast<int>(i)));
    if (hanging) {
        tabs.chosen_again.connect(turn_to);  // back from the seven places to the shelf
        return hangings_.build(page);
    }
    const float width = CanvasLayer::of(page.column)->room().x >= TABLET ? CARD_ON_TABLET : CARD;
    // Tests the index rather than chosen_list, so a remembered shelf that has since become empty
    // is shown as the full list too.
    if (chosen == 0)
        within_reach(page, offered, width);
    for (const Shelf& shelf : SHELVES) {
        const auto count = on(shelf.id);
        if (count == 0 || (chosen > 0 && chosen_list != shelf.id))
            continue;
        if (chosen == 0)
            page.section(shelf.name, std::to_string(count));
        TileGrid& tiles = page.tiles(page.column, width);
        for (const Offer& offer : offered)
            if (offer.shelf == shelf.id)
                shop_marks::put_on(card(page, tiles, offer), offer.item);
    }
}

std::string ShopPage::state_of(const Offer& offer) const {
    const CatalogItem& item = offer.item;
    if (offer.hangs) {
        const int have = shop_.hang_count(item.id);
        return have > 0 ? format("有 %d", have) : std::string();
    }
    const bool in_window = item.kind == Kind::WINDOW_FRAME || item.kind == Kind::CURTAIN;
    // Order matters: what is not owned has no state at all, and "put away" is what remains for
    // owned things that are neither in use at the window nor worn.
    return !shop_.owns(item.id)                    ? ""
           : in_window && shop_.displayed(item.id) ? "正在用"
           : shop_.worn(item.id)                   ? "戴着呢"
                                                   : "已收好";
}

// Who has little sees first what that is enough for, the best of it before all.
void ShopPage::within_reach(PageSpace& page, const std::vector<Offer>& offered, float width) {
    constexpr std::size_t MOST = 4, LITTLE = 4;  // a row; enough for less than one thing in so many
    std::vector<Offer> affordable;
    // Left out are hangings, which are counted rather than owned once, and what the player has
    // already.
    for (const Offer& offer : offered)
        if (!offer.hangs && !shop_.owns(offer.item.id) && offer.item.price <= peanuts())
            affordable.push_back(offer);
    // Of 40 offers, 10 affordable ones still get the row (10 * 4 is not above 40), 11 do not: then
    // the shelves themselves show enough.
    if (affordable.empty() || affordable.size() * LITTLE > offered.size())
        return;
    // Dearest first; the sort is stable, so equal prices keep the order of the offers. Only then
    // is the list cut to four.
    std::ranges::stable_sort(affordable, std::ranges::greater(),
                             [](const Offer& offer) { return offer.item.price; });
    affordable.resize(std::min(MOST, affordable.size()));
    page.section("现在就换得到", "");
    TileGrid& tiles = page.tiles(page.column, width);
    // The same item has a card on its shelf further down the page, so the prefix keeps the two
    // button ids apart.
    for (const Offer& offer : affordable)
        shop_marks::put_on(card(page, tiles, offer, "now_"), offer.item);
}

// Used by both views. The id given is only a prefix for the button; the action works with the
// item's own id, captured by value since the offer does not outlive the building of the page.
Button& ShopPage::card(PageSpace& page, TileGrid& tiles, const Offer& offer, std::string_view id) {
    const CatalogItem& item = offer.item;
    Button& button = page.tile(tiles,
                               {.id = std::string(id) + item.id,
                                .name = item.name,
                                .state = state_of(offer),
                                .price = item.price,
                                .too_dear = item.price > peanuts()},
                               [this, id = item.id, hangs = offer.hangs] {
                                   if (!hangs)
                                       return open_item(id);
                                   // A hanging has no sheet of its own here: its card leads to the
                                   // hanging places with this one begun. The list and the id are
                                   // set before the page turns, and the price button is looked up
                                   // after that; if there is none, nothing scrolls.
                                   chosen_list = HangingShelf::ID;
                                   hangings_.begin_with(id);
                                   ui_.turn_page(1);
                                   ui_.sheet().settle();
                                   if (const Button* price = ui_.buttons["buy_" + id].get())
                                       ui_.sheet().scroll->show(*price, Tokens::SPACE.lg);
                               });
    // The tile must have a child named "Picture", as the result is dereferenced at once.
    pictures_.keep(*button.find<PictureBox>("Picture"), item);
    return button;
}

// --- By kind ---

void ShopPage::kinds(PageSpace& page) {
    if (abilities_told_)
        tell_abilities(page);
    const auto at = std::ranges::find(KIND_TABS, chosen_list, &KindTab::id);
    const KindTab& chosen = at == std::end(KIND_TABS) ? KIND_TABS[0] : *at;
    auto& tabs = page.column.make<Row>("KindTabs");
    tabs.set_align(Align::CENTER);
    tabs.set_gap(KIND_GAP);
    for (const KindTab& kind : KIND_TABS) {
        // Compared by address, which works because chosen refers to an element of KIND_TABS
        // itself.
        const bool is_chosen = &kind == &chosen;
        auto& tab = tabs.make<Column>("Tab");
        Button& button =
            page.icon_button(tab, "category_" + std::string(kind.id), kind.icon,
                             Tokens::ICON.standard + 4, [this, id = kind.id] { choose_list(id); });
        button.set_min_size(KIND_TAB);
        button.set_icon_color(is_chosen ? Tokens::PANEL_INK : Tokens::PANEL_INK3);
        button.set_tooltip(kind.name);
        button.set_disabled(is_chosen);
        // Each tab gets its bar, a clear one if not chosen, so all of them take the same room and
        // nothing shifts when the choice moves.
        auto& bar = tab.make<ColorBox>("Bar", is_chosen ? Tokens::ACCENT : CLEAR);
        bar.set_min_size(KIND_BAR);
        bar.set_fit(Fit::CENTER, Fit::START);
    }
    balance(page);
    if (std::string_view(chosen.id) == HangingShelf::ID)
        return hangings_.build(page);
    TileGrid& tiles = page.tiles(page.column, CARD);
    for (const Offer& offer : offers()) {
        // Hangings have their own tab and are left out even under "all".
        if (offer.hangs || (&chosen != &KIND_TABS[0] && kind_of(offer.item) != chosen.id))
            continue;
        Button& button = card(page, tiles, offer);
        if (const char* icon = shop_marks::ability_icon(offer.item)) {
            auto& badge = button.make<PictureBox>("Badge", PageKit::icon(icon));
            badge.set_color(Tokens::PANEL_INK2);
            badge.set_size({BADGE, BADGE});
            // The place depends on the button's width, so it is set at each resize: at a width of
            // 76 the badge sits at x = 76 - 5 - 14 = 57.
            button.resized.connect(&badge, [&button, &badge] {
                badge.set_position({button.size().x - BADGE_EDGE - BADGE, BADGE_EDGE});
            });
        }
    }
}

void ShopPage::tell_abilities(PageSpace& page) {
    Column& rows = page.card("AbilityHelp");
    rows.set_gap(Tokens::SPACE.sm);
    for (const auto& [icon, words] :
         {std::pair{"heart_mark", "乌鸦会理它"}, {"activities", "会带来一起做的新事"}}) {
        auto& row = rows.make<Row>("Line");
        row.set_gap(Tokens::SPACE.sm);
        shop_marks::sign(row, PageKit::icon(icon));
        page.text(row, words, Tokens::TYPE.secondary, Tokens::PANEL_INK2);
    }
}
