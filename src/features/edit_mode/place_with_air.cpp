/*
 * Finds a place for a thing without the player's help. offers() lays a grid over every surface
 * that suits it, keeps the points that the placement rules accept and sorts them by the cost that
 * Taste gives. first_open() then goes through them, cheapest first, and asks OpenWays whether the
 * crow can still get about. OpenWays really moves the thing in the world for each question and
 * puts it back. Taste and OpenWays look at the room once, when they are made, so both are good for
 * one search only.
 */
#include "features/edit_mode/place_with_air.h"

#include <algorithm>
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_spot.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow_interaction/crow_haul.h"
#include "features/edit_mode/crow_ways.h"
#include "features/household/household.h"
#include "features/room_set/room_defaults.h"
#include "features/shop/shop_service.h"
#include "features/window/hanging_decor.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/covers.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "room/room_solids.h"

namespace {

constexpr float STEP_M = 0.09f, CLOSER_STEP_M = 0.06f;  // the latter in a full room
constexpr float AIR_M = 0.14f;                          // more of it makes no place better
constexpr float WAY_M = 0.2f;     // on either side of the middle of what the crow drags
constexpr float PULLS_M = 0.35f;  // the crow goes before it, backwards
constexpr float CROW_STANDS_M = 0.16f, CROWS_HEAD_M = 0.14f;

// What speaks against a place, against each other.
constexpr float CROWDED = 5.0f, HIDDEN = 5.0f, BEHIND_CLOTH = 4.0f, OUT_OF_PICTURE = 1.2f;
constexpr float ASIDE = 0.4f;  // for each radian from the middle of the room
constexpr float HIGH = 0.6f;   // on a wall, for each metre from the eye's height
constexpr float OUT_OF_REACH = 4.0f, REACH_M = 0.8f;            // ... and more than so far from it
constexpr float SUNK = 8.0f, SUNK_PER_M = 100.0f;               // into a neighbour's form
constexpr float HIDES_THE_CROW = 3.0f, TAKES_ITS_PLACE = 8.0f;  // where it works or rests
constexpr float TALL_IN_FRONT = 4.0f;  // for each metre high and each metre from the back
constexpr float IN_THE_WAY = 6.0f, WHERE_THE_CROW_STANDS = 1.0f;
constexpr float CLOSES_A_WAY = 12.0f;     // to a toy, or where the crow works or rests
constexpr float NEVER_IN_PICTURE = 8.0f;  // whoever buys it would not see it again

// Half of the tray is free in a new room: there the pot will stand.
constexpr std::string_view TEA_TRAY = "tea_tray_top";
constexpr std::string_view FOR_TEA[]{"shop_teapot_01", "shop_little_cup", "cup"};

// Distance to the stretch between the two ends, not to the endless line. The small minimum keeps a
// way of no length from dividing by zero; the result is then the distance to its start.
float distance_to_way(Vec2 point, Vec2 from, Vec2 to) {
    const Vec2 way = to - from;
    const float t =
        std::clamp(dot(point - from, way) / std::max(way.length_squared(), 1e-6f), 0.0f, 1.0f);
    return distance(point, from + way * t);
}

// Rates places for one thing. The constructor gathers all that does not depend on the place, so
// that cost() can run for every grid point. It keeps references to the placement and the rig and
// must not outlive them.
class Taste {
public:
    Taste(const Household& gameplay, const PlacementJudge::Thing& thing)
        : placement_(*gameplay.placement),
          rig_(gameplay.inspection->rig()),
          seat_(rig_.tuning.room_eye) {
        // Addresses are compared, so the thing passed in must be the entry of things() itself; a
        // copy would find itself among its neighbours.
        for (const PlacementJudge::Thing& other : gameplay.placement->things())
            if (&other != &thing && other.node && other.node->visible_in_tree())
                others_.push_back(PlacementJudge::occupied(other));
        for (const HangingDecor::Slot& nail : HangingDecor::slots())
            if (const Box chime = HangingDecor::room_for(nail.id, "hang_wind_chime");
                !chime.empty())
                kept_free_.push_back(chime);
        // What is still locked has its place kept free, so that a purchase now does not take it.
        for (const std::string& id : gameplay.shop->locked_pieces())
            if (const auto* later = placement_.thing(id))
                kept_free_.push_back(gameplay.room_defaults->composed_box(*later));
        if (auto* solids = placement_.parent()->find<RoomSolids>("RoomSolids"))
            for (const RoomSolids::Solid& solid : solids->solids())
                if (const auto& whose = solids->things()[static_cast<std::size_t>(solid.thing)];
                    whose.get() != thing.node.get())
                    forms_.push_back(solid.box);
        for (const CrowHaul::Place& place : CrowHaul::places()) {
            const auto* dragged = placement_.thing(place.id);
            // Only what lies on the haul's surface now will be dragged over it.
            if (!dragged || !dragged->placement ||
                dragged->placement->surface_id != HaulPlan::SURFACE)
                continue;
            const Vec2 from = dragged->node->global_position().xz();
            // The way goes on past its goal by PULLS_M, for the crow walks ahead of what it pulls.
            ways_.push_back({from, place.at + (place.at - from).normalized() * PULLS_M});
        }
        // Without a behavior, or without its spots, the lists stay empty and add no cost.
        if (gameplay.behavior && gameplay.behavior->spots)
            for (const CrowSpot* spot : gameplay.behavior->spots->spots())
                crow_stands_.push_back(spot->global_position());
        if (gameplay.behavior) {
            const StationResolver places(*gameplay.world, *gameplay.behavior);
            for (const char* mode : {"study", "relax"})
                for (const CrowStation& station : CrowStations::load(mode).stations)
                    if (const StationSpot spot = places.resolve(station); spot.valid)
                        crow_works_.push_back(spot.stand);
        }
    }

