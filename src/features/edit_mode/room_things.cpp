/*
 * Keeps the visible room in step with the saved profile: which bought things stand, which lie in
 * the drawer and which one is in the player's hand. bind hangs callbacks on the placement and the
 * shop, so both lead back here. A change is made on a snapshot of the profile, committed, and then
 * refresh shows or hides the nodes. While a stored thing is being placed, taken_out_ keeps it
 * visible although the profile still calls it stored. A second thread remembers the camera's gaze
 * before something new is shown, and process gives it back once the wait is over.
 */
#include "features/edit_mode/room_things.h"

#include <algorithm>
#include <utility>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/station_anchors.h"
#include "features/edit_mode/edit_mode.h"
#include "features/edit_mode/place_with_air.h"
#include "features/household/household.h"
#include "features/room_set/room_defaults.h"
#include "features/room_set/tin_box.h"
#include "features/shop/shop_service.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/space/model_library.h"
#include "platform/space/model_node.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "room/room_furniture.h"

namespace {

constexpr const char* COMMON_RULE = "decor";
constexpr Vec3 FIRST_PLACE{0.82f, 0.703f, 0.38f};
constexpr int LAST_IN_ORDER = 1000;  // among the close-ups: after the room's own things
constexpr float LEAST_TOUCH_M = 0.07f;
constexpr double LOOKS_AT_IT_S = 4.0;  // at something new

// Once sold, no longer part of the room.
constexpr std::string_view GONE[]{"little_cup", "xmas_tree", "desk_clock_01", "wall_clock_01"};

// A scripted run buys and places one of them.
constexpr std::string_view QA_KEEP[]{"little_cup", "wall_clock_01"};

// A scripted run keeps the QA_KEEP things unless it also has --qa-no-cups; for everybody else all
// of GONE stays hidden.
bool gone(std::string_view id) {
    const bool qa = arguments().has("--qa") && !arguments().has("--qa-no-cups");
    return std::ranges::count(GONE, id) > 0 && !(qa && std::ranges::count(QA_KEEP, id) > 0);
}

constexpr std::string_view TOYS[]{"flip_book",  "music_box",    "newton_cradle",
                                  "snow_globe", "spinning_top", "water_dish"};

// A room thing that must not go into the drawer, with the code store_item answers when somebody
// tries.
struct Stays {
    std::string_view id, code;
};
constexpr Stays ROOM_STAYS[]{{"tin", "tin_stays"}, {"cushion_nest_01", "crow_needs_it"}};

// Points into the constant table, or is null when the thing may be put away.
const Stays* stays(std::string_view id) {
    const auto found = std::ranges::find(ROOM_STAYS, id, &Stays::id);
    return found == std::end(ROOM_STAYS) ? nullptr : found;
}

// Sold one by one, to stand in the room.
bool stands_alone(const CatalogItem& item) {
    return item.kind == CatalogItem::Kind::PLAIN && !gone(item.id);
}

// The name of the node and its target in the room, which falls back to the shop's id. It is a
// reference into the item, so it must not outlive it.
const std::string& instance_of(const CatalogItem& item) {
    return item.instance_id.empty() ? item.id : item.instance_id;
}

// Moves the place into stood, where first_offer looks for it later. Without the test a second call
// would overwrite the remembered spot with nothing.
void take_from_place(PlacementJudge::Thing& thing) {
    if (thing.placement)
        thing.stood = std::exchange(thing.placement, {});
}

bool listed(const Json& list, std::string_view id) {
    return std::ranges::count(list.items(), Json(id)) > 0;
}

}  // namespace

