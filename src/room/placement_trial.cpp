// How a place is judged: where exactly the thing would stand, and then one check after the other,
// the cheap ones first. The first refusal counts.
#include <algorithm>
#include <array>
#include <span>

#include "platform/base/numbers.h"
#include "platform/space/visual.h"
#include "room/inspection.h"
#include "room/placement_judge.h"
#include "room/placement_neighbours.h"

namespace {

using Reason = PlacementEvaluation::Reason;

// pose() adds this along the normal when it places a thing by its box or its anchor. What is
// mounted at its origin gets no lift.
constexpr float LIFT_M = 0.003f;        // off the surface
constexpr float LEVEL = 0.9f;           // the least rise of a surface's normal
// A base 0.30 m wide needs only its middle 0.15 m on the surface, so up to 0.075 m of it may stick
// out on a side.
constexpr float OVERHANG_KEEP = 0.5f;   // so much of a base, in its middle, stands on the surface
// Two trimmed boxes share it, each giving up 0.0175 m a side; between two outlines it is the depth
// at which they are refused.
constexpr float SIDE_OVERLAP = 0.035f;  // so deep may outlines on one level overlap
constexpr float CONTACT_M = 0.0005f;    // nearer than this they touch
constexpr float SAME_LEVEL_M = 0.03f;   // between feet that are compared
constexpr float CORD_BELOW_M = 0.012f;  // a hanging cord's end below the frame's edge

// On a level surface things may stand a little into each other's boxes.
Box side_trimmed(const Box& box) {
    const Vec3 size = box.size();
    // The cap of 45 percent keeps a narrow box from turning inside out: one 0.02 m wide loses
    // 0.009 m on each side and keeps 0.002 m. The height is left alone.
    const float cut = std::min(SIDE_OVERLAP / 2, 0.45f * std::min(size.x, size.z));
    return {box.min + Vec3{cut, 0, cut}, box.max - Vec3{cut, 0, cut}};
}

// Both ranges must reach past each other by more than TOUCH_M, so that something resting on top of
// a box does not count as beside it.
bool heights_overlap(const Box& a, const Box& b) {
    return a.min.y < b.max.y - PlacementJudge::TOUCH_M &&
           b.min.y < a.max.y - PlacementJudge::TOUCH_M;
}

// A separating axis test in the box's own centre: the two are apart as soon as one of 13
// directions shows a gap between their shadows. These are the triangle's normal, the three box
// axes and the nine cross products of a triangle edge with a box axis. Mere touching counts as
// overlap.
bool triangle_overlaps(const std::array<Vec3, 3>& corners, const Box& box) {
    const Vec3 half = box.size() * 0.5f;
    std::array<Vec3, 3> p;
    for (int i = 0; i < 3; ++i)
        p[i] = corners[i] - box.center();
    const std::array edges{p[1] - p[0], p[2] - p[1], p[0] - p[2]};
    constexpr std::array SQUARE{Vec3{1, 0, 0}, Vec3{0, 1, 0}, Vec3{0, 0, 1}};
    const auto separates = [&](Vec3 axis) {
        // An edge parallel to a box axis gives a cross product of nearly zero. Its direction is
        // only rounding noise and must not prove a gap.
        if (axis.length_squared() < 1e-14f)
            return false;
        // Half the length of the box's shadow on the axis. The corners are relative to the box's
        // centre, so the shadow runs from -reach to reach.
        const float reach =
            half.x * std::abs(axis.x) + half.y * std::abs(axis.y) + half.z * std::abs(axis.z);
        const auto [low, high] = std::minmax({dot(p[0], axis), dot(p[1], axis), dot(p[2], axis)});
        return low > reach || high < -reach;
    };
    if (separates(cross(edges[0], p[2] - p[0])))
        return false;
    return std::ranges::none_of(SQUARE, [&](Vec3 side) {
        return separates(side) ||
               std::ranges::any_of(edges, [&](Vec3 edge) { return separates(cross(edge, side)); });
    });
}

// The name is looked for from the node itself first, then below its "Model". Null when neither has
// it, which pose() answers with NO_SURFACE.
const SpaceNode* anchor_of(const SpaceNode& node, const std::string& name) {
    const auto* own = node.find<SpaceNode>(name);
    const Node* model = node.find("Model");
    return own || !model ? own : model->find_below<SpaceNode>(name);
}

// Borrowed pointers into the scene, good only while the node's tree stays as it is. Empty when
// there is no "Model".
std::vector<const MeshNode*> shown_meshes(const SpaceNode& node) {
    std::vector<const MeshNode*> meshes;
    if (Node* model = node.find("Model")) {
        model->visit([&](Node& part) {
            if (const auto* mesh = as<const MeshNode>(&part);
                mesh && mesh->visible() && mesh->mesh())
                meshes.push_back(mesh);
        });
    }
    return meshes;
}

}  // namespace

