/*
 * Finds a real spot in the room for a station: where the crow stands, what it looks at and
 * touches, and whether it can get there. resolve() sends three kinds their own way and tries the
 * props of the others in turn. Placement surfaces supply the stands through support_of() and
 * landing(), the locomotion judges the ways between them, and obstacle boxes tell how much the
 * player would see. No result is kept between calls, so a spot describes the room only as it was
 * when asked. Failure comes back as an invalid spot, an empty list or a point that is not finite.
 */
#include "features/crow/crow_station_resolver.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_landing.h"
#include "features/crow/crow_spot.h"
#include "features/crow/neighbours.h"
#include "features/crow/station_anchors.h"
#include "features/room_set/beanbag.h"
#include "features/room_set/open_book.h"
#include "platform/base/numbers.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placing.h"

namespace {

using Kind = CrowStation::Kind;

constexpr float RINGS[]{0.012f, 0.035f, 0.07f, 0.11f, 0.17f, 0.24f};  // from the thing's edge
// Stands from the first three rings, up to 0.07 m from the edge, count as near; from 0.11 m on
// `near` is false and StationActs::skips() drops the steps that look at "contact".
constexpr float NEAR_GAP_M = 0.075f;
constexpr int DIRECTIONS = 16;
// The order matters: the first is home, which trapped(), escape() and resolve_summon() take by
// index, and ways are tried through the three in turn.
constexpr const char* VIA[]{"desk.home", "desk.left", "desk.right"};
constexpr float HERE_M = 0.045f;  // the crow is there already
constexpr float SAME_M = 0.03f;
constexpr float SEEN_ENOUGH = 0.5f;

// Never in the way of a look.
constexpr std::string_view SEE_PAST[]{"crow", "window", "blanket", "shelf", "lamp"};

// k 0 points along +z, and a quarter of the way round, 4 of 16, along +x.
Vec3 direction(int k, int of = DIRECTIONS) {
    const float angle = TAU * static_cast<float>(k) / static_cast<float>(of);
    return {std::sin(angle), 0.0f, std::cos(angle)};
}

// Gives zero for a way that is nearly upright, so that a dot product with it comes out as 0 and
// not as NaN.
Vec3 level(Vec3 way) {
    way = way.flat();
    return way.length() > 0.001f ? way.normalized() : Vec3{};
}

// The crow turns its work side to the player, about two thirds of a right angle away.
float view_score(Vec3 stand, Vec3 look, Vec3 eye, Vec3 here, float gap) {
    // `seen` is 1 where look and player lie about 66 degrees apart, with cosine 0.4, and falls to
    // -0.4 with the player straight behind. At the best angle, 0.5 m from here and with a gap of
    // 0.07 m, the score is 2 - 0.4 - 0.21 = 1.39.
    const float seen = 1.0f - std::abs(dot(level(look - stand), level(eye - stand)) - 0.4f);
    return 2.0f * seen - 0.8f * distance(here, stand) - 3.0f * gap;
}

const Placing* surfaces_of(const Node& world) {
    return CrowLanding::surfaces(world);
}

}  // namespace

Inspection* StationResolver::inspection() const {
    return world_.find<Inspection>("Inspection");
}

// Ways.

bool StationResolver::can_go(Vec3 from, Vec3 to, bool through) const {
    return actor_.locomotion->choose_kind(from, to, through) != CrowLocomotion::Kind::NONE;
}

Vec3 StationResolver::spot_at(std::string_view id) const {
    const CrowSpot* spot = actor_.spots ? actor_.spots->get_spot(id) : nullptr;
    return spot ? spot->global_position() : Vec3::none();
}

bool StationResolver::fits(Vec3 point) const {
    return CrowLanding::clear(world_, actor_, point + UP * FIT_LIFT_M);
}

// Allows at most one stop on the way. The answer holds for this direction only; trapped() asks for
// the way back by itself.
bool StationResolver::one_way(Vec3 from, Vec3 to) const {
    if (distance(from, to) < SAME_M || can_go(from, to))
        return true;
    return std::ranges::any_of(VIA, [&](const char* id) {
        const Vec3 via = spot_at(id);
        return via.finite() && can_go(from, via) && can_go(via, to);
    });
}

