/*
 * Joins the catalogue with the saved profile to answer what is owned, worn and on show, and
 * rewrites that profile when something is bought or put to use. bind_session has to run first,
 * because the answers read the session and the catalogue it sets up. Changes check their
 * conditions, edit a snapshot and hand it to save, which commits it in one go; the window frame
 * goes through WindowState instead. A refusal before that point returns a code and has changed
 * nothing. What hangs by the window is passed on to handlers or to the HangingDecor node.
 */
#include "features/shop/shop_service.h"

#include <algorithm>
#include <iterator>

#include "core/economy.h"
#include "core/game_session.h"
#include "core/trial_profile.h"
#include "core/window_state.h"
#include "features/window/curtain_styles.h"
#include "features/window/hanging_decor.h"
#include "platform/device/arguments.h"
#include "platform/device/system_info.h"
#include "platform/tree/scene_tree.h"

using Kind = CatalogItem::Kind;

// "--economy" wins over the other two: a tool run with it still gets real prices and ownership.
// Without it, either "--qa" or a tool run is enough to turn the rules off.
bool ShopService::real_rules() {
    const Arguments& given = arguments();
    return given.has("--economy") || (!given.has("--qa") && !given.tool_run);
}

// One failing condition is enough to turn this off, so the setting has no effect outside a debug
// build or during a trial. owns asks this last, and what it grants has no record in the profile.
bool ShopService::unlock_all() {
    return debug_build() && !arguments().tool_run && !arguments().has("--no-unlock") &&
           !Trial::active() && UNLOCK_ALL.get();
}

std::string ShopService::fixed_item() {
    return Economy::value("window", "fixed_item").to_text("window_fixed");
}
std::string ShopService::default_frame() {
    return Economy::value("window", "default_frame").to_text(WindowState::FIXED);
}

// The order matters: refresh_series calls owns, which reads the session and default_owned_, and it
// marks items in the catalogue built just before. The catalogue is replaced here, so a frame
// registered earlier would be gone.
void ShopService::bind_session(GameSession& session) {
    session_ = &session;
    default_owned_ =
        real_rules() ? economy_list("default_owned", "ids") : std::vector<std::string>();
    catalog = build_catalog(real_rules());
    refresh_series();
    // A purchase changes the inventory, and that may put the next thing of a series on sale.
    // Changes to other sections can't, so they are passed over.
    session.state_changed.connect(this, [this](const std::vector<std::string>& sections) {
        if (std::ranges::count(sections, "inventory"))
            refresh_series();
    });
}

// Things of a series are sold one after the other: only the first that is missing is on sale.
void ShopService::refresh_series() {
    if (!real_rules())
        return;
    // With a series a, b, c of which a is owned, a is taken off sale, b becomes the first one
    // missing and goes on sale, and c waits. If all are owned, none is on sale. Ids the catalogue
    // doesn't know are skipped and don't hold up the rest.
    for (const auto& [key, ids] : Economy::data()["room_items"]["series"].entries()) {
        bool found = false;
        for (const Json& id : ids.items()) {
            if (CatalogItem* item = find(id.to_text())) {
                item->available = !found && !owns(item->id);
                found = found || item->available;
            }
        }
    }
}

const CatalogItem* ShopService::item(std::string_view id) const {
    const auto found = std::ranges::find(catalog, id, &CatalogItem::id);
    return found == catalog.end() ? nullptr : &*found;
}
// Lets item do the search for both forms. Casting const away is allowed here because the catalogue
// is a plain member and this method isn't const.
CatalogItem* ShopService::find(std::string_view id) {
    return const_cast<CatalogItem*>(item(id));
}

const Json& ShopService::record(std::string_view id) const {
    return session_->view("inventory")[id];
}

bool ShopService::is(std::string_view id, Kind kind) const {
    const CatalogItem* found = item(id);
    return found && found->kind == kind;
}

bool ShopService::owned_by_default(std::string_view id) const {
    return item(id) && std::ranges::count(default_owned_, id) > 0;
}

bool ShopService::bought(std::string_view id) const {
    return record(id)["owned"].to_bool();
}

// Plain things and room sets also count once take_out is set, since the player then has a way to
// place them. Other kinds have to be listed in shown_kinds.
bool ShopService::on_sale(const CatalogItem& item) const {
    const bool stands =
        item.kind == CatalogItem::Kind::PLAIN || item.kind == CatalogItem::Kind::ROOM;
    return item.available && ((stands && take_out) || std::ranges::count(shown_kinds, item.kind));
}

