/*
 * Carries one thing at a time from where it stands to where the player wants it. `begin` checks
 * that it may be taken, notes view, angle and riders, and hangs its node on a `HeldThing`. Moves
 * and turns are then judged and go through `set_candidate`, which keeps pose, colour, status and
 * the current angle together. `confirm` judges once more, saves and applies the result, `cancel`
 * drops it, and both clear up in `finish`. `active` marks the time between, in which `held_` and
 * `guides_` are set.
 */
#include "room/placement.h"

#include <algorithm>
#include <cmath>

#include "core/input_coordinator.h"
#include "platform/base/numbers.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/held_thing.h"
#include "room/inspection.h"
#include "room/navigation_hud.h"
#include "room/placement_hud.h"
#include "room/placement_map.h"
#include "room/placement_neighbours.h"
#include "room/tap_feedback.h"
#include "ui/dev_tools.h"
#include "ui/tokens.h"

namespace {

constexpr float GUIDE_LIFT_M = 0.005f;
// `FINGERTIP_PT` serves twice: as the way a hasty press must go before it counts, and as the
// distance at which a finger still touches an edge.
constexpr float TWIST_SLOP_PT = 60.0f, FINGERTIP_PT = 22.0f;
constexpr std::int64_t HASTY_MS = 350;
constexpr float LEAP_PT = 5.0f;         // more than the finger has moved
constexpr float SLIDES_M = 0.26f;       // out of what is in its way
constexpr float HOME_M = 0.012f;        // so near it goes back to where it was taken
constexpr double SAVE_FEET_S = 10.0;    // after the start, when nobody waits
constexpr float CROW_LEAVES_S = 0.15f;  // after a thing has come over it

// -180 to 180, the upper end left out.
float wrapped_deg(float degrees) {
    // `fmod` keeps the sign of what it divides, hence the two cases: 270 leaves 90 and becomes
    // -90, while -190 leaves -10 and becomes 170.
    const float turned = std::fmod(degrees + 180.0f, 360.0f);
    return turned < 0.0f ? turned + 180.0f : turned - 180.0f;
}

// Its first uv tells at each point how far the nearest edge is, in metres: the sides meet in a
// ridge along the middle.
void add_pane(Surface& to, const PlacementSurface& surface, const PlacementSurface::Frame& frame) {
    // The panes share one surface, so their indices start after the points already in it.
    const auto first = static_cast<std::uint32_t>(to.positions.size());
    const Vec2 lo = surface.lo(), hi = surface.hi(), half = (hi - lo) * 0.5f;
    // A pane of 1.0 by 0.4 m has an inward distance of 0.2 and a ridge 0.6 m long. On a square one
    // the ridge shrinks to a point.
    const float inward = std::min(half.x, half.y);
    const Vec2 ridge{half.x - inward, half.y - inward};
    const auto add = [&](Vec2 from_middle, float from_edge) {
        to.positions.push_back(frame.at((lo + hi) * 0.5f + from_middle) + frame.n * GUIDE_LIFT_M);
        to.normals.push_back(frame.n);
        to.uvs.push_back({from_edge, 0.0f});
    };
    // Every corner adds its outer point and then its ridge point, so the index after an outer one
    // is the ridge point that belongs to it.
    for (const Vec2 side : {Vec2{-1, -1}, Vec2{1, -1}, Vec2{1, 1}, Vec2{-1, 1}}) {
        add(half * side, 0.0f);
        add(ridge * side, inward);
    }
    for (std::uint32_t side = 0; side < 4; ++side) {
        const std::uint32_t outer = first + 2 * side, next = first + 2 * ((side + 1) % 4);
        for (const std::uint32_t corner : {outer, next, next + 1, outer, next + 1, outer + 1})
            to.indices.push_back(corner);
    }
}

// Below a thing's middle on what it stands on, or behind its middle on a wall.
Vec3 foot_of(const Box& box, bool hangs) {
    const Vec3 middle = box.center();
    return hangs ? Vec3{middle.x, middle.y, box.min.z} : Vec3{middle.x, box.min.y, middle.z};
}

// The view stays as it is where that is well in it.
void bring_in_sight(CameraRig& rig, Vec3 point) {
    constexpr float WELL = 0.7f;  // of the way to the picture's edge
    // Both coordinates are measured in half heights of the picture, so the sideways limit grows
    // with its shape: at 16:9 it is about 1.24.
    const Vec2 view = rig.viewport_size(), at = rig.desired_pose().seen(point);
    if (std::abs(at.x) > WELL * view.x / view.y || std::abs(at.y) > WELL)
        rig.look_at_room_point(point);
}

}  // namespace

