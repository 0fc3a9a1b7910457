/*
 * Keeps the surfaces, things and obstacles that a placement is judged against, and answers
 * questions of geometry about them: how much room a thing takes, what rests on it, what the crow
 * needs free and where the feet stand. enroll() measures a thing from its meshes, in a frame that
 * moves with it. occupied() and feet_of() later carry those measures to the pose of its placement,
 * or to the node's own pose while it has none. A thing whose model has changed therefore has to be
 * enrolled again before its box is right.
 */
#include "room/placement_judge.h"

#include <algorithm>

#include "core/setting.h"
#include "platform/space/model_node.h"
#include "room/inspection.h"
#include "room/placement_neighbours.h"

namespace {

constexpr Setting<bool> FOOTPRINTS{"placement", "footprints", true};
constexpr float TRAILS_M = 0.05f;         // below its own ground
constexpr float ACTIVITY_HEIGHT = 0.42f;  // of the crow's room over its blanket
constexpr Vec3 PERCH{0.32f, 0.4f, 0.26f};

// Goes through single vertices, because the bounds of a whole mesh would also take in what lies
// above the height. The box stays empty when no vertex is below it.
Box box_below(Node& drawn, const Transform& into, float height) {
    Box box;
    drawn.visit([&](Node& part) {
        const auto* mesh = as<MeshNode>(&part);
        if (!mesh || !mesh->mesh())
            return;
        const Transform place = into * mesh->global_transform();
        for (const Surface& surface : mesh->mesh()->surfaces)
            for (const Vec3 position : surface.positions)
                if (const Vec3 point = place * position; point.y < height)
                    box.add(point);
    });
    return box;
}

}  // namespace

const char* PlacementEvaluation::code_of(Reason reason) {
    switch (reason) {
        case Reason::READY:
            return "ready";
        case Reason::NO_SURFACE:
            return "no_surface";
        case Reason::CANNOT_ATTACH:
            return "cannot_attach";
        case Reason::ALREADY_OBJECT:
            return "already_object";
        case Reason::KEEP_PLANTER_TIN:
            return "keep_planter_tin";
        case Reason::EDGE:
            return "edge";
        case Reason::SHELF_HEIGHT:
            return "shelf_height";
        case Reason::BLOCKED_FURNITURE:
            return "blocked_furniture";
        case Reason::ACTIVITY_AREA:
            return "activity_area";
        case Reason::CROW_NEAR:
            return "crow_near";
        case Reason::TOO_CLOSE:
            return "too_close";
        case Reason::CROW_RESTS:
            break;
    }
    // Only CROW_RESTS ends here among the listed reasons. Without a default case, a compiler that
    // checks enum switches can point out a new Reason that has no code.
    return "";
}

bool PlacementJudge::footprints_on() {
    return FOOTPRINTS.get();
}

// --- Surfaces ---

void PlacementJudge::add_surface(PlacementSurface surface) {
    // The first surface with an id stays; a later one with the same id is dropped, not merged.
    if (!this->surface(surface.surface_id))
        surfaces.push_back(std::make_shared<PlacementSurface>(std::move(surface)));
}

PlacementSurface* PlacementJudge::surface(std::string_view id) const {
    const auto found = std::ranges::find(
        surfaces, id, [](const auto& s) { return std::string_view(s->surface_id); });
    return found == surfaces.end() ? nullptr : found->get();
}

// The top of a piece of furniture goes with it.
bool PlacementJudge::surface_available(const PlacementSurface& surface) const {
    if (!surface.on_furniture)
        return true;
    // Furniture from the inventory must also be shown by the host; with no host in the room its
    // top is not available.
    if (!surface.inventory_id.empty()) {
        const auto* host = room().find<PlacementHost>(PlacementHost::NODE);
        if (!host || !host->shows_item(surface.inventory_id))
            return false;
    }
    const SpaceNode* owner = surface.furniture_owner.get();
    const Node* model = owner ? owner->find("Model") : nullptr;
    // An owner that is gone makes the surface unavailable. One without a "Model" child is judged
    // by its own visibility alone.
    return owner && owner->visible_in_tree() && (!model || model->visible());
}

// --- Things ---

const PlacementJudge::Thing* PlacementJudge::thing(std::string_view id) const {
    const auto found = std::ranges::find(things_, id, &Thing::id);
    return found == things_.end() ? nullptr : &*found;
}
PlacementJudge::Thing* PlacementJudge::thing(std::string_view id) {
    return const_cast<Thing*>(std::as_const(*this).thing(id));
}

