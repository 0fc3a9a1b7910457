/*
 * Shows the shop as a page that is either all its shelves or one thing, depending on whether
 * `item_` names something the shop knows. Opening a thing, going back and buying change the state
 * first and then have the page built or turned, so `build` always starts from the fields. A thing
 * not yet owned gets a price button, an owned one the buttons for its kind, and those run a change
 * on the shop service and show its result. The scroll position is kept apart from the single page,
 * so that the shelves come back where they were left.
 */
#include "features/shop/shop_page.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/game_session.h"
#include "features/crow_wear/wearables.h"
#include "features/household/household.h"
#include "features/shop/item_pictures.h"
#include "features/shop/item_stage.h"
#include "features/shop/shop_marks.h"
#include "features/shop/shop_service.h"
#include "features/ui/help/help_cards.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"

using Kind = CatalogItem::Kind;

namespace {

constexpr int ASKS_FROM = 50;  // peanuts
constexpr float STAGE = 260, STAGE_LEAST = 100, STAGE_LOW = 180, METER = 3;
constexpr float HEAD_WITH_BALANCE = 330;  // a view's width; below, large text needs it all
constexpr float BALANCE = 40;             // then it stands below
constexpr double SECOND_TAP_S = 0.6;      // meant for the button that was there before
constexpr double READY_FOR_HELP_S = 0.5;  // the sheet has risen
constexpr float HOP_S = 0.3f, HOP = 6;

}  // namespace

ShopPage::ShopPage(Household& gameplay, WorldUi& ui)
    : gameplay_(gameplay),
      ui_(ui),
      shop_(*gameplay.shop),
      pictures_([&]() -> ItemPictures& {
          // The pictures live among the household's modules, not in the page, so they are still
          // there when the shop is opened again.
          auto* pictures = gameplay.modules->find<ItemPictures>(ItemPictures::NODE);
          return pictures ? *pictures : gameplay.modules->add(std::make_unique<ItemPictures>());
      }()),
      hangings_(gameplay, ui) {
    Wearables::read_ahead();
    open_on_a_shelf();
    // Captures the interface alone, because this page may be gone by the time it runs;
    // `shelves_at_` is static and needs no page.
    ui.defer([&ui] {
        if (ui.page != "shop")
            return;
        // Settled first, so that the scroll limit belongs to the finished layout. A remembered 900
        // with a limit of 640 ends at 640.
        ui.sheet().settle();
        ui.sheet().scroll->apply(std::min(shelves_at_, ui.sheet().scroll->limit()));
    });
    ui.after(READY_FOR_HELP_S, [&ui] {
        if (ui.page == "shop")
            ui.help_once("goods");
    });
}

void ShopPage::closed() {
    // With a thing open the scroll position is that of its own page; the one of the shelves was
    // stored by `open_item`.
    if (detail().empty())
        shelves_at_ = ui_.sheet().scroll->position_now();
    Wearables::put_away();
}

Page::Look ShopPage::look() const {
    const CatalogItem* item = shop_.item(item_);
    return {.title = item ? item->name : "神秘铁盒小铺", .tall = true, .wide = !item};
}

void ShopPage::build(PageSpace& page) {
    if (const CatalogItem* item = shop_.item(item_))
        return one_item(page, *item);
    // An id the shop does not know is dropped here, and the shelves are shown instead.
    item_.clear();
    const bool by_shelf = SHELVES_ON.get();
    Button& help = page.add_help([] {});
    // With shelves the button explains in a bubble; in the older form it turns the told abilities
    // on and off, which takes a new build.
    help.pressed.connect([this, &help, by_shelf] {
        if (by_shelf)
            return ui_.open_help_bubble("shop", help);
        abilities_told_ = !abilities_told_;
        ui_.refresh_page();
    });
    // The signal belongs to `pictures_`, which outlives this build, so the other end of the
    // connection is the help button, a part of this build. The new cards start without a picture
    // and ask again.
    pictures_.forgotten.connect(&help, [this] { ui_.refresh_page(); });
    by_shelf ? shelves(page) : kinds(page);
}

int ShopPage::peanuts() const {
    return static_cast<int>(gameplay_.session->view("wallet")["peanuts"].to_int());
}