// One judgement of one question. pose() fills the fields below, and the checks read them without
// testing for null. The judge and the question are held by reference and must outlive it.
class PlacementJudge::Trial {
public:
    using Check = Reason (Trial::*)();
    // The table below takes its size from its entries; if the number here differs, it does not
    // compile.
    static const Check CHECKS[8];

    Trial(const PlacementJudge& judge, const Question& question)
        : judge_(judge),
          question_(question),
          inspection_(judge.room().find<Inspection>("Inspection")) {}

    // pose() counts as the first check: when it refuses, none of the others runs, and so they may
    // use the surface, the rule and the transform freely. The result is moved out at the end, so a
    // trial can be run only once.
    PlacementEvaluation run(std::span<const Check> checks) {
        found_.surface_id = question_.surface_id;
        found_.uv = question_.uv;
        // Brings any number of quarter turns into 0 to 3, negative ones too: -1 becomes 3, and 5
        // becomes 1.
        found_.turns = (question_.turns % 4 + 4) % 4;
        found_.reason = pose();
        for (const Check check : checks)
            if (found_.valid())
                found_.reason = (this->*check)();
        return std::move(found_);
    }

private:
    // BOXES_DECIDE means that the outlines could not be compared and the caller has to test boxes.
    // The other two are final.
    enum class Verdict { BOXES_DECIDE, APART, TOO_CLOSE };

    Reason pose();
    Reason clear_of_fixed_things();
    Reason clear_of_planter_and_tin();
    Reason stands_on_surface();
    Reason fits_below_next_shelf();
    Reason clear_of_furniture();
    Reason leaves_the_crow_its_places();
    Reason clear_of_crow();
    Reason clear_of_things();

    [[nodiscard]] Reason refuse(Reason reason, std::string_view blocker) {
        found_.blocker_id = blocker;
        return reason;
    }
    [[nodiscard]] Verdict feet_verdict(const Body& other, float spacing) const;
    [[nodiscard]] Verdict feet_too_deep(const Body& other) const;
    [[nodiscard]] bool blocked_by(const Box& obstacle) const;
    [[nodiscard]] bool stands_in(const Box& box) const;
    [[nodiscard]] bool reaches_into(const Thing& below) const;

    const PlacementJudge& judge_;
    const Question& question_;
    Inspection* inspection_;
    PlacementEvaluation found_;

    const Thing* thing_ = nullptr;
    const PlacementRule* rule_ = nullptr;
    const PlacementSurface* surface_ = nullptr;
    PlacementSurface::Frame frame_;
    Vec3 extent_;         // of the thing, along the surface's u, v and n
    bool level_ = false;  // it stands on something flat
    Footprint feet_;      // in the world; empty: boxes decide
    // World height of the outline in feet_; it means something only when that is not empty.
    float feet_height_ = 0.0f;
};

// The order also decides which reason is given when several apply. stands_on_surface() adds the
// cord to the occupied box, so only the checks after it take the cord into account.
const PlacementJudge::Trial::Check PlacementJudge::Trial::CHECKS[]{
    &Trial::clear_of_fixed_things, &Trial::clear_of_planter_and_tin,
    &Trial::stands_on_surface,     &Trial::fits_below_next_shelf,
    &Trial::clear_of_furniture,    &Trial::leaves_the_crow_its_places,
    &Trial::clear_of_crow,         &Trial::clear_of_things,
};

PlacementEvaluation PlacementJudge::evaluate(const Question& question) const {
    return Trial(*this, question).run(Trial::CHECKS);
}

// Runs no checks, so it still gives the transform where a check would refuse the place. Only what
// pose() itself refuses comes back as a refusal.
PlacementEvaluation PlacementJudge::pose_at(const Question& question) const {
    return Trial(*this, question).run({});
}

