// How the crow finds a way round the furniture: the other half of CrowLocomotion.

#include <algorithm>
#include <vector>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_landing.h"
#include "features/crow/crow_locomotion.h"
#include "features/crow/crow_paths.h"
#include "platform/space/space_node.h"
#include "room/close_up.h"
#include "room/room_solids.h"

namespace {

constexpr int FEWEST_SAMPLES = 16;  // of a route, besides its start
constexpr float SAMPLE_M = 0.03f;
constexpr float TOUCH_M = 0.001f;                         // shared room that is no collision
constexpr float FEATHERS_M = 0.02f;                       // of its outline that may brush a thing
constexpr float HIGHER_ARCS_M[] = {0.32f, 0.46f, 0.62f};  // over what stands in the way
constexpr float ASIDE_M[] = {0.2f, 0.4f, 0.6f};           // round it
constexpr float WINGS_OPEN_M = 0.16f;                     // this far from both ends they are spread

}  // namespace

// Moves the crow's box along the way in small steps and refuses it as soon as the box enters
// something new. Without room solids every way is clear. Folded wings ignore the bow.
bool CrowLocomotion::clear(Vec3 start, Vec3 end, Wings wings, Vec3 bow) const {
    const Node* world = anchor_->parent();
    auto* room = world ? world->find<RoomSolids>("RoomSolids") : nullptr;
    if (!room)
        return true;
    const CrowBoxes body = boxes();
    // 0.3 m would be 10 samples and gets 16; 3 m gets about 100. The straight distance counts, not
    // the longer bow.
    const int samples = std::max(FEWEST_SAMPLES, static_cast<int>(distance(start, end) / SAMPLE_M));
    const bool flies = wings != Wings::FOLDED;
    const float way = distance(start, end);
    const auto place = [&](float t) { return bowed(start, end, t, flies ? bow : Vec3{}); };
    const auto box_at = [&](float t) {
        const Vec3 at = place(t);
        // OPEN spreads the wings all the way, the other flying kinds only away from the ends: on 1
        // m between 0.16 and 0.84, and on less than 0.32 m not at all.
        const bool open =
            wings == Wings::OPEN || (flies && std::min(t, 1.0f - t) * way > WINGS_OPEN_M);
        return open ? body.flying(at) : body.walking(at);
    };
    // One box round all samples; only solids that touch it are looked at again below.
    Box whole;
    for (int i = 0; i <= samples; ++i)
        whole.add(box_at(static_cast<float>(i) / static_cast<float>(samples)));
    std::vector<RoomSolids::Solid> near;
    for (const RoomSolids::Solid& solid : room->solids()) {
        if (solid.box.overlaps(whole, TOUCH_M))
            near.push_back(solid);
    }

    const auto* behavior = as<const CrowBehavior>(parent());
    // Lists each thing once, even if several of its solids are hit, and leaves out those whose bay
    // CrowLanding allows the crow at this point.
    const auto things_in = [&](const Box& box, Vec3 at) {
        std::vector<int> things;
        for (const RoomSolids::Solid& solid : near) {
            if (solid.box.overlaps(box, TOUCH_M) &&
                std::ranges::find(things, solid.thing) == things.end())
                things.push_back(solid.thing);
        }
        std::erase_if(things, [&](int thing) {
            const Node* owner = room->things()[thing].get();
            return behavior && CrowLanding::owns_safe_bay(*world, *behavior, owner, at);
        });
        return things;
    };

    // Its body may start inside these, though not its wings, and it may neither go deeper into them
    // nor come back.
    const auto core_at = [&](float t) { return body.walking(place(t)).grown(-FEATHERS_M); };
    // Taken with folded wings even if it starts with open ones, so a thing that only the wings
    // touch at the start blocks the way.
    std::vector<int> leaving = things_in(body.walking(start), start);
    std::vector<int> leaving_core = things_in(core_at(0.0f), start);
    std::vector<int> beside;  // where it lands
    if (wings == Wings::LANDING)
        beside = things_in(body.walking(end), end);
    for (int i = 0; i <= samples; ++i) {
        const float t = static_cast<float>(i) / static_cast<float>(samples);
        const Vec3 at = place(t);
        if (at.z < std::min({start.z, end.z, CloseUp::ROOM_BACK}) - TOUCH_M)
            return false;  // out through the open window
        // The smaller core is tested only where the full box hits something.
        std::vector<int> hits = things_in(box_at(t), at), core_hits;
        if (!hits.empty())
            core_hits = things_in(core_at(t), at);
        const auto entered = [&](const std::vector<int>& known) {
            return [&](int thing) {
                // Comes before the test for the last sample, so a thing beside the landing place
                // is forgiven there too.
                if (distance(at, end) <= WINGS_OPEN_M && std::ranges::count(beside, thing))
                    return false;
                // At the last sample a known thing counts as well: the crow may start inside
                // something but not end in it.
                return i == samples || !std::ranges::count(known, thing);
            };
        };
        if (std::ranges::any_of(hits, entered(leaving)) ||
            std::ranges::any_of(core_hits, entered(leaving_core)))
            return false;
        // Only what is touched now stays known. If it starts in 2 and 5 and the next sample has
        // only 5, touching 2 again later blocks the way.
        leaving = std::move(hits);
        leaving_core = std::move(core_hits);
    }
    return true;
}