void ShopPage::balance(PageSpace& page) const {
    // At a width of 320 the balance goes below the header, and `one_item` then takes that line off
    // the stage's height.
    const bool fits = CanvasLayer::of(page.column)->room().x >= HEAD_WITH_BALANCE;
    Node& parent = fits ? static_cast<Node&>(page.header) : page.top.column;
    Row& shown = page.price(parent, peanuts(), Tokens::TYPE.secondary, Tokens::PANEL_INK2);
    shown.set_name("Balance");
    shown.set_fit(Fit::START, Fit::CENTER);
}

void ShopPage::open_item(const std::string& id) {
    // Read before the page turns, while the scroll still belongs to the shelves.
    shelves_at_ = ui_.sheet().scroll->position_now();
    item_ = id;
    // Otherwise the hop for an earlier purchase could greet a different thing.
    just_bought_ = false;
    ui_.turn_page(1);
}

void ShopPage::back_to_shelves() {
    // Cleared before turning, since `build` chooses between thing and shelves by it. The position
    // is applied last, when the shelves are laid out again.
    item_.clear();
    ui_.turn_page(-1);
    ui_.sheet().settle();
    ui_.sheet().scroll->apply(shelves_at_);
}

// --- One thing ---

void ShopPage::one_item(PageSpace& page, const CatalogItem& item) {
    page.add_back("shop_back", [this] { back_to_shelves(); }).set_tooltip("全部商品");
    balance(page);
    const auto [width, height] = CanvasLayer::of(page.column)->room();
    // A low, wide view puts the stage beside the words; otherwise they stand below one another.
    const bool low = height < Sheet::SHORT && width > height;
    LineBox& room = low ? static_cast<LineBox&>(page.column.make<Row>("Sides")) : page.column;
    if (low)
        room.set_gap(Tokens::SPACE.lg);

    auto& ground = room.make<Panel>("Stage");
    ground.set_style(Tokens::card(ground, Tokens::PANEL_TILE, Tokens::RADIUS.sm, 8));
    ground.set_pointer_mode(PointerMode::PASS);
    ground.set_stretch(1, 0);
    ground.on_draw = [&ground](Canvas& canvas) {
        const Vec2 half = ground.size() / 2;
        canvas.glow(half, half * Vec2{0.7f, 0.9f},
                    {{0.0f, Tokens::GLOW.with_alpha(0.2f)}, {1.0f, Tokens::GLOW.with_alpha(0)}});
    };
    const bool calm = gameplay_.reduce_motion();
    auto& stage = ground.add(
        std::make_unique<ItemStage>(item, calm ? ItemStage::Show::STILL : ItemStage::Show::LIVE));
    // A small phone shows the price below it, too.
    const float others = 361.0f + (width < HEAD_WITH_BALANCE ? BALANCE : 0.0f);
    // The stage gets what the rest leaves of 82% of the height. At 360 by 800 that is 656 - 361 =
    // 295, cut to 260; at 320 by 667 it is about 547 - 401 = 146; at 320 by 560 only 58 would be
    // left, so the least, 100, holds.
    const float beside_words = std::clamp(0.82f * height - others, STAGE_LEAST, STAGE);
    stage.set_min_size({0, low ? STAGE_LOW : beside_words});
    // The exchange stands first so that the mark is used up even with reduced motion, and a later
    // build does not hop. The sine is zero at both ends and lifts the stage 6 points halfway.
    if (std::exchange(just_bought_, false) && !calm)
        stage.tween()->run(HOP_S, Ease::linear, [&stage, home = stage.position()](float t) {
            stage.set_position(home - Vec2{0, HOP * std::sin(std::numbers::pi_v<float> * t)});
        });

    if (!low)
        return words(page, item);
    auto& side = room.make<Column>("Words");
    side.set_gap(Tokens::SPACE.md);
    side.set_stretch(1, 0);
    // This kit lives only until the method returns: handlers made in `words` and below it must not
    // keep a reference to it.
    PageKit beside(side, ui_.buttons);
    words(beside, item);
}

