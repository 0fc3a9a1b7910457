#include "features/shop/shop_page.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/game_session.h"
#include "features/gameplay/gameplay.h"
#include "features/shop/item_pictures.h"
#include "features/shop/item_stage.h"
#include "features/shop/shop_service.h"
#include "features/ui/help/help_cards.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/canvas/picture_box.h"
#include "ui/sliding_tabs.h"

using Kind = CatalogItem::Kind;

namespace {

struct Shelf {
    const char *id, *name;
};
constexpr Shelf SHELVES[]{
    {"furniture", "家具"}, {"decor", "装饰"}, {"wall", "墙面"},       {"window", "窗"},
    {"plant", "植物"},     {"toy", "玩具"},   {"crow", "乌鸦的饰品"}, {"ability", "特殊功能"},
};

struct Effect {
    const char *id, *mark, *words;
};
constexpr Effect EFFECTS[]{
    {"play", "touch", "可以拨着玩"},  {"photo", "touch", "可以放照片"},
    {"sound", "touch", "会发出声音"}, {"activity", "crow", "能和乌鸦一起玩"},
    {"talk", "crow", "乌鸦会聊起它"}, {"weather", "ability", "可以换天气"},
};
constexpr std::string_view MARKS[]{"touch", "crow", "ability"};

constexpr int ASKS_FROM = 50;  // peanuts
constexpr float CARD = 76, STAGE = 260, STAGE_LOW = 180, MARK = 14, MARK_EDGE = 6, METER = 3;
constexpr double SECOND_TAP_S = 0.6;      // meant for the button that was there before
constexpr double READY_FOR_HELP_S = 0.5;  // the sheet has risen
constexpr float COMES_S = 0.2f, HOP_S = 0.3f, HOP = 6;

std::string last_shelf = "all";  // the shop opens where it was left

std::string_view shelf_of(const CatalogItem& item) {
    if (item.shelf == "crow_wear")
        return "crow";
    if (item.shelf == "crow" && item.kind != Kind::WEAR)
        return "furniture";
    return std::ranges::count(SHELVES, item.shelf, &Shelf::id) ? std::string_view(item.shelf)
                                                               : "decor";
}

// The words of all effects that share a mark: "可以拨着玩，会发出声音。"
std::string effect_words(const CatalogItem& item, std::string_view mark) {
    std::vector<std::string> words;
    for (const Effect& effect : EFFECTS)
        if (effect.mark == mark && std::ranges::count(item.effects, effect.id))
            words.emplace_back(effect.words);
    return words.empty() ? "" : join(words, "，") + "。";
}

}  // namespace

ShopPage::ShopPage(Gameplay& gameplay, WorldUi& ui)
    : gameplay_(gameplay),
      ui_(ui),
      shop_(*gameplay.shop),
      pictures_([&]() -> ItemPictures& {
          auto* pictures = gameplay.find<ItemPictures>(ItemPictures::NODE);
          return pictures ? *pictures : gameplay.add(std::make_unique<ItemPictures>());
      }()),
      hangings_(gameplay, ui) {
    ui.after(READY_FOR_HELP_S, [&ui] {
        if (ui.page == "shop")
            ui.help_once("goods");
    });
}

Page::Look ShopPage::look() const {
    const CatalogItem* item = shop_.item(item_);
    return {.title = item ? item->name : "神秘铁盒小铺", .tall = true, .draggable = true};
}

void ShopPage::build(PageSpace& page) {
    if (const CatalogItem* item = shop_.item(item_))
        return one_item(page, *item);
    item_.clear();
    Button& help = page.add_help([] {});
    help.pressed.connect([this, &help] { ui_.open_help_bubble("shop", help); });
    pictures_.forgotten.connect(&help, [this] { ui_.refresh_page(); });
    shelves(page);
}

int ShopPage::peanuts() const {
    return static_cast<int>(gameplay_.session->view("wallet")["peanuts"].to_int());
}

void ShopPage::balance(PageKit& page, Node& parent) const {
    page.price(parent, peanuts(), Tokens::TYPE.secondary, Tokens::PANEL_INK2).set_name("Balance");
}

// --- Shelves ---