Reason PlacementJudge::Trial::pose() {
    thing_ = judge_.thing(question_.id);
    float yaw = question_.yaw_offset_deg;
    // NaN stands for "not given": the thing keeps the offset of its present placement, or gets 0
    // without one.
    if (std::isnan(yaw))
        yaw = thing_ && thing_->placement ? thing_->placement->yaw_offset_deg : 0.0f;
    // Written as a negation so that a NaN from the stored placement is refused too. Exactly 180
    // and -180 pass.
    if (!(std::abs(yaw) <= 180.0f))
        return Reason::NO_SURFACE;
    found_.yaw_offset_deg = yaw;
    surface_ = judge_.surface(question_.surface_id);
    if (!thing_ || !thing_->node || !surface_ || !judge_.surface_available(*surface_))
        return Reason::NO_SURFACE;
    rule_ = thing_->rule.get();
    if (!rule_->allows(surface_->surface_kind))
        return Reason::CANNOT_ATTACH;

    frame_ = surface_->frame(judge_.room());
    const auto& [origin, u, v, n] = frame_;
    const bool hangs = surface_->hanging(), top = rule_->mount_at_origin;
    // What is mounted at its origin has no choice along v, and the answer reports the place it
    // really gets.
    if (top)
        found_.uv.y = 0.0f;
    // Two turns with an offset of -15 make 165 degrees.
    const float angle = radians(90.0f * static_cast<float>(found_.turns) + yaw);
    // What hangs stands up along the wall and faces the room.
    const Basis upright = hangs ? Basis(u, v, n) : Basis(u, n, -v);
    // The axis is in the thing's own space. Against a wall its z becomes the normal, so it turns
    // like a picture on a nail; otherwise it turns about its own upright.
    const Vec3 axis = hangs && !top ? Vec3{0, 0, 1} : UP;
    const Basis turned = upright * Basis(Quat::axis_angle(axis, angle));

    Box box = hangs && rule_->hide_stand_when_hanging ? thing_->hanging_box : thing_->box;
    // Room to swing replaces the thing's own box, centred below the mount: a clearance of 0.4 by
    // 0.6 by 0.2 reaches from -0.6 up to 0 in y and 0.2 to either side in x.
    if (const Vec3 swing = rule_->swing_clearance; top && swing != Vec3{})
        box = Box::at({-swing.x / 2, -swing.y, -swing.z / 2}, swing);
    // Measured after turning, since the sides change places: a base of 0.4 by 0.2 takes 0.2 along
    // u and 0.4 along v after a quarter turn.
    Box along;  // the surface's axes
    for (int i = 0; i < 8; ++i) {
        const Vec3 corner = turned * box.corner(i);
        along.add(Vec3{dot(corner, u), dot(corner, v), dot(corner, n)});
    }
    extent_ = along.size();

    const Vec2 uv = found_.uv;
    // Puts the middle of the box, not the node's origin, at uv, and its lowest point LIFT_M off
    // the surface. If the box reaches from -0.1 to 0.3 along u, its centre is 0.1, so for uv.x =
    // 0.5 the origin goes to 0.4.
    Vec3 at = origin + u * (uv.x - along.center().x) + v * (uv.y - along.center().y) +
              n * (LIFT_M - along.min.z);
    if (top) {
        at = origin + u * uv.x;
    } else if (!rule_->support_anchor.empty() && !hangs) {
        const SpaceNode* anchor = anchor_of(*thing_->node, rule_->support_anchor);
        if (!anchor)
            return Reason::NO_SURFACE;
        // The anchor's place within the thing. Undoing the present pose makes the result
        // independent of where the thing stands now. The next line then brings this point, not the
        // box, to uv.
        const Vec3 own = pose_of(*thing_->node).inverse() * anchor->global_position();
        at = frame_.at(uv) + n * LIFT_M - turned * own;
    }
    found_.transform = Transform(turned, at);
    found_.occupied = *found_.transform * box;
    found_.hanging = hangs;

    // A normal above 0.9 means a tilt of less than about 26 degrees.
    level_ = !hangs && !top && n.y > LEVEL;
    // With a support anchor the outline stays empty, so that blocked_by() can decide by triangles.
    if (level_ && rule_->support_anchor.empty() && footprints_on()) {
        if (const Feet* feet = judge_.feet_of(*thing_)) {
            feet_ = footprints::placed(feet->polygons, *found_.transform, feet->height);
            feet_height_ = (*found_.transform * Vec3{0, feet->height, 0}).y;
        }
    }
    return Reason::READY;
}

