/*
 * Searches for a way to drag a thing over the desk, in one straight pull or in two that meet at a
 * corner. The constructor either refuses at once or leaves the search at its first place; think()
 * then moves it on by a limited amount per call, from a valid goal place to the straight pull,
 * then to the corners, and to the next place when these fail. The stage, the two counters and
 * best_ carry the search from call to call. pull() tests a single leg, and thing_at() and
 * in_the_way() charge their cost to work_.
 */
#include "features/crow_interaction/haul_plan.h"

#include <algorithm>

#include "features/crow/crow_behavior.h"
#include "platform/base/numbers.h"
#include "room/room_solids.h"

namespace {

constexpr int DIRECTIONS = 12, RINGS = 5;
constexpr float RING_M = 0.05f;                 // round the goal
constexpr float SPANS_M[]{0.2f, 0.32f, 0.46f};  // from a corner to the goal
constexpr int CORNERS = DIRECTIONS * static_cast<int>(std::size(SPANS_M));
constexpr float LONGEST = 2.5f, LONGEST_MORE_M = 0.25f;  // of a detour, against the straight way
constexpr float HERE_M = 0.03f;
constexpr float ARM = 0.235f, BITE_M = 0.012f;  // from the rim to where the crow stands
constexpr float FOOT_M = 0.0055f;
constexpr float CROW_STEP_M = 0.04f, THING_STEP_M = 0.06f;
constexpr float NEAR_MOST_M = 0.16f, BACK_MOST_M = 0.5f;
constexpr float TOUCH_M = 0.001f;
constexpr const char *THERE = "已经在那里了", *NO_WAY = "拖不过去（路上有东西，或者没地方站）",
                     *NO_ROOM = "那里放不下：", *NOT_HERE = "这件不在房间里",
                     *NOT_ON_DESK = "这件不在桌面上";

Vec3 toward(int direction) {
    const float angle = TAU * static_cast<float>(direction) / DIRECTIONS;
    return {std::cos(angle), 0.0f, std::sin(angle)};
}

}  // namespace

HaulPlan::HaulPlan(const Node& world, const CrowBehavior& crow, const PlacementJudge& placement,
                   std::string id, Vec2 uv)
    : world_(world),
      crow_(crow),
      placement_(placement),
      id_(std::move(id)),
      uv_(uv),
      thing_(placement.thing(id_)),
      desk_(placement.surface(SURFACE)) {
    // Stays DONE on the early returns, so think() reports an end at once and the refusal stands.
    stage_ = Stage::DONE;
    if (!thing_ || !thing_->node || !thing_->node->visible_in_tree() || !desk_) {
        refusal = NOT_HERE;
        return;
    }
    frame_ = desk_->frame(world);
    from_ = thing_->node->global_position();
    if ((thing_->placement && thing_->placement->surface_id != SURFACE) ||
        std::abs(PlacementJudge::occupied(*thing_).min.y - frame_.origin.y) > 0.03f) {
        refusal = NOT_ON_DESK;
        return;
    }
    stage_ = Stage::PLACE;
}

bool HaulPlan::think(int work) {
    // The budget is checked between steps only. One pull() can use up more than is left, and work_
    // then goes below zero until the next call resets it.
    for (work_ = work; work_ > 0 && stage_ != Stage::DONE;) {
        if (stage_ == Stage::PLACE) {
            try_place();
        } else if (stage_ == Stage::CORNER) {
            try_corner();
        } else if (const auto straight = pull(from_, target_)) {
            pulls = {*straight};
            stage_ = Stage::DONE;
        } else {
            best_.clear();
            // For a straight way of 0.4 m, a detour must stay below 2.5 * 0.4 + 0.25 = 1.25 m.
            best_length_ = LONGEST * distance(from_, target_) + LONGEST_MORE_M;
            corner_ = 0;
            stage_ = Stage::CORNER;
        }
    }
    return stage_ == Stage::DONE;
}

