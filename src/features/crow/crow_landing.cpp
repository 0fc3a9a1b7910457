/*
 * Finds and checks places on furniture where the crow can stand. A ray from the screen or straight
 * down picks the nearest level surface, and candidate() then decides whether the crow fits at that
 * point: the surface must be usable, the footprint must lie on it, and clear() must find no solid
 * in the way. nearest_valid() searches around a hit that had no room, saved() puts a stored place
 * through the same check, and register_spot() turns a landing into a CrowSpot. Surfaces and solids
 * are looked up on each call, so results should not be kept across changes to the room.
 */
#include "features/crow/crow_landing.h"

#include <algorithm>
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_boxes.h"
#include "features/crow/crow_spot.h"
#include "platform/base/numbers.h"
#include "platform/space/space_world.h"
#include "room/placing.h"
#include "room/room_solids.h"

namespace {

constexpr float TOUCH_M = 0.001f;  // shared room that is no collision
// Compared with the upward part of a surface's normal: cos 25° is about 0.906, so anything tilted
// further than 25 degrees is refused.
const float LEVEL = std::cos(radians(25.0f));

const Placing* placement_of(const Node& world) {
    return CrowLanding::surfaces(world);
}

// No owner counts as not shown. A child named "Model" can be hidden by itself while the owner
// stays visible, so its own flag is asked as well.
bool owner_shown(const SpaceNode* owner) {
    if (!owner || !owner->visible_in_tree())
        return false;
    const Node* model = owner->find("Model");
    return !model || model->visible();
}

// Scales the ellipse to a unit circle. With radii 0.2 and 0.1, the point (0.1, 0.05) becomes (0.5,
// 0.5) with squared length 0.5 and is inside. Radii of zero hold no point, and testing them first
// avoids the division by zero.
bool within(Vec2 uv, Vec2 radii) {
    return radii.x > 0.0f && radii.y > 0.0f && (uv / radii).length_squared() <= 1.0f;
}

// It lives on the furniture: below the desk nobody would see it.
bool carries_crows(const Placing& placement, const PlacementSurface& surface) {
    return surface.surface_kind != "floor" && placement.surface_available(surface);
}

// The named surface, if the crow could stand on one like it.
const PlacementSurface* level_surface(const Node& world, std::string_view id) {
    const Placing* placement = placement_of(world);
    if (!placement)
        return nullptr;
    const auto found = std::ranges::find_if(
        placement->surfaces, [&](const auto& surface) { return surface->surface_id == id; });
    if (found == placement->surfaces.end() || !carries_crows(*placement, **found))
        return nullptr;
    return (*found)->frame(world).n.y >= LEVEL ? found->get() : nullptr;
}

// Cuts the ray with the plane of each usable surface and keeps the nearest cut that lies within
// the surface's extent. Only that surface is then tried; one behind it is not considered if the
// crow has no room.
CrowLanding nearest_along(const Node& world, const CrowBehavior& actor, const Ray& ray) {
    const Placing* placement = placement_of(world);
    if (!placement)
        return {};
    float nearest = std::numeric_limits<float>::infinity();
    CrowLanding found;
    for (const auto& surface : placement->surfaces) {
        const PlacementSurface::Frame frame = surface->frame(world);
        const float slope = dot(frame.n, ray.direction);
        // A slope near zero means the ray runs along the plane, and the division below would give
        // a huge or infinite distance.
        if (frame.n.y < LEVEL || std::abs(slope) < 0.0001f || !carries_crows(*placement, *surface))
            continue;
        // From 1 m above a level surface, looking straight down, this is -1 / -1 = 1 m. A surface
        // behind the start of the ray gives a negative distance and is dropped below.
        const float distance = dot(frame.origin - ray.from, frame.n) / slope;
        const Vec2 uv = frame.uv_of(ray.at(distance));
        // uv is measured from the middle of the surface, so each side reaches half the extent.
        if (distance <= 0.0f || distance >= nearest || std::abs(uv.x) > surface->extent.x / 2 ||
            std::abs(uv.y) > surface->extent.y / 2)
            continue;
        nearest = distance;
        found = {false, ray.at(distance), surface->surface_id, uv, true};
    }
    if (found.hit) {
        // The landing may differ from the cut itself, as candidate() moves the point to the centre
        // on surfaces that snap.
        CrowLanding landing = CrowLanding::candidate(world, actor, found.surface_id, found.uv);
        if (landing.valid) {
            // candidate() leaves this flag unset, even for a valid landing.
            landing.hit = true;
            return landing;
        }
    }
    // Still not valid, but with hit, surface and uv filled in if something was struck;
    // nearest_valid() starts from these.
    return found;
}

}  // namespace

