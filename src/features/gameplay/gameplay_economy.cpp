/*
 * Brings a profile up to the current rules of the shop, once, and records in its metadata that
 * this was done. A fresh profile gets its starting window, while an older one is granted what
 * already stood in the room or hung by the window. The changes are gathered in a snapshot and
 * handed to the session in one save at the end.
 */
#include <algorithm>

#include "core/window_state.h"
#include "features/gameplay/gameplay.h"
#include "features/shop/shop_service.h"
#include "features/window/hanging_decor.h"
#include "platform/base/log.h"
#include "room/inspection.h"

namespace {

constexpr int ECONOMY_MARK = 3;  // the version of the shop's rules that profiles are brought to

Json granted(const char* by, std::int64_t at, bool displayed) {
    return Json::object(
        {{"owned", true}, {"displayed", displayed}, {"purchased_at", at}, {"granted", by}});
}

// What hung in everybody's window belongs to those who knew it so.
void keep_hangings(Json& layout) {
    Json was = Json::object();
    for (const HangingDecor::Slot& slot : HangingDecor::slots())
        was.set(slot.id, slot.usual);
    // A layout that never recorded its hangings gets the usual ones written in, so that both
    // counts below see the same window.
    if (!layout["hangings"].is_object())
        layout.set("hangings", was);
    const auto hanging = [](const Json& slots, std::string_view item) {
        return std::ranges::count_if(
            slots.entries(), [&](const auto& slot) { return slot.value.to_text() == item; });
    };
    Json counts = layout["hang_owned"].is_object() ? layout["hang_owned"] : Json::object();
    // The largest of three counts, not their sum: with 1 owned, 2 in the usual slots and 1 in the
    // layout the result is 2. A second pass therefore adds nothing.
    for (const HangingDecor::Item& item : HangingDecor::items())
        counts.set(item.id, std::max<std::int64_t>({counts[item.id].to_int(), hanging(was, item.id),
                                                    hanging(layout["hangings"], item.id)}));
    layout.set("hang_owned", counts);
}

}  // namespace

// Furniture that players had before it was sold stays theirs, and so does the window.
void Gameplay::economy_setup() {
    const CatalogItem* sold = shop->item("plant");
    if (auto* plant = inspection ? inspection->find_target("plant") : nullptr; plant && sold)
        plant->target.display_name = sold->name;
    Json profile = session->snapshot();
    const std::int64_t mark = profile["metadata"]["economy"].to_int();
    // The plant's name above is set even for profiles that stop here. A mark above 3 is left alone
    // just like one equal to it.
    if (!ShopService::real_rules() || session->read_only || mark >= ECONOMY_MARK)
        return;
    const std::int64_t now = session->clock.now_unix();
    const bool fresh =
        session->load_status == "new" && profile["inventory"].empty() && profile["events"].empty();
    if (fresh) {
        Json& layout = profile.edit("layout");
        if (!ShopService::unlock_all()) {  // what hangs by the window is to be found
            layout.set("hangings", Json::object());
            layout.set("hang_owned", Json::object());
        }
        if (const std::string frame = ShopService::default_frame(); frame != WindowState::FIXED) {
            Json window = WindowState::read(*session);
            window.set("frame_id", frame);
            window.set(WindowState::AS_FOUND, true);
            layout.set("window", std::move(window));
        }
    } else {
        Json& inventory = profile.edit("inventory");
        if (mark < 2) {
            for (const CatalogItem& item : shop->catalog) {
                if (shop->room_pieces(item.id).empty() || shop->bought(item.id))
                    continue;
                Json record = granted("economy_2", now, item.id == "teapot_01");
                // The old record is laid over the gift, so its own `displayed` or `purchased_at`
                // wins. `owned` is set after that, so an old false cannot win.
                for (const auto& [key, value] : inventory[item.id].entries())
                    record.set(key, value);
                record.set("owned", true);
                inventory.set(item.id, record);
            }
            if (world->find<HangingDecor>("HangingDecor"))
                keep_hangings(profile.edit("layout"));
        }
        // Below mark 2 this record is written in any case; at mark 2 it is added only where it is
        // missing.
        if (mark < 2 || !inventory.contains(ShopService::fixed_item()))
            inventory.set(ShopService::fixed_item(), granted("economy_3", now, false));
    }
    // The mark goes into the same save as the gifts, so after a failed save the old mark stands
    // and the next call tries again.
    profile.edit("metadata").set("economy", ECONOMY_MARK);
    if (!(fresh ? session->begin_with(profile) : session->commit_snapshot(profile)))
        log_warning(
            "economy_setup: the save could not be brought to the new rules; nothing changed");
}