// --- The checks ---

Reason PlacementJudge::Trial::clear_of_fixed_things() {
    if (!rule_->avoid_scene_objects || !inspection_)
        return Reason::READY;
    for (const Inspection::Entry& entry : inspection_->registry()) {
        // Passed over are the thing itself, what is no object, what has a placement rule of its
        // own, what is marked to be ignored, and what is hidden.
        const InspectionTarget& target = entry.target;
        if (target.target_id == thing_->id || target.kind != InspectionTarget::Kind::OBJECT ||
            target.placement_rule || target.placement_ignores || !entry.node ||
            !entry.node->visible())
            continue;
        const Transform place = entry.node->global_transform();
        const Verdict verdict =
            feet_verdict({target.target_id, entry.node.get(), place, place, target.bounds()}, 0.0f);
        // Where outlines could be compared they have the last word, so a thing may stand in the
        // empty corner of another's box.
        if (verdict == Verdict::TOO_CLOSE ||
            (verdict == Verdict::BOXES_DECIDE && blocked_by(place * target.bounds())))
            return refuse(Reason::ALREADY_OBJECT, target.target_id);
    }
    return Reason::READY;
}

Reason PlacementJudge::Trial::clear_of_planter_and_tin() {
    for (const char* id : {"peanut", "tin"}) {
        const Inspection::Entry* entry = inspection_ ? inspection_->find_target(id) : nullptr;
        if (thing_->id == id || !entry || !entry->node)
            continue;
        const Transform place = entry->node->global_transform();
        Body body{id, entry->node.get(), place, place, entry->target.bounds()};
        Box box = place * body.box;
        // If it can be moved itself, the judge's body for it is used, and its reserved box, if it
        // has one, takes the place of its bounds.
        if (const Thing* movable = judge_.thing(id)) {
            body = judge_.body_of(*movable);
            box = movable->reserved.value_or(box);
        }
        const Verdict verdict = feet_verdict(body, 0.0f);
        if (verdict == Verdict::TOO_CLOSE ||
            (verdict == Verdict::BOXES_DECIDE && found_.occupied.overlaps(box, TOUCH_M)))
            return Reason::KEEP_PLANTER_TIN;
    }
    return Reason::READY;
}

Reason PlacementJudge::Trial::stands_on_surface() {
    constexpr float TOUCHING_M = 0.02f;  // leaves that fall along the edge
    // Without a finite point for the leaves this test is skipped. On a surface 1 m wide, leaves
    // less than 0.48 m from the middle are over it; both directions must be inside for a refusal.
    if (level_ && thing_->leaves.finite()) {
        const Vec2 middle = frame_.uv_of(*found_.transform * thing_->leaves);
        const Vec2 within = surface_->extent * 0.5f - Vec2{TOUCHING_M, TOUCHING_M};
        if (std::abs(middle.x) < within.x && std::abs(middle.y) < within.y)
            return Reason::CANNOT_ATTACH;  // they would grow through it
    }
    const Vec2 uv = found_.uv;
    // Stretches the occupied box up to the cord's end, so that whatever is in the cord's way
    // blocks as well. In a frame 1.2 m high that end is 0.588 m above the middle.
    if (surface_->surface_kind == "window_frame")
        found_.occupied.add(frame_.at({uv.x, surface_->extent.y / 2 - CORD_BELOW_M}) +
                            frame_.n * LIFT_M);
    // A footprint given by the rule replaces both outline and box, and must fit whole:
    // OVERHANG_KEEP is not applied to it.
    const bool own_support = rule_->support_footprint != Vec2{};
    if (!feet_.empty() && !own_support) {
        const auto flat = [](Vec3 axis) { return axis.xz().normalized(); };
        const footprints::Area top{frame_.origin.xz(), flat(frame_.u), flat(frame_.v),
                                   surface_->extent * 0.5f};
        return footprints::inside(footprints::shrunk(feet_, OVERHANG_KEEP), top) ? Reason::READY
                                                                                 : Reason::EDGE;
    }
    Vec2 size = own_support ? rule_->support_footprint : extent_.xy();
    if (level_ && !own_support)
        size *= OVERHANG_KEEP;
    // Only what is not on a level surface keeps a margin. With 0.05, a picture 0.4 m wide needs
    // 0.25 m to each side of uv, so on a wall from -1 to 1 it gets no further than 0.75.
    const float margin = level_ ? 0.0f : rule_->edge_margin;
    const Vec2 reach = size * 0.5f + Vec2{margin, margin};
    const Vec2 lo = surface_->lo(), hi = surface_->hi();
    const bool off_u = uv.x - reach.x < lo.x || uv.x + reach.x > hi.x;
    const bool off_v = uv.y - reach.y < lo.y || uv.y + reach.y > hi.y;
    // For what is mounted at its origin, v was set to 0 by pose() and is not tested.
    return off_u || (off_v && !rule_->mount_at_origin) ? Reason::EDGE : Reason::READY;
}