Placement::Placement() {
    set_name(NODE);
    hear_unhandled_input();
}

void Placement::entered() {
    read_room();
}

void Placement::ready() {
    make<PlacementHud>("PlacementHUD", *this);
    after(SAVE_FEET_S, footprints::save_kept);
    tree()->resized.connect(this, [this] {
        auto* rig = room().find<CameraRig>("CameraRig");
        if (active && held_ && rig)
            bring_in_sight(*rig, held_->pose().origin);
    });
    if (DevTools::available())
        add_map();
    auto* inspection = room().find<Inspection>("Inspection");
    if (!inspection)
        return;
    // Runs for what is registered already and for what comes later, so the order in which things
    // join does not matter. Those without a rule or a node cannot be moved and are left out.
    const auto take = [this](const Inspection::Entry& entry) {
        if (entry.target.placement_rule && entry.node)
            enroll(entry.target.target_id, *entry.node, entry.target.placement_rule);
    };
    for (const Inspection::Entry& entry : inspection->registry())
        take(entry);
    inspection->target_registered.connect(this, take);
}

void Placement::add_map() {
    auto& map = add(std::make_unique<PlacementMap>(*this));
    DevTools::register_button(&map, "哪里能放",
                              [this, &map] { map.show(map.shown().empty() ? selected_id : ""); });
    if (const auto id = arguments().value("--show-places"))
        after(1.0, [&map, id = *id] { map.show(id); });
}

void Placement::notice(Notice what) {
    // The app may not get another turn after this, so the save does not wait for the timer.
    if (what == Notice::paused || what == Notice::close_request)
        footprints::save_kept();
}

void Placement::unhandled_input(InputEvent& event) {
    if (active && event.is_cancel() && world_input_allowed()) {
        event.handled = true;
        cancel();
    }
}

bool Placement::world_input_allowed() const {
    return InputCoordinator::room_is_free(room());
}

PlacementHost* Placement::host() const {
    return room().find<PlacementHost>(PlacementHost::NODE);
}

// --- A thing is taken up ---

void Placement::begin(std::string id) {
    // The id is taken by value because the Move button passes the inspection's own `active_id`,
    // which is empty in the room view, and this method goes back there midway.
    Thing* item = thing(id);
    if (!world_input_allowed() || active || !item || !item->node)
        return;
    // Any guard can refuse; they are asked before the session changes anything.
    for (const auto& allows : begin_guards) {
        if (!allows(id))
            return;
    }
    // A thing without a placement that once stood somewhere has been put away, so nothing can rest
    // on it and the check below is skipped.
    const bool put_away = !item->placement && item->stood;
    if (!put_away && !resting_on(*item).empty() && !carries(*item)) {
        if (PlacementHost* told = host())
            told->tell("先把上面的东西拿开。");
        return;
    }
    taking_up.emit();
    riding_.clear();
    if (item->carries_along) {
        // A rider's pose is kept relative to the thing, so that multiplying it by the thing's new
        // pose puts the rider back on top. The old pose is kept as well, for `finish`.
        const Transform into = pose_of(*item->node).inverse();
        for (Thing* rider : dependents(*item)) {
            const Transform before = pose_of(*rider->node);
            riding_.push_back({rider, into * before, before});
        }
    }
    auto* inspection = room().find<Inspection>("Inspection");
    if (Inspection::Entry* entry = inspection ? inspection->find_target(id) : nullptr) {
        // Read before the return to the room, which ends the close-up; `cancel` opens it again
        // from this.
        previous_id_ = inspection->active_id;
        if (entry->feedback)
            entry->feedback->reset();
        if (!previous_id_.empty())
            inspection->return_to_room();
        const Vec3 middle = item->node->global_position() + entry->target.focus_point;
        if (auto* rig = room().find<CameraRig>("CameraRig")) {
            gaze_before_ = rig->room_angles;
            bring_in_sight(*rig, middle);
        }
    }
    selected_id = id;
    // What was put away comes back at the angle at which it last stood; a thing without either
    // starts straight.
    const std::optional<PlacementEvaluation>& last =
        item->placement ? item->placement : item->stood;
    turns_ = last ? last->turns : 0;
    yaw_deg_ = last ? last->yaw_offset_deg : 0.0f;
    hangs_ = last && last->hanging;
    // The angle for the other sort of surface, standing or hanging, begins straight; see
    // `turn_for`.
    other_turns_ = 0;
    other_yaw_deg_ = 0.0f;
    begin_twist();
    active = true;
    candidate.reset();
    taken_up_ms_ = Clock::ticks_ms();
    finger_ = hasty_at_ = Vec2::none();
    grasped_ = {};
    held_ = &add(std::make_unique<HeldThing>(*item->node, pose_of(*item->node)));
    held_->show(START);
    make_guides(*item->rule);
    status_code = "drag_item";
    session_changed.emit();
}

