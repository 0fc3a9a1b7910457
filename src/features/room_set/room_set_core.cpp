/*
 * Prepares the room's furniture for placement. bind() reads a record for each piece and gives it,
 * where the record says so, a hidden footprint and a top on which other things can stand. It then
 * lets the nest onto ledges if the setting allows it, and finally rewrites a saved layout that
 * still names the old shelf. Without a Placement none of this happens.
 */
#include "features/room_set/room_set_core.h"

#include <algorithm>

#include "core/game_session.h"
#include "core/setting.h"
#include "features/household/household.h"
#include "platform/base/log.h"
#include "platform/device/folders.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/visual.h"
#include "room/inspection.h"
#include "room/placement.h"

namespace {

constexpr Setting<bool> CUSHION_ON_SILL{"placement", "cushion_on_sill", true};
constexpr float ABOVE_TOP_M = 0.6f;  // the tallest thing that may stand on furniture
constexpr const char* NEST = "cushion_nest_01";

// An older room's wall shelf, which held its books and its plant in one piece.
constexpr const char *OLD_SHELF = "wall_shelf_pothos_01", *SHELF = "wall_shelf_01";
constexpr Vec2 OLD_SHELF_CENTRE{-0.00625f, 0.1057f};  // of its body, from its origin
constexpr const char* ON_SHELF[]{"shelf_books_01", "pothos_pot_01"};

// The outline by which it stands, for a shape that reaches far beyond it.
void draw_foot(SpaceNode& piece, Vec2 size) {
    auto& foot = piece.make<SpaceNode>("Footprint");
    foot.set_visible(false);
    foot.make<MeshNode>("Outline").set_mesh(make_plane(size));
}

// Builds the path by climbing to the parent first: a SupportPlane in a node Shelf right below the
// world gives "Shelf/SupportPlane". The node has to lie below the world, since the climb ends only
// there.
std::string path_below(const Node& world, const Node& node) {
    return node.parent() == &world ? node.name()
                                   : path_below(world, *node.parent()) + "/" + node.name();
}

}  // namespace

bool RoomSetCore::cushion_on_sill() {
    return CUSHION_ON_SILL.get();
}

void RoomSetCore::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    if (!gameplay.placement)
        return;
    const Json pieces = read_data("features/room_set/pieces/pieces.json");
    for (const auto& [id, record] : pieces["pieces"].entries()) {
        auto* thing = gameplay.placement->thing(id);
        if (!thing || !thing->node)
            continue;
        if (record.contains("foot"))
            draw_foot(*thing->node, {record["foot"][0].to_float(), record["foot"][1].to_float()});
        if (record.contains("top"))
            add_top(*thing->node, id, record);
        thing->carries_along = record["carries"].to_bool();
    }
    auto* nest = gameplay.placement->thing(NEST);
    if (nest && cushion_on_sill() && !nest->rule->allows("ledge")) {
        // The rule is held by a shared pointer, so it is copied and the copy widened; a change in
        // place would reach every other holder of the same rule.
        auto rule = std::make_shared<PlacementRule>(*nest->rule);
        rule->allowed_surface_kinds.emplace_back("ledge");
        nest->rule = std::move(rule);
    }
    take_over_old_shelf();
}

void RoomSetCore::add_top(Node& piece, std::string_view id, const Json& record) {
    const Node* plane = piece.find_below("SupportPlane");
    // A piece whose model has no such plane offers no top, whatever its record says.
    if (!plane)
        return;
    const auto* entry = gameplay_->inspection->find_target(id);
    PlacementSurface top;
    top.surface_id = record["top"].to_text();
    top.display_name = entry ? entry->target.display_name : std::string(id);
    top.surface_kind = "shelf";
    top.anchor_path = path_below(*gameplay_->world, *plane);
    top.extent = {record["surface"][0].to_float(), record["surface"][1].to_float()};
    top.max_height = ABOVE_TOP_M;
    top.on_furniture = true;
    // Ties the surface to its piece. RoomDefaults::first_place() looks the piece up by this node
    // to follow it when it has been moved.
    top.furniture_owner = as<SpaceNode>(&piece);
    gameplay_->placement->add_surface(std::move(top));
}

// The new one hangs where the player had hung the old one, or lies in the drawer with all it holds.
void RoomSetCore::take_over_old_shelf() {
    const auto* shelf = gameplay_->placement->thing(SHELF);
    // All edits go into this snapshot and are handed over together at the end, so a return before
    // that leaves the session as it was.
    Json profile = gameplay_->session->snapshot();
    Json& layout = profile.edit("layout");
    const Json old = layout["items"][OLD_SHELF];
    const auto away = layout["stored"].items();
    const bool was_stored = std::ranges::count(away, Json(OLD_SHELF)) > 0;
    // Once the change is committed, neither list names the old shelf any more, and later runs end
    // here.
    if (!shelf || (old.is_null() && !was_stored))
        return;
    Json& items = layout.edit("items");
    // A spot already saved for the new shelf wins; the old entry is then merely dropped.
    if (!old.is_null() && !items.contains(SHELF)) {
        const Vec3 body = shelf->box.center();
        // A saved uv marks the centre of the body, and the two shelves have theirs at different
        // offsets from their origins. Hence from the old centre to the origin and on to the new
        // centre: (0.5, 0.3) gives the origin (0.50625, 0.1943), to which the new body's centre is
        // added.
        const Vec2 at =
            Vec2{old["uv"][0].to_float(), old["uv"][1].to_float()} - OLD_SHELF_CENTRE + body.xy();
        items.set(SHELF, Json::object({{"surface_id", old["surface_id"].to_text("wall_right")},
                                       {"uv", Json::array({at.x, at.y})},
                                       {"turns", 0}}));
    }
    items.erase(OLD_SHELF);
    if (was_stored) {
        Json stored = Json::array();
        for (const Json& id : layout["stored"].items()) {
            if (id.to_text() != OLD_SHELF)
                stored.push(id);
        }
        // Adds an id once and takes it out of the placed items, so that nothing is both in the
        // drawer and in the room.
        const auto put_away = [&](const char* id) {
            if (!std::ranges::count(stored.items(), Json(id)))
                stored.push(id);
            items.erase(id);
        };
        put_away(SHELF);
        // The old shelf was one piece with its books and plant, so these go into the drawer with
        // it.
        std::ranges::for_each(ON_SHELF, put_away);
        layout.set("stored", std::move(stored));
    }
    if (!gameplay_->session->commit_snapshot(profile))
        log_warning("room_set_core: the old shelf's spot could not be carried over");
}