void ShopPage::words(PageKit& page, const CatalogItem& item) {
    const auto line = [&](std::string_view text, float size, Color color) -> Label& {
        Label& label = page.text(page.column, text, size, color);
        label.set_align(Align::CENTER);
        return label;
    };
    if (item.kind == Kind::WINDOW_FRAME || item.kind == Kind::CURTAIN)
        line(item.kind == Kind::CURTAIN ? "窗帘" : "窗框", Tokens::TYPE.caption,
             Tokens::PANEL_INK2);
    line("“" + item.description + "”", Tokens::TYPE.body, Tokens::PANEL_INK);
    effects(page, item);
    // After a purchase the next build comes out on the other side of this choice, with buttons for
    // using the thing where the price was.
    shop_.owns(item.id) ? use(page, item) : sell(page, item);
}

// What it does beside being there.
void ShopPage::effects(PageKit& page, const CatalogItem& item) {
    const bool by_shelf = SHELVES_ON.get();
    const std::string& hint = item.entry["ability_hint"].to_text();
    const auto line = [&](const std::string& name, const std::string& text) -> Row& {
        auto& row = page.column.make<Row>(name);
        row.set_gap(Tokens::SPACE.sm);
        row.set_fit(Fit::CENTER, Fit::START);
        page.text(row, text, Tokens::TYPE.secondary, Tokens::PANEL_INK2);
        return row;
    };
    bool told = false;
    for (const std::string_view mark : shop_marks::MARKS) {
        const std::string text = shop_marks::words(item, mark);
        if (text.empty() || !by_shelf)
            continue;
        // For the crow's mark the item's own hint, if it has one, replaces the general words.
        Row& row =
            line("Effect_" + std::string(mark), mark == "crow" && !hint.empty() ? hint : text);
        // `shop_marks::sign` adds at the end, after the text, so the sign is moved to the front.
        row.move_child(shop_marks::sign(row, PageKit::icon(HelpCard::icon_of(mark))), 0);
        told = true;
    }
    // The hint stands alone when no mark has been told, as in the older shop, where the loop above
    // adds nothing.
    if (told || hint.empty())
        return;
    Row& row = line("AbilityHint", hint);
    if (const char* badge = shop_marks::ability_icon(item); badge && !by_shelf)
        row.move_child(shop_marks::sign(row, PageKit::icon(badge)), 0);
}

// A second tap that comes too soon was meant for the price that stood here.
Button& ShopPage::action(PageKit& page, const std::string& id, const char* words,
                         PageKit::Action act, bool primary) {
    Button& button = page.button(page.column, id, words, std::move(act), primary);
    // The button is visible at once but takes taps only after the wait, which starts over with
    // each build.
    button.set_pointer_mode(PointerMode::IGNORE);
    button.after(SECOND_TAP_S, [&button] { button.set_pointer_mode(PointerMode::STOP); });
    return button;
}

void ShopPage::use(PageKit& page, const CatalogItem& item) {
    const std::string& id = item.id;
    const bool in_use = shop_.displayed(id);
    const bool window = item.kind == Kind::WINDOW_FRAME, curtain = item.kind == Kind::CURTAIN;
    page.text(page.column, (window || curtain) && in_use ? "正在用" : "已收好",
              Tokens::TYPE.secondary, Tokens::ACCENT)
        .set_align(Align::CENTER);
    // Wraps a change to the shop into a button's action that shows its result. The change is
    // copied into the action, as it runs long after this method has returned.
    const auto act = [this](auto change) {
        return [this, change] { ui_.show_result(change(shop_)); };
    };
    if (window) {
        const std::string home = ShopService::default_frame();
        if (!in_use)
            action(page, "equip_frame_" + id, "换上",
                   [this, &item] { hang(item, shop_.set_window_frame(item.id)); });
        else if ((item.frame.empty() ? id : item.frame) != home)
            action(page, "restore_frame_" + id, "换回原来的窗框",
                   act([home](ShopService& shop) { return shop.set_window_frame(home); }), false);
    } else if (curtain) {
        if (in_use)
            action(page, "restore_curtain_" + id, "换回原来的窗帘",
                   act([](ShopService& shop) { return shop.set_curtain("default"); }), false);
        else
            action(page, "hang_curtain_" + id, "挂上",
                   [this, &item] { hang(item, shop_.set_curtain(item.id)); });
    } else if (item.kind == Kind::WEAR) {
        // Wearables go by `worn`, not by `in_use`.
        if (shop_.worn(id))
            action(page, "unwear_" + id, "取下来",
                   act([id](ShopService& shop) { return shop.set_worn(id, false); }), false);
        else
            action(page, "wear_" + id, "给小鸦戴上", [this, id] { dress(id); });
    } else if (item.kind == Kind::WEATHER_DOLL) {
        page.text(page.column, "它已经挂在窗边了。", Tokens::TYPE.secondary, Tokens::PANEL_INK2)
            .set_align(Align::CENTER);
    } else {
        // Both functions may be unset, and then their buttons are left out. A fixed thing that is
        // in use cannot be moved, but it can still be put away.
        if (shop_.take_out && !(item.fixed && in_use))
            action(page, "place_" + id, in_use ? "换个位置" : "摆出来",
                   [this, id] { shop_.take_out(id); });
        if (in_use && shop_.put_away)
            action(page, "store_" + id, "收回",
                   act([id](ShopService& shop) { return shop.put_away(id); }), false);
    }
}