// The goal itself, then rings round it.
Vec2 HaulPlan::place_uv(int index) const {
    if (index == 0)
        return uv_;
    // Index 14 gives ring 13 / 12 + 1 = 2 and direction 1, so 0.10 m from the goal at 30 degrees.
    const int ring = (index - 1) / DIRECTIONS + 1;
    const Vec3 way = toward((index - 1) % DIRECTIONS);
    return uv_ + Vec2{way.x, way.z} * (RING_M * static_cast<float>(ring));
}

PlacementEvaluation HaulPlan::thing_at(Vec2 uv) {
    --work_;
    const int turns = thing_->placement ? thing_->placement->turns : 0;
    return placement_.evaluate({.id = id_, .surface_id = SURFACE, .uv = uv, .turns = turns});
}

void HaulPlan::next_place() {
    stage_ = Stage::PLACE;
    if (++place_ > DIRECTIONS * RINGS)
        stage_ = Stage::DONE;
}

void HaulPlan::try_place() {
    goal = thing_at(place_uv(place_));
    if (!goal.valid() || !goal.transform) {
        // Later places do not replace the first reason here, though NO_WAY in try_corner() does.
        // It is not cleared when a later place works out, so ask found() first.
        if (refusal.empty())
            refusal = std::string(NO_ROOM) + PlacementEvaluation::code_of(goal.reason);
        next_place();
        return;
    }
    target_ = {goal.transform->origin.x, from_.y, goal.transform->origin.z};
    if (distance(target_, from_) >= HERE_M) {
        stage_ = Stage::STRAIGHT;
    } else if (place_ == 0) {
        refusal = THERE;
        already_there = true;
        stage_ = Stage::DONE;
    } else {
        next_place();
    }
}

void HaulPlan::try_corner() {
    if (corner_ == CORNERS) {
        if (best_.empty()) {
            refusal = NO_WAY;
            next_place();
        } else {
            pulls = std::move(best_);
            stage_ = Stage::DONE;
        }
        return;
    }
    const float span = SPANS_M[corner_ / DIRECTIONS];
    // Measured back from the target, so the last pull runs along the chosen direction and is span
    // long.
    const Vec3 corner = target_ - toward(corner_ % DIRECTIONS) * span;
    ++corner_;
    --work_;
    const float length = distance(from_, corner) + span;
    if (length >= best_length_)
        return;
    // The corner as a resting place is judged by the first leg, as its end, since pull() does not
    // judge the thing at its start.
    const auto last = pull(corner, target_);
    const auto first = last ? pull(from_, corner) : std::nullopt;
    if (first) {
        best_ = {*first, *last};
        best_length_ = length;
    }
}

// Room.

bool HaulPlan::on_desk(Vec3 point, float margin) const {
    const Vec2 uv = frame_.uv_of(point);
    return std::abs(uv.x) <= desk_->extent.x / 2 - margin &&
           std::abs(uv.y) <= desk_->extent.y / 2 - margin;
}

// Without a RoomSolids node nothing counts as in the way. The dragged thing is passed over, so a
// caller that must keep clear of it tests its box as well.
const Node* HaulPlan::in_the_way(const Box& box) {
    --work_;
    auto* room = world_.find<RoomSolids>("RoomSolids");
    if (!room)
        return nullptr;
    for (const RoomSolids::Solid& solid : room->solids()) {
        if (!solid.box.overlaps(box, TOUCH_M))
            continue;
        const Node* thing = room->things()[solid.thing].get();
        if (thing != thing_->node.get())
            return thing;
    }
    return nullptr;
}

std::nullopt_t HaulPlan::fail(const std::string& why) {
    ++failures[why];
    return std::nullopt;
}

Box HaulPlan::thing_box(Vec3 at) const {
    // The present box, shifted. This is right only while the thing still stands at from_, as read
    // in the constructor.
    const Box now = PlacementJudge::occupied(*thing_);
    const Vec3 by = at - from_;
    return {now.min + by, now.max + by};
}

