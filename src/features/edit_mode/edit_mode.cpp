/*
 * Runs the mode in which the player rearranges the room. begin() remembers the layout and the
 * inventory and quiets the crow; end() wakes it again and either keeps the changes or has
 * take_back() write the remembered state over them. In between, a tap starts placing the thing it
 * meets. A finger can also carry a thing along: begin_pointer() notes it, drag_pointer() hands it
 * to Placement once the finger has gone far enough, and end_pointer() tells whether that started a
 * placement.
 */
#include "features/edit_mode/edit_mode.h"

#include <algorithm>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/edit_mode/edit_mode_ui.h"
#include "features/edit_mode/room_things.h"
#include "features/household/household.h"
#include "features/room_set/room_defaults.h"
#include "features/shop/shop_service.h"
#include "features/sparkle/companionship.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "ui/tokens.h"

namespace {

constexpr int PRIORITY = 1000;  // before anything else in the room answers
constexpr float TAKES_AFTER_PT = 6.0f;
constexpr float ON_DOT_PT = 12.0f;

}  // namespace

void EditMode::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    gameplay.interactions->add_direct_handler(*this, PRIORITY);
    gameplay.ui->add_to_menu({"arrange", "arrange", "摆放", [this] { begin(); }});
    gameplay.ui->add(std::make_unique<EditModeUi>(gameplay, *gameplay.ui));
}

void EditMode::begin() {
    if (on_ || gameplay_->in_focus())
        return;
    // Who looks out with the crow gives it back first, or it would stay without a life of its own.
    if (const auto& window = gameplay_->interactions->window;
        window && window->watching_with_crow())
        window->stop_watching();
    const Json profile = gameplay_->session->snapshot();
    layout_before_ = profile["layout"];
    inventory_before_ = profile["inventory"];
    on_ = true;
    gameplay_->things->keep_view();
    gameplay_->inspection->rig().nearer = 1.0f;  // all of the room, wherever the crow is
    if (CrowBehavior* crow = gameplay_->behavior) {
        // The brain may have been off already, so end() puts this value back instead of switching
        // it on.
        brain_was_on_ = crow->brain->enabled;
        crow->brain->enabled = false;
        crow->idle();
    }
    // Its words would lie over the things and the drawer.
    if (DialogueDirector& talk = *gameplay_->director; !talk.is_busy()) {
        talk.murmur_stop();
        talk.bubble->hide_bubble();
    }
    gameplay_->companionship->paused = true;
    gameplay_->ui->tell(room_hud::EDITING, true);
    changed.emit(true);
}

bool EditMode::end(bool keep) {
    if (!on_)
        return true;
    // An unfinished placement is given up even when the other changes are kept.
    if (gameplay_->placement->active)
        gameplay_->placement->cancel();
    // When take_back() fails, the mode ends all the same, and the result tells the caller that the
    // old layout was not restored.
    const bool done = keep || take_back();
    on_ = false;
    // Cleared only now, since take_back() reads both.
    layout_before_ = inventory_before_ = {};
    if (CrowBehavior* crow = gameplay_->behavior)
        crow->brain->enabled = brain_was_on_;
    gameplay_->companionship->paused = false;
    gameplay_->ui->tell(room_hud::EDITING, false);
    changed.emit(false);
    gameplay_->things->give_view_back();
    return done;
}

// What was bought meanwhile stays bought.
bool EditMode::take_back() {
    Json profile = gameplay_->session->snapshot();
    Json& layout = profile.edit("layout");
    layout.set("items",
               layout_before_["items"].is_object() ? layout_before_["items"] : Json::object());
    layout.set("stored",
               layout_before_["stored"].is_array() ? layout_before_["stored"] : Json::array());
    // A layout without hangings is not the same as one with none hung, so a key that was absent
    // before is removed again.
    if (const Json* hung = layout_before_.find("hangings"))
        layout.set("hangings", *hung);
    else
        layout.erase("hangings");
    Json& inventory = profile.edit("inventory");
    for (const auto& [id, before] : inventory_before_.entries()) {
        if (!before.is_object() || !inventory.contains(id))
            continue;
        // Stands in where the old record says nothing about being displayed, so that such a thing
        // stays as it is.
        const bool now = inventory[id]["displayed"].to_bool();
        inventory.edit(id).set("displayed", before["displayed"].to_bool(now));
    }
    if (!gameplay_->session->commit_snapshot(profile))
        return false;
    gameplay_->things->refresh();  // what comes out needs a place
    gameplay_->room_defaults->install();
    gameplay_->things->bring_back();
    return true;
}

