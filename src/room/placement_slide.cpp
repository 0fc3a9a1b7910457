// How a thing that is led over a full table slides round its neighbours and along edges instead of
// sinking in. What may stand where is still judged by `evaluate`: this only looks for a better
// point.
#include <algorithm>
#include <array>

#include "platform/space/space_node.h"
#include "room/inspection.h"
#include "room/placement_judge.h"
#include "room/placement_neighbours.h"

namespace {

// In a gap that is too narrow, two neighbours push the thing to and fro without end; this is where
// it gives up.
constexpr int STEPS = 24;          // out of one neighbour into the next, until there is peace
constexpr float APART_M = 0.001f;  // so that nobody calls it a touch
constexpr float SLACK_M = 0.004f;  // more than before, where it stood close already
// Asked for within 5 cm of its old point, it counts as still being there.
constexpr float AT_HOME_M = 0.05f;
// Feet whose heights differ by less than 3 cm are compared by outline. A surface counts as level
// when it leans less than about 26 degrees, whose cosine is 0.9.
constexpr float SAME_LEVEL_M = 0.03f, LEVEL = 0.9f;

// How long the box is when seen along axes that may lie askew to it. A box 0.2 by 0.1 on a u
// turned by 45 degrees measures 0.707 * 0.3 = 0.21.
Vec2 extent_along(const Box& box, const PlacementSurface::Frame& frame) {
    const Vec3 size = box.size();
    const auto along = [&](Vec3 axis) {
        return std::abs(axis.x) * size.x + std::abs(axis.y) * size.y + std::abs(axis.z) * size.z;
    };
    return {along(frame.u), along(frame.v)};
}

// A rectangle along u and v round the middle of the box. A negative `grown` trims it, at most to
// nothing: half of 0.01 less 0.0175 gives 0, not a rectangle turned inside out.
Polygon seen_on(const PlacementSurface::Frame& frame, const Box& box, float grown = 0.0f) {
    const Vec2 middle = frame.uv_of(box.center());
    const Vec2 half = max(extent_along(box, frame) * 0.5f + Vec2{grown, grown}, Vec2{});
    return {middle - half, middle + Vec2{half.x, -half.y}, middle + half,
            middle + Vec2{-half.x, half.y}};
}

// The points hold x and z of the room. They are given the height of the surface's origin, which
// suits level surfaces only.
Footprint seen_on(const PlacementSurface::Frame& frame, Footprint feet) {
    for (Polygon& polygon : feet)
        for (Vec2& point : polygon)
            point = frame.uv_of({point.x, frame.origin.y, point.y});
    return feet;
}

// Whether their heights overlap by more than a touch. What rests on top of the other or passes
// below it is not beside it and need not be avoided.
bool beside(const Box& a, const Box& b, Vec3 up) {
    const auto reach = [&](const Box& box) {
        const float from = dot(box.min, up), to = dot(box.max, up);
        return std::pair(std::min(from, to), std::max(from, to));
    };
    const auto [a_from, a_to] = reach(a);
    const auto [b_from, b_to] = reach(b);
    return a_from < b_to - PlacementJudge::TOUCH_M && b_from < a_to - PlacementJudge::TOUCH_M;
}

Polygon shifted(Polygon polygon, Vec2 by) {
    for (Vec2& point : polygon)
        point += by;
    return polygon;
}

}  // namespace

class PlacementJudge::Slide {
public:
    // Keeps references to the judge and to `there`, which must outlive it. Thing and surface have
    // to exist and `there` needs a transform; `settle` makes sure of that. `behind_` is the room's
    // -z, expressed in u and v.
    Slide(const PlacementJudge& judge, const Question& question, const PlacementEvaluation& there)
        : judge_(judge),
          there_(there),
          thing_(*judge.thing(question.id)),
          surface_(*judge.surface(question.surface_id)),
          frame_(surface_.frame(judge.room())),
          level_(frame_.n.y > LEVEL && !there.hanging),
          behind_(level_ ? Vec2{-frame_.u.z, -frame_.v.z} : Vec2{}) {}

