/*
 * Finds a first place for the things listed in the room's configuration that no saved layout
 * covers. bind() notes the pose in which each one was composed. install() later clears and hides
 * those without a saved place and then settles them in list order. For each of them place() goes
 * through put_as_composed() and then search(), and whatever is applied has first been judged by
 * Placement. bind() has to come first, while the nodes still stand as composed, because install()
 * moves them. in_sight_ and why_not_ carry the strictness and the last refusal between these
 * steps.
 */
#include "features/room_set/room_defaults.h"

#include <algorithm>
#include <array>
#include <utility>

#include "core/game_session.h"
#include "core/profile_schema.h"
#include "features/household/household.h"
#include "platform/base/log.h"
#include "platform/base/numbers.h"
#include "platform/device/folders.h"
#include "room/camera_rig.h"
#include "room/inspection.h"

namespace {

using Reason = PlacementEvaluation::Reason;

constexpr float SEEN = 0.985f;  // share of the picture that counts as within
// How much lower another thing may begin and still count as standing in front: for a box that
// starts at 0.80 m, one from 0.76 m counts and one from 0.74 m does not.
constexpr float SAME_HEIGHT_M = 0.05f;
constexpr float NEAREST_M = 0.03f;        // before the eye
constexpr float AROUND_BLANKET_M = 0.6f;  // height of its surroundings
// Behind this line and so near the middle nothing tall stands by itself.
constexpr float BACK_Z = -0.4f, BACK_HALF = 0.5f, TALL_M = 0.15f;

}  // namespace

void RoomDefaults::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    spec_ = read_data("content/configs/room_defaults.json");
    if (!gameplay.placement)
        return;
    for (const Json& entry : spec_["items"].items()) {
        // The pose is taken now because put_as_composed() moves the node later, and the design
        // could not be read back from it.
        if (const Thing* thing = gameplay.placement->thing(entry["id"].to_text()))
            composed_.insert_or_assign(thing->id, PlacementJudge::pose_of(*thing->node));
    }
}

void RoomDefaults::install() {
    if (!gameplay_->placement)
        return;
    Placement& placement = *gameplay_->placement;
    const Json saved = gameplay_->session->view("layout")["items"];
    results_.clear();
    // Comes before any search, so that covered() already reckons with saved things that do not
    // stand there yet.
    reserve_saved(saved);

    std::vector<std::pair<Thing*, const Json*>> proposed;
    for (const Json& entry : spec_["items"].items()) {
        Thing* thing = placement.thing(entry["id"].to_text());
        // Shows again just what an earlier install() had hidden for want of a place. What is
        // hidden for another reason is not in left_out_, stays hidden and is passed over below.
        if (thing && thing->node && left_out_.erase(thing->id) > 0)
            thing->node->set_visible(true);
        if (!thing || !thing->node || !thing->node->visible())
            continue;
        // A legacy entry counts as kept as soon as the saved layout holds anything, even without
        // this id. With an empty layout it is placed like the others.
        if (saved.contains(thing->id) || (entry["legacy"].to_bool() && !saved.empty())) {
            results_.insert_or_assign(thing->id, Outcome::KEPT);
            continue;
        }
        // All candidates are cleared and hidden before the first one is placed. Were this done one
        // by one in the loop below, an earlier thing would still find the later ones standing at
        // their old spots. The order of the list thus decides who chooses first.
        thing->placement.reset();
        thing->node->set_visible(false);  // what has no place yet is in nobody's way
        proposed.emplace_back(thing, &entry);
    }
    for (const auto& [thing, entry] : proposed) {
        const Outcome outcome = place(*thing, *entry);
        results_.insert_or_assign(thing->id, outcome);
        const bool left_out = outcome == Outcome::NO_PLACE && (*entry)["or_hidden"].to_bool();
        // From here on the thing is visible again, so with its new placement it counts as standing
        // for those that follow in the list.
        thing->node->set_visible(!left_out);
        if (left_out) {
            left_out_.insert(thing->id);
            log_warning("No free place for " + thing->id + "; existing layout preserved.");
        } else if (outcome == Outcome::NO_PLACE) {
            log_info("room_set_core: " + thing->id + " stays at its designed spot (" + why_not_ +
                     ")");
        }
    }
    // A reservation holds just for this run. Left in place, it would make covered() go on using
    // the reserved box instead of the one where the thing really stands.
    for (Thing& thing : placement.things())
        thing.reserved.reset();
    gameplay_->inspection->refresh_navigation();
}

