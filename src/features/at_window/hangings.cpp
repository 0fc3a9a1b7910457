/*
 * Lets the player hang, swap, buy and carry the decorations at the window. HangingDecor holds what
 * hangs now and the session's layout section what is saved. A change is made in the decor first,
 * then saved, and taken back if saving fails; after success the touch targets are brought in line.
 * While the room is arranged, a hanging is picked up by tap or drag, rings mark where it may go,
 * and end_move either swaps it there or lets it swing back. bind comes first and does nothing in a
 * room without that decor.
 */
#include "features/at_window/hangings.h"

#include <algorithm>

#include "core/game_session.h"
#include "features/household/household.h"
#include "features/shop/shop_service.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "features/window/curtain_wind.h"
#include "features/window/hanging_decor.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/pick_box.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "room/room_solids.h"
#include "ui/tokens.h"

namespace {

// Goes before the slot's id to make a target's id; slot_at and the tap handler cut it off again to
// get back to the slot.
const std::string PREFIX = "hanging_";
constexpr const char* VALANCE = "valance_01";
constexpr Box VALANCE_TOUCH{{-1.7f, -0.52f, -0.04f}, {1.7f, -0.02f, 0.04f}};

constexpr Vec3 SWINGS_M{0.03f, 0.03f, 0.25f};  // in the wind it is still under the finger

// Before the arranging of the room's other things.
constexpr int PRIORITY = 1001;
// Letting go of a carried hanging reaches further for a ring than a tap does. The same drop reach
// decides which ring grows in follow.
constexpr float TAKES_AFTER_PT = 6.0f, TAP_REACH_PT = 40.0f, DROP_REACH_PT = 70.0f;
constexpr float RING_M = 0.06f, LINE_M = 0.022f, NEAR_SCALE = 1.4f;
constexpr Vec3 RING_AT{0.0f, -0.1f, 0.03f};  // from where the thread ends
constexpr Color RING{1.0f, 0.86f, 0.55f, 0.95f};

std::string text(std::string_view id) {
    return std::string(id);
}

}  // namespace

void Hangings::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    decor_ = gameplay.world->find<HangingDecor>("HangingDecor");
    if (!decor_)
        return;
    load_saved();
    // The targets must stand before refresh_targets, which only fills in those it finds.
    add_targets();
    refresh_targets();
    ShopService& shop = *gameplay.shop;
    shop.hang_decor_handler = [this](const std::string& slot, const std::string& item) {
        return hang(slot, item);
    };
    shop.hang_count_handler = [this](const std::string& item) { return owned(item); };
    shop.hang_buy_handler = [this](const std::string& item) { return buy(item); };
    gameplay.interactions->add_direct_handler(*this, PRIORITY);
    // Other curtains may bring a valance that can be touched.
    if (auto* wind = gameplay.world->find<CurtainWind>("CurtainWind"))
        wind->style_changed.connect(this, [this](const std::string&) { refresh_targets(); });
    gameplay.session->state_changed.connect(this, [this](const std::vector<std::string>& sections) {
        // The layout may have been changed elsewhere, by a loaded game for instance; other
        // sections do not matter here.
        if (std::ranges::count(sections, "layout")) {
            load_saved();
            refresh_targets();
        }
    });
}

// Without a saved arrangement the first room's own hangs.
void Hangings::load_saved() {
    // The usual hangings count only if no arrangement was ever saved. Once there is one, a bare
    // slot stays bare.
    const Json& saved = gameplay_->session->view("layout")["hangings"];
    for (const HangingDecor::Slot& slot : HangingDecor::slots()) {
        std::string wanted = saved.is_object() ? saved[slot.id].to_text() : text(slot.usual);
        // A saved item that does not fit its slot leaves the slot empty.
        if (!HangingDecor::fits(slot.id, wanted))
            wanted.clear();
        // What already hangs right is left alone, so a reload does not hang it anew.
        if (decor_->hung(slot.id) != wanted)
            decor_->hang(slot.id, wanted);
    }
}

// Names every slot, the bare ones too, because load_saved takes the whole record as it stands.
Json Hangings::hung_now() const {
    Json all = Json::object();
    for (const HangingDecor::Slot& slot : HangingDecor::slots())
        all.set(slot.id, decor_->hung(slot.id));
    return all;
}