// Without a home spot nothing counts as trapped, since reachable() would otherwise refuse every
// place.
bool StationResolver::trapped(Vec3 here) const {
    const Vec3 home = spot_at(VIA[0]);
    return home.finite() && !one_way(here, home);
}

// Asks for the way home as well, so that the crow does not enter a place it cannot leave.
bool StationResolver::reachable(Vec3 from, Vec3 to) const {
    return one_way(from, to) && !trapped(to);
}

std::vector<Vec3> StationResolver::legs(Vec3 from, Vec3 to) const {
    return legs(from, to, [this](Vec3 a, Vec3 b) { return can_go(a, b); });
}

// The result leaves out the start and ends with `to`; empty means no way. Under 4 cm the target
// comes back unchecked. The search for a clean way also asks can_go() with `through` false, and
// only when that finds nothing may a direct leg pass on `ok` alone.
std::vector<Vec3> StationResolver::legs(Vec3 from, Vec3 to, const Leg& ok) const {
    if (distance(from, to) < 0.04f)
        return {to};
    // Round the furniture if that is possible at all.
    std::vector<Vec3> way =
        clean_legs(from, to, [&](Vec3 a, Vec3 b) { return ok(a, b) && can_go(a, b, false); });
    if (way.empty() && ok(from, to))
        way = {to};
    return way;
}

// Tries the direct leg, then one stop at a VIA spot, then a split leg; the first that works wins,
// not the shortest. Spots that can be reached but do not lead straight on to the target are kept
// as further starts, so the longest answer is spot, middle, target.
std::vector<Vec3> StationResolver::clean_legs(Vec3 from, Vec3 to, const Leg& ok) const {
    if (ok(from, to))
        return {to};
    struct Start {
        Vec3 at;
        std::vector<Vec3> before;
    };
    std::vector<Start> starts{{from, {}}};
    for (const char* id : VIA) {
        const Vec3 via = spot_at(id);
        if (!via.finite() || !ok(from, via))
            continue;
        if (ok(via, to))
            return {via, to};
        starts.push_back({via, {via}});
    }
    for (Start& start : starts) {
        // A point between two heights would hang in the air, so only level legs are split.
        if (std::abs(start.at.y - to.y) > 0.03f)
            continue;
        for (const float share : {0.5f, 0.4f, 0.6f, 0.3f, 0.7f}) {
            const Vec3 middle = lerp(start.at, to, share);
            if (fits(middle) && ok(start.at, middle) && ok(middle, to)) {
                start.before.insert(start.before.end(), {middle, to});
                return start.before;
            }
        }
    }
    return {};
}

// Looks on the surface under `here` for a nearby point from which home can be reached. The rings
// grow from 8 to 36 cm, and the first one with a usable point ends the search; within it the point
// nearest home wins. The step to that point is checked with route_clear() and not with can_go(),
// the rest with one_way().
Vec3 StationResolver::escape(Vec3 here) const {
    const std::string surface = support_of(Box::around(here, Vec3::all(0.02f)));
    const Vec3 home = spot_at(VIA[0]);
    if (surface.empty() || !home.finite())
        return Vec3::none();
    for (const float radius : {0.08f, 0.14f, 0.2f, 0.28f, 0.36f}) {
        Vec3 best = Vec3::none();
        for (int k = 0; k < DIRECTIONS; ++k) {
            const Vec3 point = landing(surface, here + direction(k) * radius);
            if (point.finite() && actor_.locomotion->route_clear(here, point) &&
                one_way(point, home) &&
                (!best.finite() || distance(point, home) < distance(best, home)))
                best = point;
        }
        if (best.finite())
            return best;
    }
    return Vec3::none();
}