    // The less, the better.
    [[nodiscard]] float cost(const PlacementEvaluation& there) const {
        const Box& box = there.occupied;
        const Vec3 middle = box.center();
        // Starts at the most air that counts and only shrinks. A kept place that is touched takes
        // all of it, as if a neighbour stood right there.
        float air = AIR_M, hidden = 0.0f;
        for (const Box& kept : kept_free_)
            if (kept.overlaps(box))
                air = 0.0f;
        for (const Box& other : others_) {
            if (box.grown(AIR_M).overlaps(other)) {
                // On each axis the free space between the boxes, zero where they overlap; its
                // length is the distance between them. At 0.07 m half the air is left, which costs
                // 2.5.
                const Vec3 gap = max(max(other.min - box.max, box.min - other.max), Vec3{});
                air = std::min(air, gap.length());
            }
            // Counts both directions: a neighbour that covers this thing, and one that this thing
            // would cover. Each costs HIDDEN.
            if (other.enter(seat_, middle) || box.enter(seat_, other.center()))
                hidden += 1.0f;
        }
        float cost = CROWDED * (1.0f - air / AIR_M) + HIDDEN * hidden;
        // Even a slight overlap costs SUNK, and depth adds to it: 2 cm make 8 + 2 = 10.
        if (const float deep = sunk(box); deep > 0.0f)
            cost += SUNK + SUNK_PER_M * deep;
        if (SpaceWorld::of(placement_)
                .pick({seat_, (middle - seat_).normalized()},
                      {.layers = COVERS_LAYER, .reach = distance(seat_, middle)}))
            cost += BEHIND_CLOTH;
        // Outside the present view is a small matter when the camera can turn there, a great one
        // when it cannot.
        if (!in_picture(middle))
            cost += rig_.can_show(middle) ? OUT_OF_PICTURE : NEVER_IN_PICTURE;
        // The angle is zero straight ahead, towards negative z. At 45 degrees to either side it
        // adds about 0.31.
        cost += ASIDE * std::abs(std::atan2(middle.x - seat_.x, seat_.z - middle.z));
        // What hangs is done here, as the rest is about standing room. One metre above the eye
        // costs 0.6, plus 4 for each metre beyond 0.8, so 1.4 in all.
        if (there.hanging)
            return cost + HIGH * std::abs(middle.y - seat_.y) +
                   OUT_OF_REACH * std::max(0.0f, std::abs(middle.y - seat_.y) - REACH_M);
        // Zero at the back and growing towards the player: 0.3 m high and 1 m from the back costs
        // 1.2.
        cost += TALL_IN_FRONT * box.size().y * (middle.z - BACK_Z);
        // Half the diagonal of the footprint, so the thing counts as a circle and its rotation
        // does not matter.
        const float reach = Vec2{box.size().x, box.size().z}.length() / 2.0f;
        for (const auto& [from, to] : ways_)
            if (distance_to_way(middle.xz(), from, to) < WAY_M + reach)
                cost += IN_THE_WAY;
        for (const Vec3 stand : crow_stands_)
            if (std::abs(stand.y - box.min.y) < 0.05f &&
                distance(stand.xz(), middle.xz()) < CROW_STANDS_M + reach)
                cost += WHERE_THE_CROW_STANDS;
        for (const Vec3 stand : crow_works_)
            if (box.enter(seat_, stand + UP * CROWS_HEAD_M))
                cost += HIDES_THE_CROW;
            else if (std::abs(stand.y - box.min.y) < 0.05f &&
                     distance(stand.xz(), middle.xz()) < CROW_STANDS_M + reach)
                cost += TAKES_ITS_PLACE;
        return cost;
    }