void ShopPage::sell(PageKit& page, const CatalogItem& item) {
    // Zero or less means the player can pay. With a price of 60 and 45 peanuts 15 are missing: the
    // meter appears, and with shelves the disabled button says "还差 15".
    const int need = item.price - peanuts();
    if (need > 0 && SHELVES_ON.get())
        short_of(page, item);
    Button& button = page.button(
        page.column, "buy_" + item.id, "",
        [this, id = item.id, price = item.price, name = item.name] {
            if (price >= ASKS_FROM)
                ui_.ask(format("用 %d 颗花生兑换「%s」？", price, name.c_str()),
                        [this, id] { buy(id); });
            else
                buy(id);
        },
        true);
    // Has to come before `peanut_on`, which picks the colour of the price by it.
    button.set_disabled(need > 0);
    const bool by_shelf = SHELVES_ON.get();
    shop_marks::peanut_on(
        page, button, need > 0 && by_shelf ? format("还差 %d", need) : std::to_string(item.price));
    if (need > 0) {
        Label& hint = by_shelf
                          ? page.text(page.column, "每天来看看它、陪它，花生会慢慢攒起来。",
                                      Tokens::TYPE.caption, Tokens::PANEL_INK3)
                          : page.text(page.column, format("还差 %d 颗花生，下次采收就够啦。", need),
                                      Tokens::TYPE.secondary, Tokens::PANEL_INK2);
        hint.set_name("ShortHint");
        hint.set_align(Align::CENTER);
    }
}

// How far the player has come.
void ShopPage::short_of(PageKit& page, const CatalogItem& item) {
    const int have = peanuts();
    auto& meter = page.column.make<Control>("ShortMeter");
    meter.set_min_size({0, METER});
    // The share is fixed when the page is built: 45 of 60 fills three quarters. The divisor is at
    // least 1, so a price of zero cannot divide by zero.
    meter.on_draw = [&meter, share = std::clamp(static_cast<float>(have) /
                                                    static_cast<float>(std::max(1, item.price)),
                                                0.0f, 1.0f)](Canvas& canvas) {
        const Vec2 size = meter.size();
        canvas.round_rect({{}, size}, METER / 2, Tokens::PANEL_LINE);
        if (share > 0.0f)
            canvas.round_rect({{}, {size.x * share, size.y}}, METER / 2, Tokens::ACCENT);
    };
    page.text(page.column, format("%d / %d", have, item.price), Tokens::TYPE.small,
              Tokens::PANEL_INK3)
        .set_name("ShortNumbers");
}

// The player wants to see it on the crow.
void ShopPage::dress(const std::string& id) {
    const ShopResult result = shop_.set_worn(id, true);
    // Closing the panel clears the view to the crow; a failure leaves it open and tells why.
    if (result.ok)
        ui_.close_panel();
    else
        ui_.show_result(result);
}

void ShopPage::hang(const CatalogItem& item, const ShopResult& result) {
    // The change has already been made when this is called. Only a success with a way to show it
    // leads to the thing itself; everything else goes through the usual result.
    if (result.ok && shop_.show)
        shop_.show(item);
    else
        ui_.show_result(result);
}

void ShopPage::buy(const std::string& id) {
    const ShopResult result = shop_.purchase(id);
    // Set before the result is shown, so that a build which follows finds it; a failed purchase
    // leaves no hop behind.
    just_bought_ = result.ok;
    ui_.show_result(result);
}
