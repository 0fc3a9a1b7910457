// How a place is taken, kept in the profile and brought back.
#include <algorithm>

#include "core/game_session.h"
#include "core/profile_schema.h"
#include "platform/base/log.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/visual.h"
#include "room/held_thing.h"
#include "room/placement.h"
#include "room/placement_neighbours.h"

namespace {

// Notes on each stand mesh whether it is shown while the thing stands, so that folding it away for
// a wall can be undone.
constexpr const char* STAND_WAS_SHOWN = "placement_stand_visible";
// The cord starts 12 mm below the upper edge of the surface and 6 mm in front of it.
constexpr float CORD_RADIUS_M = 0.0015f, CORD_BELOW_M = 0.012f, CORD_LIFT_M = 0.006f;
constexpr float LEAST_YAW_DEG = 0.0001f;

// Finds stands by the beginning of their names, and only among meshes; a group node of that name
// is passed over.
void each_stand(Node& model, const std::function<void(Node&)>& call) {
    model.visit([&](Node& part) {
        if (as<MeshNode>(&part) && part.name().starts_with("FrameStand"))
            call(part);
    });
}

}  // namespace

// Overwrites what was noted before, unlike `set_stand`. Call it while the stands are unfolded: on
// a hanging frame it would note "hidden", and they would stay hidden after the frame is taken
// down.
void Placement::capture_stand_visibility(Node& model) {
    each_stand(model, [](Node& stand) { stand.set_meta(STAND_WAS_SHOWN, stand.visible()); });
}

// A frame's feet are folded away while it hangs.
void Placement::set_stand(Node& model, bool hanging) {
    each_stand(model, [&](Node& stand) {
        // Noted before the first change and not again: after hanging, `visible()` is false by our
        // own doing.
        if (!stand.meta(STAND_WAS_SHOWN))
            stand.set_meta(STAND_WAS_SHOWN, stand.visible());
        // A stand that was hidden from the start stays hidden on a table as well.
        stand.set_visible(stand.meta(STAND_WAS_SHOWN, true) && !hanging);
    });
}

// Position and rotation are set apart so that the node keeps its own scale, which a pose does not
// carry.
void Placement::put(Thing& item, const Transform& pose) {
    item.node->set_position(pose.origin);
    item.node->set_rotation(pose.basis.euler());
}

// Asks for a transform, not for a valid evaluation. `load_layout` relies on that to put things
// back where the rules would no longer let them.
void Placement::apply_placement(const std::string& id, const PlacementEvaluation& value) {
    Thing* item = thing(id);
    if (!item || !item->node || !value.transform)
        return;
    // Without a placement, `save_layout` has nothing new to write for it and carries its stored
    // entry on.
    if (excluded && excluded(id)) {
        item->placement.reset();
        return;
    }
    // It has a real place again, so the next save writes that one instead of the old entry.
    std::erase(left_in_profile_, id);
    put(*item, *value.transform);
    if (Node* model = item->node->find("Model"))
        set_stand(*model, value.hanging);
    // Has to be set before `hang_cord`, which reads surface, point and transform from it.
    item->placement = value;
    hang_cord(*item);
}

// The old cord goes before anything is tested, so a thing that moves from the window to a table
// loses it. The caller must have set a placement with a transform.
void Placement::hang_cord(Thing& item) {
    if (Node* old = item.node->find(HeldThing::CORD))
        item.node->take(*old);
    const PlacementSurface* from = surface(item.placement->surface_id);
    if (!from || from->surface_kind != "window_frame")
        return;
    // v counts from the middle of the surface: on one that is 1 m high the cord starts at 0.5 -
    // 0.012 = 0.488.
    const PlacementSurface::Frame frame = from->frame(room());
    const Vec3 top =
        frame.at({item.placement->uv.x, from->extent.y / 2 - CORD_BELOW_M}) + frame.n * CORD_LIFT_M;
    // Sideways the middle of the room it takes, but the height comes from the box without the
    // stand, or the cord would end at the top of a folded stand.
    Vec3 bottom = item.placement->occupied.center();
    bottom.y = (*item.placement->transform * item.hanging_box).max.y;
    const Vec3 way = top - bottom;
    auto& cord = item.node->make<MeshNode>(HeldThing::CORD);
    cord.set_mesh(make_cylinder({.bottom_radius = CORD_RADIUS_M,
                                 .top_radius = CORD_RADIUS_M,
                                 .height = way.length(),
                                 .around = 5},
                                Material::plain(Color::hex(0xB98A5E))));
    // Both ends are points in the room while the cord is a child of the thing, hence the global
    // transform. The cylinder is turned from upright to the line between them and set halfway.
    cord.set_global_transform({Basis(Quat::between(UP, way)), (top + bottom) * 0.5f});
}