// The larger of the saved count and what hangs now. Without a saved count, the slots' usual items
// count as owned: an item usual in two slots gives 2. If 1 is saved but 2 hang, it is 2 as well.
// An unknown item gives 0.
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

// Lists all the items, not just the changed one: once a record is saved, owned no longer falls
// back to the usual hangings, and an item missing from it would be lost.
Json Hangings::owned_all() const {
    Json all = Json::object();
    for (const HangingDecor::Item& item : HangingDecor::items())
        all.set(item.id, owned(text(item.id)));
    return all;
}

// Those not hanging anywhere. It cannot fall below 0 for a known item, as owned is at least what
// hangs.
int Hangings::spare(const std::string& item) const {
    return owned(item) -
           static_cast<int>(std::ranges::count_if(HangingDecor::slots(), [&](const auto& slot) {
               return decor_->hung(slot.id) == item;
           }));
}

// In how many slots it fits, and so how many can be of use; buy stops there.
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
    // The exact price is enough.
    if (peanuts < price)
        return {false, "not_enough_peanuts"};
    Json counts = owned_all();
    // The counts come from owned_all, so the first purchase also writes down what was the player's
    // by custom.
    counts.set(item, counts[item].to_int() + 1);
    profile.edit("wallet").set("peanuts", peanuts - price);
    profile.edit("layout").set("hang_owned", counts);
    // Purse and possessions go in one snapshot, so no peanuts are taken without the item being
    // kept. Nothing is hung yet.
    if (!session.commit_snapshot(profile))
        return {false, "save_failed"};
    return {true, "item_purchased"};
}

// Saves the hangings as the decor shows them at this moment, so callers change the decor first.
// The counts come from the caller, who took them before the change. The rest of the layout is
// carried over.
bool Hangings::keep(const Json& counts) {
    GameSession& session = *gameplay_->session;
    Json layout = session.section("layout");
    layout.set("hangings", hung_now());
    layout.set("hang_owned", counts);
    return session.commit_sections({{"layout", layout}});
}

// An empty item takes down what hangs there. False means that nothing has changed, neither on the
// window nor in the save.
bool Hangings::hang(const std::string& slot, const std::string& item) {
    if (!decor_ || !HangingDecor::slot(slot) || (!item.empty() && !HangingDecor::fits(slot, item)))
        return false;
    const std::string before = decor_->hung(slot);
    // Hanging the same item in its own slot again needs no spare one.
    if (!item.empty() && item != before && spare(item) <= 0)
        return false;
    if (item != before && !has_room(slot, item)) {
        gameplay_->ui->toast("那里已经挂着别的东西，先把它挪开吧。");
        return false;
    }
    // Counted before the change: with 0 saved and 1 hanging, owned is 1 now but would be 0 once it
    // is down.
    const Json counts = owned_all();  // what is taken down stays the player's
    decor_->hang(slot, item);
    if (!keep(counts)) {
        decor_->hang(slot, before);
        return false;
    }
    refresh_targets();
    return true;
}

// Beside the window hang clocks and pictures as well. Leaves give way.
bool Hangings::has_room(const std::string& slot, const std::string& item) const {
    constexpr float TOUCHES_M = 0.01f;
    const Box room = HangingDecor::room_for(slot, item);
    auto* solids = gameplay_->world->find<RoomSolids>("RoomSolids");
    // With nothing to compare, there is room.
    if (room.empty() || !solids || !gameplay_->placement)
        return true;
    return std::ranges::none_of(solids->solids(), [&](const RoomSolids::Solid& solid) {
        const auto& whose = solids->things()[static_cast<std::size_t>(solid.thing)];
        // Only things placed as hanging ones stand in the way; other solids may overlap. A solid
        // knows its thing by index, and the placement tells what kind it is.
        return room.overlaps(solid.box, TOUCHES_M) &&
               std::ranges::any_of(gameplay_->placement->things(), [&](const auto& thing) {
                   return thing.node == whose && thing.placement && thing.placement->hanging;
               });
    });
}