void Placement::make_guides(const PlacementRule& rule) {
    auto mesh = std::make_shared<Mesh>();
    Surface& panes = mesh->surfaces.emplace_back();
    panes.material = std::make_shared<Material>("materials/shaders/placement_guide");
    panes.material->set("tint", GUIDE);
    for (const auto& surface : surfaces) {
        if (rule.allows(surface->surface_kind) && surface_available(*surface))
            add_pane(panes, *surface, surface->frame(room()));
    }
    mesh->changed();
    auto& guides = make<MeshNode>("PlacementGuides");
    guides.set_mesh(std::move(mesh));
    guides.set_casts_shadow(false);
    guides_ = &guides;
}

// --- It follows the finger ---

void Placement::press(Vec2 screen) {
    // A press so soon after the thing was taken up may still belong to that gesture. It is noted,
    // and `move_screen` makes it a grasp once the finger has gone a fingertip's way.
    if (active && Clock::ticks_ms() - taken_up_ms_ < HASTY_MS)
        hasty_at_ = screen;
    else
        grasp(screen);
}

void Placement::grasp(Vec2 screen) {
    hasty_at_ = Vec2::none();
    grasped_ = {};
    // Keeps the candidate from before the press, so that `begin_twist` can undo what the first of
    // two fingers did.
    press_ = Press{screen, candidate};
    const Camera* camera = SpaceWorld::of(*this).camera();
    const Thing* item = selected();
    if (!active || !camera || !item)
        return;
    const Transform pose =
        candidate && candidate->transform ? *candidate->transform : pose_of(*item->node);
    const Ray ray = camera->ray(screen);
    // Off the thing, with 2 cm to spare, the offset stays zero and the thing's foot comes to the
    // finger at the next move.
    if (!(pose * item->box).grown(0.02f).enter(ray.from, ray.at(10.0f)))
        return;
    const bool hangs = candidate ? candidate->hanging : item->placement && item->placement->hanging;
    // Keeps the thing from jumping to the finger: pressed at (300, 400) with the foot seen at
    // (290, 440), the offset is (10, -40), and a move to (310, 400) aims at (300, 440).
    grasped_ = screen - camera->project(pose * foot_of(item->box, hangs));
}

void Placement::move_screen(Vec2 screen) {
    Thing* item = selected();
    const Camera* camera = SpaceWorld::of(*this).camera();
    if (!active || !item || !camera || !world_input_allowed())
        return;
    if (hasty_at_.finite()) {
        if (distance(hasty_at_, screen) < Tokens::pt(*this, FINGERTIP_PT))
            return;
        grasp(hasty_at_);
    }
    const float moved = finger_.finite() ? distance(finger_, screen) : 0.0f;
    // A moving view shifts the thing on the screen by itself, which must not be taken for a leap
    // below.
    const bool view_moves = camera->global_transform() != eye_;
    const Vec3 before = held_->pose().origin;
    finger_ = screen;
    eye_ = camera->global_transform();
    // The foot is aimed, not the finger, by taking off the offset of the grasp.
    if (auto [below, uv] = aim(*item, *camera, screen - grasped_); below) {
        if (const auto& home = item->placement;
            home && home->surface_id == below->surface_id && distance(home->uv, uv) < HOME_M)
            uv = home->uv;
        // Has to come before `settle`, which is given the angle that belongs to this sort of
        // surface.
        turn_for(below->hanging());
        set_candidate(settle({item->id, below->surface_id, uv, turns_, yaw_deg_}, SLIDES_M));
        // `set_candidate` has stored the point to which the thing slid; the one the finger asked
        // for is put back, so that a later turn starts from there.
        wanted_ = uv;
    } else {
        set_candidate({});
        float_at(*item, *camera, screen - grasped_);
    }
    // Compares the way on the screen with the finger's own: if the finger went 8 points and the
    // thing 30, the other 22 are a leap, and it glides there instead.
    const float went =
        distance(camera->project(before), camera->project(held_->pose().origin)) - moved;
    if (!view_moves && went > Tokens::pt(*this, LEAP_PT))
        held_->glide_from(before);
    carry_riders();
}