bool CrowLocomotion::route_clear(Vec3 start, Vec3 end, bool airborne, float arc_height) const {
    // A negative height stands for the configured arc.
    return clear(start, end, airborne ? Wings::OPEN : Wings::FOLDED,
                 UP * (arc_height < 0.0f ? config_.flight_arc_m : arc_height));
}

bool CrowLocomotion::spot_clear(Vec3 point) const {
    const auto* behavior = as<const CrowBehavior>(parent());
    const Node* world = anchor_->parent();
    return !behavior || !world || CrowLanding::clear(*world, *behavior, point);
}

// Tries the ways in a fixed order and takes the first that is clear: hops, a walk, one hop, then
// flights with ever higher arcs. An empty Way means that none was found.
CrowLocomotion::Way CrowLocomotion::find_way(Vec3 start, Vec3 end, bool through) const {
    const float way = flat_distance(start, end), step = std::abs(end.y - start.y);
    if (step < 0.03f && way <= 0.9f && clear(start, end, Wings::OPEN, UP * HOPS_ARC_M))
        return {Kind::HOPS};
    // Reached on level ground when hopping was too wide with open wings; a walk keeps them folded
    // and fits through narrower gaps.
    if (step < 0.03f && way <= 0.6f && clear(start, end, Wings::FOLDED, {}))
        return {Kind::WALK};
    // The only short way that takes a step: 0.35 m away and 0.2 m higher is too steep for the two
    // above but fits here.
    if (way <= 0.4f && step <= 0.25f && clear(start, end, Wings::OPEN, UP * HOP_ARC_M))
        return {Kind::HOP};
    const Vec3 lift = UP * config_.flight_lift_m, arc = UP * config_.flight_arc_m;
    if (clear(start + lift, end + lift, Wings::OPEN, arc))
        return {Kind::FLY, arc};
    // Over it, with the wings folded where it leaves and where it lands.
    if (clear(start + lift, end + lift, Wings::OPEN_UNDERWAY, arc))
        return {Kind::FLY, arc};
    for (const float arc_m : HIGHER_ARCS_M) {
        if (clear(start + lift, end + lift, Wings::OPEN_UNDERWAY, UP * arc_m))
            return {Kind::FLY, UP * arc_m};
    }
    // Everything above is cheap to refuse; from here on the caller must allow flying through
    // things, and the landing spot itself must still be free.
    if (!through || !through_allowed() || distance(start, end) < HERE_M || !spot_clear(end))
        return {};
    if (const std::optional<Vec3> bow = find_bow(start + lift, end + lift))
        return {Kind::FLY, *bow};
    // The last resort: the way is known to be blocked, and only its end was checked.
    return {Kind::FLY_THROUGH, arc};
}

// The least detour, to either side and over what stands there, by which it comes to a place that
// is close to something.
std::optional<Vec3> CrowLocomotion::find_bow(Vec3 start, Vec3 end) const {
    // Without height, so `aside` is level. If the end is straight above the start the length is 0,
    // and the loop below stops before it uses a side.
    const Vec3 ahead = (end - start).flat();
    const Vec3 aside = cross(ahead.normalized(), UP);
    const auto free = [&](Vec3 bow) { return clear(start, end, Wings::LANDING, bow); };
    std::vector<float> arcs{config_.flight_arc_m};
    arcs.insert(arcs.end(), std::begin(HIGHER_ARCS_M), std::end(HIGHER_ARCS_M));
    // Straight ahead comes first, from the lowest arc up.
    for (const float arc_m : arcs) {
        if (free(UP * arc_m))
            return UP * arc_m;
    }
    for (const float aside_m : ASIDE_M) {
        // With 0.7 m to go the limit is 0.35 m, so only the detour of 0.2 m is tried.
        if (aside_m > ahead.length() / 2.0f)
            break;  // it would fly away from there
        for (const float arc_m : arcs) {
            // Both sides at each height before the next height, and all heights before a wider
            // detour. At worst this makes 4 + 3 * 4 * 2 = 28 calls of clear().
            for (const Vec3 bow : {UP * arc_m + aside * aside_m, UP * arc_m - aside * aside_m}) {
                if (free(bow))
                    return bow;
            }
        }
    }
    return std::nullopt;
}

CrowLocomotion::Kind CrowLocomotion::choose_kind(Vec3 start, Vec3 end, bool through) const {
    // Runs the whole search and drops the arc, so it costs as much as find_way().
    return find_way(start, end, through).kind;
}
