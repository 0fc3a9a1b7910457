/*
 * Adds three pages to the developer tools: the shop's layout, a trial as a new player, and the
 * shop's real rules. The last one carries a report that compares what is in use now with what has
 * been bought or is owned from the start. `unlock_only` gathers those things, and `report_text`
 * joins them with what the show room has moved. `bind` has to come first, since the pages and the
 * report reach the game through `gameplay_`.
 */
#include "features/shop/rules_dev.h"

#include <algorithm>

#include "core/trial_profile.h"
#include "features/household/household.h"
#include "features/shop/shop_page.h"
#include "features/shop/shop_service.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/canvas/label.h"
#include "ui/dev_tools.h"

using Kind = CatalogItem::Kind;

void RulesDev::bind(Household& gameplay) {
    // Kept as a plain pointer and read again whenever a page is built or a toggle is tapped, so
    // the household has to outlive this node.
    gameplay_ = &gameplay;
    DevTools::register_page(this, "商店", [this](Column& page) { build_shop_page(page); }, 170);
    DevTools::register_page(this, "新用户", [this](Column& page) { build_trial_page(page); }, 187);
    DevTools::register_page(this, "正式规则", [this](Column& page) { build_page(page); }, 188);
}

void RulesDev::build_shop_page(Column& page) {
    auto& shelves = page.make<Toggle>("Shelves", "商店按类别（关掉回到原来的图标分类）");
    // Set before the handler is connected, so that filling in the present state cannot set off a
    // refresh.
    shelves.set_on(ShopPage::SHELVES_ON.get());
    shelves.toggled.connect(this, [this](bool on) {
        ShopPage::use_shelves(on);
        // An open shop is built anew at once; otherwise the choice shows the next time it opens.
        if (gameplay_->ui->page == "shop")
            gameplay_->ui->refresh_page();
    });
}

std::string RulesDev::trial_text() {
    return Trial::active() ? "现在打开的是：新用户临时存档。真实存档没有打开，也不会被改。重开 App "
                             "接着这份存档；点“回到我的存档”换回。"
                           : "现在打开的是：你的存档。“以新用户打开”换成一份单独的临时存档，从开盒"
                             "起名开始，房间是"
                             "新用户的默认房间；不记使用情况，照片不存进相册。";
}

void RulesDev::build_trial_page(Column& page) {
    page.make<Label>("Now", trial_text()).set_wrap(true);
    // The same button starts a trial and starts it over; only its words differ, chosen when the
    // page is built.
    auto& enter = page.make<Button>(
        "TrialEnter", Trial::active() ? "以新用户重新开始（清掉这份临时的）" : "以新用户打开");
    enter.pressed.connect([this] {
        DevTools::close_panel();
        Trial::enter(tree());
    });
    auto& leave = page.make<Button>("TrialLeave", "回到我的存档");
    leave.set_disabled(!Trial::active());
    leave.pressed.connect([this] {
        DevTools::close_panel();
        Trial::leave(tree());
    });
}

void RulesDev::build_page(Column& page) {
    auto& all = page.make<Toggle>("UnlockAll", "全部解锁（开发用）");
    DevTools::follow(all, ShopService::UNLOCK_ALL);
    page.make<Label>("Note",
                     "关掉就是用户看到的样子：没买的东西收起来，没有样板间。重开 App "
                     "生效，存档里的摆放不变。")
        .set_wrap(true);
    // The report is worked out once, while the page is built, and does not follow later changes in
    // the room.
    page.make<Label>("Report", report_text()).set_wrap(true);
}

std::vector<RulesDev::Missing> RulesDev::unlock_only() const {
    const ShopService& shop = *gameplay_->shop;
    const std::vector<std::string> everybodys = economy_list("default_owned", "ids");
    const auto stands = [this](const std::string& id) {
        // Being in the tree is not enough: a thing that is hidden, or stands below something
        // hidden, does not count.
        const Node* thing = gameplay_->world->find_below(id);
        return thing && thing->visible_in_tree();
    };
    // Answers how an item is in use, or null if it is not. The words are literals, so `Missing`
    // may keep the bare pointer.
    const auto use_of = [&](const CatalogItem& item) -> const char* {
        switch (item.kind) {
            case Kind::WEAR:
                return shop.worn(item.id) ? "乌鸦戴着" : nullptr;
            case Kind::CURTAIN:
                return shop.displayed(item.id) ? "窗帘" : nullptr;
            case Kind::WINDOW_FRAME:
                return shop.displayed(item.id) ? "窗框" : nullptr;
            case Kind::WEATHER_DOLL:
                return shop.owns(item.id) ? "晴天娃娃" : nullptr;
            case Kind::ROOM:
                // One visible piece is enough, be it of the set itself or of what comes with it.
                return std::ranges::any_of(item.pieces, stands) ||
                               std::ranges::any_of(item.with, stands)
                           ? "屋里摆着"
                           : nullptr;
            case Kind::PLAIN:
                break;
        }
        if (!stands(item.instance_id))
            return nullptr;
        // A thing that stands there while the shop does not count it as displayed was put there by
        // the show room; that `showroom_moved` is set tells that there is one.
        return showroom_moved && !shop.displayed(item.id) ? "样板间摆的" : "屋里摆着";
    };
    std::vector<Missing> missing;
    for (const CatalogItem& item : shop.catalog) {
        // Asks for `bought`, not `owns`: while everything is unlocked, owning says nothing about
        // what the player would keep.
        if (shop.bought(item.id) || std::ranges::count(everybodys, item.id))
            continue;
        if (const char* use = use_of(item))
            missing.push_back({item.id, item.name.empty() ? item.id : item.name, use});
    }
    return missing;
}

std::string RulesDev::report_text() const {
    // Under the players' rules there is nothing to compare, so the lists are not worked out.
    if (!ShopService::unlock_all())
        return "现在已是正式规则（用户看到的样子）。打开下面的开关、重开 App，回到全部解锁。";
    const std::vector<Missing> missing = unlock_only();
    // An empty `std::function` throws when called, so without a show room an empty list stands in.
    const std::vector<Moved> moved = showroom_moved ? showroom_moved() : std::vector<Moved>{};
    if (missing.empty() && moved.empty())
        return "切到正式规则后，屋里不会少东西，摆放也不变。";
    std::string text;
    if (!missing.empty())
        text += "切到正式规则后会收起（没有买过的记录）：\n";
    for (const Missing& item : missing)
        text += "· " + item.name + "（" + item.what + "）\n";
    if (!moved.empty())
        text += "没有样板间后会回到自己的位置（现在是样板间摆的）：\n";
    // A lamp moved by 12 cm reads "· 灯（差 12 厘米）".
    for (const Moved& item : moved)
        text += format("· %s（差 %d 厘米）\n", item.name.c_str(), item.moved_cm);
    return text + "切回全部解锁后都会原样回来。";
}