// Where nothing can stand it stays under the finger, as far away as it was.
void Placement::float_at(const Thing& item, const Camera& camera, Vec2 screen) {
    const Vec3 foot = held_->pose() * foot_of(item.box, hangs_);
    const Ray ray = camera.ray(screen);
    // Finds how far along the new ray the old depth lies: a foot at depth -2 and a ray that gains
    // -0.8 per unit give 2.5.
    const float deep = camera.to_local(foot).z / camera.to_local(ray.at(1.0f)).z;
    held_->move_to({held_->pose().basis, held_->pose().origin + ray.at(deep) - foot});
}

void Placement::carry_riders() {
    // Uses the pose that is seen, which during a glide lags behind the final one, so the riders
    // stay on top.
    for (const Rider& rider : riding_)
        put(*rider.thing, held_->seen_pose() * rider.from_item);
}

// What the finger points at or, if there is nothing, the edge that its tip still touches: from a
// seat a sill is narrower than a finger, and of a high shelf only the edge is seen.
Placement::Aim Placement::aim(const Thing& item, const Camera& camera, Vec2 screen) const {
    const Ray ray = camera.ray(screen);
    Aim seen, touched;
    float nearest = std::numeric_limits<float>::infinity();
    float least = Tokens::pt(*this, FINGERTIP_PT);
    for (const auto& surface : surfaces) {
        if (!item.rule->allows(surface->surface_kind) || !surface_available(*surface))
            continue;
        const PlacementSurface::Frame frame = surface->frame(room());
        const float slope = dot(ray.direction, frame.n);
        // A ray along the surface would divide by almost zero.
        if (std::abs(slope) < 0.0001f)
            continue;
        const float away = dot(frame.origin - ray.from, frame.n) / slope;
        if (away < 0.0f)
            continue;
        const Vec2 hit = frame.uv_of(ray.at(away));
        // Clamping leaves a point inside the surface untouched, so the exact comparison below
        // tells a hit from a miss.
        const Vec2 uv = min(max(hit, surface->lo()), surface->hi());
        const Vec3 place = frame.at(uv);
        if (uv == hit && slope < 0.0f) {
            // Of several surfaces under the finger the one nearest to the eye wins.
            if (away < nearest) {
                nearest = away;
                seen = {surface.get(), uv};
            }
        } else if (const float off = distance(camera.project(place), screen);
                   !camera.behind(place) && off < least) {
            // The distance is measured on the screen, to the nearest point of the surface. A
            // surface met from behind comes here too, with a distance of about zero.
            least = off;
            touched = {surface.get(), uv};
        }
    }
    // A surface that is really hit goes before a touched edge, however close that edge is.
    return seen.surface ? seen : touched;
}

// What stands a little turned on a table hangs straight on a wall.
void Placement::turn_for(bool hanging) {
    if (std::exchange(hangs_, hanging) == hanging)
        return;
    // Each sort of surface keeps its own angle: 15 degrees on the table become 0 on the wall, and
    // 15 again on the way back.
    std::swap(turns_, other_turns_);
    std::swap(yaw_deg_, other_yaw_deg_);
    // A running twist starts anew, or else its sum would be added to the angle of the other
    // surface.
    twist_from_deg_ = angle();
    twisted_deg_ = 0.0f;
}

// The view moves on while a finger waits at the screen's edge. And the crow does not wait until
// the thing that is held over it comes down.
void Placement::process(double dt) {
    if (!active)
        return;
    // The order matters, as `over_the_crow` reads the candidate without a check. The time starts
    // again at zero as soon as the thing is no longer over the bird.
    const bool over_crow = candidate && candidate->valid() && over_the_crow();
    over_crow_s_ = over_crow ? over_crow_s_ + static_cast<float>(dt) : 0.0f;
    if (over_crow_s_ > CROW_LEAVES_S)
        make_the_crow_step_aside();
    if (held_->glides())
        carry_riders();
    const auto* rig = room().find<CameraRig>("CameraRig");
    if (!rig || !finger_.finite() || rig->drag_point.x < 0.0f)
        return;
    // `move_screen` stores the new view in `eye_`, so a resting finger is judged again just when
    // the camera has moved since.
    if (rig->camera->global_transform() != eye_)
        move_screen(finger_);
}