// Measured along the normal after turning; a thing exactly as high as allowed still fits.
Reason PlacementJudge::Trial::fits_below_next_shelf() {
    return extent_.z > surface_->max_height ? Reason::SHELF_HEIGHT : Reason::READY;
}

Reason PlacementJudge::Trial::clear_of_furniture() {
    for (const Obstacle& obstacle : judge_.obstacles_) {
        // Hanging obstacles matter only to things that hang.
        if (obstacle.hangs && !found_.hanging)
            continue;
        if (const std::optional<Box> box = judge_.box_of(obstacle); box && blocked_by(*box))
            return refuse(obstacle.hangs ? Reason::TOO_CLOSE : Reason::BLOCKED_FURNITURE,
                          obstacle.id);
    }
    return Reason::READY;
}

Reason PlacementJudge::Trial::leaves_the_crow_its_places() {
    const std::vector<Box> kept = judge_.kept_for_crow(*rule_);
    return std::ranges::any_of(kept, [this](const Box& box) { return stands_in(box); })
               ? Reason::ACTIVITY_AREA
               : Reason::READY;
}

// An idle crow steps aside. One that sleeps, talks or plays stays where it is.
Reason PlacementJudge::Trial::clear_of_crow() {
    const CrowAround* crow = judge_.crow();
    // With an outline, only a crow that keeps its place can refuse. Without one, an idle crow does
    // too.
    if (!crow || (!feet_.empty() && !crow->keeps_its_place()))
        return Reason::READY;
    // A crow on its way takes up two places, where it is and where it is going.
    if (!stands_in(crow->body_at(crow->place())) && !stands_in(crow->body_at(crow->destination())))
        return Reason::READY;
    return feet_.empty() ? Reason::CROW_NEAR : Reason::CROW_RESTS;
}

Reason PlacementJudge::Trial::clear_of_things() {
    for (const Thing& other : judge_.things_) {
        // What stands on the moved thing does not block it.
        if (&other == thing_ || !other.node || !other.node->visible() ||
            judge_.on_top_of(other, *thing_))
            continue;
        const Box box = occupied(other);
        // The larger of the two clearances holds, unless the question asks for the thing's own
        // alone: 0.02 and 0.05 give 0.05.
        const float spacing = question_.own_clearance_only
                                  ? rule_->item_clearance
                                  : std::max(rule_->item_clearance, other.rule->item_clearance);
        if (!found_.occupied.grown(spacing).overlaps(box))
            continue;  // most of the room
        // The furniture that carries this surface is bound to be close, so its whole box must not
        // refuse. Only a thing on an anchor, which may dip below the top, is tested against its
        // meshes.
        if (surface_->on_furniture && surface_->furniture_owner == other.node) {
            if (!rule_->support_anchor.empty() && reaches_into(other))
                return refuse(Reason::TOO_CLOSE, other.id);
            continue;
        }
        const Verdict verdict =
            level_ && !hangs(other) ? feet_too_deep(judge_.body_of(other)) : Verdict::BOXES_DECIDE;
        // Off level surfaces each box grows by half the spacing, which leaves the full spacing
        // between them. On level ones the spacing only served to sort out distant things, and a
        // slight overlap is allowed.
        const bool clash =
            !level_ ? found_.occupied.grown(spacing / 2).overlaps(box.grown(spacing / 2), TOUCH_M)
            : hangs(other) ? found_.occupied.overlaps(box, TOUCH_M)
                           : side_trimmed(found_.occupied).overlaps(side_trimmed(box), TOUCH_M);
        if (verdict == Verdict::TOO_CLOSE || (verdict == Verdict::BOXES_DECIDE && clash))
            return refuse(Reason::TOO_CLOSE, other.id);
    }
    return Reason::READY;
}