    // Where it has peace, no farther than `reach` from the point that was asked for. Beside
    // whom, and how far over an edge, it stood already, it may stand again.
    std::optional<Vec2> find(float reach, bool as_before) {
        // Meant for one call per object: `neighbours_` and `home_` are filled here and not
        // cleared.
        as_before_ = as_before;
        find_own_shapes();
        // Needs the shapes from the line above, and has to be set before neighbours are added,
        // since `add` drops what lies outside it.
        near_ = bounds_[WHOLE].grown(reach);
        for (const Thing& other : judge_.things_)
            add_thing(other);
        add_rest_of_room();
        Vec2 uv = within_edges(there_.uv);
        for (int step = 0; step < STEPS; ++step) {
            const Vec2 out = deepest(uv - there_.uv);
            // The distance counts only at the end; on its way round a neighbour the point may
            // stray farther than `reach`.
            if (out == Vec2{})
                return distance(uv, there_.uv) <= reach ? std::optional(uv) : std::nullopt;
            // Pushing it out of a neighbour may have led it over an edge, so the edges are tested
            // after each step, and the neighbours again after that.
            uv = within_edges(uv + out);
        }
        return std::nullopt;
    }

private:
    // The outline of its feet, its box a little smaller, and its full box. Each neighbour names
    // the one that it is tested against.
    enum Shape { FEET, TRIMMED, WHOLE, SHAPES };  // of the thing that counts for a neighbour
    struct Neighbour {
        Polygon outline;
        Rect bounds;
        Shape against;
        float may_overlap = 0.0f;  // as deep as it does where the thing comes from
    };

    void find_own_shapes() {
        own_[WHOLE] = {seen_on(frame_, there_.occupied)};
        own_[TRIMMED] = {seen_on(frame_, there_.occupied, level_ ? -TRIM_M : 0.0f)};
        // Without feet `own_[FEET]` stays empty, which the code below takes as the sign to use
        // boxes.
        const Feet* feet = level_ && footprints_on() ? judge_.feet_of(thing_) : nullptr;
        if (feet) {
            own_[FEET] = seen_on(
                frame_, footprints::placed(feet->polygons, *there_.transform, feet->height));
            feet_height_ = (*there_.transform * Vec3{0.0f, feet->height, 0.0f}).y;
        }
        for (std::size_t shape = 0; shape < SHAPES; ++shape)
            bounds_[shape] = footprints::bounds(own_[shape]);
        const Rect& foot_bounds = bounds_[own_[FEET].empty() ? WHOLE : FEET];
        // How far the foot reaches from the chosen point to either side. A foot 0.10 wide round
        // the point gives -0.05 and 0.05; with a margin of 0.012 on a slope, -0.062 and 0.062.
        lo_ = foot_bounds.position - there_.uv, hi_ = foot_bounds.end() - there_.uv;
        if (const Vec2 foot = thing_.rule->support_footprint; foot != Vec2{})
            lo_ = foot * -0.5f, hi_ = foot * 0.5f;
        const float margin = level_ ? 0.0f : thing_.rule->edge_margin;
        lo_ -= Vec2{margin, margin}, hi_ += Vec2{margin, margin};
    }

    void add(const Polygon& outline, Shape against, float may_overlap = 0.0f) {
        const Rect bounds = footprints::bounds({outline});
        if (bounds.overlaps(near_))
            neighbours_.push_back({outline, bounds, against, may_overlap});
    }

    void add_feet(const Feet& feet, const Footprint& home) {
        for (const Polygon& polygon : seen_on(frame_, feet.placed)) {
            // How deep the feet may go into this polygon: as deep as they already do at home, but
            // at least 4 mm. From 2 mm it becomes 4, from 7 mm it stays 7. Without a home it is 0.
            float before = home.empty() ? 0.0f : SLACK_M;
            for (const Polygon& foot : home)
                before = std::max(before, footprints::way_out(foot, polygon).length());
            add(polygon, FEET, before);
        }
    }