// Built from rotation and position only, so the node's scale is left out, as in
// PlacementEvaluation::transform.
Transform PlacementJudge::pose_of(const SpaceNode& node) {
    return {Basis::from_euler(node.rotation()), node.position()};
}
Transform PlacementJudge::pose_of(const Thing& thing) {
    // A thing's placement must hold a transform, for it is read here without a check.
    return thing.placement ? *thing.placement->transform : pose_of(*thing.node);
}

Box PlacementJudge::occupied(const Thing& thing) {
    // A reserved box goes before the placement's, and that before the box measured by enroll().
    if (thing.reserved)
        return *thing.reserved;
    return thing.placement ? thing.placement->occupied : pose_of(*thing.node) * thing.box;
}

// A null rule strikes the thing off, and a Thing pointer for that id must not be used afterwards.
// Enrolling a known id renews its node, rule and boxes but leaves its placement and reserved box
// alone.
void PlacementJudge::enroll(const std::string& id, SpaceNode& node,
                            std::shared_ptr<const PlacementRule> rule) {
    if (!rule) {
        std::erase_if(things_, [&](const Thing& known) { return known.id == id; });
        return;
    }
    Thing* known = thing(id);
    Thing& entry = known ? *known : things_.emplace_back(id);
    entry.node = &node;
    entry.rule = std::move(rule);
    entry.box = entry.hanging_box = {};
    entry.leaves = Vec3::none();
    // The pose has no scale, so the node's scale ends up in the measured boxes: a mesh 0.2 wide in
    // a node scaled by 1.5 counts as 0.3. The pose is relative to the parent while the meshes give
    // global transforms, so the parent must add no transform of its own.
    const Transform into = pose_of(node).inverse();
    Node* const model = node.find("Model");
    Node& drawn = model ? *model : node;
    drawn.visit([&](Node& part) {
        const auto* mesh = as<MeshNode>(&part);
        if (!mesh || !mesh->mesh() || mesh->local_bounds().empty())
            return;
        const Box box = (into * mesh->global_transform()) * mesh->local_bounds();
        entry.box.add(box);
        // Stand parts count for the standing box only, since they are no part of the thing when it
        // hangs.
        if (!mesh->name().starts_with("FrameStand"))
            entry.hanging_box.add(box);
    });
    // A thing without meshes becomes a point at its origin, so later sums never meet an empty box.
    if (entry.box.empty())
        entry.box = Box::at({}, {});
    if (entry.hanging_box.empty())
        entry.hanging_box = entry.box;
    // Long leaves hang over the edge: such a plant stands at its pot's foot.
    if (entry.rule->allows("shelf") && entry.box.min.y < -TRAILS_M && entry.box.max.y > 0.0f) {
        // A box from -0.30 to 0.25 becomes 0 to 0.25, and the middle of the vertices below -0.05
        // is kept in leaves. A dip of only -0.03 changes nothing. hanging_box was filled before
        // this and keeps its full depth.
        entry.leaves = box_below(drawn, into, -TRAILS_M).center();
        entry.box.min.y = 0.0f;
    }
}

// --- What is in the way ---

void PlacementJudge::set_obstacle(Obstacle obstacle) {
    // The old obstacle of that id goes first, so passing an empty box is the way to remove one.
    std::erase_if(obstacles_, [&](const Obstacle& known) { return known.id == obstacle.id; });
    if (!obstacle.box.empty())
        obstacles_.push_back(std::move(obstacle));
}

// The box is stored in its anchor's frame, and an empty path means the room itself. A missing or
// hidden anchor gives none, so the obstacle stops counting.
std::optional<Box> PlacementJudge::box_of(const Obstacle& obstacle) const {
    const auto* anchor = obstacle.anchor_path.empty()
                             ? as<const SpaceNode>(&room())
                             : room().find<SpaceNode>(obstacle.anchor_path);
    if (!anchor || !anchor->visible_in_tree())
        return std::nullopt;
    return anchor->global_transform() * obstacle.box;
}

std::vector<Box> PlacementJudge::kept_for_crow(const PlacementRule& rule) const {
    std::vector<Box> kept;
    // The box stands on the anchor and is centred on it sideways: with the anchor at x 1.0 it
    // reaches from 0.84 to 1.16. No rule waives it, unlike the blanket's.
    if (const auto* perch = room().find<SpaceNode>("WindowUnit/PerchAnchor"))
        kept.push_back(
            Box::at(perch->global_position() - Vec3{PERCH.x / 2, 0, PERCH.z / 2}, PERCH));
    const auto* blanket = room().find<SpaceNode>("ActivityBlanket");
    const auto* inspection = room().find<Inspection>("Inspection");
    const Inspection::Entry* target = inspection ? inspection->find_target("blanket") : nullptr;
    if (rule.allow_activity_area || !blanket || !target)
        return kept;
    const Vec3 size = target->target.bounds_size;
    // Begins a millimetre below the blanket's origin, so things standing level with it still
    // overlap the box.
    kept.push_back(Box::at(blanket->global_position() - Vec3{size.x / 2, 0.001f, size.z / 2},
                           {size.x, ACTIVITY_HEIGHT, size.z}));
    return kept;
}