void Placement::set_candidate(std::optional<PlacementEvaluation> value) {
    if (!active)
        return;
    candidate = std::move(value);
    // No candidate counts as no surface, so the status always has a reason to name.
    status_code = PlacementEvaluation::code_of(candidate ? candidate->reason
                                                         : PlacementEvaluation::Reason::NO_SURFACE);
    held_->show(candidate && candidate->valid() ? GOOD : BAD);
    // An invalid place that has a transform is still shown there, in the other colour. Without
    // one, pose and angle stay as they were. `wanted_` is overwritten here, so callers that need
    // the point asked for restore it afterwards.
    if (candidate && candidate->transform) {
        wanted_ = candidate->uv;
        turns_ = candidate->turns;
        yaw_deg_ = candidate->yaw_offset_deg;
        hangs_ = candidate->hanging;
        held_->move_to(*candidate->transform);
        set_stand(*held_, candidate->hanging);
        carry_riders();
    }
    session_changed.emit();
}

// What turns beside others slides out of them, and back when it is slim again.
void Placement::judge_turned() {
    const Thing* item = selected();
    // Before the first move there is no candidate, so a turn is judged where the thing stands now.
    const PlacementEvaluation* at = candidate         ? &*candidate
                                    : item->placement ? &*item->placement
                                                      : nullptr;
    if (!at)
        return;
    const Vec2 wanted = candidate ? wanted_ : at->uv;
    set_candidate(settle({item->id, at->surface_id, wanted, turns_, yaw_deg_}, SLIDES_M));
    wanted_ = wanted;
}

// --- It turns ---

float Placement::angle() const {
    // Three quarter turns and 15 degrees make 285, which reads as -75.
    return wrapped_deg(90.0f * static_cast<float>(turns_) + yaw_deg_);
}

bool Placement::can_turn() const {
    const Thing* item = active ? thing(selected_id) : nullptr;
    return item && item->rule->can_rotate;
}

void Placement::begin_twist() {
    // Two fingers never come down in the same instant: what the first did alone was no drag.
    const std::optional<Press> press = std::exchange(press_, {});
    // Undoes the first finger's move if it stayed within 60 points of its press. Taking `press_`
    // out above makes this happen once per press.
    if (active && press && press->before && finger_.finite() &&
        distance(finger_, press->at) < Tokens::pt(*this, TWIST_SLOP_PT))
        set_candidate(press->before);
    // Read after the candidate was put back, since that can change the angle.
    twist_from_deg_ = angle();
    twisted_deg_ = 0.0f;
}

void Placement::rotate_item() {
    if (!can_turn() || !world_input_allowed())
        return;
    // Quarter turns are counted apart from the finer angle, so 15 degrees become 105 and four
    // turns lead back exactly.
    turns_ = (turns_ + 1) % 4;
    if (candidate)
        judge_turned();
    begin_twist();
    angle_changed.emit(angle());
}

void Placement::rotate_by(float degrees) {
    if (!can_turn() || !std::isfinite(degrees) || !world_input_allowed())
        return;
    // The sum is kept unrounded, so that many small movements add up to a step instead of each
    // being rounded away.
    twisted_deg_ += degrees;
    // From where it stood: what stands a little askew does not jump at the first touch.
    apply_angle(twist_from_deg_ + std::round(twisted_deg_ / SNAP_DEG) * SNAP_DEG);
}

void Placement::set_angle(float degrees) {
    if (!can_turn() || !std::isfinite(degrees) || !world_input_allowed())
        return;
    apply_angle(degrees);
    begin_twist();
}

void Placement::apply_angle(float degrees) {
    const float wanted = wrapped_deg(degrees);
    // Most small movements round to the same step, which then need not be judged again.
    if (std::abs(wanted - angle()) < 0.001f)
        return;
    // The wanted angle already contains the quarter turns, so they are cleared, or they would
    // count twice.
    turns_ = 0;
    yaw_deg_ = wanted;
    judge_turned();
    angle_changed.emit(angle());
}

// --- It is put down ---