// Without a placement only the pointers are set; refresh, bring_back and begin_item_placement test
// for that case themselves.
void RoomThings::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    shop_ = gameplay.shop;
    placement_ = gameplay.placement;
    if (!placement_)
        return;
    placement_->excluded = [this](const std::string& id) { return shop_->piece_locked(id); };
    hear_unhandled_input();
    // While arranging, each thing taken up would otherwise replace the gaze from before the
    // arranging began.
    placement_->taking_up.connect(this, [this] {
        if (!gameplay_->edit_mode->on())  // what the player saw before arranging is kept already
            keep_view();
    });
    tree()->resized.connect(this, [this] { leave_view(); });  // turned, it is another picture
    placement_->placement_finished.connect(
        this, [this](const std::string&, bool placed) { placement_finished(placed); });
    // True lets the placement begin. Unsold things and those that are not PLAIN pass; a PLAIN one
    // must already stand or be owned, or the player is told to get it first.
    placement_->begin_guards.push_back([this](const std::string& id) {
        const CatalogItem* item = shop_->item(catalog_of(id));
        if (!item || item->kind != CatalogItem::Kind::PLAIN || stands(*item) ||
            shop_->owns(item->id))
            return true;
        tell("先在商店收好这件物品，再摆放吧。");
        return false;
    });
    // This guard never refuses; it only uses the moment before the tin is lifted.
    placement_->begin_guards.push_back([this](const std::string& id) {
        if (id == "tin" && gameplay_->tin)
            gameplay_->tin->close();  // its lid would stay in the air
        return true;
    });
    // A thing that carries others cannot be stored from the shop. One that the placement does not
    // know carries nothing, so it may go.
    shop_->can_store_item = [this](const std::string& id) {
        const CatalogItem* item = shop_->item(id);
        const auto* thing = item ? placement_->thing(instance_of(*item)) : nullptr;
        return !thing || placement_->dependents(*thing).empty();
    };
    shop_->take_out = [this](const std::string& id) { begin_item_placement(id); };
    shop_->put_away = [this](const std::string& id) {
        const Result result = store_item(id);
        return ShopResult{result.ok, result.code};
    };
    shop_->show = [this](const CatalogItem& item) { show_window(item); };
    // Read side by side, then built one after the other.
    for (const CatalogItem& item : shop_->catalog) {
        if (stands_alone(item) && stands(item) && !node_of(instance_of(item)))
            models().request(item.scene);
    }
    // Nodes that are already in the world pass through make_node too, because that also gives them
    // their inspection target.
    for (const CatalogItem& item : shop_->catalog) {
        if (stands_alone(item) && (stands(item) || node_of(instance_of(item))))
            make_node(item);
    }
}

// A scripted run skips the saved layout, but it still needs refresh to show what stands.
void RoomThings::bring_back() {
    if (placement_ && !arguments().has("--qa"))
        placement_->load_layout();
    refresh();
}

// The registered target wins over a search by name in the world. Null if neither knows the id.
SpaceNode* RoomThings::node_of(std::string_view id) const {
    const auto* entry = gameplay_->inspection->find_target(id);
    return entry ? entry->node.get() : gameplay_->world->find<SpaceNode>(id);
}

// Can be called again at will: the node is built only if missing and the target is registered only
// if missing. Either half may already be there without the other.
SpaceNode* RoomThings::make_node(const CatalogItem& item) {
    const std::string& id = instance_of(item);
    SpaceNode* node = node_of(id);
    if (!node) {
        RoomArrangement::Object object;
        object.name = id;
        object.model = item.scene;
        object.position = FIRST_PLACE;
        node = &add_furniture(*gameplay_->world, object);
        station_anchors::install(*node);
    }
    if (gameplay_->inspection->find_target(id))
        return node;
    const std::string rule = item.entry["placement_rule"].to_text();
    const Box box = bounds_of(*node);
    InspectionTarget target;
    target.target_id = target.node_path = id;
    target.display_name = item.name;
    // Grows with the registry: with 12 targets present the new one gets 1012 and the next 1013, so
    // later arrivals stay in order.
    target.order_index = LAST_IN_ORDER + static_cast<int>(gameplay_->inspection->registry().size());
    target.focus_point = target.bounds_center = box.center();
    // A flat thing must still be easy to touch: a side of 0.02 m counts as 0.07 here, while the
    // framing below keeps the true size.
    target.bounds_size = max(box.size(), Vec3::all(LEAST_TOUCH_M));
    target.framing_size_override = box.size();
    target.view_from_room = target.front_view = true;
    target.placement_rule = PlacementRule::named(rule.empty() ? COMMON_RULE : rule);
    gameplay_->inspection->register_target(std::move(target));
    return node;
}

