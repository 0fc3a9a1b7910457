/*
 * Keeps the list of things that can be looked at, finds the one meant by a point on the screen,
 * and brings camera, crow and HUD into line with it. A tap runs from tap_screen through target_at
 * and activate to answer, which plays the feedback and tells the listeners, and then to look_at,
 * which moves the view. Leafing with navigate uses answer and look_at directly. active_id and
 * window_mode_ hold the state they share; look_at and return_to_room change them together. Other
 * nodes are looked up under the parent on each use, and most may be absent.
 */
#include "room/inspection.h"

#include <algorithm>
#include <cassert>

#include "core/input_coordinator.h"
#include "platform/base/log.h"
#include "platform/device/clock.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/finger_aim.h"
#include "room/navigation_hud.h"
#include "room/placing.h"
#include "room/room_neighbours.h"
#include "room/tap_feedback.h"
#include "room/touch.h"
#include "room/view_light.h"

namespace {

constexpr float CROW_WAY_S = 0.48f;
constexpr std::int64_t HASTY_MS = 350;

const char* name_of(InspectionTarget::Kind kind) {
    constexpr const char* NAMES[] = {"object", "window", "crow"};
    return NAMES[static_cast<int>(kind)];
}

}  // namespace

Inspection::Inspection(std::vector<InspectionTarget> targets)
    : Node("Inspection"), fixed_(std::move(targets)) {
    hear_unhandled_input();
}

void Inspection::ready() {
    // Remembered before anything moves the crow, since set_window_mode sends it back here when the
    // window is left.
    if (const auto* crow = parent()->find<SpaceNode>("CrowAnchor"))
        crow_home_ = crow->global_position();
    for (InspectionTarget& target : std::exchange(fixed_, {}))
        register_target(std::move(target));
    // Put off until later, and until then target_at finds nothing, so no tap can arrive before the
    // HUD has been bound.
    defer([this] {
        if (auto* hud = parent()->find<NavigationHud>("NavigationHUD"))
            hud->bind_controller(*this);
        ready_for_input_ = true;
    });
}

void Inspection::register_target(InspectionTarget target) {
    // IDs must be unique, as find_target stops at the first match.
    assert(!find_target(target.target_id) && "Duplicate inspection target ID");
    auto* node = parent()->find<SpaceNode>(target.node_path);
    // A missing node is no failure: the target is left out and the others still register.
    if (!node) {
        log_warning("Nothing to look at under " + target.node_path);
        return;
    }
    Entry& entry = registry_.emplace_back(std::move(target), node);
    // The window gets neither pick box nor feedback, which is why answer checks the feedback
    // before playing it.
    if (entry.target.kind != InspectionTarget::Kind::WINDOW) {
        add_pick_box(entry);
        entry.feedback = &node->make<TapFeedback>("TapFeedback");
        if (auto* model = node->find<SpaceNode>("Model"))
            entry.feedback->configure(*model);
    }
    // Comes before the signal, so that listeners already find the new target in the navigation
    // order.
    refresh_navigation();
    target_registered.emit(entry);
}

void Inspection::add_pick_box(Entry& entry) {
    std::vector<Box> boxes = entry.target.touch_boxes;
    // Without touch boxes of its own, the target can be touched on its whole bounds.
    if (boxes.empty())
        boxes.push_back(entry.target.bounds());
    for (const Box& box : boxes) {
        auto& area = entry.node->make<PickBox>("InspectionArea");
        area.size = box.size();
        area.set_position(box.center());
        // Leads from a box back to its target, however many boxes that target has.
        area.set_meta("target_id", entry.target.target_id);
    }
}

const Inspection::Entry* Inspection::find_target(std::string_view id) const {
    const auto found = std::ranges::find(
        registry_, id, [](const Entry& e) { return std::string_view(e.target.target_id); });
    return found == registry_.end() ? nullptr : &*found;
}
Inspection::Entry* Inspection::find_target(std::string_view id) {
    return const_cast<Entry*>(std::as_const(*this).find_target(id));
}

