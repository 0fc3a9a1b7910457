/*
 * Gathers the shop's goods from the content file, the wearables, the curtain and doll tables and
 * the economy table into one list. Each source becomes CatalogItem values in a Builder, and the
 * sets and the fixed window look at what is there already, so the order of the add calls decides
 * who wins an id. Prices, shelves and effects are then laid over the whole list. Things not for
 * sale are marked last and stay in the list, so they can still be found by id.
 */
#include "features/shop/catalog.h"

#include <algorithm>
#include <iterator>

#include "core/economy.h"
#include "core/profile_schema.h"
#include "core/window_state.h"
#include "features/crow_wear/wearables.h"
#include "features/window/curtain_styles.h"
#include "features/window/weather_dolls.h"
#include "platform/base/json_values.h"
#include "platform/device/folders.h"
#include "platform/space/model_library.h"

namespace {

using Kind = CatalogItem::Kind;

constexpr const char* SHELVES[]{"furniture", "decor", "wall", "window",
                                "plant",     "toy",   "crow", "ability"};
constexpr int DOLL_PRICE = 40;
constexpr int FIXED_WINDOW_PRICE = 100;

bool is_shelf(const std::string& name) {
    return std::ranges::count(SHELVES, name) > 0;
}

// The economy table goes first, if it names a real shelf. Otherwise the kind decides, and for
// PLAIN things the id: "hang_star_garland" stands with the window, other ids with the decor.
std::string shelf_of(const CatalogItem& item) {
    const std::string& wanted = Economy::data()["shop_display"]["shelf"][item.id].to_text();
    if (is_shelf(wanted))
        return wanted;
    const std::string& category = item.entry["category"].to_text();
    switch (item.kind) {
        case Kind::WEAR:
            return "crow";
        case Kind::CURTAIN:
        case Kind::WINDOW_FRAME:
            return "window";
        case Kind::WEATHER_DOLL:
            return "ability";
        case Kind::ROOM:
            // A category that is no shelf would leave the set on a shelf that is not in the list,
            // so it goes to the decor.
            return is_shelf(category) ? category : "decor";
        case Kind::PLAIN:
            break;
    }
    return item.id.starts_with("hang_") ? "window" : "decor";
}

// Reads the fields that the sources share and checks nothing; callers judge the entry and set the
// kind. The price is held between 0 and 1,000,000, so -5 becomes 0. Without an "instance_id" the
// item's own id is used.
CatalogItem read(const Json& entry) {
    CatalogItem item;
    item.id = entry["id"].to_text();
    item.name = entry["name"].to_text();
    item.description = entry["description"].to_text();
    item.price = static_cast<int>(std::clamp<std::int64_t>(entry["price"].to_int(), 0, 1'000'000));
    item.scene = entry["scene"].to_text();
    item.instance_id = entry["instance_id"].to_text(item.id);
    item.available = entry["available"].to_bool(true);
    item.slot = entry["slot"].to_text();
    item.frame = entry["frame"].to_text();
    item.pieces = to_texts(entry["pieces"]);
    item.fixed = entry["fixed"].to_bool();
    item.with = to_texts(entry["with"]);
    item.entry = entry;
    return item;
}

class Builder {
public:
    // A known id is replaced where it stands, so ids stay unique and the item keeps its place in
    // the order.
    void add(CatalogItem item) {
        if (CatalogItem* known = find(item.id))
            *known = std::move(item);
        else
            items.push_back(std::move(item));
    }
    // Points into the vector, so the result must not be kept across an add(), which may move the
    // items.
    CatalogItem* find(const std::string& id) {
        const auto found = std::ranges::find(items, id, &CatalogItem::id);
        return found == items.end() ? nullptr : &*found;
    }

    void add_plain() {
        const Json file = read_data("content/items/catalog.json");
        for (const Json& entry : file.items()) {
            // An empty id is how read_catalog_item() refuses an entry.
            if (CatalogItem item = read_catalog_item(entry); !item.id.empty())
                add(std::move(item));
        }
    }

    void add_wearables() {
        for (const Json& entry : Wearables::definitions()) {
            // Wearables without a whole price are not for sale and are left out altogether.
            if (!Schema::whole_number(entry["price"]))
                continue;
            CatalogItem item = read(entry);
            item.kind = Kind::WEAR;
            item.scene = entry["scene"].to_text("assets/generated/crow");
            // Replaces the plain id that read() falls back on: without an entry of its own,
            // "scarf" becomes "worn_scarf".
            item.instance_id = entry["instance_id"].to_text("worn_" + item.id);
            item.has_mesh = Wearables::has_mesh(entry["mesh"].to_text());
            // Without a mesh the item stays in the list but cannot be bought, as nobody would see
            // it worn.
            item.available = item.available && item.has_mesh;
            add(std::move(item));
        }
    }