// --- What shows ---

// Tests, tools and a developer who owns everything have the whole room without buying it.
bool RoomThings::stands(const CatalogItem& item) const {
    if (gone(item.id))
        return false;
    // The second half covers a thing in the player's hand, which is not yet marked as displayed.
    if (shop_->displayed(item.id) || (!taken_out_.empty() && taken_out_ == instance_of(item)))
        return true;
    // Here a thing counts only if its node is already in the world. Once bought, its displayed
    // flag alone decides, so that it can be put away like any other.
    return (!ShopService::real_rules() || ShopService::unlock_all()) && !shop_->bought(item.id) &&
           gameplay_->world->find(instance_of(item));
}

bool RoomThings::shows_item(const std::string& catalog_id) const {
    const CatalogItem* item = shop_->item(catalog_id);
    return item && stands(*item);
}

// Also true for a locked piece, which need not be in the layout's list.
bool RoomThings::stored(std::string_view id) const {
    return listed(gameplay_->session->view("layout")["stored"], id) || shop_->piece_locked(id);
}

// Can run at any time and as often as wanted. It settles the shop's single things first, then the
// stored and locked pieces, and last shows again what was hidden before and no longer is.
void RoomThings::refresh() {
    if (!placement_)
        return;
    for (const CatalogItem& item : shop_->catalog) {
        if (!stands_alone(item))
            continue;
        const bool shown = stands(item);
        // A node is built only for what is to show; a hidden thing without a node stays without
        // one.
        if (SpaceNode* node = shown ? make_node(item) : node_of(instance_of(item)))
            node->set_visible(shown);
    }
    // hidden_ is built afresh below, and the old set tells which nodes this class itself had
    // hidden.
    const std::set<std::string> hidden = std::exchange(hidden_, {});
    const auto put_away = [&](const std::string& id) {
        // The profile still lists the thing in hand as stored; without this it would vanish from
        // under the finger.
        if (id == taken_out_ || (placement_->active && placement_->selected_id == id))
            return;
        if (auto* thing = placement_->thing(id))
            take_from_place(*thing);
        if (SpaceNode* node = node_of(id)) {
            node->set_visible(false);
            hidden_.insert(id);
        }
    };
    for (const Json& id : gameplay_->session->view("layout")["stored"].items())
        put_away(id.to_text());
    for (const std::string& id : shop_->locked_pieces())
        put_away(id);
    // Only nodes hidden by an earlier refresh are shown again, so a node made invisible by
    // somebody else stays as it is. A thing just taken out of the drawer is among them.
    for (const std::string& id : hidden)
        if (SpaceNode* node = node_of(id); node && !hidden_.contains(id))
            node->set_visible(true);
    gameplay_->inspection->refresh_navigation();
}

// Takes the shop's id or the id in the room and gives the shop's id.
std::string RoomThings::catalog_of(std::string_view id) const {
    if (const CatalogItem* item = shop_->item(id))
        return item->id;
    const auto found = std::ranges::find(shop_->catalog, id, &CatalogItem::instance_id);
    // The test for an empty id matters: items without an instance_id would match it, and the first
    // of them would be returned.
    return found == shop_->catalog.end() || id.empty() ? "" : found->id;
}