    // As the player looks now, and not at its very edge.
    [[nodiscard]] bool in_picture(Vec3 point) const {
        // Keeps 7 percent free on every side: in a view 1000 wide, from 70 to 930.
        constexpr float WITHIN = 0.86f;
        const Camera& camera = *rig_.camera;
        const Vec2 size = camera.view_size();
        return !camera.behind(point) &&
               Rect::around(size * 0.5f, size * WITHIN).contains(camera.project(point));
    }

private:
    // How deep it stands in others' forms. The rules compare feet, and leaves and handles reach
    // farther than those.
    [[nodiscard]] float sunk(const Box& box) const {
        // The box is made smaller first, so that standing on or right beside something is not
        // taken for sinking in.
        constexpr Vec3 TOUCH{0.004f, 0.012f, 0.004f};
        const Box inner{box.min + TOUCH, box.max - TOUCH};
        float deepest = 0.0f;
        for (const Box& form : forms_)
            if (inner.overlaps(form)) {
                // The shortest side of the shared box is how far the thing would have to move to
                // be free: 10 by 3 by 5 cm count as 3.
                const Vec3 shared = min(inner.max, form.max) - max(inner.min, form.min);
                deepest = std::max(deepest, std::min({shared.x, shared.y, shared.z}));
            }
        return deepest;
    }

    static constexpr float BACK_Z = -0.8f;
    struct Way {
        Vec2 from, to;
    };
    const Placement& placement_;
    const CameraRig& rig_;
    const Vec3 seat_;
    std::vector<Box> others_, forms_;
    std::vector<Box> kept_free_;  // for a chime, and for what the room was composed with
    std::vector<Way> ways_;       // of what the crow drags over the desk
    std::vector<Vec3> crow_stands_, crow_works_;
};

// The crow's ways that are open as long as a thing is not there.
class OpenWays {
public:
    OpenWays(const Household& gameplay, SpaceNode& thing)
        : thing_(thing), solids_(gameplay.world->find<RoomSolids>("RoomSolids")) {
        // The thing is put far below the room while the ways are tested. Those that are closed
        // even then are not kept, so they are never held against a place.
        constexpr Vec3 NOWHERE{0.0f, -10.0f, 0.0f};
        with_thing_at({thing.transform().basis, NOWHERE}, [&] {
            for (PlacementMap::Way& way : crow_ways(gameplay))
                if (way.open())
                    ways_.push_back(std::move(way));
            return true;
        });
    }

    // Needs an evaluation with a transform, as it is read without asking. One closed way is enough
    // for false.
    [[nodiscard]] bool stay_open(const PlacementEvaluation& there) const {
        return with_thing_at(*there.transform, [this] {
            return std::ranges::all_of(ways_, [](const auto& way) { return way.open(); });
        });
    }

private:
    // Moves the real node, even from const functions, as thing_ is a reference. The solids must
    // look again after the move, or the answer would be about the old pose, and again after the
    // return, or they would keep the tried one.
    template <typename F>
    bool with_thing_at(const Transform& pose, F&& ask) const {
        const Transform before = thing_.transform();
        thing_.set_position(pose.origin);
        thing_.set_rotation(pose.basis.euler());
        if (solids_)
            solids_->look_again();
        const bool answer = ask();
        thing_.set_transform(before);
        if (solids_)
            solids_->look_again();
        return answer;
    }