std::vector<Vec3> StationResolver::beside(std::string_view id, const SpaceNode& node) const {
    constexpr float GAPS_M[]{0.035f, 0.11f};  // from its edge
    const Box box = bounds(id, node);
    const std::string surface = support_of(box);
    if (surface.empty())
        return {};
    const Vec3 middle = box.center();
    const Vec3 to_player = level(viewer() - middle);
    const float half = std::max(box.size().x, box.size().z) / 2;
    const float body = actor_.locomotion->standing_bounds({}).size().x / 2;
    std::vector<Vec3> places;
    for (const float gap : GAPS_M) {
        for (int k = 0; k < DIRECTIONS; ++k) {
            const Vec3 way = direction(k) * (half + body + gap);
            const float nearer = dot(way, to_player);
            // With half 0.1, body 0.05 and gap 0.035 the crow is 0.185 m from the middle. At 45
            // degrees from the player's line it is 0.131 m to the side, less than 0.15, and the
            // place is dropped; at 67.5 degrees it is 0.171 m and the place stays.
            if (nearer > 0.0f && (way - to_player * nearer).length() < half + body)
                continue;  // the player would see only the crow
            if (const Vec3 stand = landing(surface, middle.flat() + way); stand.finite())
                places.push_back(stand);
        }
    }
    // Close behind it, a little to one side, the crow is in the picture with its head also when the
    // player looks closely.
    std::ranges::sort(places, {}, [&](Vec3 place) {
        // The lowest value comes first: -0.85 is the cosine of about 148 degrees from the player's
        // side, and 10 cm more distance costs 0.3.
        return 3.0f * distance(place.flat(), middle.flat()) +
               std::abs(dot(level(place - middle), to_player) + 0.85f);
    });
    return places;
}

// Things.

SpaceNode* StationResolver::prop_node(std::string_view id) const {
    // The inspection registry is asked first, and the tree only if that has no node. A hidden
    // thing, or one with a hidden "Model", counts as absent, so that no station is set up at
    // something that is not shown.
    SpaceNode* node = nullptr;
    if (Inspection* things = inspection()) {
        if (const Inspection::Entry* entry = things->find_target(id))
            node = entry->node.get();
    }
    if (!node && world_.tree())
        node = world_.tree()->first<SpaceNode>(id);
    if (!node || !node->visible_in_tree())
        return nullptr;
    const Node* model = node->find("Model");
    return model && !model->visible() ? nullptr : node;
}

SpaceNode* StationResolver::anchor(const SpaceNode& node, std::string_view name) {
    SpaceNode* own = station_anchors::find(node, name);
    return own ? own : node.find_below<SpaceNode>(name);
}

// The registered obstacle box, carried into the room by the node's transform. A thing that is not
// registered gets a flat box from its "footprint", 0.1 by 0.1 m by default.
Box StationResolver::bounds(std::string_view id, const SpaceNode& node) const {
    if (Inspection* things = inspection()) {
        if (const Inspection::Entry* entry = things->find_target(id))
            return node.global_transform() * entry->target.obstacle_box();
    }
    const Vec2 foot = node.meta<Vec2>("footprint", {0.1f, 0.1f});
    return Box::around(node.global_position() + UP * 0.01f, {foot.x, 0.02f, foot.y});
}

// Finds the surface nearest in height to the middle of the box's underside and returns its id, or
// "" for none. A thing on a furniture tray 0.2 m wide, 2 cm above the desk, is given to the desk:
// the tray is too small, and the desk still lies within REACH_M. Surfaces of kind "crow_rest",
// which mark_stations() adds for the beanbag, are passed over.
std::string StationResolver::support_of(const Box& box) const {
    const Placing* placement = surfaces_of(world_);
    if (!placement)
        return "";
    constexpr float REACH_M = 0.04f, OVERHANG_M = 0.02f;
    constexpr float TRAY_M =
        0.3f;  // on less the crow cannot stand beside the thing: it stands below
    const Vec3 foot{box.center().x, box.min.y, box.center().z};
    float nearest = REACH_M;
    std::string found;
    for (const auto& surface : placement->surfaces) {
        if (surface->surface_kind == "crow_rest" || !placement->surface_available(*surface) ||
            (surface->on_furniture && std::min(surface->extent.x, surface->extent.y) < TRAY_M))
            continue;
        const PlacementSurface::Frame frame = surface->frame(world_);
        const float height = std::abs(dot(foot - frame.origin, frame.n));
        const Vec2 uv = frame.uv_of(foot);
        // A normal more than about 26 degrees off the vertical rules a surface out.
        if (frame.n.y < 0.9f || height >= nearest ||
            std::abs(uv.x) > surface->extent.x / 2 + OVERHANG_M ||
            std::abs(uv.y) > surface->extent.y / 2 + OVERHANG_M)
            continue;
        nearest = height;
        found = surface->surface_id;
    }
    return found;
}