bool Placement::confirm() {
    Thing* item = selected();
    // False leaves the session open, and the player can go on moving the thing.
    if (!active || !item || !world_input_allowed() || !candidate || !candidate->valid())
        return false;
    // Something may have moved meanwhile.
    set_candidate(evaluate({item->id, candidate->surface_id, candidate->uv, turns_, yaw_deg_}));
    if (!candidate->valid())
        return false;
    // Saved before the room changes: if that fails, the thing is still held and nothing has to be
    // taken back.
    if (!save_layout(item->id, &*candidate)) {
        status_code = "save_failed";
        session_changed.emit();
        return false;
    }
    // Needs the candidate, which `finish` clears.
    make_the_crow_step_aside();
    apply_placement(item->id, *candidate);
    held_->give_back();  // and its top is there again
    // Has to come before `finish`, which puts the riders still in the list back where they were;
    // this empties it.
    settle_riders();
    const std::string id = item->id;
    finish(false);
    placement_finished.emit(id, true);
    return true;
}

void Placement::settle_riders() {
    for (const Rider& rider : std::exchange(riding_, {})) {
        Thing& thing = *rider.thing;
        // Surface and uv stay the same; judging them again gives the transform at the new place.
        PlacementEvaluation there =
            evaluate({thing.id, thing.placement->surface_id, thing.placement->uv,
                      thing.placement->turns, thing.placement->yaw_offset_deg, true});
        if (there.transform)
            apply_placement(thing.id, there);
    }
}

void Placement::cancel() {
    if (!active || !world_input_allowed())
        return;
    const std::string id = selected_id;
    finish(true);
    placement_finished.emit(id, false);
}

void Placement::finish(bool restore_focus) {
    // After `confirm` the list is empty, so this moves riders back just when the thing was not put
    // down.
    for (const Rider& rider : std::exchange(riding_, {}))
        put(*rider.thing, rider.before);
    held_->give_back();
    held_->free_later();
    held_ = nullptr;
    guides_->free_later();
    guides_ = nullptr;
    active = false;
    candidate.reset();
    session_changed.emit();
    // Comes after `active` is cleared, because the icons stay hidden while something is being
    // placed.
    if (auto* hud = room().find<NavigationHud>("NavigationHUD"))
        hud->refresh();
    // Emptied after `confirm` too, so that a later session cannot open an old close-up.
    const std::string before = std::exchange(previous_id_, "");
    if (restore_focus && !before.empty()) {
        room().find<CameraRig>("CameraRig")->room_angles = gaze_before_;  // Back leads there
        room().find<Inspection>("Inspection")->activate(before);
    }
}

// Leaves and rims may hang over it.
bool Placement::over_the_crow() const {
    constexpr float RIM_M = 0.02f;
    const CrowAround* bird = crow();
    // Callers make sure that there is a candidate. A thing on the wall does not count as over the
    // bird.
    return bird && footprints_on() && !candidate->hanging &&
           candidate->occupied.overlaps(bird->body_at(bird->place()), RIM_M);
}

// To the nearest free place around it that it reaches in one leap, or else to which it can fly.
void Placement::make_the_crow_step_aside() {
    constexpr float FIRST_M = 0.06f, STEP_M = 0.04f, APART_M = 0.005f;
    constexpr int RINGS = 16, POINTS = 16;
    CrowAround* bird = crow();
    if (!bird || bird->on_its_way() || !over_the_crow())
        return;
    const Vec3 here = bird->place();
    const Box taken = candidate->occupied.grown(APART_M);
    std::optional<Vec3> flies_to;
    // Searches circles from 6 to 66 cm, 4 cm apart, with a point every 22.5 degrees.
    for (int ring = 0; ring < RINGS; ++ring) {
        const float radius = FIRST_M + STEP_M * static_cast<float>(ring);
        for (int k = 0; k < POINTS; ++k) {
            const float turn = TAU * static_cast<float>(k) / POINTS;
            const Vec3 point = here + Vec3{std::cos(turn), 0.0f, std::sin(turn)} * radius;
            if (taken.overlaps(bird->body_at(point), 0.0f) || !bird->may_stand(point))
                continue;
            // The circles grow, so the first point in reach of a hop is on the nearest one. A hop
            // farther out still goes before a closer flight, of which just the first is
            // remembered.
            if (bird->may_hop_to(point))
                return bird->step_aside(point);
            if (!flies_to)
                flies_to = point;
        }
    }
    // If none of the 256 points will do, the bird stays where it is.
    if (flies_to)
        bird->step_aside(*flies_to);
}