// What stands in it belongs to the picture: a cup on its coaster.
std::vector<ModelPicture::Part> RoomThings::parts_of(std::string_view id) const {
    const CatalogItem* item = shop_->item(catalog_of(id));
    if (item && (stands_alone(*item) || item->fixed))
        return {{item->scene, {}, {}}};
    std::vector<ModelPicture::Part> parts;
    SpaceNode* thing = node_of(id);
    if (!thing)
        return parts;
    // Everything is expressed relative to the thing itself, so the picture is the same wherever it
    // stands and however it is turned.
    const Transform into = thing->global_transform().inverse();
    thing->visit([&](Node& node) {
        const auto* part = as<SpaceNode>(&node);
        const Node* model = part ? part->find("Model") : nullptr;
        if (const std::string source = model ? source_of(*model) : ""; !source.empty())
            parts.push_back({source, into * part->global_transform(), {}});
    });
    if (parts.empty())  // the switch on the wall
        thing->visit([&](Node& node) {
            if (const auto* piece = as<MeshNode>(&node))
                parts.push_back({"", into * piece->global_transform(), piece->mesh()});
        });
    return parts;
}

// First come the registered targets in their order, then owned items that have no node yet. Locked
// pieces are left out, since they are not the player's to move.
std::vector<RoomThings::Item> RoomThings::room_items() const {
    std::vector<Item> items;
    for (const Inspection::Entry& entry : gameplay_->inspection->registry()) {
        const InspectionTarget& target = entry.target;
        if (!target.placement_rule || shop_->piece_locked(target.target_id))
            continue;
        const CatalogItem* sold = shop_->item(catalog_of(target.target_id));
        if (sold && stands_alone(*sold)) {
            // An owned thing that does not stand is in the drawer, hence the negated stands as its
            // stored flag.
            if (shop_->owns(sold->id) || stands(*sold))
                items.push_back({target.target_id, target.display_name, "shop", !stands(*sold),
                                 sold->entry["icon"].to_text()});
        } else if (!sold && !stays(target.target_id)) {
            items.push_back({target.target_id, target.display_name,
                             std::ranges::count(TOYS, target.target_id) ? "toy" : "furniture",
                             stored(target.target_id)});
        }
    }
    // What was bought and never stood in the room has no place there yet.
    for (const CatalogItem& item : shop_->catalog) {
        if (item.fixed && shop_->owns(item.id) && !shop_->displayed(item.id))
            items.push_back({item.id, item.name, "shop", true, ""});
        // An item that has a node was left to the loop above; without this test it could be listed
        // twice.
        if (stands_alone(item) && shop_->owns(item.id) && !node_of(instance_of(item)))
            items.push_back(
                {instance_of(item), item.name, "shop", true, item.entry["icon"].to_text()});
    }
    return items;
}

// --- Out of the drawer ---

// Nobody has to find its place.
void RoomThings::put_up(const CatalogItem& item) {
    gameplay_->ui->close_panel();
    // The edits are made on this copy; if the commit fails, the player sees an error and the
    // session's profile has not been given the change.
    Json profile = gameplay_->session->snapshot();
    Json rest = Json::array();
    for (const Json& id : profile["layout"]["stored"].items()) {
        if (!std::ranges::count(item.pieces, id.to_text()))
            rest.push(id);
    }
    profile.edit("layout").set("stored", std::move(rest));
    gameplay_->session->mark_first(profile, "item_placed");
    if (!gameplay_->session->commit_snapshot(profile))
        gameplay_->ui->show_result(Result{false, "save_failed", {}});
}