// A bought record counts even for an id that is no longer in the catalogue; the other grounds for
// owning need the catalogue entry. Without the real rules, room sets, the fixed frame and the
// default frame belong to the player from the start.
bool ShopService::owns(std::string_view id) const {
    if (bought(id))
        return true;
    const CatalogItem* found = item(id);
    if (!found)
        return false;
    const bool of_the_room = found->kind == Kind::ROOM || found->frame == WindowState::FIXED ||
                             found->id == default_frame();
    return (of_the_room && !real_rules()) || owned_by_default(id) || unlock_all();
}

bool ShopService::displayed(std::string_view id) const {
    if (!owns(id))
        return false;
    const CatalogItem* found = item(id);
    // The layout holds one frame id, so a frame is on show when that id matches. An item with its
    // own frame value is compared by that value and not by its item id.
    if (found && found->kind == Kind::WINDOW_FRAME)
        return current_window_frame() == (found->frame.empty() ? found->id : found->frame);
    // The first piece stands for the whole set: while it is in the drawer, the set counts as put
    // away. A set without pieces counts as on show.
    if (found && found->kind == Kind::ROOM) {
        const auto stored = session_->view("layout")["stored"].items();
        return found->pieces.empty() || !std::ranges::count(stored, Json(found->pieces.front()));
    }
    // Something owned by default is on show until it has a record; from then on the record's own
    // flag decides.
    if (owned_by_default(id) && !session_->view("inventory").contains(id))
        return true;
    return record(id)["displayed"].to_bool();
}

bool ShopService::worn(std::string_view id) const {
    const CatalogItem* found = item(id);
    return found && found->kind == Kind::WEAR && found->has_mesh && owns(id) &&
           record(id)["worn"].to_bool();
}

std::vector<std::string> ShopService::worn_ids() const {
    std::vector<std::string> ids;
    for (const CatalogItem& item : catalog) {
        if (worn(item.id))
            ids.push_back(item.id);
    }
    return ids;
}

// The first displayed curtain in catalogue order decides. With none, the first entry of
// CURTAIN_STYLES is used.
std::string ShopService::current_curtain_style() const {
    const auto hung = std::ranges::find_if(catalog, [&](const CatalogItem& item) {
        return item.kind == Kind::CURTAIN && displayed(item.id);
    });
    return hung == catalog.end() ? CURTAIN_STYLES[0].id : hung->style;
}

std::string ShopService::current_window_frame() const {
    const Json* window = session_->view("layout").find("window");
    return window ? (*window)["frame_id"].to_text() : default_frame();
}

std::string ShopService::doll_wish(std::string_view id) const {
    return is(id, Kind::WEATHER_DOLL) && owns(id) ? record(id)["wish"].to_text() : "";
}

// A doll without wishes, or an unknown id, yields a list with one empty wish and not an empty
// list. set_doll_wish checks against this list, so such a doll accepts only the empty wish.
std::vector<std::string> ShopService::doll_wishes(std::string_view id) const {
    const CatalogItem* found = item(id);
    return found && !found->wishes.empty() ? found->wishes : std::vector<std::string>{""};
}

// The fixed frame needs nobody's word. Any other frame is ready only if window_frame_ready is set
// and agrees; until then purchase and set_window_frame answer "asset_unavailable".
bool ShopService::frame_ready(std::string_view id) const {
    const CatalogItem* found = item(id);
    return (found && found->frame == WindowState::FIXED) ||
           (window_frame_ready && window_frame_ready(std::string(id)));
}

// The pieces list counts for room sets only, while what an item brings along in its with list
// counts for every kind.
std::vector<std::string> ShopService::room_pieces(std::string_view id) const {
    const CatalogItem* found = item(id);
    if (!found)
        return {};
    std::vector<std::string> pieces;
    if (found->kind == Kind::ROOM)
        pieces = found->pieces;
    std::ranges::copy(found->with, std::back_inserter(pieces));
    return pieces;
}

std::string ShopService::sold_with(std::string_view piece) const {
    const auto seller = std::ranges::find_if(catalog, [&](const CatalogItem& item) {
        return (item.kind == Kind::ROOM && std::ranges::count(item.pieces, piece) > 0) ||
               std::ranges::count(item.with, piece) > 0;
    });
    return seller == catalog.end() ? "" : seller->id;
}

// A piece that no catalogue item sells has no seller and is never locked.
bool ShopService::piece_locked(std::string_view piece) const {
    if (!real_rules())
        return false;
    const std::string seller = sold_with(piece);
    return !seller.empty() && !owns(seller);
}

std::vector<std::string> ShopService::sold_pieces() const {
    std::vector<std::string> pieces;
    if (real_rules()) {
        for (const CatalogItem& item : catalog)
            std::ranges::copy(room_pieces(item.id), std::back_inserter(pieces));
    }
    return pieces;
}

std::vector<std::string> ShopService::locked_pieces() const {
    std::vector<std::string> pieces = sold_pieces();
    std::erase_if(pieces, [&](const std::string& piece) { return !piece_locked(piece); });
    return pieces;
}