// --- What rests on what ---

std::vector<PlacementJudge::Thing*> PlacementJudge::dependents(const Thing& thing) {
    std::vector<Thing*> found;
    for (Thing& other : things_) {
        if (&other != &thing && other.node && other.node->visible() && on_top_of(other, thing))
            found.push_back(&other);
    }
    return found;
}

// Goes by the record, not by geometry: the surface it was placed on must belong to the other's
// node. A thing without a placement is on top of nothing.
bool PlacementJudge::on_top_of(const Thing& above, const Thing& below) const {
    const PlacementSurface* on = above.placement ? surface(above.placement->surface_id) : nullptr;
    return on && on->on_furniture && on->furniture_owner == below.node;
}

// However flat one of them is.
bool PlacementJudge::side_by_side(const Thing& a, const Thing& b) {
    return a.placement && b.placement && a.placement->surface_id == b.placement->surface_id;
}

// Adds to the dependents whatever merely touches the top: its bottom within REST_M of it and the
// two boxes overlapping from above. Boxes that only share an edge do not overlap.
std::vector<PlacementJudge::Thing*> PlacementJudge::resting_on(const Thing& thing) {
    std::vector<Thing*> found = dependents(thing);
    const Box below = occupied(thing);
    for (Thing& other : things_) {
        // Without the side_by_side() test a very flat thing would seem to carry its neighbour on
        // the same surface, whose bottom is almost level with its top.
        if (&other == &thing || !other.node || !other.node->visible() ||
            std::ranges::count(found, &other) || side_by_side(other, thing))
            continue;
        const Box above = occupied(other);
        if (std::abs(above.min.y - below.max.y) < REST_M && above.min.x < below.max.x &&
            below.min.x < above.max.x && above.min.z < below.max.z && below.min.z < above.max.z)
            found.push_back(&other);
    }
    return found;
}

bool PlacementJudge::carries(const Thing& thing) {
    // resting_on() begins with the dependents, so equal sizes mean that nothing else lies on top.
    // Two dependents and one thing that merely touches give 3 against 2, and the thing does not
    // carry.
    return thing.carries_along && resting_on(thing).size() == dependents(thing).size();
}

// --- Feet ---

PlacementJudge::Body PlacementJudge::body_of(const Thing& thing) {
    // Takes both the node's present pose and the placed one, which may differ: the outline is cut
    // where the node is and then laid where the thing belongs.
    return {thing.id,       thing.node.get(), pose_of(*thing.node),
            pose_of(thing), thing.box,        thing.reserved.has_value()};
}

const PlacementJudge::Feet* PlacementJudge::feet_of(const Thing& thing) const {
    return feet_of(body_of(thing));
}

// Works in two cached steps per id: a changed box cuts the polygons anew, a changed pose only lays
// them out again. Null means that no outline was found, and cutting is not tried again until the
// box changes.
const PlacementJudge::Feet* PlacementJudge::feet_of(const Body& body) const {
    auto found = feet_.find(body.id);
    if (found == feet_.end())
        found = feet_.emplace(body.id, Feet()).first;
    Feet& feet = found->second;
    if (feet.box != body.box) {
        // Assigning the whole struct also empties placed, which forces the layout below even if
        // the pose is the same.
        feet = {.box = body.box, .height = body.box.min.y};
        footprints::Cut how{.bottom = body.box.min.y, .height = body.box.size().y};
        if (const Node* drawn = body.node->find("Footprint")) {
            // A "Footprint" node is cut over at least half a metre, however low the thing is: a
            // height of 0.1 becomes 0.5. If it yields no polygons, the model is cut over the box's
            // own height.
            const footprints::Cut all{how.bottom, std::max(how.height, 0.5f), true};
            feet.polygons = footprints::kept(body.space, *drawn, all);
        }
        const Node* model = body.node->find("Model");
        if (feet.polygons.empty())
            feet.polygons = footprints::kept(body.space, model ? *model : *body.node, how);
    }
    if (feet.polygons.empty())
        return nullptr;
    if (feet.placed.empty() || feet.pose != body.pose) {
        feet.pose = body.pose;
        feet.placed = footprints::placed(feet.polygons, body.pose, feet.height);
        feet.bounds = footprints::bounds(feet.placed);
    }
    return &feet;
}

// Null both when there is no such node and when the crow is out of the room, so callers need one
// check for either.
CrowAround* PlacementJudge::crow() const {
    auto* around = room().find<CrowAround>("CrowBehavior");
    return around && around->in_room() ? around : nullptr;
}