void RoomThings::begin_item_placement(std::string_view wanted) {
    const CatalogItem* item = shop_->item(wanted);
    // A fixed item has one place only, so it never goes into the player's hand; taking its pieces
    // off the stored list is enough.
    if (item && item->fixed && placement_ && !placement_->active && shop_->owns(item->id))
        return put_up(*item);
    std::string id(wanted);
    // An item made of several pieces is represented by its first one; the others stay where the
    // profile has them.
    if (item)
        id = item->pieces.empty() ? instance_of(*item) : item->pieces.front();
    else
        item = shop_->item(catalog_of(wanted));
    if (!placement_ || placement_->active || shop_->piece_locked(id))
        return;
    if (item && stands_alone(*item))
        make_node(*item);
    SpaceNode* node = node_of(id);
    if (!node || !gameplay_->inspection->find_target(id))
        return;
    gameplay_->ui->close_panel();
    // Must be set before the node is shown and the placement begins, as refresh would otherwise
    // hide the thing again.
    taken_out_ = id;
    auto* thing = placement_->thing(id);
    // A hidden thing with no remembered spot gets the one the room was composed with, so
    // first_offer has something to try.
    if (thing && !thing->stood && !node->visible())
        thing->stood = gameplay_->room_defaults->first_place(*thing);
    node->set_visible(true);
    // Worked out before begin, while the thing is not yet in the hand and cannot count as standing
    // in anybody's way.
    std::optional<PlacementEvaluation> there;
    if (thing && !thing->placement)
        there = first_offer(*thing);
    placement_->begin(id);
    // A begin guard can refuse. Then the thing goes back to being stored and refresh hides it.
    if (!placement_->active) {
        taken_out_.clear();
        refresh();
    } else if (!floor_view_.begin(*gameplay_) && there) {
        // Reached only if the floor view did not begin; otherwise the camera is not turned here
        // and the offer goes unused.
        gameplay_->inspection->rig().look_at_room_point(there->occupied.center());
        placement_->set_candidate(std::move(there));
    }
}

// What comes out of the drawer begins where it stood before, or else where it would stand well.
std::optional<PlacementEvaluation> RoomThings::first_offer(
    const PlacementJudge::Thing& thing) const {
    constexpr float NEAR_M = 0.3f, SAME_M = 0.01f;  // its old place may be taken
    if (const auto& before = thing.stood) {
        // Asks for a valid spot within NEAR_M of the old one, with the same surface, turns and
        // yaw.
        const PlacementEvaluation there = placement_->settle(
            {thing.id, before->surface_id, before->uv, before->turns, before->yaw_offset_deg},
            NEAR_M);
        // The room was composed with things that the player gets much later, and as it is seen on a
        // wide screen. By then the crow may have work there: the beanbag's place is the one before
        // the record player.
        const auto composed = gameplay_->room_defaults->first_place(thing);
        // Tells a spot the player chose from the composed one. On the same surface, a uv distance
        // of 0.005 still counts as composed and 0.02 as the player's own.
        const bool own = !composed || composed->surface_id != before->surface_id ||
                         distance(composed->uv, before->uv) > SAME_M;
        // The player's own spot only has to be valid. The composed one must also be in reach of
        // the camera and leave the crow its ways.
        if (there.valid() &&
            (own || (gameplay_->inspection->rig().can_show(there.occupied.center()) &&
                     !closes_a_way(*gameplay_, thing, there))))
            return there;
    }
    return place_with_air(*gameplay_, thing);
}

// taken_out_ is cleared before refresh, so a thing whose placing was cancelled is hidden again if
// the profile still has it stored.
void RoomThings::placement_finished(bool placed) {
    floor_view_.end(*gameplay_);
    taken_out_.clear();
    refresh();
    give_view_back();
    if (placed)
        word_.expect(LOOKS_AT_IT_S);
}

// An upright phone shows the middle of the window, and no curtain.
void RoomThings::show_window(const CatalogItem& item) {
    constexpr Vec3 FRAME{0.0f, 1.6f, -0.8f}, CURTAIN{1.1f, 1.5f, -0.8f};
    gameplay_->ui->close_panel();
    // Must come before the rig turns, or the gaze kept would be the window itself.
    keep_view();
    gameplay_->inspection->rig().look_at_room_point(
        item.kind == CatalogItem::Kind::CURTAIN ? CURTAIN : FRAME);
    word_.expect(LOOKS_AT_IT_S);
}

// Several calls in a row keep the first gaze, unless the player panned in between. With the last
// call at 5000 ms, a pan at 6000 makes the present gaze the one to return to; a pan at 4000 does
// not.
void RoomThings::keep_view() {
    const CameraRig& rig = gameplay_->inspection->rig();
    if (!gaze_before_ || rig.last_pan_ms > drawn_ms_)
        gaze_before_ = {rig.room_angles, rig.nearer};
    drawn_ms_ = Clock::ticks_ms();
}