// No default lands where a saved thing is about to come back.
void RoomDefaults::reserve_saved(const Json& saved) {
    // A layout that breaks the schema reserves nothing at all, not even for those of its entries
    // that could be read.
    if (!Schema::layout_error(saved).empty())
        return;
    Placement& placement = *gameplay_->placement;
    for (const auto& [id, stored] : saved.entries()) {
        Thing* thing = placement.thing(id);
        if (!thing)
            continue;
        const PlacementEvaluation there =
            placement.pose_at(Placement::question_for(thing->id, stored));
        // Asks for a transform, not for valid(): a saved spot that is refused at this moment is
        // held free all the same.
        if (there.transform)
            thing->reserved = there.occupied;
    }
}

RoomDefaults::Outcome RoomDefaults::place(Thing& thing, const Json& entry) {
    // What is there to be looked at stands behind something only where nothing else is left.
    in_sight_ = entry["in_sight"].to_bool();
    const Outcome found = find_place(thing, entry);
    // The exchange both asks whether the first try was strict and makes the second one lenient. A
    // first try that was lenient already is not repeated, as it would find the same nothing.
    return found == Outcome::NO_PLACE && std::exchange(in_sight_, false) ? find_place(thing, entry)
                                                                         : found;
}

RoomDefaults::Outcome RoomDefaults::find_place(Thing& thing, const Json& entry) {
    const std::string surface = entry["surface"].to_text("desk");
    // An entry with points of its own skips the composed pose and goes straight to the search.
    if (!entry.contains("points") && put_as_composed(thing, surface))
        return Outcome::APPLIED;
    const float yaw = entry["yaw"].to_float();
    std::vector<Json> groups{entry};
    std::ranges::copy(entry["also"].items(), std::back_inserter(groups));
    // The entry itself is the first group, then come its alternatives. A group without a yaw takes
    // that of the entry, but one without a surface means the desk, not the entry's surface. The
    // first group with any result wins, so a spot aside in an earlier group goes before a visible
    // one in a later group.
    for (const Json& group : groups) {
        const Outcome found = search(thing, group, group["yaw"].to_float(yaw));
        if (found != Outcome::NO_PLACE)
            return found;
    }
    return Outcome::NO_PLACE;
}

// At most a little nearer to the surface's middle, when it would reach over the edge.
bool RoomDefaults::put_as_composed(Thing& thing, std::string_view surface_id) {
    Placement& placement = *gameplay_->placement;
    const PlacementSurface* surface = placement.surface(surface_id);
    const auto composed = composed_.find(thing.id);
    why_not_ = "no surface";
    if (!surface || composed == composed_.end())
        return false;
    const Transform& pose = composed->second;
    // The node is moved before anything is judged, and it stays here when every step is refused.
    // search() then starts from this position if its group names no points.
    thing.node->set_position(pose.origin);
    thing.node->set_rotation(pose.basis.euler());
    for (const float step : {0.0f, 0.01f, 0.02f, 0.03f, 0.04f, 0.05f}) {
        const PlacementEvaluation there = composed_at(thing, pose, *surface, step);
        if (there.valid() && in_sight_ && covered(thing, there.occupied)) {
            why_not_ = "covered";
            break;
        }
        if (there.valid()) {
            placement.apply_placement(thing.id, there);
            return true;
        }
        why_not_ = PlacementEvaluation::code_of(there.reason);
        // Moving inward can cure nothing but an overhang, so any other refusal ends the attempt. A
        // thing refused for the edge at 0, 0.01 and 0.02 but accepted at 0.03 ends up 3 cm nearer
        // to the middle.
        if (there.reason != Reason::EDGE) {
            log_info("room_defaults: " + thing.id + " / " + why_not_ + " / " + there.blocker_id);
            break;
        }
    }
    return false;
}

