/*
 * Builds the part of the shop where decorations are bought and hung by the window. Either a thing
 * or a place is in hand, not both: picking a thing lights the places that fit, and tapping one
 * hangs it, while tapping a filled place with nothing in hand offers to take its thing down. Each
 * successful step changes this choice or the shop's state and then refreshes the page, which is
 * built from both. Without a HangingDecor in the world nothing is built or offered.
 */
#include "features/shop/hanging_shelf.h"

#include <algorithm>

#include "core/game_session.h"
#include "features/household/household.h"
#include "features/shop/shop_marks.h"
#include "features/shop/shop_service.h"
#include "features/ui/world_ui.h"
#include "features/window/hanging_decor.h"
#include "platform/base/text.h"

namespace {

// As they are seen: a nail in the wall, the rod, the other nail.
struct Part {
    const char* name;
    std::vector<std::string> places;
};
// The ids must be those of HangingDecor's slots; a slot that is not listed here gets no button.
const Part PARTS[]{{"墙", {"wall_l"}},
                   {"窗帘杆", {"rod_l1", "rod_l2", "rod_center", "rod_r1", "rod_r2"}},
                   {"墙", {"wall_r"}}};
constexpr float PLACE = 40, PLACE_LOW = 34, GAP = 6, PART_GAP = 14, EDGES = 40, ICON = 26,
                ROUND = 10, LIT = 2, UNFIT = 0.4f;

// Any item without a picture of its own here gets the star.
Graphic drawing_of(std::string_view item) {
    return PageKit::icon(item == "hang_star_garland" ? "drawn/hang_garland"
                         : item == "hang_wind_chime" ? "drawn/hang_chime"
                                                     : "drawn/hang_star");
}

}  // namespace

// The shop is dereferenced at once, so the household must have it before this is made.
HangingShelf::HangingShelf(Household& gameplay, WorldUi& ui)
    : gameplay_(gameplay), ui_(ui), shop_(*gameplay.shop) {}

// Null when the world has none. build() and offers() ask first; the methods that build() calls
// rely on that.
HangingDecor* HangingShelf::decor() const {
    return gameplay_.world->find<HangingDecor>("HangingDecor");
}

// Owned less hung: with three owned and two in places, one is spare.
int HangingShelf::spare(std::string_view item) const {
    const auto hang = std::ranges::count_if(
        HangingDecor::slots(), [&](const auto& slot) { return decor()->hung(slot.id) == item; });
    return shop_.hang_count(std::string(item)) - static_cast<int>(hang);
}

// The shelf's things as catalog items, with price, shelf and effects taken from the economy table
// like the rest.
std::vector<CatalogItem> HangingShelf::offers() const {
    std::vector<CatalogItem> offers;
    if (!decor())
        return offers;
    for (const HangingDecor::Item& item : HangingDecor::items()) {
        CatalogItem& offer = offers.emplace_back();
        offer.id = item.id;
        offer.name = item.name;
        offer.price = item.price;
        offer.scene = item.model;
        apply_economy(offer);
    }
    return offers;
}

// Puts a thing in hand before the page is built, and drops the place so that the two are not held
// together.
void HangingShelf::begin_with(std::string_view item) {
    item_ = item;
    place_.clear();
}

void HangingShelf::build(PageSpace& page) {
    if (!decor())
        return;
    places(page);
    things(page);
    if (!item_.empty())
        picked(page);
}

void HangingShelf::places(PageSpace& page) {
    page.section("窗边");
    auto& wall = page.column.make<WrapRow>("HangPlaces");
    wall.set_gaps({PART_GAP, GAP});
    wall.set_align(Align::CENTER);
    for (const Part& part : PARTS) {
        auto& group = wall.make<Column>("Part");
        group.set_gap(Tokens::SPACE.xs);
        auto& row = group.make<Row>("Places");
        row.set_gap(GAP);
        for (const std::string& id : part.places)
            place(page, row, id);
        page.text(group, part.name, Tokens::TYPE.small, Tokens::PANEL_INK3)
            .set_align(Align::CENTER);
    }
    // Shown only for a chosen place that still has something on it.
    if (!place_.empty() && !decor()->hung(place_).empty())
        page.button(page.column, "hang_take_down", "取下", [this] {
            // Reads the place and empties the choice in one step, so the refreshed page has none.
            // The empty item takes down what hangs there.
            shop_.hang_decor(std::exchange(place_, {}), "");
            ui_.refresh_page();
        });
}