    SpaceNode& thing_;
    RoomSolids* solids_;
    std::vector<PlacementMap::Way> ways_;
};

struct Offer {
    float cost;
    PlacementEvaluation there;
};

std::vector<Offer> offers(const Placement& placement, const PlacementJudge::Thing& thing,
                          const Taste& taste, float step) {
    std::vector<Offer> found;
    // A thing that may stand on the desk is not offered a surface for hanging, even where its rule
    // allows it.
    const bool stands = thing.rule->allows("desk");
    for (const auto& surface : placement.surfaces) {
        if (!thing.rule->allows(surface->surface_kind) || !placement.surface_available(*surface) ||
            (stands && surface->hanging()) ||
            (surface->surface_id == TEA_TRAY && !std::ranges::count(FOR_TEA, thing.id)))
            continue;
        const Vec2 lo = surface->lo(), size = surface->hi() - lo;
        // Whole cells, at least one each way, so a surface smaller than a step is still tried in
        // its middle. At a step of 0.09, 0.5 by 0.2 m gives 5 by 2 points, the first at 0.05 and
        // 0.05 from the corner.
        const int across = std::max(1, static_cast<int>(size.x / step)),
                  deep = std::max(1, static_cast<int>(size.y / step));
        for (int i = 0; i < across * deep; ++i) {
            const Vec2 share{(static_cast<float>(i % across) + 0.5f) / static_cast<float>(across),
                             (static_cast<float>(i / across) + 0.5f) / static_cast<float>(deep)};
            PlacementEvaluation there = placement.evaluate(
                {.id = thing.id, .surface_id = surface->surface_id, .uv = lo + size * share});
            // The braces fix the order from left to right: the cost is read before the evaluation
            // is moved away.
            if (there.valid())
                found.push_back({taste.cost(there), std::move(there)});
        }
    }
    // Stable, so among equal costs the earlier surface and grid point come first and the choice
    // does not vary.
    std::ranges::stable_sort(found, {}, &Offer::cost);
    return found;
}

// Where one place closes a way, those close to it do as well.
const Offer* first_open(const std::vector<Offer>& found, const OpenWays& ways) {
    // Each try moves the thing and tests the ways, so the search ends with null after five closing
    // places that lie apart from each other. The result points into found and lives no longer than
    // it.
    constexpr int TRIES = 5;
    constexpr float CLOSE_M = 0.2f;
    std::vector<Vec3> closing;
    for (const Offer& offer : found) {
        const Vec3 at = offer.there.transform->origin;
        // Passed over without a test, and not counted as a try.
        if (std::ranges::any_of(closing, [&](Vec3 no) { return distance(no, at) < CLOSE_M; }))
            continue;
        // What hangs is taken to leave the ways open, without being tried.
        if (offer.there.hanging || ways.stay_open(offer.there))
            return &offer;
        closing.push_back(at);
        if (std::ssize(closing) == TRIES)
            break;
    }
    return nullptr;
}

}  // namespace

std::optional<PlacementEvaluation> place_with_air(const Household& gameplay,
                                                  const PlacementJudge::Thing& thing) {
    const Taste taste(gameplay, thing);
    const OpenWays ways(gameplay, *thing.node);
    std::optional<Offer> best;
    for (const float step : {STEP_M, CLOSER_STEP_M}) {
        const std::vector<Offer> found = offers(*gameplay.placement, thing, taste, step);
        if (found.empty())
            continue;
        Offer first = found.front();
        // The cheapest place is the fallback, priced as if it closed a way. With a cost of 2 it
        // stands at 14: an open place at 9 wins, one at 15 does not. If the cheapest is open
        // itself, it comes back from first_open() at 2 and loses the surcharge.
        first.cost += CLOSES_A_WAY;
        const Offer* open = first_open(found, ways);
        if (open && open->cost < first.cost)
            first = *open;
        // The closer grid replaces the first result only when it is cheaper.
        if (!best || first.cost < best->cost)
            best = std::move(first);
        // The closer grid is tried only when the best place so far costs as much as one hidden
        // neighbour, or more.
        if (best->cost < HIDDEN)
            break;  // there is room enough
    }
    // Empty when neither grid has a point that the rules accept.
    return best ? std::optional(std::move(best->there)) : std::nullopt;
}

// Puts the same question about one given place. The thing's node is moved for it and put back, so
// it must exist.
bool closes_a_way(const Household& gameplay, const PlacementJudge::Thing& thing,
                  const PlacementEvaluation& there) {
    return !OpenWays(gameplay, *thing.node).stay_open(there);
}
