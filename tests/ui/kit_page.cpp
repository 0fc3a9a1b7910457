/*
 * Fills one page with sample pieces in four titled sections: tiles, rows with a switch and a
 * slider, buttons, and drawings as they stand in the room. The sections come out from top to
 * bottom in the order of the calls. The pressable samples share one answer, a toast shown through
 * the page's WorldUi, so a press can be seen without touching any game data.
 */
#include "kit_page.h"

#include "features/ui/world_ui.h"
#include "ui/glass_clock.h"
#include "ui/room_button.h"

void KitPage::build(PageSpace& page) {
    Column& column = page.column;
    page.tabs({"全部", "家具", "装饰", "墙面", "窗", "植物", "玩具", "乌鸦的"});
    page.price(column, 64, Tokens::TYPE.secondary, Tokens::PANEL_INK);

    page.section("格子", "4");
    TileGrid& tiles = page.tiles(column);
    const auto drawn = [](const char* name) {
        return Graphic(Icon::load(std::string("ui/icons/drawn/") + name));
    };
    // Captures this page, not ui_ itself, so the page must still exist when a handler runs.
    const auto answer = [this] { ui_.toast("收好啦。"); };
    page.tile(tiles, {.id = "kit_cup", .name = "白瓷茶杯", .picture = drawn("cup"), .price = 36},
              answer);
    // Shows a state where its neighbours show a price.
    page.tile(tiles,
              {.id = "kit_tea", .name = "圆肚茶壶", .picture = drawn("tea"), .state = "已收好"},
              answer);
    page.tile(tiles, {.id = "kit_star", .name = "星星", .picture = drawn("hang_star"), .price = 12},
              answer);
    page.tile(tiles,
              {.id = "kit_curtain",
               .name = "窗帘",
               .picture = drawn("curtain"),
               .price = 88,
               .too_dear = true},
              answer);

    page.section("行");
    Column& list = page.list("KitList");
    page.row(list, "kit_row", "你教给它的词", answer, "4 个");
    // The press only asks; the toast waits for the question's own handler. answer is copied in,
    // since the local one is gone once build returns.
    page.row(list, "kit_ask", "让它忘掉一个词",
             [this, answer] { ui_.ask("让它忘掉“小苔”？以后还可以再教它。", answer); });
    page.choice(list, {"kit_choice", "铁盒", "收进小铁盒，成为一条记录。", true}, answer);
    page.choice(list, {"kit_warning", "手机相册", "没有权限：点这里去系统设置打开。", false, true},
                answer);
    page.toggle(column, "KitSwitch", "开启声音", true);
    page.slider(column, "KitSlider", "总音量", 0.7);

    page.section("按钮");
    auto& row = column.make<Row>("Buttons");
    row.set_gap(Tokens::SPACE.md);
    page.button(row, "kit_plain", "取消", answer);
    page.button(row, "kit_primary", "确认", answer, true);
    Column& card = page.card("KitCard");
    card.set_gap(14);
    auto& words = card.make<Column>("Words");
    words.set_gap(Tokens::SPACE.xs);
    page.heading(words, "意见反馈");
    page.text(words, "用着哪里不顺、遇到问题、有想法，都可以直接告诉我们。", Tokens::TYPE.secondary,
              Tokens::PANEL_INK2);
    page.paper_button(card, "kit_paper", "写给我们", answer);

    page.section("站在屋里的");
    auto& drawings = column.make<Row>("Drawings");
    drawings.set_align(Align::CENTER);
    drawings.set_gap(Tokens::SPACE.xxl);
    drawings.set_min_size({0, 68});
    for (const auto& [icon, caption] :
         {std::pair{"record", "记录"}, {"shop", "小店"}, {"timer", "专注"}}) {
        auto& button = drawings.make<RoomButton>(icon, icon, 34);
        button.set_min_size({44, 44});
        button.set_fit(Fit::START, Fit::START);
        button.set_caption(caption);
        // Compared as text, because icon and the literal are both plain char pointers and == on
        // those would compare addresses.
        button.set_glow(std::string_view(icon) == "timer");
        button.pressed.connect(answer);
    }
    auto& clock = column.make<GlassClock>("Clock", 96);
    clock.set_time("24:36");
    clock.set_fit(Fit::CENTER, Fit::START);
}