// --- The profile ---

Json Placement::layout_entry(const PlacementEvaluation& value) {
    Json entry = Json::object({{"surface_id", value.surface_id},
                               {"uv", Json::array({value.uv.x, value.uv.y})},
                               {"turns", value.turns}});
    // A yaw as good as zero is left out of the entry.
    if (std::abs(value.yaw_offset_deg) > LEAST_YAW_DEG)
        entry.set("yaw_offset_deg", value.yaw_offset_deg);
    return entry;
}

// The question keeps just a view of `id`, which has to outlive it.
PlacementJudge::Question Placement::question_for(const std::string& id, const Json& stored) {
    return {.id = id,
            .surface_id = stored["surface_id"].to_text(),
            .uv = {stored["uv"][0].to_float(), stored["uv"][1].to_float()},
            .turns = static_cast<int>(stored["turns"].to_int()),
            .yaw_offset_deg = stored["yaw_offset_deg"].to_float()};
}

// Builds the list of items from where things stand now, then `pending`, then what the profile
// knows and the room does not. False when there is no session or the commit fails.
bool Placement::save_layout(const std::string& pending_id, const PlacementEvaluation* pending) {
    auto* session = room().find<GameSession>("GameSession");
    if (!session)
        return false;
    Json items = Json::object();
    for (const Thing& item : things()) {
        // `load_layout` found no place for it. Where it stands now is not the player's choice and
        // must not replace the saved entry.
        const bool stays = std::ranges::count(left_in_profile_, item.id) > 0;
        if (item.placement && !stays && !(excluded && excluded(item.id)))
            items.set(item.id, layout_entry(*item.placement));
    }
    // Comes after the loop so that the place about to be taken wins over the one that the thing
    // still has.
    if (pending)
        items.set(pending_id, layout_entry(*pending));
    Json layout = session->section("layout");
    // Keeps entries of things that are not in the room, are excluded or could not be placed. A
    // known thing without a placement is not among them, so putting it away drops its entry.
    for (const auto& [id, stored] : layout["items"].entries()) {
        const bool unknown = !thing(id) || (excluded && excluded(id)) ||
                             std::ranges::count(left_in_profile_, id) > 0;
        if (unknown && !items.contains(id) && stored.is_object())
            items.set(id, stored);
    }
    layout.set("items", items);
    if (PlacementHost* saves = host())
        return saves->commit_placement(pending_id, layout);
    return session->commit_sections({{"layout", layout}});
}

void Placement::load_layout() {
    const auto* session = room().find<GameSession>("GameSession");
    const Json items = session ? session->view("layout")["items"] : Json();
    // An empty or malformed list changes nothing: things stay at their first places.
    if (items.empty() || !Schema::layout_error(items).empty())
        return;
    left_in_profile_.clear();
    // A thing may stand on one that comes later in the list: everything is put down as often as
    // shelves can stand on shelves, and judged when all are in place.
    constexpr int STOREYS = 3;
    // Four rounds. Say the list is lamp, shelf, chest, each standing on the next: the chest is
    // right after the first, the shelf after the second, the lamp after the third, and the fourth
    // judges them.
    for (int pass = 0; pass <= STOREYS; ++pass) {
        for (const auto& [id, stored] : items.entries()) {
            if (!thing(id))
                continue;
            Question question = question_for(id, stored);
            question.own_clearance_only = true;  // as it was allowed then
            const PlacementEvaluation there = evaluate(question);
            // Put down even when something is in the way, for that may itself still be waiting to
            // be moved.
            if (there.transform) {
                apply_placement(id, there);
            } else if (pass == STOREYS) {
                // Earlier rounds cannot tell, as the surface may depend on something further down
                // the list.
                left_in_profile_.push_back(id);
            }
            if (pass == STOREYS && !there.valid())
                log_warning(
                    "Saved item no longer passes the placement rules, kept as saved: " + id +
                    " / " + PlacementEvaluation::code_of(there.reason) + " / " + there.blocker_id);
        }
        // What has only its first place comes along with the furniture that it stands on.
        for (const Thing& thing : things()) {
            const PlacementSurface* below =
                thing.placement ? surface(thing.placement->surface_id) : nullptr;
            // What has an entry of its own was dealt with above; this would be a second opinion on
            // it.
            if (!below || !below->on_furniture || items.contains(thing.id))
                continue;
            const PlacementEvaluation there =
                evaluate({thing.id, below->surface_id, thing.placement->uv, thing.placement->turns,
                          thing.placement->yaw_offset_deg, true});
            if (there.transform)
                apply_placement(thing.id, there);
        }
    }
}