    void add_thing(const Thing& other) {
        // Not in the way: itself, what is hidden or has no node, what stands on it and comes
        // along, and the furniture on whose own top it is being put.
        if (&other == &thing_ || !other.node || !other.node->visible() ||
            judge_.on_top_of(other, thing_) ||
            (surface_.on_furniture && surface_.furniture_owner == other.node))
            return;
        const Box box = occupied(other);
        if (!beside(there_.occupied, box, frame_.n))
            return;
        if (level_ && hangs(other))
            return add(seen_on(frame_, box), WHOLE);
        // `placed` shows a thing as it stands now, so one that is reserved for another place is
        // tested by its box.
        const Feet* feet =
            level_ && !own_[FEET].empty() && !other.reserved ? judge_.feet_of(other) : nullptr;
        if (feet && std::abs((pose_of(other) * Vec3{0.0f, feet->height, 0.0f}).y - feet_height_) <
                        SAME_LEVEL_M)
            return add_feet(*feet, home());
        // On a level surface both boxes are trimmed by 17.5 mm, so they may overlap by 35 mm
        // before anyone moves. On a wall or slope the neighbour grows by the larger of the two
        // clearances instead.
        const float apart =
            level_ ? -TRIM_M : std::max(thing_.rule->item_clearance, other.rule->item_clearance);
        const Polygon outline = seen_on(frame_, box, apart);
        add(outline, TRIMMED);
    }

    [[nodiscard]] bool from_here() const {
        return as_before_ && thing_.placement &&
               thing_.placement->surface_id == surface_.surface_id &&
               distance(thing_.placement->uv, there_.uv) < AT_HOME_M;
    }

    // Its feet where it stood before, when that is on the same surface.
    const Footprint& home() {
        // Worked out at the first request, and empty when the thing does not come from here. It
        // depends on `as_before_`, so that must be set by then.
        if (!home_) {
            home_.emplace();
            if (from_here())
                if (const Feet* feet = judge_.feet_of(thing_))
                    home_ = seen_on(frame_, feet->placed);
        }
        return *home_;
    }

    void add_rest_of_room() {
        const Inspection* inspection = judge_.room().find<Inspection>("Inspection");
        const Inspection::Entry* planter = inspection ? inspection->find_target("peanut") : nullptr;
        // Once it is enrolled as a thing of its own, the loop over the things has added it
        // already.
        if (planter && planter->node && !judge_.thing("peanut")) {
            const Transform place = planter->node->global_transform();
            const Body body{"peanut", planter->node.get(), place, place, planter->target.bounds()};
            const Feet* feet = level_ ? judge_.feet_of(body) : nullptr;
            // No home is passed, so no overlap with it is forgiven, even when the thing stood
            // close before.
            if (feet && beside(there_.occupied, place * body.box, frame_.n))
                add_feet(*feet, {});
        }
        for (const Obstacle& obstacle : judge_.obstacles_)
            if (const std::optional<Box> box = judge_.box_of(obstacle);
                box && (!obstacle.hangs || there_.hanging) &&
                beside(there_.occupied, *box, frame_.n))
                add(seen_on(frame_, *box), WHOLE);
        if (!level_)
            return;
        for (const Box& box : judge_.kept_for_crow(*thing_.rule))
            if (beside(there_.occupied, box, frame_.n))
                add(seen_on(frame_, box), own_[FEET].empty() ? WHOLE : FEET);
    }

    // Wholly on the surface; what is too large for that hangs over both edges alike.
    [[nodiscard]] Vec2 within_edges(Vec2 uv) const {
        const auto keep = [](float at, float from, float to) {
            return from < to ? std::clamp(at, from, to) : (from + to) / 2.0f;
        };
        // Comes first so that the edges have the last word: the leaves get their way as far as the
        // foot stays on the surface.
        if (thing_.leaves.finite())
            uv = leaves_outside(uv);
        Vec2 from = surface_.lo() - lo_, to = surface_.hi() - hi_;
        // If it stood over an edge already, the limits widen as far as its old point, or a small
        // nudge would make it jump inwards.
        if (from_here())
            from = min(from, thing_.placement->uv), to = max(to, thing_.placement->uv);
        // With limits of -0.4 and 0.4 the point stays within 0.399. When the thing is too large
        // the limits cross, and it goes to the middle between them.
        return {keep(uv.x, from.x + APART_M, to.x - APART_M),
                keep(uv.y, from.y + APART_M, to.y - APART_M)};
    }