void ShopPage::shelves(PageSpace& page) {
    std::vector<const CatalogItem*> sold;
    for (const CatalogItem& item : shop_.catalog)
        if (shop_.on_sale(item))
            sold.push_back(&item);
    const auto on = [&](const char* shelf) {
        return std::ranges::count_if(sold, [&](auto* item) { return shelf_of(*item) == shelf; });
    };
    std::vector<std::string> names{"全部"}, ids{"all"};
    for (const Shelf& shelf : SHELVES) {
        if (on(shelf.id)) {
            names.emplace_back(shelf.name);
            ids.emplace_back(shelf.id);
        }
    }
    if (hangings_.offered()) {
        names.emplace_back(HangingShelf::NAME);
        ids.emplace_back(HangingShelf::ID);
    }
    const auto at = std::ranges::find(ids, last_shelf);
    const auto chosen = at == ids.end() ? 0 : at - ids.begin();
    page.tabs(names, static_cast<int>(chosen)).chosen.connect([this, ids](int index) {
        last_shelf = ids[static_cast<std::size_t>(index)];
        hangings_.forget();
        ui_.turn_page(0);
    });
    balance(page, page.column);
    if (chosen > 0 && last_shelf == HangingShelf::ID)
        return hangings_.build(page);
    for (const Shelf& shelf : SHELVES) {
        const auto count = on(shelf.id);
        if (count == 0 || (chosen > 0 && last_shelf != shelf.id))
            continue;
        if (chosen == 0)
            page.section(shelf.name, std::to_string(count));
        TileGrid& tiles = page.tiles(page.column, CARD);
        for (const CatalogItem* item : sold)
            if (shelf_of(*item) == shelf.id)
                card(page, tiles, *item);
    }
}

void ShopPage::card(PageSpace& page, TileGrid& tiles, const CatalogItem& item) {
    const bool owned = shop_.owns(item.id);
    const bool in_window = item.kind == Kind::WINDOW_FRAME || item.kind == Kind::CURTAIN;
    const char* state = !owned                                  ? ""
                        : in_window && shop_.displayed(item.id) ? "正在用"
                        : shop_.worn(item.id)                   ? "戴着呢"
                                                                : "已收好";
    Button& button = page.tile(tiles,
                               {.id = "item_" + item.id,
                                .name = item.name,
                                .picture = pictures_.picture(item),
                                .state = state,
                                .price = item.price,
                                .too_dear = item.price > peanuts()},
                               [this, id = item.id] { open_item(id); });
    auto& picture = *button.find<PictureBox>("Picture");
    if (!picture.graphic())
        pictures_.drawn.connect(
            &picture, [&picture, id = item.id](const std::string& drawn, const TextureRef& what) {
                if (drawn != id)
                    return;
                picture.set_graphic(what);
                picture.set_opacity(0.0f);
                picture.fade_to(1.0f, COMES_S);
            });
    float right = MARK_EDGE;
    for (auto mark = std::rbegin(MARKS); mark != std::rend(MARKS); ++mark) {
        if (effect_words(item, *mark).empty())
            continue;
        auto& sign = button.make<PictureBox>("Mark_" + std::string(*mark),
                                             PageKit::icon(HelpCard::icon_of(*mark)));
        sign.set_color(Tokens::PANEL_INK2);
        sign.set_size({MARK, MARK});
        button.resized.connect(&sign, [&button, &sign, right] {
            sign.set_position({button.size().x - right - MARK, MARK_EDGE});
        });
        right += MARK + 3;
    }
}

void ShopPage::open_item(const std::string& id) {
    shelves_at_ = ui_.sheet().scroll->position_now();
    item_ = id;
    just_bought_ = false;
    ui_.turn_page(1);
}

void ShopPage::back_to_shelves() {
    item_.clear();
    ui_.turn_page(-1);
    ui_.sheet().settle();
    ui_.sheet().scroll->apply(shelves_at_);
}

// --- One thing ---

void ShopPage::one_item(PageSpace& page, const CatalogItem& item) {
    page.add_back("shop_back", [this] { back_to_shelves(); });
    balance(page, page.column);
    const bool low = CanvasLayer::of(page.column)->room().y < Sheet::SHORT;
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
    stage.set_min_size({0, low ? STAGE_LOW : STAGE});
    if (std::exchange(just_bought_, false) && !calm)
        stage.tween()->run(HOP_S, Ease::linear, [&stage, home = stage.position()](float t) {
            stage.set_position(home - Vec2{0, HOP * std::sin(std::numbers::pi_v<float> * t)});
        });

    if (!low)
        return words(page, item);
    auto& side = room.make<Column>("Words");
    side.set_gap(Tokens::SPACE.md);
    side.set_stretch(1, 0);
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
    const std::string& hint = item.entry["ability_hint"].to_text();
    for (const std::string_view mark : MARKS) {
        std::string text = effect_words(item, mark);
        if (text.empty())
            continue;
        if (mark == "crow" && !hint.empty())
            text = hint;
        auto& row = page.column.make<Row>("Effect_" + std::string(mark));
        row.set_gap(Tokens::SPACE.sm);
        row.set_fit(Fit::CENTER, Fit::START);
        auto& sign = row.make<PictureBox>("Mark", PageKit::icon(HelpCard::icon_of(mark)));
        sign.set_color(Tokens::PANEL_INK2);
        sign.set_min_size({Tokens::ICON.small, Tokens::ICON.small});
        sign.set_fit(Fit::CENTER, Fit::CENTER);
        page.text(row, text, Tokens::TYPE.secondary, Tokens::PANEL_INK2);
    }
    shop_.owns(item.id) ? use(page, item) : sell(page, item);
}