PlacementEvaluation RoomDefaults::composed_at(const Thing& thing, const Transform& pose,
                                              const PlacementSurface& surface,
                                              float inward_m) const {
    // Turns a pose in the world into the question that Placement understands: a point on the
    // surface and a turn about its normal. The upright basis is that of an unturned thing, so what
    // remains of the pose after it is the turn: about z where things hang, about y where they
    // stand.
    const PlacementSurface::Frame frame = surface.frame(*gameplay_->world);
    const Basis upright =
        surface.hanging() ? Basis(frame.u, frame.v, frame.n) : Basis(frame.u, frame.n, -frame.v);
    const Vec3 turned = (upright.transposed() * pose.basis).euler();
    // The point is the centre of the thing's box, not the origin of its node.
    const Vec2 uv = frame.uv_of(pose * thing.box.center());
    // In the exact middle there is no way inward, and a zero vector must not be normalized. From
    // (0.3, 0.4) the way is (-0.6, -0.8), so a step of 0.05 leads to (0.27, 0.36).
    const Vec2 inward = uv.length() > 0.0f ? uv.normalized() * -1.0f : Vec2{};
    return gameplay_->placement->evaluate(
        {.id = thing.id,
         .surface_id = surface.surface_id,
         .uv = uv + inward * inward_m,
         .yaw_offset_deg = degrees(surface.hanging() ? turned.z : turned.y)});
}

// Empty if the thing was not composed with the room, is not listed or its surface is missing.
// Otherwise the evaluation may still be a refusal, so the caller has to ask valid().
std::optional<PlacementEvaluation> RoomDefaults::first_place(const Thing& thing) const {
    const auto composed = composed_.find(thing.id);
    const auto& entries = spec_["items"].items();
    const auto entry =
        std::ranges::find(entries, thing.id, [](const Json& json) { return json["id"].to_text(); });
    if (composed == composed_.end() || entry == entries.end())
        return std::nullopt;
    const auto* surface = gameplay_->placement->surface((*entry)["surface"].to_text("desk"));
    if (!surface)
        return std::nullopt;
    Transform pose = composed->second;
    if (surface->on_furniture) {  // which may hang elsewhere now
        const auto& things = gameplay_->placement->things();
        const auto below = std::ranges::find(things, surface->furniture_owner, &Thing::node);
        const auto was = below == things.end() ? composed_.end() : composed_.find(below->id);
        // Undoes the furniture's composed pose and applies its present one, which keeps the
        // thing's spot relative to it. A shelf moved 0.5 m along x without a turn takes the spot
        // 0.5 m along x.
        if (was != composed_.end())
            pose = PlacementJudge::pose_of(*below) * was->second.inverse() * pose;
    }
    return composed_at(thing, pose, *surface);
}

Box RoomDefaults::composed_box(const Thing& thing) const {
    const auto composed = composed_.find(thing.id);
    return composed == composed_.end() ? Box() : composed->second * thing.box;
}

// Points are x and z in the world, in order of preference. The first acceptable one that lies
// within the first look is applied at once; failing that, the first acceptable one of all is used
// and reported as ASIDE.
RoomDefaults::Outcome RoomDefaults::search(Thing& thing, const Json& group, float yaw_deg) {
    constexpr std::array AROUND{0.12f, 0.24f, 0.36f};
    Placement& placement = *gameplay_->placement;
    const std::string surface_id = group["surface"].to_text("desk");
    const PlacementSurface* surface = placement.surface(surface_id);
    if (!surface)
        return Outcome::NO_PLACE;
    std::vector<Vec2> points;
    for (const Json& point : group["points"].items())
        points.push_back({point[0].to_float(), point[1].to_float()});
    if (points.empty())
        points.push_back(thing.node->position().xz());
    // Twelve more tries around the first point alone, the nearest ring first: (0.2, -0.1) is
    // followed by (0.08, -0.1), (0.32, -0.1), (0.2, -0.22) and (0.2, 0.02).
    for (const float away : AROUND)
        for (const Vec2 side : {Vec2{-1, 0}, Vec2{1, 0}, Vec2{0, -1}, Vec2{0, 1}})
            points.push_back(points.front() + side * away);

    const PlacementSurface::Frame frame = surface->frame(*gameplay_->world);
    std::optional<PlacementEvaluation> aside;
    for (const Vec2 point : points) {
        const Vec2 uv = frame.uv_of({point.x, frame.origin.y, point.y});
        PlacementEvaluation there = placement.evaluate(
            {.id = thing.id, .surface_id = surface_id, .uv = uv, .yaw_offset_deg = yaw_deg});
        if (!there.valid() || !respects_space(there.occupied, *thing.rule) ||
            (in_sight_ && covered(thing, there.occupied)))
            continue;
        if (visible_at_start(there.occupied)) {
            placement.apply_placement(thing.id, there);
            return Outcome::APPLIED;
        }
        if (!aside)
            aside = std::move(there);
    }
    if (!aside)
        return Outcome::NO_PLACE;
    placement.apply_placement(thing.id, *aside);
    return Outcome::ASIDE;
}