    void add_window_things() {
        for (const CurtainStyle& style : CURTAIN_STYLES) {
            // A style without a price is not a thing of the shop.
            if (style.price <= 0)
                continue;
            CatalogItem item;
            item.id = std::string("curtain_") + style.id;
            item.kind = Kind::CURTAIN;
            item.name = style.name;
            item.description = style.description;
            item.price = style.price;
            item.scene = "assets/generated/props/curtain_pair_02";
            item.instance_id = std::string("hung_") + style.id;
            item.style = style.id;
            // There is no content entry behind a curtain, so one is made with the flag that
            // readers of `entry` look for.
            item.entry = Json::object({{"fit_preview", true}});
            add(std::move(item));
        }
        for (const WeatherDollKind& doll : WEATHER_DOLLS) {
            CatalogItem item;
            // Dolls keep their id as it is, while curtains get a prefix; only the object in the
            // room is named with "hung_".
            item.id = doll.id;
            item.kind = Kind::WEATHER_DOLL;
            item.name = doll.name;
            item.description = "挂在窗边，想换天气就拨一下它。";
            item.price = DOLL_PRICE;
            item.scene = doll.model;
            item.instance_id = std::string("hung_") + doll.id;
            item.wishes = doll.wishes;
            item.entry = Json::object({{"fit_preview", true}});
            add(std::move(item));
        }
    }

    void add_room_sets(bool real_rules) {
        const Json& sets = Economy::data()["room_items"];
        for (const Json& entry : sets["items"].items()) {
            CatalogItem item = read(entry);
            // Unlike add(), this lets the earlier item win: a set whose id is taken is skipped,
            // and so is one without an id or a model.
            if (item.id.empty() || find(item.id) || !models().exists(item.scene))
                continue;
            item.kind = Kind::ROOM;
            // Set only where the entry is silent, so that a false in the content stays.
            if (!entry.contains("fit_preview"))
                item.entry.set("fit_preview", true);
            // Without the rules of players the sets are listed but not on sale.
            item.available = item.available && real_rules;
            add(std::move(item));
        }
        // Runs after all the sets are in, and can reach items of earlier sources too. A list that
        // the item brought itself is kept.
        for (const auto& [id, pieces] : sets["also_with"].entries()) {
            CatalogItem* item = find(id);
            if (item && item->with.empty())
                item->with = to_texts(pieces);
        }
    }

    void add_fixed_window(bool real_rules) {
        const Json& window = Economy::data()["window"];
        CatalogItem item;
        item.id = window["fixed_item"].to_text();
        // No id in the economy table means no such item, and one that an earlier source has added
        // is left alone.
        if (item.id.empty() || find(item.id))
            return;
        item.kind = Kind::WINDOW_FRAME;
        item.frame = WindowState::FIXED;
        item.name = window["fixed_name"].to_text("原来的窗");
        item.description = window["fixed_description"].to_text();
        // A starting price, handed to Economy::price() later along with the id.
        item.price = FIXED_WINDOW_PRICE;
        item.scene = "assets/generated/props/window_frame";
        item.instance_id = "frame_" + item.id;
        item.available = real_rules;
        item.entry = Json::object({{"fit_preview", true}});
        add(std::move(item));
    }

    std::vector<CatalogItem> items;
};

}  // namespace

std::vector<std::string> economy_list(std::string_view section, std::string_view key) {
    return to_texts(Economy::data()[section][key]);
}

CatalogItem read_catalog_item(const Json& entry) {
    // Returns an item with an empty id, which callers must check before using it.
    if (!Schema::whole_number(entry["price"]) || !models().exists(entry["scene"].to_text()))
        return {};
    CatalogItem item = read(entry);
    // Other kinds in the content are not told apart and stay PLAIN.
    if (entry["kind"].to_text() == "window_frame")
        item.kind = Kind::WINDOW_FRAME;
    return item;
}

// Kind, id and entry must be filled in before this, since the shelf is chosen from them.
void apply_economy(CatalogItem& item) {
    item.price = Economy::price(item.id, item.price);
    item.shelf = shelf_of(item);
    item.effects = to_texts(Economy::data()["shop_display"]["effects"][item.id]);
}

std::vector<CatalogItem> build_catalog(bool real_rules) {
    Builder catalog;
    catalog.add_plain();
    catalog.add_wearables();
    catalog.add_window_things();
    catalog.add_room_sets(real_rules);
    catalog.add_fixed_window(real_rules);
    std::ranges::for_each(catalog.items, apply_economy);

    std::vector<std::string> not_sold = economy_list("off_sale", "ids");
    // What players own from the start is taken off sale only under their rules.
    if (real_rules)
        std::ranges::copy(economy_list("default_owned", "ids"), std::back_inserter(not_sold));
    for (const std::string& id : not_sold) {
        // Ids that are not in the catalog are passed over.
        if (CatalogItem* item = catalog.find(id))
            item->available = false;
    }
    // A member of a local is not moved by a plain return, so without std::move the whole list
    // would be copied.
    return std::move(catalog.items);
}
