#include "features/at_window/hangings.h"

#include <algorithm>

#include "core/game_session.h"
#include "features/gameplay/gameplay.h"
#include "features/shop/shop_service.h"
#include "features/talk_scenes/world_dialogue_adapter.h"
#include "features/window/hanging_decor.h"
#include "platform/space/pick_box.h"
#include "room/inspection.h"

namespace {

const std::string PREFIX = "hanging_";

std::string text(std::string_view id) {
    return std::string(id);
}

}  // namespace

void Hangings::bind(Gameplay& gameplay) {
    gameplay_ = &gameplay;
    decor_ = gameplay.world->find<HangingDecor>("HangingDecor");
    if (!decor_)
        return;
    load_saved();
    add_targets();
    refresh_targets();
    ShopService& shop = *gameplay.shop;
    shop.hang_decor_handler = [this](const std::string& slot, const std::string& item) {
        return hang(slot, item);
    };
    shop.hang_count_handler = [this](const std::string& item) { return owned(item); };
    shop.hang_buy_handler = [this](const std::string& item) { return buy(item); };
    gameplay.session->state_changed.connect(this, [this](const std::vector<std::string>& sections) {
        if (std::ranges::count(sections, "layout")) {
            load_saved();
            refresh_targets();
        }
    });
}

// Without a saved arrangement the first room's own hangs.
void Hangings::load_saved() {
    const Json& saved = gameplay_->session->view("layout")["hangings"];
    if (!saved.is_object())
        return;
    for (const HangingDecor::Slot& slot : HangingDecor::slots()) {
        std::string wanted = saved[slot.id].to_text();
        if (!HangingDecor::fits(slot.id, wanted))
            wanted.clear();
        if (decor_->hung(slot.id) != wanted)
            decor_->hang(slot.id, wanted);
    }
}

Json Hangings::hung_now() const {
    Json all = Json::object();
    for (const HangingDecor::Slot& slot : HangingDecor::slots())
        all.set(slot.id, decor_->hung(slot.id));
    return all;
}

int Hangings::owned(const std::string& item) const {
    if (!decor_ || !HangingDecor::item(item))
        return 0;
    const Json& saved = gameplay_->session->view("layout")["hang_owned"];
    const auto usual = std::ranges::count(HangingDecor::slots(), item, &HangingDecor::Slot::usual);
    const auto hung = std::ranges::count_if(
        HangingDecor::slots(), [&](const auto& slot) { return decor_->hung(slot.id) == item; });
    const auto kept = saved.is_object() ? saved[item].to_int() : usual;
    return static_cast<int>(std::max<std::int64_t>(kept, hung));
}

Json Hangings::owned_all() const {
    Json all = Json::object();
    for (const HangingDecor::Item& item : HangingDecor::items())
        all.set(item.id, owned(text(item.id)));
    return all;
}

int Hangings::spare(const std::string& item) const {
    return owned(item) -
           static_cast<int>(std::ranges::count_if(HangingDecor::slots(), [&](const auto& slot) {
               return decor_->hung(slot.id) == item;
           }));
}

int Hangings::most(const std::string& item) {
    return static_cast<int>(std::ranges::count_if(HangingDecor::slots(), [&](const auto& slot) {
        return HangingDecor::fits(slot.id, item);
    }));
}

ShopResult Hangings::buy(const std::string& item) {
    if (!decor_ || !HangingDecor::item(item))
        return {false, "unknown_item"};
    if (owned(item) >= most(item))
        return {false, "already_owned"};
    GameSession& session = *gameplay_->session;
    Json profile = session.snapshot();
    const std::int64_t peanuts = profile["wallet"]["peanuts"].to_int();
    const int price = gameplay_->shop->hang_price(item);
    if (peanuts < price)
        return {false, "not_enough_peanuts"};
    Json counts = owned_all();
    counts.set(item, counts[item].to_int() + 1);
    profile.edit("wallet").set("peanuts", peanuts - price);
    profile.edit("layout").set("hang_owned", counts);
    if (!session.commit_snapshot(profile))
        return {false, "save_failed"};
    return {true, "item_purchased"};
}