    // To the nearer of the edges beside which they can hang.
    [[nodiscard]] Vec2 leaves_outside(Vec2 uv) const {
        const Vec2 hang = frame_.uv_of(*there_.transform * thing_.leaves) - there_.uv;
        const Vec2 edge = surface_.extent * 0.5f;
        // How far the leaves still are from the edge on their side. With the edge at 0.5, the
        // point at 0.3 and leaves 0.1 further out, 0.1 is missing and the point moves to 0.4. It
        // is 0 when they are past the edge.
        const auto missing = [](float at, float hangs, float to) {
            return std::copysign(std::max(0.0f, to - std::abs(at + hangs)), hangs);
        };
        const Vec2 way{missing(uv.x, hang.x, edge.x), missing(uv.y, hang.y, edge.y)};
        // Along u only if that way is shorter and the leaves hang more to that side than along v;
        // otherwise along v.
        const bool aside = std::abs(way.x) < std::abs(way.y) && std::abs(hang.x) > std::abs(hang.y);
        return uv + (aside ? Vec2{way.x, 0.0f} : Vec2{0.0f, way.y});
    }

    // The longest push that one neighbour asks for with the thing moved by `by`. Zero means peace,
    // and `find` stops at it.
    [[nodiscard]] Vec2 deepest(Vec2 by) const {
        Vec2 most;
        for (const Neighbour& neighbour : neighbours_) {
            const Rect& here = bounds_[neighbour.against];
            // Rectangles are compared first to spare the costlier test of outlines.
            if (!Rect{here.position + by, here.size}.overlaps(neighbour.bounds))
                continue;
            for (const Polygon& own : own_[neighbour.against]) {
                const Vec2 out = footprints::way_out(shifted(own, by), neighbour.outline, behind_);
                const float deep = out.length();
                const float left = deep - neighbour.may_overlap;
                // Pushes out only as far as is not forgiven, and a millimetre more. If it is 10 mm
                // deep and 4 are allowed, the step is 7 mm, 0.7 of the way out. As `left` is above
                // 0 here, a push is never mistaken for peace.
                if (left > 0.0f && left + APART_M > most.length())
                    most = out * ((left + APART_M) / deep);
            }
        }
        return most;
    }

    static constexpr float TRIM_M = 0.0175f;

    const PlacementJudge& judge_;
    const PlacementEvaluation& there_;
    const Thing& thing_;
    const PlacementSurface& surface_;
    const PlacementSurface::Frame frame_;
    const bool level_;
    const Vec2 behind_;  // where the player could not see it
    bool as_before_ = true;
    std::array<Footprint, SHAPES> own_;  // where it was asked for, along the surface's u and v
    float feet_height_ = 0.0f;
    std::array<Rect, SHAPES> bounds_;
    Rect near_;
    Vec2 lo_, hi_;  // of its foot, from the point
    std::vector<Neighbour> neighbours_;
    std::optional<Footprint> home_;
};

PlacementEvaluation PlacementJudge::settle(const Question& question, float reach) const {
    PlacementEvaluation there = evaluate(question);
    const Thing* item = thing(question.id);
    // What hangs from its origin or rests on an anchor node is not slid, and gets the plain
    // answer.
    if (!there.transform || item->rule->mount_at_origin || !item->rule->support_anchor.empty())
        return there;
    const auto& home = item->placement;
    // It has not been moved and may stay, so it must not creep away from its neighbours.
    if (there.valid() && home && home->surface_id == there.surface_id && home->uv == there.uv)
        return there;
    // First with the closeness it had at home. If `evaluate` refuses that point, it is sought
    // again without such leave.
    for (const bool as_before : {true, false}) {
        const std::optional<Vec2> uv = Slide(*this, question, there).find(reach, as_before);
        // With no other point to offer, the second round is not tried either.
        if (!uv || *uv == there.uv)
            break;
        Question beside = question;
        beside.uv = *uv;
        if (PlacementEvaluation found = evaluate(beside); found.valid())
            return found;
    }
    // Nothing better was found: the first answer goes back, with the reason for the point that was
    // asked for.
    return there;
}