bool EditMode::restore_default_layout() {
    Placement& placement = *gameplay_->placement;
    if (placement.active)
        placement.cancel();
    Json profile = gameplay_->session->snapshot();
    Json& layout = profile.edit("layout");
    Json stored = Json::array();
    const ShopService& shop = *gameplay_->shop;
    // The new layout starts with nothing placed. Pieces that belong to something bought go into
    // storage, and the other sold pieces are not entered at all.
    for (const std::string& piece : shop.sold_pieces()) {
        if (shop.bought(shop.sold_with(piece)))
            stored.push(piece);
    }
    layout.set("items", Json::object());
    layout.set("stored", std::move(stored));
    if (!gameplay_->session->commit_snapshot(profile))
        return false;
    gameplay_->things->refresh();  // what comes out needs a place
    gameplay_->room_defaults->install();
    gameplay_->things->refresh();
    gameplay_->things->layout_changed.emit();
    return true;
}

// --- A finger on a thing takes it along ---

bool EditMode::movable(const std::string& id) const {
    const auto* thing = gameplay_->placement->thing(id);
    return thing && thing->node && thing->node->visible_in_tree();
}

// Tests up to nine points: the eight corners, drawn in towards the centre, and the centre itself.
// A corner 0.5 from the centre is tested at 0.4. One point at which the thing itself is hit is
// enough to count as in sight. The id must belong to a target with a node, which thing_at() checks
// beforehand.
bool EditMode::out_of_sight(const std::string& id) const {
    constexpr float WITHIN = 0.8f;  // its corners are mostly air
    const Inspection::Entry& entry = *gameplay_->inspection->find_target(id);
    const Camera& camera = *SpaceWorld::main(*tree()).camera();
    const Box box = entry.target.bounds();
    const auto seen = [&](Vec3 point) {
        return gameplay_->inspection->target_at(camera.project(entry.node->to_global(point))) == id;
    };
    for (int i = 0; i < 8; ++i)
        if (seen(lerp(box.center(), box.corner(i), WITHIN)))
            return false;
    return !seen(box.center());
}

// Of a thing that stands wholly behind another only the dot shows: a finger on that means it. So
// does one on a dot that lies on the crow, or on whatever else is never moved.
std::string EditMode::thing_at(Vec2 point) const {
    const Camera& camera = *SpaceWorld::main(*tree()).camera();
    std::string dotted;
    for (const RoomThings::Item& item : gameplay_->things->room_items()) {
        const Inspection::Entry* entry = gameplay_->inspection->find_target(item.id);
        if (item.stored || !entry || !entry->node || !movable(item.id))
            continue;
        const Vec3 dot = entry->node->to_global(entry->target.bounds_center);
        // A point behind the camera has no meaningful place on the screen, so it is ruled out
        // before the distance is measured.
        if (camera.behind(dot) ||
            distance(camera.project(dot), point) >= Tokens::pt(*this, ON_DOT_PT))
            continue;
        // A hidden thing wins at once, even over a movable one in front of it. One in sight is
        // only remembered, and serves when the target under the finger cannot be moved; of several
        // such dots the last in the list counts.
        if (out_of_sight(item.id))
            return item.id;
        dotted = item.id;
    }
    const std::string id = gameplay_->inspection->target_at(point);
    return movable(id) ? id : dotted;
}

bool EditMode::tap(Vec2 point) {
    if (!on_)
        return false;
    // The own ways are asked before any thing, and while the mode is on a tap is answered with
    // true even if it meets nothing.
    if (std::ranges::any_of(own_ways, [&](const OwnWay& way) { return way.tapped(point); }))
        return true;
    if (const std::string id = thing_at(point); !id.empty())
        gameplay_->things->begin_item_placement(id);
    return true;
}

void EditMode::begin_pointer(Vec2 point) {
    gameplay_->things->leave_view();
    Placement& placement = *gameplay_->placement;
    // During a placement the press belongs to it and no thing is noted, so drag_pointer() then
    // answers false.
    if (placement.active)
        placement.press(point);
    pressed_at_ = point;
    under_finger_.clear();
    if (on_ && !placement.active)
        under_finger_ = thing_at(point);
}

bool EditMode::drag_pointer(Vec2 point) {
    // A drag over a noted thing is claimed from the start, but moves nothing before 6 pt: at 5 pt
    // the answer is true and the thing stays put. With nothing noted it is false.
    if (under_finger_.empty() || distance(point, pressed_at_) < Tokens::pt(*this, TAKES_AFTER_PT))
        return !under_finger_.empty();
    CameraRig& rig = gameplay_->inspection->rig();
    const Vec2 gaze = rig.room_angles;
    // Emptying under_finger_ here lets one press start at most one placement.
    gameplay_->things->begin_item_placement(std::exchange(under_finger_, ""));
    rig.room_angles = gaze;  // it is in sight: the finger lies on it
    Placement& placement = *gameplay_->placement;
    // The placement may not have come about, so this follows its state.
    took_ = placement.active;
    // Grasped where the press began and then moved to the present point, so the distance covered
    // while waiting is made up.
    placement.grasp(pressed_at_);
    placement.move_screen(point);
    return true;
}

bool EditMode::end_pointer(bool) {
    under_finger_.clear();
    // Answers true once for a drag that started a placement, and is reset for the next press.
    return std::exchange(took_, false);
}