std::optional<HaulPull> HaulPlan::pull(Vec3 from, Vec3 to) {
    HaulPull pull{.from = from, .to = {to.x, from.y, to.z}};
    const Vec3 way = (to - from).flat();
    pull.length = way.length();
    if (pull.length < HERE_M)
        return std::nullopt;
    pull.way = way / pull.length;

    const float scale = crow_.anchor->global_transform().basis.x.length();
    const float size = scale / CrowBoxes::NOMINAL_SCALE;
    const Box box = thing_box(from);
    // Takes the footprint as an ellipse inside the box and finds its edge along the way. With
    // halves of 0.2 and 0.1, a pull along x gives 0.2 and one at 45 degrees about 0.126. The
    // halves are at least 0.01, so nothing is divided by zero.
    const Vec3 half = max(box.size() * 0.5f, Vec3::all(0.01f));
    const float rim = 1.0f / std::sqrt((pull.way.x * pull.way.x) / (half.x * half.x) +
                                       (pull.way.z * pull.way.z) / (half.z * half.z));
    pull.grip = box.center() + pull.way * rim;
    pull.grip.y = frame_.origin.y + FOOT_M;
    pull.stand = pull.grip + pull.way * std::max(0.02f, ARM * scale - BITE_M);
    const Vec3 end = pull.stand + pull.way * pull.length;
    // The crow moves as far as the thing does. The desk is a rectangle, so with both ends inside
    // the margin the line between them is inside too.
    if (!on_desk(pull.stand, 0.12f * size) || !on_desk(end, 0.12f * size))
        return fail("edge");

    const CrowBoxes crow = crow_.boxes();
    // A pull of 0.35 m gives 9 steps, so 10 crow boxes with the start; the thing gets 6 places,
    // without its start.
    const int steps = std::max(2, static_cast<int>(std::ceil(pull.length / CROW_STEP_M)));
    for (int i = 0; i <= steps; ++i)
        if (const Node* thing =
                in_the_way(crow.standing(lerp(pull.stand, end, static_cast<float>(i) / steps))))
            return fail("crow:" + thing->name());
    const int places = std::max(1, static_cast<int>(std::ceil(pull.length / THING_STEP_M)));
    for (int i = 1; i <= places; ++i) {
        const Vec3 at = lerp(from, pull.to, static_cast<float>(i) / places);
        using enum PlacementEvaluation::Reason;
        const PlacementEvaluation there = thing_at(frame_.uv_of(at));
        // These two reasons do not stop the thing on its way. The goal itself has already passed
        // valid() in try_place().
        if (!there.valid() && there.reason != ACTIVITY_AREA && there.reason != CROW_NEAR)
            return fail("piece:" + (there.blocker_id.empty()
                                        ? PlacementEvaluation::code_of(there.reason)
                                        : there.blocker_id));
    }
    // It comes from where its wings have room, and walks the last steps.
    const auto find = [&](Vec3 start, float step, float most, const auto& body_at) {
        // Stays "landing" if the edge comes first or the thing itself takes up all the room;
        // otherwise it names the last obstacle met, not the first.
        std::string why = "landing";
        for (float out = 0.0f; out <= most; out += step) {
            const Vec3 place = start + pull.way * out;
            if (!on_desk(place, 0.08f * size))
                break;
            const Box body = body_at(place);
            if (body.overlaps(box, TOUCH_M))
                continue;
            const Node* thing = in_the_way(body);
            if (!thing)
                return place;
            why = "reach:" + thing->name();
        }
        fail(why);
        return Vec3::none();
    };
    pull.near = find(pull.stand, 0.01f, NEAR_MOST_M, [&](Vec3 at) {
        const Box body = crow.standing(at);
        Box wider = body.grown(0.008f);
        wider.min.y = body.min.y;  // it stands on the blanket
        return wider;
    });
    if (!pull.near.finite())
        return std::nullopt;
    pull.back = find(pull.near, 0.03f, BACK_MOST_M, [&](Vec3 at) { return crow.flying(at); });
    if (!pull.back.finite())
        return std::nullopt;
    return pull;
}
