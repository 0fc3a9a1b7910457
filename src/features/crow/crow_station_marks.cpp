/*
 * Prepares the room for the crow's stations in one pass: it gives a soft beanbag a surface to rest
 * on, makes the marker nodes that the file lists under each thing, and then has station_anchors go
 * over the room's solids. It takes the room as it stands, so things added later get no marks from
 * this pass.
 */
#include "features/crow/crow_station_marks.h"

#include "features/crow/neighbours.h"
#include "features/crow/station_anchors.h"
#include "features/room_set/beanbag.h"
#include "platform/base/json.h"
#include "platform/device/folders.h"
#include "platform/tree/scene_tree.h"
#include "room/placement.h"
#include "room/room_solids.h"

namespace {

// The crow may sink into the beanbag, which is in its way otherwise.
void open_beanbag(const Node& world) {
    constexpr float RADIUS_M = 0.18f, BELOW_M = 0.02f;
    auto* placement = world.find<Placement>(Placement::NODE);
    const auto* bag = world.tree()->first<Beanbag>("mossglade_beanbag");
    auto* piece = world.find<SpaceNode>("beanbag_01");
    if (!placement || !bag || !piece || !bag->soft())
        return;
    PlacementSurface top;
    top.surface_id = "crow.beanbag.rest";
    top.surface_kind = "crow_rest";
    top.anchor_path = piece->name();
    // The origin is kept in the piece's own space, 2 cm below the seat. The extent is the full
    // width, 36 cm, and the ellipse below takes the radius of 18 cm.
    top.origin = piece->to_local(bag->seat_point() - UP * BELOW_M);
    top.extent = Vec2{RADIUS_M, RADIUS_M} * 2.0f;
    top.support_owner = piece;
    top.inner_ellipse = {RADIUS_M, RADIUS_M};
    top.snap_to_rest_center = true;
    placement->add_surface(std::move(top));
}

}  // namespace

void mark_stations(const Node& world) {
    open_beanbag(world);
    const Json marks = read_data("features/companionship/station_marks.json");
    for (const Json::Entry& row : marks.entries()) {
        auto* thing = world.find_below<SpaceNode>(row.key);
        if (!thing)
            continue;
        for (const Json::Entry& mark : row.value.entries()) {
            // A second pass finds its own marks here and makes no doubles.
            if (thing->find_below(mark.key))
                continue;
            const Json& at = mark.value;
            thing->make<SpaceNode>(mark.key).set_position(
                {at[0].to_float(), at[1].to_float(), at[2].to_float()});
        }
    }
    for (Node* thing : world.tree()->group(RoomSolids::GROUP)) {
        if (auto* prop = as<SpaceNode>(thing))
            station_anchors::install(*prop);
    }
}