void Inspection::refresh_navigation() {
    // Drops the remembered aim, because a target that was added, shown or hidden may change what
    // lies under the same point.
    aim_ = {};
    std::vector<const InspectionTarget*> shown;
    for (const Entry& entry : registry_) {
        if (entry.target.kind == InspectionTarget::Kind::OBJECT && entry.node &&
            entry.node->visible())
            shown.push_back(&entry.target);
    }
    // Equal order indices are settled by ID, so the order does not depend on who registered first:
    // (2, "b"), (2, "a"), (1, "z") become z, a, b.
    std::ranges::sort(shown, {}, [](const InspectionTarget* target) {
        return std::pair(target->order_index, std::string_view(target->target_id));
    });
    navigation_.clear();
    for (const InspectionTarget* target : shown)
        navigation_.push_back(target->target_id);
}

void Inspection::answer_for(std::string_view target_id, Node& owner, ThingAnswers answers) {
    answers_.push_back({std::string(target_id), &owner, std::move(answers)});
}

// Several owners may answer for one target. The first in order of arrival whose tool is offered
// now wins, so the result can change from call to call.
CloseUpTool* Inspection::tool_for(std::string_view target_id) const {
    for (const Answer& answer : answers_)
        if (answer.owner && answer.target_id == target_id && answer.does.tool &&
            answer.does.tool->offered())
            return answer.does.tool;
    return nullptr;
}

std::vector<const ThingAnswers*> Inspection::touch_answers() const {
    std::vector<const ThingAnswers*> heard;
    const bool open = may_touch();
    for (const Answer& answer : answers_) {
        const DirectHandler* const touches = answer.does.touches;
        if (!answer.owner || !touches)
            continue;
        // A handler that holds a pointer is still heard after its close-up has ended or touching
        // is no longer allowed, so that it learns of the release.
        const bool asked = (open && in_close_up(answer.target_id)) || touches->has_pointer();
        // One handler may answer for several targets but must hear each touch once.
        if (asked && std::ranges::find(heard, touches, &ThingAnswers::touches) == heard.end())
            heard.push_back(&answer.does);
    }
    return heard;
}

// The rig must exist under the parent: unlike the other lookups, this one is not checked.
CameraRig& Inspection::rig() const {
    return *parent()->find<CameraRig>("CameraRig");
}

bool Inspection::world_input_allowed() const {
    return InputCoordinator::room_is_free(*parent());
}

bool Inspection::placing() const {
    const auto* placement = parent()->find<Placing>(Placing::NODE);
    return placement && placement->active;
}

bool Inspection::in_close_up(std::string_view target_id) const {
    if (active_id != target_id)
        return false;
    // active_id alone is not enough, since it can still be set while the rig is in another mode.
    const CameraRig::Mode mode = rig().mode;
    return mode == CameraRig::Mode::OBJECT || mode == CameraRig::Mode::WINDOW;
}

std::string Inspection::target_at(Vec2 screen_point) const {
    const SpaceWorld& space = SpaceWorld::main(*tree());
    if (!may_touch() || !ready_for_input_ || !space.camera())
        return {};
    // Each of those who hear of a touch asks anew.
    if (aim_.frame != tree()->frame_number() || aim_.point != screen_point)
        aim_ = {tree()->frame_number(), screen_point, aimed_at(space, registry_, screen_point)};
    const std::string& id = aim_.id;
    // In window mode the crow can still be tapped, other things only if their target allows it. An
    // empty string means that nothing was hit.
    if (id.empty() || id == "crow" || !window_mode_)
        return id;
    const Entry* entry = find_target(id);
    return entry && entry->target.allow_window_interaction ? id : std::string();
}

// The second tap of a hasty player was meant for the picture that has just gone.
void Inspection::tap_screen(Vec2 point) {
    // look_at sets the time. After a look at 1000 ms, a tap at 1300 is dropped and one at 1350
    // counts.
    if (Clock::ticks_ms() - looked_ms_ < HASTY_MS)
        return;
    if (const std::string id = target_at(point); !id.empty())
        activate(id, true);
}

void Inspection::activate(const std::string& id, bool user_tap) {
    Entry* entry = find_target(id);
    if (!world_input_allowed() || !entry || !entry->node)
        return;
    answer(*entry, user_tap);
    // It may have been what somebody waited for, who now has the player's attention.
    const bool free = world_input_allowed();
    // A tap on the crow gets its answer but never moves the view; the same goes for targets
    // without focus_on_tap.
    if (free && entry->target.kind != InspectionTarget::Kind::CROW && entry->target.focus_on_tap)
        look_at(*entry);
}

