#include "features/edit_mode/place_with_air.h"

#include <algorithm>
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_spot.h"
#include "features/crow_interaction/crow_haul.h"
#include "features/household/household.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/covers.h"
#include "room/inspection.h"
#include "room/placement.h"

namespace {

constexpr float STEP_M = 0.09f;
constexpr float AIR_M = 0.14f;    // more of it makes no place better
constexpr float WAY_M = 0.2f;     // on either side of the middle of what the crow drags
constexpr float PULLS_M = 0.35f;  // the crow goes before it, backwards
constexpr float CROW_STANDS_M = 0.16f;

// What speaks against a place, against each other.
constexpr float CROWDED = 5.0f, HIDDEN = 1.5f, BEHIND_CLOTH = 4.0f, OUT_OF_PICTURE = 1.2f;
constexpr float ASIDE = 0.4f;          // for each radian from the middle of the room
constexpr float HIGH = 0.6f;           // on a wall, for each metre from the eye's height
constexpr float TALL_IN_FRONT = 4.0f;  // for each metre high and each metre from the back
constexpr float IN_THE_WAY = 6.0f, WHERE_THE_CROW_STANDS = 1.0f;
constexpr float NEVER_IN_PICTURE = 8.0f;  // whoever buys it would not see it again

// Half of the tray is free in a new room: there the pot will stand.
constexpr std::string_view TEA_TRAY = "tea_tray_top";
constexpr std::string_view FOR_TEA[]{"shop_teapot_01", "shop_little_cup", "cup"};

float distance_to_way(Vec2 point, Vec2 from, Vec2 to) {
    const Vec2 way = to - from;
    const float t =
        std::clamp(dot(point - from, way) / std::max(way.length_squared(), 1e-6f), 0.0f, 1.0f);
    return distance(point, from + way * t);
}

class Taste {
public:
    Taste(const Household& gameplay, const PlacementJudge::Thing& thing)
        : placement_(*gameplay.placement),
          rig_(gameplay.inspection->rig()),
          seat_(rig_.tuning.room_eye) {
        for (const PlacementJudge::Thing& other : gameplay.placement->things())
            if (&other != &thing && other.node && other.node->visible_in_tree())
                others_.push_back(PlacementJudge::occupied(other));
        for (const CrowHaul::Place& place : CrowHaul::places()) {
            const auto* dragged = placement_.thing(place.id);
            if (!dragged || !dragged->placement ||
                dragged->placement->surface_id != HaulPlan::SURFACE)
                continue;
            const Vec2 from = dragged->node->global_position().xz();
            ways_.push_back({from, place.at + (place.at - from).normalized() * PULLS_M});
        }
        if (gameplay.behavior && gameplay.behavior->spots)
            for (const CrowSpot* spot : gameplay.behavior->spots->spots())
                crow_stands_.push_back(spot->global_position());
    }

    // The less, the better.
    [[nodiscard]] float cost(const PlacementEvaluation& there) const {
        const Box& box = there.occupied;
        const Vec3 middle = box.center();
        float air = AIR_M, hidden = 0.0f;
        for (const Box& other : others_) {
            if (box.grown(AIR_M).overlaps(other)) {
                const Vec3 gap = max(max(other.min - box.max, box.min - other.max), Vec3{});
                air = std::min(air, gap.length());
            }
            if (other.enter(seat_, middle))
                hidden = 1.0f;
        }
        float cost = CROWDED * (1.0f - air / AIR_M) + HIDDEN * hidden;
        if (SpaceWorld::of(placement_)
                .pick({seat_, (middle - seat_).normalized()},
                      {.layers = COVERS_LAYER, .reach = distance(seat_, middle)}))
            cost += BEHIND_CLOTH;
        if (!in_picture(middle))
            cost += rig_.can_show(middle) ? OUT_OF_PICTURE : NEVER_IN_PICTURE;
        cost += ASIDE * std::abs(std::atan2(middle.x - seat_.x, seat_.z - middle.z));
        if (there.hanging)
            return cost + HIGH * std::abs(middle.y - seat_.y);
        cost += TALL_IN_FRONT * box.size().y * (middle.z - BACK_Z);
        const float reach = Vec2{box.size().x, box.size().z}.length() / 2.0f;
        for (const auto& [from, to] : ways_)
            if (distance_to_way(middle.xz(), from, to) < WAY_M + reach)
                cost += IN_THE_WAY;
        for (const Vec3 stand : crow_stands_)
            if (std::abs(stand.y - box.min.y) < 0.05f &&
                distance(stand.xz(), middle.xz()) < CROW_STANDS_M + reach)
                cost += WHERE_THE_CROW_STANDS;
        return cost;
    }

    // As the player looks now, and not at its very edge.
    [[nodiscard]] bool in_picture(Vec3 point) const {
        constexpr float WITHIN = 0.86f;
        const Camera& camera = *rig_.camera;
        const Vec2 size = camera.view_size();
        return !camera.behind(point) &&
               Rect::around(size * 0.5f, size * WITHIN).contains(camera.project(point));
    }

private:
    static constexpr float BACK_Z = -0.8f;
    struct Way {
        Vec2 from, to;
    };
    const Placement& placement_;
    const CameraRig& rig_;
    const Vec3 seat_;
    std::vector<Box> others_;
    std::vector<Way> ways_;  // of what the crow drags over the desk
    std::vector<Vec3> crow_stands_;
};

}  // namespace

std::optional<PlacementEvaluation> place_with_air(const Household& gameplay,
                                                  const PlacementJudge::Thing& thing) {
    const Placement& placement = *gameplay.placement;
    const bool stands = thing.rule->allows("desk");
    const Taste taste(gameplay, thing);
    std::optional<PlacementEvaluation> best;
    float least = HUGE_VALF;
    for (const auto& surface : placement.surfaces) {
        if (!thing.rule->allows(surface->surface_kind) || !placement.surface_available(*surface) ||
            (stands && surface->hanging()) ||
            (surface->surface_id == TEA_TRAY && !std::ranges::count(FOR_TEA, thing.id)))
            continue;
        const Vec2 lo = surface->lo(), size = surface->hi() - lo;
        const int across = std::max(1, static_cast<int>(size.x / STEP_M)),
                  deep = std::max(1, static_cast<int>(size.y / STEP_M));
        for (int i = 0; i < across * deep; ++i) {
            const Vec2 share{(static_cast<float>(i % across) + 0.5f) / static_cast<float>(across),
                             (static_cast<float>(i / across) + 0.5f) / static_cast<float>(deep)};
            PlacementEvaluation there = placement.evaluate(
                {.id = thing.id, .surface_id = surface->surface_id, .uv = lo + size * share});
            if (!there.valid())
                continue;
            if (const float cost = taste.cost(there); cost < least) {
                least = cost;
                best = std::move(there);
            }
        }
    }
    return best;
}