// Swaps the two slots; if the other is bare, the first one becomes bare. It does not ask has_room,
// since move_targets did so for both ways before a ring was shown.
bool Hangings::move(const std::string& from, const std::string& to) {
    if (!decor_ || from == to)
        return false;
    const std::string moved = decor_->hung(from), other = decor_->hung(to);
    if (!HangingDecor::fits(to, moved) || (!other.empty() && !HangingDecor::fits(from, other)))
        return false;
    const Json counts = owned_all();
    decor_->hang(from, other);
    decor_->hang(to, moved);
    // One save after both halves, so a half-done swap is never written. If it fails, both go back
    // to where they hung.
    if (!keep(counts)) {
        decor_->hang(from, moved);
        decor_->hang(to, other);
        return false;
    }
    refresh_targets();
    return true;
}

// ---- under the finger

void Hangings::add_target(std::string id, const SpaceNode& node, std::string name,
                          const Box& touch) {
    InspectionTarget target;
    target.target_id = std::move(id);
    target.display_name = std::move(name);
    target.order_index = 200;
    target.node_path = node.name();
    // The box is measured from the node, here and again when refresh_targets gives it the real
    // item's size.
    target.bounds_center = target.focus_point = touch.center();
    target.bounds_size = touch.size();
    target.view_from_room = target.front_view = true;
    target.placement_ignores = true;
    gameplay_->inspection->register_target(std::move(target));
}