// Only starts the wait; the turning itself is done by process.
void RoomThings::give_view_back() {
    constexpr double SPEAKS_WITHIN_S = 1.6;
    word_.expect(SPEAKS_WITHIN_S);
}

void RoomThings::leave_view() {
    // The gaze is forgotten only while a wait runs. During arranging none does, and the gaze from
    // before is still needed at its end.
    if (word_.expected())
        gaze_before_.reset();
    word_.drop();
}

// Does nothing unless a wait is running. Outside the room's own view the wait is put off by one
// frame at a time, and an open page ends it at once.
void RoomThings::process(double dt) {
    if (!word_.expected())
        return;
    const DialogueDirector& director = *gameplay_->director;
    const bool speaks = director.is_busy() || !director.place_pending.empty();  // or flies there
    if (placement_->active || gameplay_->edit_mode->on())
        word_.drop();  // the end of that gives it back
    else if (gameplay_->inspection->rig().mode != CameraRig::Mode::ROOM)
        word_.expect(dt);  // from a talk with the crow it comes straight back
    else if (!gameplay_->ui->page.empty() || word_.over(dt, speaks))
        turn_back();
}

// Uses up the gaze even when it answers false, so each one is given back at most once.
bool RoomThings::turn_back() {
    word_.drop();
    CameraRig& rig = gameplay_->inspection->rig();
    const auto gaze = std::exchange(gaze_before_, {});
    // A pan after the last keep_view means that the player has chosen where to look, and that
    // choice stands.
    if (!gaze || rig.last_pan_ms > drawn_ms_ || gaze->angles == rig.room_angles)
        return false;
    const CrowBehavior* crow = gameplay_->behavior;
    if (crow && rig.shows(crow->position(), rig.room_angles) &&
        !rig.shows(crow->position(), gaze->angles))
        return false;  // it has come to see the thing, and would be left behind
    rig.room_angles = gaze->angles;
    rig.nearer = gaze->nearer;
    return true;
}

void RoomThings::unhandled_input(InputEvent& event) {
    // The event counts as handled only if the view really turned; otherwise cancel goes on to
    // whoever is next.
    if (event.is_cancel() && word_.expected() &&
        gameplay_->inspection->rig().mode == CameraRig::Mode::ROOM)
        event.handled = turn_back();
}

// Called to save a finished placement. The stored list, the inventory and the layout go into one
// commit, so they are saved together or not at all.
bool RoomThings::commit_placement(const std::string& id, Json layout) {
    if (shop_->piece_locked(id))
        return false;
    Json profile = gameplay_->session->snapshot();
    // What has just been placed is no longer in the drawer; left on the list, it would be hidden
    // by the next refresh.
    if (listed(layout["stored"], id)) {
        Json rest = Json::array();
        for (const Json& other : layout["stored"].items()) {
            if (other.to_text() != id)
                rest.push(other);
        }
        layout.set("stored", std::move(rest));
    }
    const CatalogItem* item = id.empty() ? nullptr : shop_->item(catalog_of(id));
    // Under the real rules an unowned single thing is refused. Without them it falls past this
    // block, and only its layout is saved.
    if (item && stands_alone(*item) && (shop_->owns(item->id) || ShopService::real_rules())) {
        if (!shop_->owns(item->id))
            return false;
        Json& inventory = profile.edit("inventory");
        // A thing can count as owned without an entry in the inventory. It gets one here, and the
        // line after the block marks it as displayed in either case.
        if (!inventory.contains(item->id))
            inventory.set(item->id,
                          Json::object({{"owned", true},
                                        {"displayed", false},
                                        {"purchased_at", gameplay_->session->clock.now_unix()}}));
        inventory.edit(item->id).set("displayed", true);
        gameplay_->session->mark_first(profile, "item_placed");
    }
    profile.set("layout", std::move(layout));
    return gameplay_->session->commit_snapshot(profile);
}