const Placing* CrowLanding::surfaces(const Node& world) {
    return world.find<Placing>(Placing::NODE);
}

// Tests a box around the crow against the room's solids. A solid in the way is forgiven when
// owns_safe_bay() says the crow stands inside its resting place. Without RoomSolids every point is
// clear.
bool CrowLanding::clear(const Node& world, const CrowBehavior& actor, Vec3 point) {
    auto* solids = world.find<RoomSolids>("RoomSolids");
    if (!solids)
        return true;
    const CrowBoxes boxes = actor.boxes();
    Box test = boxes.standing(point).grown(0.008f);
    if (CrowBoxes::STAND_BY_FEET.get()) {
        // The head height has to be taken from the standing box before test is replaced by the
        // narrower one around the feet.
        const float head = test.max.y, soles = boxes.feet(point).min.y;
        test = boxes.feet(point).grown(0.004f);
        test.min.y = soles;  // it stands on the blanket
        test.max.y = head;   // solids are hollow: under a tin there is no room either
    }
    return std::ranges::none_of(solids->solids(), [&](const RoomSolids::Solid& solid) {
        // The overlap comes first, so the costlier question about the resting place is put only
        // for solids that are really in the way.
        return solid.box.overlaps(test, TOUCH_M) &&
               !owns_safe_bay(world, actor, solids->things()[solid.thing].get(), point);
    });
}

// The check that the other searches rely on. Each failure returns an empty landing, so callers
// need to look only at valid.
CrowLanding CrowLanding::candidate(const Node& world, const CrowBehavior& actor,
                                   std::string_view surface_id, Vec2 uv) {
    const PlacementSurface* surface = level_surface(world, surface_id);
    if (!surface || !uv.finite())
        return {};
    // A surface without an owner passes; one whose owner is hidden does not.
    if (surface->support_owner.get() && !owner_shown(surface->support_owner.get()))
        return {};
    // Such a surface offers one place: a point inside the ellipse is moved to the centre, a point
    // outside is refused.
    if (surface->snap_to_rest_center) {
        if (!within(uv, surface->inner_ellipse))
            return {};
        uv = {};
    }
    const PlacementSurface::Frame frame = surface->frame(world);
    const CrowBoxes boxes = actor.boxes();
    const bool by_feet = CrowBoxes::STAND_BY_FEET.get();
    // Twice the spare room on each side: 0.005 m around the feet, or 0.01 m around the whole body.
    const Vec3 size =
        (by_feet ? boxes.feet({}) : boxes.standing({})).size() + Vec3::all(by_feet ? 0.01f : 0.02f);
    // Half the width of the footprint as seen along a surface axis, which may be turned against
    // the room. A footprint of 0.1 by 0.2 m needs 0.05 m along x, but about 0.106 m along an axis
    // at 45 degrees.
    const auto margin = [&](Vec3 axis) {
        return (std::abs(axis.x) * size.x + std::abs(axis.z) * size.z) / 2;
    };
    if (std::abs(uv.x) + margin(frame.u) > surface->extent.x / 2 ||
        std::abs(uv.y) + margin(frame.v) > surface->extent.y / 2)
        return {};
    // The clearance is tested at the raised point, which is also the one returned. CrowFooting
    // ends a drop at the same height above the ground.
    const Vec3 point = frame.at(uv) + UP * 0.0055f;
    if (!clear(world, actor, point))
        return {};
    return {true, point, surface->surface_id, uv};
}

CrowLanding CrowLanding::probe(const Node& world, const CrowBehavior& actor, Vec2 screen) {
    const Camera* camera = SpaceWorld::of(world).camera();
    return camera ? nearest_along(world, actor, camera->ray(screen)) : CrowLanding();
}

// Surfaces above the point are ignored, since they lie behind the start of the ray.
CrowLanding CrowLanding::below(const Node& world, const CrowBehavior& actor, Vec3 point) {
    return nearest_along(world, actor, {point, -UP});
}

CrowLanding CrowLanding::from_screen(const Node& world, const CrowBehavior& actor, Vec2 screen) {
    CrowLanding found = probe(world, actor, screen);
    return found.valid ? found : CrowLanding();
}