bool Hangings::keep(const Json& counts) {
    GameSession& session = *gameplay_->session;
    Json layout = session.section("layout");
    layout.set("hangings", hung_now());
    layout.set("hang_owned", counts);
    return session.commit_sections({{"layout", layout}});
}

bool Hangings::hang(const std::string& slot, const std::string& item) {
    if (!decor_ || !HangingDecor::slot(slot) || (!item.empty() && !HangingDecor::fits(slot, item)))
        return false;
    const std::string before = decor_->hung(slot);
    if (!item.empty() && item != before && spare(item) <= 0)
        return false;
    const Json counts = owned_all();  // what is taken down stays the player's
    decor_->hang(slot, item);
    if (!keep(counts)) {
        decor_->hang(slot, before);
        return false;
    }
    refresh_targets();
    return true;
}

bool Hangings::move(const std::string& from, const std::string& to) {
    if (!decor_ || from == to)
        return false;
    const std::string moved = decor_->hung(from), other = decor_->hung(to);
    if (!HangingDecor::fits(to, moved) || (!other.empty() && !HangingDecor::fits(from, other)))
        return false;
    const Json counts = owned_all();
    decor_->hang(from, other);
    decor_->hang(to, moved);
    if (!keep(counts)) {
        decor_->hang(from, moved);
        decor_->hang(to, other);
        return false;
    }
    refresh_targets();
    return true;
}

// ---- under the finger

void Hangings::add_targets() {
    Inspection* inspection = gameplay_->inspection;
    if (!inspection)
        return;
    for (const HangingDecor::Slot& slot : HangingDecor::slots()) {
        auto& holder = gameplay_->world->make<SpaceNode>("Hanging_" + text(slot.id));
        holder.make<SpaceNode>("Model");
        holder.set_position(slot.at);
        InspectionTarget target;
        target.target_id = PREFIX + text(slot.id);
        target.display_name = "挂饰";
        target.order_index = 200;
        target.node_path = holder.name();
        target.bounds_center = {0.0f, -0.2f, 0.0f};
        target.bounds_size = {0.12f, 0.4f, 0.08f};
        target.view_from_room = target.front_view = target.authored_view = true;
        inspection->register_target(std::move(target));
    }
    inspection->target_activated.connect(this, [this](const std::string& id, bool user_tap) {
        if (user_tap && id.starts_with(PREFIX))
            decor_->pluck(id.substr(PREFIX.size()));
    });
}

void Hangings::refresh_targets() {
    const bool star = std::ranges::any_of(HangingDecor::slots(), [this](const auto& slot) {
        return decor_->hung(slot.id) == "hang_star_pendant";
    });
    if (gameplay_->director)  // the crow speaks of it, but only while it is there
        gameplay_->director->objects.set("star", star ? "hung" : "none");
    Inspection* inspection = gameplay_->inspection;
    if (!inspection)
        return;
    for (const HangingDecor::Slot& slot : HangingDecor::slots()) {
        Inspection::Entry* entry = inspection->find_target(PREFIX + text(slot.id));
        const HangingDecor::Item* item = HangingDecor::item(decor_->hung(slot.id));
        if (!entry || !entry->node)
            continue;
        entry->node->set_visible(item != nullptr);
        if (!item)
            continue;
        entry->target.display_name = text(item->name);
        entry->target.bounds_center = entry->target.focus_point = item->touch_centre;
        entry->target.bounds_size = item->touch_size;
        if (auto* area = entry->node->find<PickBox>("InspectionArea")) {
            area->set_position(item->touch_centre);
            area->size = item->touch_size;
        }
    }
    inspection->refresh_navigation();
}