void RoomThings::tell(std::string_view text) {
    if (gameplay_->ui)
        gameplay_->ui->toast_now(text);
}

// --- Into the drawer ---

std::vector<std::string> RoomThings::blockers(std::string_view id) const {
    // Ids of what rests directly on the thing; empty if the placement does not know it.
    std::vector<std::string> ids;
    if (const auto* thing = placement_->thing(id)) {
        for (const auto* above : placement_->resting_on(*thing))
            ids.push_back(above->id);
    }
    return ids;
}

// Things that must stay are refused first. What is not sold goes the room's way, fixed items are
// taken down, sets go piece by piece, and the rest only loses its displayed flag.
RoomThings::Result RoomThings::store_item(std::string_view id) {
    const CatalogItem* item = shop_->item(catalog_of(id));
    if (const Stays* stay = stays(id))
        return {false, stay->code};
    if (!item)
        return store_room_item(id);
    if (item->fixed)
        return take_down(*item);
    if (item->kind == CatalogItem::Kind::ROOM) {
        // Every piece is tried even after one fails. The answer is the last failure, and pieces
        // already stored remain so.
        Result answer{true, "item_stored"};
        for (const std::string& piece : item->pieces) {
            if (Result one = store_room_item(piece); !one.ok)
                answer = std::move(one);
        }
        return answer;
    }
    const std::string instance = instance_of(*item);
    if (std::vector<std::string> above = blockers(instance); !above.empty())
        return {false, "supporting_items", std::move(above)};
    const ShopResult stored = shop_->set_displayed(item->id, false);
    if (stored.ok) {
        // Only after the shop has agreed: a refused item keeps its place.
        if (auto* thing = placement_->thing(instance))
            take_from_place(*thing);
        refresh();
    }
    return {stored.ok, stored.code};
}

RoomThings::Result RoomThings::take_down(const CatalogItem& item) {
    Json profile = gameplay_->session->snapshot();
    // A reference into the copied profile, so each push changes what is committed below. A piece
    // already listed is not added again.
    Json& stored = profile.edit("layout").edit("stored");
    for (const std::string& piece : item.pieces) {
        if (!listed(stored, piece))
            stored.push(piece);
    }
    if (!gameplay_->session->commit_snapshot(profile))
        return {false, "save_failed"};
    return {true, "item_stored"};
}

RoomThings::Result RoomThings::store_room_item(std::string_view id) {
    // Asked again here because the pieces of a set come straight from the loop in store_item, past
    // its own test.
    if (const Stays* stay = stays(id))
        return {false, stay->code};
    auto* thing = placement_->thing(id);
    const auto* entry = gameplay_->inspection->find_target(id);
    if (!thing || !entry || !entry->target.placement_rule)
        return {false, "not_owned"};
    // Already in the drawer counts as success, and its id is not pushed a second time.
    if (stored(id))
        return {true, "item_stored"};
    // A thing that carries its riders sends them to the drawer first, each through store_item and
    // with its own commit. If one refuses, the carrier stays, but riders stored before it do not
    // come back.
    if (placement_->carries(*thing)) {
        for (const auto* rider : placement_->dependents(*thing)) {
            if (!store_item(rider->id).ok)
                return {false, "supporting_items", {rider->id}};
        }
    }
    if (std::vector<std::string> above = blockers(id); !above.empty())
        return {false, "supporting_items", std::move(above)};
    // Taken only after the riders are stored: an earlier snapshot would write them back into the
    // room.
    Json profile = gameplay_->session->snapshot();
    Json& layout = profile.edit("layout");
    layout.edit("stored").push(id);
    // The saved position goes along with the move to the drawer, so the id is never both stored
    // and placed in this layout.
    layout.edit("items").erase(id);
    if (!gameplay_->session->commit_snapshot(profile))
        return {false, "save_failed"};
    refresh();
    return {true, "item_stored"};
}