void Inspection::answer(Entry& entry, bool user_tap) {
    const InspectionTarget& target = entry.target;
    if (entry.feedback)
        entry.feedback->play(target.kind == InspectionTarget::Kind::CROW);
    // When navigate comes here user_tap is false: the tapped calls are left out, but feedback and
    // signal still happen.
    for (std::size_t i = 0; user_tap && i < answers_.size(); ++i) {
        const Answer& answer = answers_[i];
        if (answer.owner && answer.target_id == target.target_id && answer.does.tapped)
            answer.does.tapped();
    }
    target_activated.emit(target.target_id, user_tap);
}

void Inspection::look_at(Entry& entry) {
    const InspectionTarget& target = entry.target;
    // The same target may be opened again once the rig is back in the room, so the ID is not
    // compared alone.
    const bool open = target.target_id == active_id && rig().mode != CameraRig::Mode::ROOM;
    if (open || !entry.node)
        return;
    active_id = target.target_id;
    looked_ms_ = Clock::ticks_ms();
    // Also switches the mode off when the view goes from the window straight to an object, which
    // sends the crow home.
    set_window_mode(target.kind == InspectionTarget::Kind::WINDOW);
    rig().focus_target(target, *entry.node);
    refresh_hud();
    print_line(std::string("MOSSGLADE_VIEW ") + name_of(target.kind) + " target=" + active_id);
}

void Inspection::refresh_hud() {
    if (auto* hud = parent()->find<NavigationHud>("NavigationHUD"))
        hud->refresh();
}

void Inspection::enter_window_focus() {
    if (rig().mode == CameraRig::Mode::ROOM && !placing())
        activate("window");
}

void Inspection::return_to_room() {
    // While something else holds the input the view stays as it is, and the caller is not told.
    if (!world_input_allowed())
        return;
    active_id.clear();
    set_window_mode(false);
    rig().return_to_room();
    refresh_hud();
}

void Inspection::navigate(int step) {
    const auto* host = parent()->find<CloseUpHost>("Gameplay");
    if (!world_input_allowed() || (host && host->closeup_switch_locked()))
        return;
    const auto at = std::ranges::find(navigation_, active_id);
    // In the room, or at a target that is not in the list such as the window, there is nowhere to
    // leaf from.
    if (at == navigation_.end())
        return;
    const int count = static_cast<int>(navigation_.size());
    // Adding count before the last remainder keeps the index from going negative. With 5 things,
    // at 0 and step -1: (0 - 1 + 5) % 5 = 4, the last one.
    const int next = (static_cast<int>(at - navigation_.begin()) + step % count + count) % count;
    // Also to things that keep the view when they are tapped: leafing would end at them.
    Entry* entry = find_target(navigation_[next]);
    if (!entry->node)
        return;
    answer(*entry, false);
    look_at(*entry);
}

void Inspection::set_window_mode(bool on) {
    // Going from one object to another changes nothing here, so the crow is not sent off again.
    if (window_mode_ == on)
        return;
    window_mode_ = on;
    if (auto* light = parent()->find<ViewLight>("LightingRig/ViewLighting"))
        light->set_window_focus(on);
    const auto* perch = parent()->find<SpaceNode>("WindowUnit/PerchAnchor");
    // Without a perch the crow is not sent at all, neither there nor home.
    if (perch)
        send_crow(on ? perch->global_position() : crow_home_);
}

void Inspection::send_crow(Vec3 destination) {
    // If there is a mover, it alone decides how the crow travels. The tween below is for rooms
    // without one.
    if (auto* crow = parent()->find<CrowMover>("CrowBehavior")) {
        crow->send_to(destination);
        return;
    }
    auto* anchor = parent()->find<SpaceNode>("CrowAnchor");
    if (!anchor)
        return;
    // An earlier flight must end first, or two tweens would both write the anchor's position.
    if (crow_way_)
        crow_way_->stop();
    crow_way_ = anchor->tween();
    crow_way_->to(
        CROW_WAY_S, Ease::sine_in_out, destination, [anchor] { return anchor->global_position(); },
        [anchor](Vec3 at) { anchor->set_global_position(at); });
}

void Inspection::unhandled_input(InputEvent& event) {
    const auto* host = parent()->find<CloseUpHost>("Gameplay");
    // Cancel leaves a close-up, or another view outside the room unless the host holds it. While
    // an item is being placed the event stays unhandled, free for others to take.
    if (event.is_cancel() && world_input_allowed() && rig().mode != CameraRig::Mode::ROOM &&
        !placing() && (in_close_up(active_id) || !host || !host->holds_view())) {
        event.handled = true;
        return_to_room();
    }
}