// Only the point's place across the surface counts, so callers may pass one with its height
// dropped. The first surface with this id decides; if its candidate is not valid, no other is
// tried.
Vec3 StationResolver::landing(std::string_view surface_id, Vec3 point) const {
    const Placing* placement = surfaces_of(world_);
    if (!placement)
        return Vec3::none();
    for (const auto& surface : placement->surfaces) {
        if (surface->surface_id != surface_id)
            continue;
        const CrowLanding found =
            CrowLanding::candidate(world_, actor_, surface_id, surface->frame(world_).uv_of(point));
        return found.valid ? found.point : Vec3::none();
    }
    return Vec3::none();
}

Vec3 StationResolver::face_of(const StationSpot& spot) {
    if (spot.face.finite())
        return spot.face;
    return spot.kind == Kind::NEST || spot.kind == Kind::SLEEP ? Vec3::none() : spot.look;
}

// What the player sees.

Vec3 StationResolver::viewer() const {
    const CameraRig* rig = actor_.rig();
    return rig ? rig->room_observer() : actor_.viewer();
}

// Counts the points whose line from the player's eye runs into an obstacle box: one of three gives
// 0.33. `but` is the thing being looked at, which must not hide itself. `points` must not be
// empty, as its size divides; without an Inspection nothing counts as hidden.
float StationResolver::share_hidden(const std::vector<Vec3>& points, const Node* but) const {
    Inspection* things = inspection();
    if (!things)
        return 0.0f;
    std::vector<Box> in_the_way;
    for (const Inspection::Entry& entry : things->registry()) {
        if (entry.node && entry.node.get() != but && entry.node->visible_in_tree() &&
            std::ranges::find(SEE_PAST, entry.target.target_id) == std::end(SEE_PAST))
            in_the_way.push_back(entry.node->global_transform() * entry.target.obstacle_box());
    }
    const Vec3 eye = viewer();
    const auto hidden = std::ranges::count_if(points, [&](Vec3 point) {
        return std::ranges::any_of(
            in_the_way, [&](const Box& box) { return box.enter(eye, point).has_value(); });
    });
    return static_cast<float>(hidden) / static_cast<float>(points.size());
}

// Judges six points, so each one covered adds a sixth: the look, the middle of the top, and four
// around it that stay inside the edge.
float StationResolver::prop_hidden(std::string_view id, const SpaceNode& node) const {
    const Box box = bounds(id, node);
    const Vec3 size = box.size();
    const Vec3 top{box.center().x, box.max.y, box.center().z};
    const SpaceNode* look = anchor(node, "StudyLookAt");
    std::vector<Vec3> points{
        look ? look->global_position() : Vec3{top.x, std::min(box.max.y, box.min.y + 0.14f), top.z},
        top};
    for (const Vec2 corner :
         {Vec2{-0.3f, -0.3f}, Vec2{0.3f, -0.3f}, Vec2{-0.3f, 0.3f}, Vec2{0.3f, 0.3f}})
        points.push_back(top + Vec3{corner.x * size.x, 0.0f, corner.y * size.z});
    return share_hidden(points, &node);
}

// Three heights of the crow make the result 0, 0.33, 0.67 or 1, so SEEN_ENOUGH lets one of them be
// covered.
float StationResolver::hidden(Vec3 stand) const {
    return share_hidden({stand + UP * 0.06f, stand + UP * 0.14f, stand + UP * 0.2f}, nullptr);
}

// Stations.

StationSpot StationResolver::resolve(const CrowStation& station) const {
    switch (station.kind) {
        case Kind::SEAT:
            return resolve_seat(station);
        case Kind::SUMMON:
            return resolve_summon();
        case Kind::SILL:
            return resolve_sill();
        default:
            break;
    }
    // The props stand in order of preference and the first valid one wins. Only STAND turns down a
    // thing that is too much hidden from the player; OTHER skips that test.
    for (const std::string& id : station.props) {
        SpaceNode* node = prop_node(id);
        if (!node || (station.kind == Kind::STAND && prop_hidden(id, *node) >= PROP_HIDDEN_LIMIT))
            continue;
        if (StationSpot spot = resolve_prop(station, id, *node); spot.valid)
            return spot;
    }
    return {};
}