// A second tap that comes too soon was meant for the price that stood here.
Button& ShopPage::action(PageKit& page, const std::string& id, const char* words,
                         PageKit::Action act, bool primary) {
    Button& button = page.button(page.column, id, words, std::move(act), primary);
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
    const auto act = [this](auto change) {
        return [this, change] { ui_.show_result(change(shop_)); };
    };
    if (window) {
        const std::string home = ShopService::home_frame();
        if (!in_use)
            action(page, "equip_frame_" + id, "换上",
                   act([id](ShopService& shop) { return shop.set_window_frame(id); }));
        else if ((item.frame.empty() ? id : item.frame) != home)
            action(page, "restore_frame_" + id, "换回原来的窗框",
                   act([home](ShopService& shop) { return shop.set_window_frame(home); }), false);
    } else if (curtain) {
        if (in_use)
            action(page, "restore_curtain_" + id, "换回原来的窗帘",
                   act([](ShopService& shop) { return shop.set_curtain("default"); }), false);
        else
            action(page, "hang_curtain_" + id, "挂上",
                   act([id](ShopService& shop) { return shop.set_curtain(id); }));
    } else if (item.kind == Kind::WEAR) {
        const bool worn = shop_.worn(id);
        action(page, (worn ? "unwear_" : "wear_") + id, worn ? "取下来" : "给小鸦戴上",
               act([id, worn](ShopService& shop) { return shop.set_worn(id, !worn); }), !worn);
    } else if (item.kind == Kind::WEATHER_DOLL) {
        page.text(page.column, "它已经挂在窗边了。", Tokens::TYPE.secondary, Tokens::PANEL_INK2)
            .set_align(Align::CENTER);
    } else {
        if (shop_.take_out)
            action(page, "place_" + id, in_use ? "换个位置" : "摆出来", [this, id] {
                ui_.close_panel();
                shop_.take_out(id);
            });
        if (in_use && shop_.put_away)
            action(page, "store_" + id, "收回",
                   act([id](ShopService& shop) { return shop.put_away(id); }), false);
    }
}

void ShopPage::sell(PageKit& page, const CatalogItem& item) {
    const int need = item.price - peanuts();
    if (need > 0)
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
    button.set_disabled(need > 0);
    const Color ink = need > 0 ? Tokens::PANEL_INK3 : Tokens::PANEL_INK;
    auto& inside = button.make<Row>("PriceInside");
    inside.set_pointer_mode(PointerMode::IGNORE);
    inside.set_align(Align::CENTER);
    inside.set_gap(5);
    inside.fill_parent();
    Label& words =
        page.text(inside, need > 0 ? format("还差 %d", need) : std::to_string(item.price),
                  Tokens::TYPE.body, ink);
    words.set_wrap(false);
    words.set_font(Tokens::bold_font());
    words.set_fit(Fit::START, Fit::CENTER);
    auto& peanut = inside.make<PictureBox>("Peanut", PageKit::icon("peanut"));
    peanut.set_color(Tokens::PEANUT);
    peanut.set_min_size({Tokens::ICON.small, Tokens::ICON.small});
    peanut.set_fit(Fit::START, Fit::CENTER);
    if (need > 0) {
        Label& hint = page.text(page.column, "每天来看看它、陪它，花生会慢慢攒起来。",
                                Tokens::TYPE.caption, Tokens::PANEL_INK3);
        hint.set_name("ShortHint");
        hint.set_align(Align::CENTER);
    }
}

// How far the player has come.
void ShopPage::short_of(PageKit& page, const CatalogItem& item) {
    const int have = peanuts();
    auto& meter = page.column.make<Control>("ShortMeter");
    meter.set_min_size({0, METER});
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

void ShopPage::buy(const std::string& id) {
    const ShopResult result = shop_.purchase(id);
    just_bought_ = result.ok;
    ui_.show_result(result);
}