void Hangings::add_targets() {
    Inspection* inspection = gameplay_->inspection;
    if (!inspection)
        return;
    // Each slot gets its node and target once, even if bare; refresh_targets later hides or shows
    // it. The name and box given here only stand in until an item hangs.
    for (const HangingDecor::Slot& slot : HangingDecor::slots()) {
        auto& holder = gameplay_->world->make<SpaceNode>("Hanging_" + text(slot.id));
        holder.make<SpaceNode>("Model");
        holder.set_position(slot.at);
        add_target(PREFIX + text(slot.id), holder, "挂饰",
                   Box::around({0.0f, -0.2f, 0.0f}, {0.12f, 0.4f, 0.08f}));
    }
    inspection->target_activated.connect(this, [this](const std::string& id, bool user_tap) {
        // Only a real tap makes it swing, not a target chosen by the program.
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
    // It comes with the first curtains that have one.
    const auto* valance = gameplay_->world->find<SpaceNode>(VALANCE);
    // Runs at each refresh, so the check for an existing target keeps it from being registered
    // twice.
    if (valance && !inspection->find_target(VALANCE))
        add_target(VALANCE, *valance, "帘头", VALANCE_TOUCH);
    for (const HangingDecor::Slot& slot : HangingDecor::slots()) {
        Inspection::Entry* entry = inspection->find_target(PREFIX + text(slot.id));
        const HangingDecor::Item* item = HangingDecor::item(decor_->hung(slot.id));
        // Done before the target is looked at, so that other things keep clear of the hanging even
        // if it cannot be touched.
        if (gameplay_->placement)
            gameplay_->placement->set_obstacle(
                {PREFIX + text(slot.id), "", HangingDecor::room_for(slot.id, decor_->hung(slot.id)),
                 true});
        if (!entry || !entry->node)
            continue;
        entry->node->set_visible(item != nullptr);
        if (!item)
            continue;
        entry->target.display_name = text(item->name);
        entry->target.bounds_center = entry->target.focus_point = item->touch_centre;
        entry->target.bounds_size = item->touch_size;
        // The pick box has a place and size of its own and must follow the item too, or the finger
        // would still find the former one.
        if (auto* area = entry->node->find<PickBox>("InspectionArea")) {
            area->set_position(item->touch_centre);
            area->size = item->touch_size + SWINGS_M;
        }
    }
    inspection->refresh_navigation();
}

// ---- while the room is arranged

void Hangings::set_arranging(bool on) {
    // Switching either way puts a hanging that is still picked up back in its slot.
    arranging_ = on;
    end_move();
}

std::vector<Vec3> Hangings::places() const {
    std::vector<Vec3> all;
    for (const HangingDecor::Slot& slot : HangingDecor::slots()) {
        const HangingDecor::Item* item = HangingDecor::item(decor_->hung(slot.id));
        // Leaves out bare slots and the hanging that is being carried.
        if (item && slot.id != moving_)
            all.push_back(slot.at + item->touch_centre);
    }
    return all;
}

std::vector<std::string> Hangings::move_targets(const std::string& slot) const {
    std::vector<std::string> fitting;
    for (const HangingDecor::Slot& other : HangingDecor::slots()) {
        const std::string item = decor_->hung(slot), swapped = decor_->hung(other.id);
        // A swap needs room at both ends: for this item over there, and for the other one here.
        if (other.id != slot && HangingDecor::fits(other.id, item) &&
            has_room(text(other.id), item) && has_room(slot, swapped))
            fitting.push_back(text(other.id));
    }
    return fitting;
}

std::string Hangings::slot_at(Vec2 point) const {
    // Empty if the finger is on something else, or on nothing.
    const std::string target = gameplay_->inspection->target_at(point);
    return target.starts_with(PREFIX) ? target.substr(PREFIX.size()) : "";
}

bool Hangings::begin_move(const std::string& slot) {
    const std::vector<std::string> targets = move_targets(slot);
    // One at a time, only while arranging, and not without a place to go. So whenever something is
    // moving there is at least one ring.
    if (!arranging_ || !moving_.empty() || targets.empty() || !gameplay_->inspection->may_touch())
        return false;
    moving_ = slot;
    // Without the depth test the rings are seen even through curtains and leaves in front of them.
    const auto look = Material::plain(RING, {.blend = Blend::ALPHA,
                                             .faces = Faces::BOTH,
                                             .depth_test = false,
                                             .unshaded = true,
                                             .priority = 10});
    for (const std::string& target : targets) {
        auto& ring = gameplay_->world->make<MeshNode>("Ring_" + target);
        ring.set_mesh(make_torus(RING_M, LINE_M, look));
        ring.set_casts_shadow(false);
        ring.set_position(HangingDecor::slot(target)->at + RING_AT);
        ring.set_rotation({radians(90.0f), 0.0f, 0.0f});
        rings_.push_back({target, &ring});
    }
    decor_->pluck(slot, 0.5f);
    show_a_ring();
    return true;
}

// On an upright phone they may all hang beside the picture.
void Hangings::show_a_ring() {
    const Camera& camera = *SpaceWorld::main(*tree()).camera();
    const Rect view{{}, tree()->content_size()};
    const bool seen = std::ranges::any_of(rings_, [&](const Ring& ring) {
        const Vec3 at = ring.mesh->global_position();
        return !camera.behind(at) && view.contains(camera.project(at));
    });
    // The view turns only after a tap. Under a finger it would shift the plane in which the
    // hanging is being dragged. front is there, as begin_move refuses when there are no targets.
    if (!seen && under_finger_.empty())
        gameplay_->inspection->rig().look_at_room_point(rings_.front().mesh->global_position());
}

void Hangings::end_move(const std::string& to) {
    // Rings and state are emptied before anything else happens, so a call with nothing picked up
    // ends quietly; set_arranging relies on that.
    for (const Ring& ring : std::exchange(rings_, {})) {
        if (ring.mesh)
            ring.mesh->free_later();
    }
    // Cleared before swing_back, whose steps hold still as long as this slot is the moving one.
    const std::string from = std::exchange(moving_, "");
    if (from.empty())
        return;
    const Vec3 away = std::exchange(carried_, {});
    if (to.empty())
        return swing_back(from, away);
    // The slot's offset goes back to zero first, or whatever is swapped into it would hang beside
    // its place.
    decor_->carry(from, {});
    if (move(from, to))
        decor_->pluck(to, 0.6f);
    else if (gameplay_->ui)
        gameplay_->ui->toast("没有保存成功，请再试一次。");
}

void Hangings::swing_back(const std::string& slot, Vec3 from) {
    constexpr float BACK_S = 0.3f;
    // Picked up by a tap it was never carried, so there is no way back to show.
    if (from == Vec3{} || gameplay_->reduce_motion())
        return decor_->carry(slot, {});
    const auto way = tween();
    way->run(BACK_S, Ease::sine_in_out, [this, slot, from](float t) {
        // The offset shrinks to nothing: 0.4 m off, it is 0.2 m off when t is 0.5.
        if (moving_ != slot)  // else a finger has it again
            decor_->carry(slot, from * (1.0f - t));
    });
    way->call([this, slot] { decor_->pluck(slot, 0.4f); });
}

std::string Hangings::ring_at(Vec2 point, float reach_pt) const {
    const Camera* camera = SpaceWorld::main(*tree()).camera();
    // The reach is the first distance to beat, so a point further from all the rings finds none
    // and gives an empty slot.
    float nearest = Tokens::pt(*this, reach_pt);
    std::string found;
    for (const Ring& ring : rings_) {
        const Vec3 at = ring.mesh->global_position();
        // A point behind the camera would still project somewhere and could seem near the finger.
        if (!camera || camera->behind(at))
            continue;
        const float away = distance(camera->project(at), point);
        if (away < nearest)
            nearest = away, found = ring.slot;
    }
    return found;
}

bool Hangings::arrange_at(Vec2 point) {
    // The second tap ends what the first began: on a ring it moves there, anywhere else it goes
    // back.
    if (!moving_.empty()) {
        end_move(ring_at(point, TAP_REACH_PT));
        return true;
    }
    const std::string slot = slot_at(point);
    if (slot.empty())
        return false;
    // The tap is used up even if the hanging cannot be moved now.
    begin_move(slot);
    return true;
}

void Hangings::begin_pointer(Vec2 point) {
    // Only remembers what lies under the finger; drag_pointer picks it up. With one already picked
    // up by a tap, nothing is taken and the next tap decides.
    under_finger_ = arranging_ && moving_.empty() ? slot_at(point) : "";
    pressed_at_ = point;
    // Where it was gripped, so that it follows the finger from there and does not jump to have its
    // middle under it.
    taken_at_ = under_finger_.empty() ? Vec3{} : in_plane(point, under_finger_);
}

// Under a finger it goes along in the plane in which it hangs.
Vec3 Hangings::in_plane(Vec2 point, const std::string& slot) const {
    // Follows the ray to the slot's z. With the slot at -2, the eye at 3 and a direction of -0.5
    // in z, that is 10 along the ray. The direction is held at -0.01 or below, so a level ray
    // neither divides by zero nor runs backwards.
    const Ray ray = SpaceWorld::main(*tree()).camera()->ray(point);
    return ray.at((HangingDecor::slot(slot)->at.z - ray.from.z) /
                  std::min(ray.direction.z, -0.01f));
}

void Hangings::follow(Vec2 point) {
    constexpr Vec3 LIFTED{0.0f, 0.0f, 0.03f};
    // The way from the grip to the finger, and 3 cm towards the room to come free of its
    // neighbours.
    carried_ = in_plane(point, moving_) - taken_at_ + LIFTED;
    decor_->carry(moving_, carried_);
    // The ring that grows is the one it would go to if let go now.
    const std::string near = ring_at(point, DROP_REACH_PT);
    for (const Ring& ring : rings_)
        ring.mesh->set_scale(ring.slot == near ? NEAR_SCALE : 1.0f);
}

bool Hangings::drag_pointer(Vec2 point) {
    if (under_finger_.empty())
        return false;
    // Until it has moved far enough, or while begin_move refuses, the drag stays here without
    // effect; a refusal is tried again at the next move.
    if (moving_.empty() && (distance(point, pressed_at_) < Tokens::pt(*this, TAKES_AFTER_PT) ||
                            !begin_move(under_finger_)))
        return true;
    follow(point);
    return true;
}

bool Hangings::end_pointer(bool cancelled) {
    // Both are needed: a press that never became a drag carried nothing, and a hanging picked up
    // by a tap keeps waiting for the next one.
    const bool carried = !std::exchange(under_finger_, "").empty() && !moving_.empty();
    // Cancelled, or let go away from the rings, the slot is empty and the hanging swings back.
    if (carried)
        end_move(cancelled ? "" : ring_at(gameplay_->interactions->pointer_pos(), DROP_REACH_PT));
    return carried;
}

void Hangings::process(double) {
    // The move ends by itself when touching is no longer allowed, or when a reload has left the
    // slot bare.
    if (!moving_.empty() && (!gameplay_->inspection->may_touch() || decor_->hung(moving_).empty()))
        end_move();
    if (!moving_.empty() && !under_finger_.empty())
        follow(gameplay_->interactions->pointer_pos());  // the view may turn under a still finger
}