void HangingShelf::place(PageSpace& page, Row& row, const std::string& id) {
    const std::string hung = decor()->hung(id), button_id = "hang_spot_" + id;
    auto& button =
        hung.empty() ? row.make<Button>(button_id) : row.make<Button>(button_id, drawing_of(hung));
    // Wall, rod and wall stand in one row on the narrowest phone, and on one that lies.
    const Vec2 view = CanvasLayer::of(page.column)->room();
    // Takes off the edges, the four gaps between the five places on the rod and the two between
    // the parts. A room 360 wide leaves 360 - 40 - 24 - 28 = 268, which for seven slots is about
    // 38 each, below the usual 40.
    const float wide = view.x - EDGES - 4 * GAP - 2 * PART_GAP;
    const float side = std::min(view.y < Sheet::SHORT ? PLACE_LOW : PLACE,
                                wide / static_cast<float>(HangingDecor::slots().size()));
    button.set_min_size({side, side});
    button.set_icon_size(ICON);
    if (const HangingDecor::Item* item = HangingDecor::item(hung))
        button.set_tooltip(item->name);
    button.set_icon_color(Tokens::PANEL_INK);
    const bool fits = !item_.empty() && HangingDecor::fits(id, item_);
    StyleBox ground;
    ground.fill = Tokens::PANEL_TILE;
    ground.set_radius(ROUND);
    // The same border marks the places open to the thing in hand and, with no thing, the chosen
    // place.
    if (fits || id == place_)
        ground.set_border(LIT, Tokens::ACCENT);
    button.set_style(ground);
    ground.fill = Tokens::PANEL_TILE_ON;
    button.set_style(ControlState::PRESSED, ground);
    // Dimmed but not disabled, so a tap still reaches tap() and gets its wobble.
    if (!item_.empty() && !fits)
        button.set_opacity(UNFIT);
    button.pressed.connect([this, id] { tap(id); });
    page.keep(button_id, button);
}

void HangingShelf::things(PageSpace& page) {
    page.section("挂饰");
    const auto peanuts = gameplay_.session->view("wallet")["peanuts"].to_int();
    TileGrid& tiles = page.tiles(page.column);
    for (const HangingDecor::Item& item : HangingDecor::items()) {
        const std::string id(item.id);
        const int have = shop_.hang_count(id);
        // What hangs is shown as owned less spare: three owned with one spare read "有 3 · 挂着 2". A
        // thing not owned shows no count.
        page.tile(
            tiles,
            {.id = "hang_item_" + id,
             .name = item.name,
             .picture = drawing_of(id),
             .state = have > 0 ? format("有 %d · 挂着 %d", have, have - spare(id)) : std::string(),
             .price = shop_.hang_price(id),
             .too_dear = shop_.hang_price(id) > peanuts,
             .chosen = id == item_},
            [this, id] { pick(id); });
    }
}

// Needs a thing in hand that HangingDecor knows, as the lookup is dereferenced unchecked.
void HangingShelf::picked(PageSpace& page) {
    const HangingDecor::Item& item = *HangingDecor::item(item_);
    const int have = shop_.hang_count(item_), free = spare(item_);
    // The number of places that would take this thing, and so the most that are worth owning.
    const auto most = std::ranges::count_if(HangingDecor::slots(), [this](const auto& slot) {
        return HangingDecor::fits(slot.id, item_);
    });
    // Beside each other, so that the price is in sight below the places.
    auto& row = page.column.make<Row>("Picked");
    row.set_gap(Tokens::SPACE.lg);
    auto& words = row.make<Column>("Words");
    words.set_stretch(1, 0);
    words.set_fit(Fit::FILL, Fit::CENTER);
    page.heading(words, item.name);
    // The order of the cases matters. If five places fit, five owned and none spare says that all
    // are up; two owned and none spare suggests taking one down or getting another; none owned
    // comes last.
    page.text(words,
              free > 0       ? "点亮着的位置挂上"
              : have >= most ? "都挂上了，窗边也没有空位了"
              : have > 0     ? "都挂上了：先取下一个，或者再换一个"
                             : "还没有这件",
              Tokens::TYPE.secondary, Tokens::PANEL_INK2);
    // No more are sold while one is spare or there are enough for all the places that fit.
    if (free > 0 || have >= most)
        return;
    // At price 0 the button says "再拿一个"; otherwise its label stays empty and the peanut price is
    // drawn on it.
    const int price = shop_.hang_price(item_);
    Button& more = page.button(
        row, "buy_" + item_, price > 0 ? "" : "再拿一个",
        [this, id = item_] {
            const ShopResult result = shop_.hang_buy(id);
            // The result is shown whether or not the purchase went through; the scroll back to the
            // top is for success only.
            ui_.show_result(result);
            if (result.ok)  // to where it may hang
                ui_.sheet().scroll->apply(0.0f);
        },
        true);
    more.set_disabled(gameplay_.session->view("wallet")["peanuts"].to_int() < price);
    if (price > 0)
        shop_marks::peanut_on(page, more, std::to_string(price));
}

// A second tap on the same thing puts it back.
void HangingShelf::pick(const std::string& item) {
    item_ = item_ == item ? "" : item;
    place_.clear();
    ui_.refresh_page();
}

void HangingShelf::tap(const std::string& place) {
    const std::string hung = decor()->hung(place);
    if (item_.empty()) {
        // With nothing in hand only a filled place can be chosen, and a second tap on it lets it
        // go.
        place_ = hung.empty() || place_ == place ? "" : place;
    } else if (!HangingDecor::fits(place, item_) || (spare(item_) <= 0 && hung != item_) ||
               !shop_.hang_decor(place, item_)) {
        // Returns without a refresh, so the thing stays in hand for another place. A place where
        // the same thing hangs already needs no spare one. The shop is asked last, only once the
        // place fits and the count allows it.
        ui_.wobble("hang_spot_" + place);
        return;
    } else {
        // One tap hangs one piece; for the next the thing must be picked again.
        item_.clear();
    }
    ui_.refresh_page();
}