// Tries rings of 16 points around the hit, each 0.04 m wider than the last, and takes the first
// that is valid and can be reached. It stays on the surface that was hit and does not try the hit
// point itself again. The default reach of 0.6 m gives 15 rings, so at most 240 candidates.
CrowLanding CrowLanding::nearest_valid(const Node& world, const CrowBehavior& actor,
                                       const CrowLanding& found, float reach,
                                       const std::function<bool(Vec3)>& gets_to) {
    constexpr float STEP_M = 0.04f;
    constexpr int DIRECTIONS = 16;
    if (!found.hit)
        return {};
    // The extra millimetre keeps rounding from losing the last ring when reach is a multiple of
    // the step.
    for (int ring = 1; static_cast<float>(ring) * STEP_M <= reach + 0.001f; ++ring) {
        for (int k = 0; k < DIRECTIONS; ++k) {
            const float angle = TAU * static_cast<float>(k) / DIRECTIONS;
            const Vec2 way =
                Vec2{std::cos(angle), std::sin(angle)} * (static_cast<float>(ring) * STEP_M);
            CrowLanding landing = candidate(world, actor, found.surface_id, found.uv + way);
            if (landing.valid && (!gets_to || gets_to(landing.point)))
                return landing;
        }
    }
    return {};
}

// The stored place goes through candidate() again, because the furniture may have moved or gone
// since. Data of the wrong shape gives an empty landing.
CrowLanding CrowLanding::saved(const Node& world, const CrowBehavior& actor,
                               const Json& crow_state) {
    const Json& id = crow_state["surface_id"];
    const Json& uv = crow_state["uv"];
    if (!id.is_text() || !uv.is_array() || uv.size() != 2 || !uv[0].is_number() ||
        !uv[1].is_number())
        return {};
    return candidate(world, actor, id.to_text(), {uv[0].to_float(), uv[1].to_float()});
}

void CrowLanding::register_spot(Node& world, const CrowBehavior& actor,
                                const CrowLanding& landing) {
    // One spot is used again for each new place, so that ID keeps meaning the latest one.
    CrowSpot* spot = actor.spots ? actor.spots->get_spot(ID) : nullptr;
    if (!spot) {
        spot = &world.make<CrowSpot>("UserPlacedCrowSpot");
        spot->spot_id = ID;
    }
    if (const PlacementSurface* surface = level_surface(world, landing.surface_id))
        spot->surface = surface->surface_kind;
    spot->object_id = spot->surface_id = landing.surface_id;
    spot->uv = landing.uv;
    spot->set_global_position(landing.point);
    if (actor.spots)
        actor.spots->enroll(spot);
}

// True if the crow's whole standing footprint lies within the inner ellipse of a surface that this
// owner carries. An ellipse has no hollows, so testing the four corners covers everything between
// them.
bool CrowLanding::owns_safe_bay(const Node& world, const CrowBehavior& actor, const Node* owner,
                                Vec3 point) {
    const Placing* placement = placement_of(world);
    if (!placement || !owner_shown(as<const SpaceNode>(owner)))
        return false;
    Box body = actor.boxes().standing(point);
    body.min = body.min - Vec3{0.001f, 0.0f, 0.001f};
    body.max = body.max + Vec3{0.001f, 0.0f, 0.001f};
    return std::ranges::any_of(placement->surfaces, [&](const auto& surface) {
        if (surface->support_owner.get() != owner || surface->inner_ellipse == Vec2{})
            return false;
        const PlacementSurface::Frame frame = surface->frame(world);
        // Stricter than LEVEL: 0.95 allows a tilt of about 18 degrees. The second test refuses a
        // crow more than a millimetre below the surface, so the space underneath does not count as
        // the resting place.
        if (frame.n.y < 0.95f || dot(point - frame.origin, frame.n) < -0.001f)
            return false;
        for (const Vec2 corner : {Vec2{body.min.x, body.min.z}, Vec2{body.max.x, body.min.z},
                                  Vec2{body.min.x, body.max.z}, Vec2{body.max.x, body.max.z}}) {
            // The corners hold x and z of the room, so corner.y goes in as z.
            if (!within(frame.uv_of({corner.x, point.y, corner.y}), surface->inner_ellipse))
                return false;
        }
        return true;
    });
}