StationSpot StationResolver::resolve_prop(const CrowStation& station, std::string_view id,
                                          SpaceNode& node) const {
    const Box box = bounds(id, node);
    const Vec3 here = actor_.position();
    const SpaceNode* look = anchor(node, "StudyLookAt");
    StationSpot spot;
    spot.prop_id = id;
    spot.prop = &node;
    spot.pose = node.global_transform();
    spot.kind = station.kind;
    spot.look = look ? look->global_position()
                     : Vec3{box.center().x, std::min(box.max.y, box.min.y + 0.14f), box.center().z};
    const auto at = [&](Vec3 stand) {
        spot.valid = spot.near = true;
        spot.stand = stand;
        spot.contact = spot.look;
        return spot;
    };

    if (station.kind == Kind::PERCH) {
        const SpaceNode* perch = anchor(node, station.anchor);
        if (!perch)
            return {};
        const Vec3 stand = perch->global_position();
        if (distance(here, stand) > HERE_M && !fits(stand))
            return {};
        spot.face = stand + Vec3{stand.x * 0.3f, 0.0f, stand.z}.normalized();
        return at(stand);
    }
    if (station.kind == Kind::NEST || station.kind == Kind::SLEEP) {
        const auto* rest = node.find<SpaceNode>("CrowSpot");
        const auto* cushion = as<const RestingCushion>(&node);
        if (!rest || !cushion)
            return {};
        const Vec3 stand = rest->global_position();
        // An occupied cushion is refused unless the crow is already there, within HERE_M, and so
        // is the one in it.
        if ((cushion->occupied() && distance(here, stand) > HERE_M) || !fits(stand) ||
            !reachable(here, stand))
            return {};
        return at(stand);
    }
    if (station.kind == Kind::SIT_READ) {
        // Prefers a stand beside the cushion, found as for STAND, and takes the place on it only
        // if there is none.
        CrowStation beside_it = station;
        beside_it.kind = Kind::STAND;
        if (StationSpot found = resolve_prop(beside_it, id, node); found.valid) {
            found.kind = Kind::SIT_READ;
            return found;
        }
        const auto* rest = node.find<SpaceNode>("CrowSpot");
        if (!rest || !one_way(here, rest->global_position()))
            return {};
        return at(rest->global_position());
    }
    const std::string surface = support_of(box);
    if (surface.empty())
        return {};
    return station.kind == Kind::ON ? on_top(std::move(spot), box, surface)
                                    : beside(std::move(spot), node, box, surface);
}

StationSpot StationResolver::on_top(StationSpot spot, const Box& box,
                                    std::string_view surface) const {
    const Vec3 here = actor_.position(), centre = box.center(), size = box.size();
    // The middle comes first, then eight points at 0.3 of the size, which is inside the edge at
    // 0.5: for a thing 0.4 m wide, 0.12 m out.
    for (int k = -1; k < 8; ++k) {
        const Vec3 way = k < 0 ? Vec3{} : direction(k, 8) * 0.3f;
        const Vec3 stand = landing(surface, centre + way * Vec3{size.x, 0.0f, size.z});
        if (!stand.finite() || !reachable(here, stand))
            continue;
        const auto* window = world_.find<SpaceNode>("WindowUnit");
        const Vec3 out = window ? window->global_position() : stand + Vec3{0.0f, 0.3f, -1.0f};
        spot.valid = spot.near = true;
        spot.stand = stand;
        spot.look = spot.contact = stand + (out - stand).normalized() * 0.5f;
        return spot;
    }
    return {};
}