// The result keeps only a view of the code, so pass a string literal or something else that
// outlives the result.
ShopResult ShopService::save(const Json& profile, std::string_view code) {
    if (!session_->commit_snapshot(profile))
        return {false, "save_failed"};
    return {true, code};
}

// What is owned without a purchase gets its record when it is first used, and keeps it.
Json& ShopService::ensure_record(Json& profile, std::string_view id) const {
    // Works on the caller's snapshot, so nothing is kept until save. An existing record is left as
    // it is, with its purchase time. Callers check owns first, because no record is made up for a
    // thing that isn't owned.
    Json& inventory = profile.edit("inventory");
    if (!inventory.contains(id) && owns(id))
        inventory.set(id, Json::object({{"owned", true},
                                        {"displayed", false},
                                        {"purchased_at", session_->clock.now_unix()}}));
    return inventory.edit(id);
}

ShopResult ShopService::purchase(std::string_view id) {
    const CatalogItem* wanted = item(id);
    if (!wanted)
        return {false, "unknown_item"};
    if (!wanted->available)
        return {false, "asset_unavailable"};
    if (owns(id))
        return {false, "already_owned"};
    if (wanted->kind == Kind::WINDOW_FRAME && !frame_ready(id))
        return {false, "asset_unavailable"};
    Json profile = session_->snapshot();
    // Having exactly the price is enough: 30 peanuts buy a thing for 30 and leave 0.
    const std::int64_t peanuts = profile["wallet"]["peanuts"].to_int();
    if (peanuts < wanted->price)
        return {false, "not_enough_peanuts"};

    // Payment, ownership and the pieces in the drawer go into the same snapshot. Splitting them
    // over two commits could take the peanuts without giving the thing.
    profile.edit("wallet").set("peanuts", peanuts - wanted->price);
    profile.edit("inventory")
        .set(id, Json::object({{"owned", true},
                               {"displayed", false},
                               {"purchased_at", session_->clock.now_unix()}}));
    session_->mark_first(profile, "item_purchased");
    if (wanted->kind == Kind::ROOM) {
        // It arrives in the drawer.
        Json& stored = profile.edit("layout").edit("stored");
        // The pieces include those from the with list. One already in the drawer isn't added
        // again. With its first piece stored, a new set reads as not displayed.
        for (const std::string& piece : room_pieces(id)) {
            if (!std::ranges::count(stored.items(), Json(piece)))
                stored.push(piece);
        }
    }
    return save(profile, "item_purchased");
}

ShopResult ShopService::set_displayed(std::string_view id, bool on, const Json& placement) {
    const CatalogItem* found = item(id);
    if (!found)
        return {false, "not_owned"};
    // These kinds keep their state by other rules, so they are turned away with a code that hints
    // at the way to use instead.
    switch (found->kind) {
        case Kind::WINDOW_FRAME:
            return {false, "use_set_window_frame"};
        case Kind::CURTAIN:
            return {false, "use_set_curtain"};
        case Kind::WEATHER_DOLL:
            return {false, "use_set_doll_wish"};
        case Kind::ROOM:
            return {false, "use_store_item"};
        case Kind::PLAIN:
        case Kind::WEAR:
            break;
    }
    if (!owns(id))
        return {false, "not_owned"};
    // Asked only when putting away, and only if the room has set the check; without it, storing is
    // allowed.
    if (!on && can_store_item && !can_store_item(found->id))
        return {false, "supporting_items"};
    if (on && placement.empty())
        return {false, "placement_required"};

    // The record's flag and the layout entry change together: displayed reads the flag, while the
    // placement is kept under the item's instance_id. Changing just one would make them disagree.
    Json profile = session_->snapshot();
    ensure_record(profile, id).set("displayed", on);
    Json& items = profile.edit("layout").edit("items");
    if (on) {
        items.set(found->instance_id, placement);
        session_->mark_first(profile, "item_placed");
    } else {
        items.erase(found->instance_id);
    }
    return save(profile, on ? "item_displayed" : "item_stored");
}

ShopResult ShopService::set_curtain(std::string_view id) {
    const bool none = id == "default";
    if (!none && !(is(id, Kind::CURTAIN) && owns(id)))
        return {false, "not_owned"};
    Json profile = session_->snapshot();
    if (!none)
        ensure_record(profile, id);
    // Only curtains that have a record are touched, so none is created for a curtain the player
    // doesn't own. With "default" no id matches and each recorded curtain is turned off.
    for (const CatalogItem& item : catalog) {
        if (item.kind == Kind::CURTAIN && profile["inventory"].contains(item.id))
            profile.edit("inventory").edit(item.id).set("displayed", item.id == id);
    }
    return save(profile, "curtain_changed");
}