// What it is being put on may have a rim.
bool PlacementJudge::Trial::reaches_into(const Thing& below) const {
    // Tests mesh by mesh, because one box around the whole furniture would also fill the hollow
    // inside the rim. The caller has made sure of a support anchor, so blocked_by() goes down to
    // triangles.
    return std::ranges::any_of(shown_meshes(*below.node), [&](const MeshNode* mesh) {
        return blocked_by(mesh->global_bounds());
    });
}

// --- How they compare ---

PlacementJudge::Trial::Verdict PlacementJudge::Trial::feet_verdict(const Body& other,
                                                                   float spacing) const {
    // Outlines need both sides: a thing without one, or another with a reserved box, is left to
    // the boxes.
    const Feet* feet = feet_.empty() || other.reserved ? nullptr : judge_.feet_of(other);
    if (!feet)
        return Verdict::BOXES_DECIDE;
    const float height = (other.pose * Vec3{0, feet->height, 0}).y;
    // Feet on different levels, such as those of a thing on a box beside one on the desk, say
    // nothing about each other.
    if (std::abs(height - feet_height_) > SAME_LEVEL_M)
        return Verdict::BOXES_DECIDE;
    if (!footprints::bounds(feet_).grown(spacing).overlaps(feet->bounds))
        return Verdict::APART;
    const float gap = footprints::min_gap(feet_, feet->placed);
    // With a spacing of 0 the first comparison can't catch outlines that touch or cross, whose gap
    // is 0; the second does.
    return gap < spacing || gap == 0.0f ? Verdict::TOO_CLOSE : Verdict::APART;
}

PlacementJudge::Trial::Verdict PlacementJudge::Trial::feet_too_deep(const Body& other) const {
    const Verdict verdict = feet_verdict(other, CONTACT_M);
    // Contact alone does not refuse here, it only leads on to measuring the depth. Outlines 0.02 m
    // into each other pass, 0.035 m are too much.
    if (verdict != Verdict::TOO_CLOSE)
        return verdict;
    const Footprint mine{footprints::outline(feet_)};
    // TOO_CLOSE comes only from a comparison with the other's feet, so they exist here.
    const Footprint its{footprints::outline(judge_.feet_of(other)->placed)};
    return footprints::penetration(mine, its) >= SIDE_OVERLAP ? Verdict::TOO_CLOSE : Verdict::APART;
}

// Boxes decide, except for what stands on an anchor: that may reach over things, so its triangles
// do.
bool PlacementJudge::Trial::blocked_by(const Box& obstacle) const {
    if (!found_.occupied.overlaps(obstacle, TOUCH_M))
        return false;
    if (rule_->support_anchor.empty())
        return true;
    // Shrunk so that triangles get the same tolerance for touching as the boxes above.
    const Box inner = obstacle.grown(-TOUCH_M);
    // Carries the meshes from where they are now to the place on trial: if the thing is at x = 1
    // and is tried at 3, a part at 1.2 is tested at 3.2.
    const Transform moved = *found_.transform * pose_of(*thing_->node).inverse();
    return std::ranges::any_of(shown_meshes(*thing_->node), [&](const MeshNode* mesh) {
        const Transform place = moved * mesh->global_transform();
        // Spares the triangles of meshes that are nowhere near.
        if (!(place * mesh->mesh()->bounds()).overlaps(obstacle, TOUCH_M))
            return false;
        return std::ranges::any_of(mesh->mesh()->surfaces, [&](const Surface& surface) {
            // Three indices make a triangle; an incomplete rest at the end is left out.
            for (std::size_t i = 0; i + 2 < surface.indices.size(); i += 3) {
                const auto corner = [&](std::size_t k) {
                    return place * surface.positions[surface.indices[i + k]];
                };
                if (triangle_overlaps({corner(0), corner(1), corner(2)}, inner))
                    return true;
            }
            return false;
        });
    });
}

// With an outline, the heights must overlap and the outline must meet the box seen from above, so
// a round base may stand close to a corner that its own box would cover.
bool PlacementJudge::Trial::stands_in(const Box& box) const {
    if (feet_.empty())
        return found_.occupied.overlaps(box, TOUCH_M);
    return heights_overlap(found_.occupied, box) &&
           footprints::min_gap(feet_, footprints::of_box(box)) == 0.0f;
}