StationSpot StationResolver::beside(StationSpot spot, const SpaceNode& node, const Box& box,
                                    std::string_view surface) const {
    const Vec3 here = actor_.position(), eye = viewer();
    // Without a mark this is the point of the box nearest the stand, at most 10 cm up, moved a
    // quarter of the way to the centre: with x from -0.2 to 0.2 and a stand at 0.4 it is first 0.2
    // and then 0.15.
    const auto contact = [&](Vec3 stand) {
        if (const SpaceNode* touched = anchor(node, "StudyContact"))
            return touched->global_position();
        const Vec3 edge{std::clamp(stand.x, box.min.x, box.max.x),
                        std::min(box.max.y, box.min.y + 0.1f),
                        std::clamp(stand.z, box.min.z, box.max.z)};
        return lerp(edge, box.center(), 0.25f);
    };
    if (const SpaceNode* approach = anchor(node, "CrowApproach")) {
        const Vec3 stand = landing(surface, approach->global_position());
        if (stand.finite() && reachable(here, stand) && hidden(stand) < SEEN_ENOUGH) {
            spot.valid = spot.near = true;
            spot.stand = stand;
            spot.contact = contact(stand);
            return spot;
        }
    }

    const Vec3 half = box.size() * 0.5f;
    const Vec3 body = actor_.locomotion->standing_bounds({}).size();
    const float reach = std::max(body.x, body.z) / 2;
    struct Best {
        float score, hidden;
    };
    std::optional<Best> best;
    for (const float gap : RINGS) {
        for (int k = 0; k < DIRECTIONS; ++k) {
            const Vec3 way = direction(k);
            // Distance from the centre to the box's edge in this direction: with halves 0.2 and
            // 0.1 it is 0.2 along x, 0.1 along z and 0.141 at 45 degrees. The stands thus follow
            // the outline of the box and not a circle.
            const float edge = std::min(half.x / std::max(std::abs(way.x), 0.001f),
                                        half.z / std::max(std::abs(way.z), 0.001f));
            const Vec3 stand = landing(surface, box.center().flat() + way * (edge + reach + gap));
            if (!stand.finite())
                continue;
            // It will sit there: what hides its feet hides half of it.
            const float feet = share_hidden({stand + UP * 0.02f}, nullptr);
            const float covered = std::max(hidden(stand), 0.5f * feet);
            // Being covered weighs most: fully hidden costs 4, more than the 2 that the best angle
            // brings.
            const float score = view_score(stand, spot.look, eye, here, gap) - 4.0f * covered;
            // Looking for a way costs most, so only the winner is asked.
            if ((best && score <= best->score) || !reachable(here, stand))
                continue;
            best = {score, covered};
            spot.stand = stand;
            spot.near = gap <= NEAR_GAP_M;
        }
        // Wider rings are tried only as long as the best stand so far is partly covered or there
        // is none.
        if (best && best->hidden == 0.0f)
            break;
    }
    if (!best)
        return {};
    spot.valid = true;
    spot.contact = contact(spot.stand);
    return spot;
}

StationSpot StationResolver::resolve_seat(const CrowStation& station) const {
    if (!world_.tree())
        return {};
    StationSpot spot;
    spot.kind = Kind::SEAT;
    spot.prop_id = station.props.empty() ? "" : station.props.front();
    Vec3 ahead;
    // What `group` finds decides the case. A beanbag must be soft and its piece shown; an open
    // book must be visible with a way to its seat, and it also says whether the crow stands there.
    if (const auto* bag = world_.tree()->first<Beanbag>(station.group)) {
        SpaceNode* piece = prop_node(spot.prop_id);
        if (!piece || !bag->soft())
            return {};
        spot.prop = piece;
        spot.stand = bag->seat_point();
        ahead = piece->global_transform().basis.z;
    } else if (auto* book = world_.tree()->first<OpenBook>(station.group)) {
        if (!book->visible_in_tree() || !one_way(actor_.position(), book->seat_point()))
            return {};
        spot.prop = book;
        spot.stand = book->seat_point();
        spot.standing = book->standing();
        ahead = book->seat_facing();
    } else {
        return {};
    }
    spot.valid = spot.near = true;
    spot.pose = spot.prop->global_transform();
    spot.look = spot.contact = spot.stand + level(ahead) * 0.3f;
    return spot;
}

StationSpot StationResolver::resolve_summon() const {
    CrowSpot* home = actor_.spots ? actor_.spots->get_spot(VIA[0]) : nullptr;
    const BookPlace place = home ? book_place() : BookPlace();
    if (!place.valid)
        return {};
    StationSpot spot;
    spot.valid = spot.near = true;
    spot.prop_id = "open_book_01";
    // `prop` and `pose` refer to the home spot; the place of the book itself travels in
    // `spot.book`.
    spot.prop = home;
    spot.pose = home->global_transform();
    spot.kind = Kind::SUMMON;
    spot.stand = place.approach;
    spot.look = spot.contact = place.seat + place.facing * 0.3f;
    spot.book = place;
    return spot;
}