ShopResult ShopService::set_window_frame(std::string_view id) {
    const CatalogItem* found = item(id);
    // The fixed frame can be asked for by its frame value or by the id of an item that carries it.
    // Both end up as the same value in the layout, and ownership is then checked on fixed_item.
    const bool fixed = id == WindowState::FIXED || (found && found->frame == WindowState::FIXED);
    if (fixed) {
        if (real_rules() && !owns(fixed_item()))
            return {false, "not_owned"};
    } else {
        if (!is(id, Kind::WINDOW_FRAME) || !owns(id))
            return {false, "not_owned"};
        if (!frame_ready(id))
            return {false, "asset_unavailable"};
    }
    const std::string_view frame = fixed ? WindowState::FIXED : id;
    // Choosing the frame already in place returns early, so an open window stays as it is. A real
    // change sets both sides of the opening back to 0.
    if (current_window_frame() == frame)
        return {true, "window_frame_changed"};
    Json window = WindowState::read(*session_);
    window.set("frame_id", frame);
    window.set("open", Json::object({{"left", 0.0}, {"right", 0.0}}));
    if (!WindowState::save(*session_, window))
        return {false, "save_failed"};
    return {true, "window_frame_changed"};
}

ShopResult ShopService::set_worn(std::string_view id, bool on) {
    if (!is(id, Kind::WEAR) || !owns(id))
        return {false, "not_owned"};
    Json profile = session_->snapshot();
    ensure_record(profile, id);
    const std::string& slot = item(id)->slot;
    // Things in one slot exclude each other. The loop clears the new item too, so its own flag has
    // to be set afterwards: with a worn and b put on in the same slot, both become false and then
    // b true. Taking something off leaves the others alone.
    for (const CatalogItem& other : catalog) {
        if (on && other.kind == Kind::WEAR && other.slot == slot &&
            profile["inventory"].contains(other.id))
            profile.edit("inventory").edit(other.id).set("worn", false);
    }
    profile.edit("inventory").edit(id).set("worn", on);
    if (on)
        session_->mark_first(profile, "item_worn");
    return save(profile, on ? "item_worn" : "item_taken_off");
}

ShopResult ShopService::set_doll_wish(std::string_view id, const std::string& wish) {
    if (!is(id, Kind::WEATHER_DOLL) || !owns(id))
        return {false, "not_owned"};
    if (!std::ranges::count(doll_wishes(id), wish))
        return {false, "invalid_wish"};
    if (doll_wish(id) == wish)
        return {true, "wish_unchanged"};
    Json profile = session_->snapshot();
    ensure_record(profile, id);
    // A new wish clears the wish of every doll with a record before it is set. An empty wish
    // clears only this doll's: emptying b leaves the wish of a in place.
    for (const CatalogItem& other : catalog) {  // one wish at a time
        if (other.kind == Kind::WEATHER_DOLL && profile["inventory"].contains(other.id) &&
            (!wish.empty() || other.id == id))
            profile.edit("inventory").edit(other.id).erase("wish");
    }
    if (!wish.empty())
        profile.edit("inventory").edit(id).set("wish", wish);
    return save(profile, "wish_saved");
}

// Call after bind_session, which fills default_owned_ and replaces the catalogue. An id already
// present is refused, and a frame owned by default is added but not put on sale. Adding can move
// the catalogue in memory, so pointers from item must not be kept across this call.
bool ShopService::register_window_frame(const Json& entry) {
    CatalogItem frame = read_catalog_item(entry);
    if (frame.id.empty() || frame.kind != Kind::WINDOW_FRAME || item(frame.id))
        return false;
    apply_economy(frame);
    frame.available = frame.available && std::ranges::count(default_owned_, frame.id) == 0;
    catalog.push_back(std::move(frame));
    return true;
}

int ShopService::hang_count(const std::string& item) const {
    return hang_count_handler ? hang_count_handler(item) : 0;
}
ShopResult ShopService::hang_buy(const std::string& item) {
    return hang_buy_handler ? hang_buy_handler(item) : ShopResult{false, "unknown_item"};
}
// A handler's answer is final, even when it is false. Without a handler the HangingDecor node in
// the tree is asked, and with no tree or no such node nothing is hung.
bool ShopService::hang_decor(const std::string& slot, const std::string& item) {
    if (hang_decor_handler)
        return hang_decor_handler(slot, item);
    auto* decor = tree() ? tree()->first<HangingDecor>(HangingDecor::GROUP) : nullptr;
    return decor && decor->hang(slot, item);
}
// HangingDecor's own price is handed to Economy::price along with the id, or 0 for an item
// HangingDecor doesn't know.
int ShopService::hang_price(const std::string& item) const {
    const HangingDecor::Item* hanging = HangingDecor::item(item);
    return Economy::price(item, hanging ? hanging->price : 0);
}