// By something beside it, between the seat and the middle half of its width. Over what stands lower
// its close-up looks.
bool RoomDefaults::covered(const Thing& thing, const Box& box) const {
    const Vec3 seat = gameplay_->inspection->rig().tuning.room_eye;
    // A quarter of the width to either side: a box 0.4 m wide is tested at -0.1, 0 and +0.1 m from
    // its centre, and one hidden point is enough.
    const Vec3 aside{box.size().x / 4, 0, 0};
    return std::ranges::any_of(gameplay_->placement->things(), [&](const Thing& other) {
        const bool stands = other.placement && other.node && other.node->visible();
        // A reserved thing counts even while it is hidden or has no placement yet.
        if (&other == &thing || !(other.reserved || stands))
            return false;
        const Box before = other.reserved ? *other.reserved : PlacementJudge::occupied(other);
        return before.min.y > box.min.y - SAME_HEIGHT_M &&
               std::ranges::any_of(
                   std::array{box.center() - aside, box.center(), box.center() + aside},
                   [&](Vec3 point) { return before.enter(seat, point).has_value(); });
    });
}

bool RoomDefaults::visible_at_start(const Box& box) const {
    const CameraRigTuning& seat = gameplay_->inspection->rig().tuning;
    const Vec3 forward = (seat.room_look - seat.room_eye).normalized();
    const Vec3 right = cross(forward, UP).normalized(), up = cross(right, forward);
    // Half the height of the picture at a depth of 1 m; the width follows from CROP_ASPECT. With a
    // room_fov of 60 degrees it is 0.577 * 0.985 = 0.569, so a corner 2 m ahead may lie up to 1.14
    // m above or below the middle.
    const float reach = std::tan(radians(seat.room_fov) / 2) * SEEN;
    for (int i = 0; i < 8; ++i) {
        const Vec3 way = box.corner(i) - seat.room_eye;
        const float depth = dot(way, forward);
        if (depth <= NEAREST_M ||
            std::abs(dot(way, right)) > depth * reach * CameraRig::CROP_ASPECT ||
            std::abs(dot(way, up)) > depth * reach)
            return false;
    }
    return true;
}

bool RoomDefaults::respects_space(const Box& box, const PlacementRule& rule) const {
    const Inspection::Entry* blanket = gameplay_->inspection->find_target("blanket");
    // A rule that allows the activity area lifts the blanket test alone; the one for the window
    // below still holds.
    if (!rule.allow_activity_area && blanket && blanket->node) {
        const float clear = spec_["blanket_clearance_m"].to_float();
        Box around = blanket->node->global_transform() * blanket->target.bounds();
        around.min -= Vec3{clear, 0.0f, clear};
        // The height is measured from the blanket's underside and replaces its own top: from 0.4 m
        // the kept space reaches up to 1.0 m.
        around.max = {around.max.x + clear, around.min.y + AROUND_BLANKET_M, around.max.z + clear};
        if (box.overlaps(around, PlacementJudge::TOUCH_M))
            return false;
    }
    // All conditions must meet for a refusal. A box 0.2 m tall that reaches back to z -0.45 is
    // refused with x from 0.4 to 0.6, but may stand with x from 0.5 to 0.7.
    return !(box.size().y > TALL_M && box.min.z < BACK_Z && box.min.x < BACK_HALF &&
             box.max.x > -BACK_HALF);
}