// Fixed points in the room, not measured from the window node: if the window moves, these have to
// move with it.
StationResolver::SillPoints StationResolver::sill_points() {
    return {.stand = {-0.3281f, 0.9f, -0.9335f},
            .view = {1.6f, 1.25f, -2.6f},
            .face = {-0.02f, 0.96f, -0.885f}};
}

StationSpot StationResolver::resolve_sill() const {
    // Who sits there for minutes shows the player its profile; further out they see a dark head.
    constexpr Vec3 ALONG_WINDOW{2.0f, 1.1f, -0.55f};
    SpaceNode* window = prop_node("window");
    const SillPoints points = sill_points();
    // legs() can also split a leg in the middle, so it finds ways that one_way() would refuse.
    if (!window || legs(actor_.position(), points.stand).empty())
        return {};
    StationSpot spot;
    spot.valid = spot.near = true;
    spot.prop_id = "window";
    spot.prop = window;
    spot.pose = window->global_transform();
    spot.kind = Kind::SILL;
    spot.stand = points.stand;
    spot.look = spot.contact = ALONG_WINDOW;
    spot.face = points.face;
    return spot;
}

// The book on the desk.

BookPlace StationResolver::book_place() const {
    // Offsets along the room's x and z, tried around the crow and each VIA spot that exists: at
    // most 4 times 13 places, of which the one with the nearest approach wins.
    constexpr Vec2 OFFSETS[]{{0, 0},          {-0.3f, 0},     {0.3f, 0},  {0, -0.25f},
                             {-0.3f, -0.25f}, {0.3f, -0.25f}, {-0.5f, 0}, {0.5f, 0},
                             {-0.5f, -0.25f}, {0.5f, -0.25f}, {0, 0.2f},  {-0.3f, 0.2f},
                             {0.3f, 0.2f}};
    const Vec3 here = actor_.position();
    std::vector<Vec3> bases{here};
    for (const char* id : VIA) {
        if (const Vec3 spot = spot_at(id); spot.finite())
            bases.push_back(spot);
    }
    BookPlace best;
    for (const Vec3 base : bases) {
        for (const Vec2 offset : OFFSETS) {
            const BookPlace place = book_at(base + Vec3{offset.x, 0.0f, offset.y});
            if (place.valid &&
                (!best.valid || distance(place.approach, here) < distance(best.approach, here)))
                best = place;
        }
    }
    return best;
}

// Tests one place for the open book. The book faces the player, so a viewer right above gives no
// direction and no place.
BookPlace StationResolver::book_at(Vec3 centre) const {
    constexpr Vec2 SIZE{0.41f, 0.31f};  // across the player's look, and along it
    constexpr float PAGE_Y = 0.021f, SEAT_BACK_M = 0.04f;
    constexpr float EDGE_GAP_M = 0.09f, PAGE_SIDE_M = 0.1f;  // toward the page that turns
    const Vec3 way = (viewer() - centre).flat();
    if (way.length() < 0.05f)
        return {};
    const std::string surface = support_of(Box::around(centre, Vec3::all(0.02f)));
    if (surface.empty())
        return {};
    BookPlace place{.valid = true, .point = centre, .facing = way.normalized()};
    const Vec3 side = cross(place.facing, UP);
    const auto stands = [&](Vec3 point) {
        return support_of(Box::around(point, Vec3::all(0.02f))) == surface && fits(point);
    };
    // The crow comes from the far side: 0.155 + 0.09 = 0.245 m from the centre, away from the
    // player, and 0.1 m to the side.
    place.approach = centre - place.facing * (SIZE.y / 2 + EDGE_GAP_M) + side * PAGE_SIDE_M;
    place.seat = centre + UP * PAGE_Y - place.facing * SEAT_BACK_M;
    // Nine points, up to 0.205 m across and 0.155 m along from the centre, have to lie on the same
    // surface and be free, or the book would stick out over an edge or into a thing.
    for (const float across : {-0.5f, 0.0f, 0.5f}) {
        for (const float along : {-0.5f, 0.0f, 0.5f}) {
            if (!stands(centre + side * (SIZE.x * across) + place.facing * (SIZE.y * along)))
                return {};
        }
    }
    return stands(place.approach) && one_way(actor_.position(), place.approach) ? place
                                                                                : BookPlace();
}
