#include "room/placement.h"

#include <algorithm>
#include <cmath>

#include "core/input_coordinator.h"
#include "platform/base/numbers.h"
#include "platform/device/arguments.h"
#include "platform/space/model_node.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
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
constexpr float TWIST_SLOP_PT = 60.0f, FINGERTIP_PT = 22.0f;
constexpr double SAVE_FEET_S = 10.0;    // after the start, when nobody waits
constexpr float CROW_LEAVES_S = 0.35f;  // after a thing has come to rest over it
constexpr const char* PREVIEW = "PlacementPreview";

// -180 to 180, the upper end left out.
float wrapped_deg(float degrees) {
    const float turned = std::fmod(degrees + 180.0f, 360.0f);
    return turned < 0.0f ? turned + 180.0f : turned - 180.0f;
}

// The meshes of a part and below it, all in one material.
std::unique_ptr<SpaceNode> shape_of(const SpaceNode& part, const MaterialRef& material) {
    std::unique_ptr<SpaceNode> copy;
    if (const auto* mesh = as<const MeshNode>(&part); mesh && mesh->mesh()) {
        auto shape = std::make_unique<MeshNode>();
        shape->set_mesh(mesh->mesh());
        for (std::size_t i = 0; i < mesh->mesh()->shape_names.size(); ++i)
            shape->set_shape(mesh->mesh()->shape_names[i], mesh->shapes()[i]);
        shape->set_material(material);
        shape->set_casts_shadow(false);
        copy = std::move(shape);
    } else {
        copy = std::make_unique<SpaceNode>();
    }
    copy->set_name(part.name());
    copy->set_transform(part.transform());
    copy->set_visible(part.visible());
    for (const auto& child : part.children())
        if (const auto* below = as<const SpaceNode>(child.get()))
            copy->add(shape_of(*below, material));
    return copy;
}

// Its first uv tells at each point how far the nearest edge is, in metres: the sides meet in a
// ridge along the middle.
void add_pane(Surface& to, const PlacementSurface& surface, const PlacementSurface::Frame& frame) {
    const auto first = static_cast<std::uint32_t>(to.positions.size());
    const Vec2 lo = surface.lo(), hi = surface.hi(), half = (hi - lo) * 0.5f;
    const float inward = std::min(half.x, half.y);
    const Vec2 ridge{half.x - inward, half.y - inward};
    const auto add = [&](Vec2 from_middle, float from_edge) {
        to.positions.push_back(frame.at((lo + hi) * 0.5f + from_middle) + frame.n * GUIDE_LIFT_M);
        to.normals.push_back(frame.n);
        to.uvs.push_back({from_edge, 0.0f});
    };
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

// Then the view may stay as it is.
bool well_in_sight(const CameraRig& rig, Vec3 point) {
    constexpr float WELL = 0.7f;  // of the way to the picture's edge
    const Vec2 view = rig.viewport_size(), at = rig.desired_pose().seen(point);
    return std::abs(at.x) < WELL * view.x / view.y && std::abs(at.y) < WELL;
}

}  // namespace

Placement::Placement() {
    set_name(NODE);
    hear_unhandled_input();
    ghost_material_ = std::make_shared<Material>("materials/shaders/ghost");
    ghost_material_->next_pass = std::make_shared<Material>("materials/shaders/ghost_behind");
    ghost_material_->next_pass->next_pass =
        std::make_shared<Material>("materials/shaders/ghost_edge");
}

void Placement::entered() {
    read_room();
}

void Placement::ready() {
    make<PlacementHud>("PlacementHUD", *this);
    after(SAVE_FEET_S, footprints::save_kept);
    if (DevTools::available())
        add_map();
    auto* inspection = room().find<Inspection>("Inspection");
    if (!inspection)
        return;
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
    Thing* item = thing(id);
    if (!world_input_allowed() || active || !item || !item->node)
        return;
    for (const auto& allows : begin_guards) {
        if (!allows(id))
            return;
    }
    if (!resting_on(*item).empty() && !carries(*item)) {
        if (PlacementHost* told = host())
            told->tell("先把上面的东西拿开。");
        return;
    }
    riding_.clear();
    if (item->carries_along) {
        const Transform into = pose_of(*item->node).inverse();
        for (Thing* rider : dependents(*item)) {
            const Transform before = pose_of(*rider->node);
            riding_.push_back({rider, into * before, before});
        }
    }
    auto* inspection = room().find<Inspection>("Inspection");
    if (Inspection::Entry* entry = inspection ? inspection->find_target(id) : nullptr) {
        previous_id_ = inspection->active_id;
        if (entry->feedback)
            entry->feedback->reset();
        if (!previous_id_.empty())
            inspection->return_to_room();
        const Vec3 middle = item->node->global_position() + entry->target.focus_point;
        if (auto* rig = room().find<CameraRig>("CameraRig"); rig && !well_in_sight(*rig, middle))
            rig->look_at_room_point(middle);
    }
    selected_id = id;
    turns_ = item->placement ? item->placement->turns : 0;
    yaw_deg_ = item->placement ? item->placement->yaw_offset_deg : 0.0f;
    hangs_ = item->placement && item->placement->hanging;
    other_turns_ = 0;
    other_yaw_deg_ = 0.0f;
    begin_twist();
    active = true;
    candidate.reset();
    finger_ = Vec2::none();
    grasped_ = {};
    make_ghost(*item);
    make_guides(*item->rule);
    status_code = "drag_item";
    session_changed.emit();
}

void Placement::make_ghost(const Thing& item) {
    auto* model = item.node->find<SpaceNode>("Model");
    if (!model) {
        ghost_ = &make<SpaceNode>(PREVIEW);
        return;
    }
    model_from_pose_ = pose_of(*item.node).inverse() * model->global_transform();
    ghost_ = &add(shape_of(*model, ghost_material_));
    ghost_->set_name(PREVIEW);
    ghost_->set_global_transform(model->global_transform());
    // The water in its dish, or the tea in a cup, lies beside the model. A cord is made anew.
    for (const auto& child : item.node->children()) {
        auto* part = as<SpaceNode>(child.get());
        if (!part || !part->visible() || !(as<MeshNode>(part) || part->first_below<MeshNode>()))
            continue;
        if (part != model && part->name() != CORD)
            ghost_->add(shape_of(*part, ghost_material_))
                .set_global_transform(part->global_transform());
        part->set_visible(false);
        taken_parts_.emplace_back(part);
    }
    show_ghost(START);
}

void Placement::show_parts() {
    for (const Ref<SpaceNode>& part : std::exchange(taken_parts_, {}))
        if (part)
            part->set_visible(true);
}

void Placement::show_ghost(Color color) {
    for (Material* pass = ghost_material_.get(); pass; pass = pass->next_pass.get())
        pass->set("tint", color);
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

void Placement::grasp(Vec2 screen) {
    grasped_ = {};
    press_ = Press{screen, candidate};
    const Camera* camera = SpaceWorld::of(*this).camera();
    const Thing* item = selected();
    if (!active || !camera || !item)
        return;
    const Transform pose =
        candidate && candidate->transform ? *candidate->transform : pose_of(*item->node);
    const Ray ray = camera->ray(screen);
    if (!(pose * item->box).grown(0.02f).enter(ray.from, ray.at(10.0f)))
        return;
    // Below its middle on what it stands on, or behind its middle on a wall.
    const bool hangs = candidate ? candidate->hanging : item->placement && item->placement->hanging;
    Vec3 foot = item->box.center();
    if (hangs)
        foot.z = item->box.min.z;
    else
        foot.y = item->box.min.y;
    grasped_ = screen - camera->project(pose * foot);
}

void Placement::move_screen(Vec2 screen) {
    Thing* item = selected();
    const Camera* camera = SpaceWorld::of(*this).camera();
    if (!active || !item || !camera || !world_input_allowed())
        return;
    finger_ = screen;
    eye_ = camera->global_transform();
    const auto [below, uv] = aim(*item, *camera, screen - grasped_);
    if (!below)
        return set_candidate({});
    turn_for(below->hanging());
    PlacementEvaluation there = evaluate({item->id, below->surface_id, uv, turns_, yaw_deg_});
    if (there.reason == PlacementEvaluation::Reason::EDGE)
        there = evaluate({item->id, below->surface_id, drawn_in(*item, there), turns_, yaw_deg_});
    set_candidate(std::move(there));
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
        if (std::abs(slope) < 0.0001f)
            continue;
        const float away = dot(frame.origin - ray.from, frame.n) / slope;
        if (away < 0.0f)
            continue;
        const Vec2 hit = frame.uv_of(ray.at(away));
        const Vec2 uv = min(max(hit, surface->lo()), surface->hi());
        const Vec3 place = frame.at(uv);
        if (uv == hit && slope < 0.0f) {
            if (away < nearest) {
                nearest = away;
                seen = {surface.get(), uv};
            }
        } else if (const float off = distance(camera.project(place), screen);
                   !camera.behind(place) && off < least) {
            least = off;
            touched = {surface.get(), uv};
        }
    }
    return seen.surface ? seen : touched;
}

// The nearest place at which all of it stands on the surface.
Vec2 Placement::drawn_in(const Thing& item, const PlacementEvaluation& at) const {
    constexpr float ROUNDING_M = 0.001f;
    const PlacementSurface& on = *surface(at.surface_id);
    const PlacementSurface::Frame frame = on.frame(room());
    const auto keep = [&](float value, Vec3 along, float from, float to) {
        const Vec3 size = at.occupied.size() * along;
        const float half = (std::abs(size.x) + std::abs(size.y) + std::abs(size.z)) / 2 +
                           item.rule->edge_margin + ROUNDING_M;
        return from + half < to - half ? std::clamp(value, from + half, to - half)
                                       : (from + to) / 2;
    };
    const Vec2 lo = on.lo(), hi = on.hi();
    return {keep(at.uv.x, frame.u, lo.x, hi.x), keep(at.uv.y, frame.v, lo.y, hi.y)};
}

// What stands a little turned on a table hangs straight on a wall.
void Placement::turn_for(bool hanging) {
    if (std::exchange(hangs_, hanging) == hanging)
        return;
    std::swap(turns_, other_turns_);
    std::swap(yaw_deg_, other_yaw_deg_);
    twist_from_deg_ = angle();
    twisted_deg_ = 0.0f;
}

// The view moves on while a finger waits at the screen's edge. And the crow does not wait until
// the thing that is held over it comes down.
void Placement::process(double dt) {
    if (active && candidate && candidate->valid()) {
        rested_s_ += static_cast<float>(dt);
        if (rested_s_ - static_cast<float>(dt) < CROW_LEAVES_S && rested_s_ >= CROW_LEAVES_S)
            make_the_crow_step_aside();
    }
    const auto* rig = active ? room().find<CameraRig>("CameraRig") : nullptr;
    if (!rig || !finger_.finite() || rig->drag_point.x < 0.0f)
        return;
    if (rig->camera->global_transform() != eye_)
        move_screen(finger_);
}

void Placement::set_candidate(std::optional<PlacementEvaluation> value) {
    if (!active)
        return;
    candidate = std::move(value);
    rested_s_ = 0.0f;
    status_code = PlacementEvaluation::code_of(candidate ? candidate->reason
                                                         : PlacementEvaluation::Reason::NO_SURFACE);
    show_ghost(candidate && candidate->valid() ? GOOD : BAD);
    if (candidate && candidate->transform) {
        ghost_->set_global_transform(*candidate->transform * model_from_pose_);
        set_stand(*ghost_, candidate->hanging);
        for (const Rider& rider : riding_)
            put(*rider.thing, *candidate->transform * rider.from_item);
    }
    session_changed.emit();
}

void Placement::judge_again() {
    const Thing* item = selected();
    const PlacementEvaluation* at = candidate         ? &*candidate
                                    : item->placement ? &*item->placement
                                                      : nullptr;
    if (at)
        set_candidate(evaluate({item->id, at->surface_id, at->uv, turns_, yaw_deg_}));
}

// --- It turns ---

float Placement::angle() const {
    return wrapped_deg(90.0f * static_cast<float>(turns_) + yaw_deg_);
}

bool Placement::can_turn() const {
    const Thing* item = active ? thing(selected_id) : nullptr;
    return item && item->rule->can_rotate;
}

void Placement::begin_twist() {
    // Two fingers never come down in the same instant: what the first did alone was no drag.
    const std::optional<Press> press = std::exchange(press_, {});
    if (active && press && press->before && finger_.finite() &&
        distance(finger_, press->at) < Tokens::pt(*this, TWIST_SLOP_PT))
        set_candidate(press->before);
    twist_from_deg_ = angle();
    twisted_deg_ = 0.0f;
}

void Placement::rotate_item() {
    if (!can_turn() || !world_input_allowed())
        return;
    turns_ = (turns_ + 1) % 4;
    if (candidate)
        judge_again();
    begin_twist();
    angle_changed.emit(angle());
}

void Placement::rotate_by(float degrees) {
    if (!can_turn() || !std::isfinite(degrees) || !world_input_allowed())
        return;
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
    if (std::abs(wanted - angle()) < 0.001f)
        return;
    turns_ = 0;
    yaw_deg_ = wanted;
    judge_again();
    angle_changed.emit(angle());
}

// --- It is put down ---

bool Placement::confirm() {
    Thing* item = selected();
    if (!active || !item || !world_input_allowed() || !candidate || !candidate->valid())
        return false;
    judge_again();  // something may have moved meanwhile
    if (!candidate->valid())
        return false;
    if (!save_layout(item->id, &*candidate)) {
        status_code = "save_failed";
        session_changed.emit();
        return false;
    }
    make_the_crow_step_aside();
    apply_placement(item->id, *candidate);
    show_parts();  // and its top is there again
    settle_riders();
    const std::string id = item->id;
    finish(false);
    placement_finished.emit(id, true);
    return true;
}

void Placement::settle_riders() {
    for (const Rider& rider : std::exchange(riding_, {})) {
        Thing& thing = *rider.thing;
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
    for (const Rider& rider : std::exchange(riding_, {}))
        put(*rider.thing, rider.before);
    show_parts();
    for (SpaceNode* shown : {ghost_.get(), guides_.get()}) {
        if (shown)
            shown->free_later();
    }
    ghost_ = guides_ = nullptr;
    active = false;
    candidate.reset();
    session_changed.emit();
    if (auto* hud = room().find<NavigationHud>("NavigationHUD"))
        hud->refresh();
    const std::string before = std::exchange(previous_id_, "");
    if (restore_focus && !before.empty())
        room().find<Inspection>("Inspection")->activate(before);
}

// To the nearest free place around it, if there is one. It leaves before the thing stands in its
// way.
void Placement::make_the_crow_step_aside() {
    constexpr float FIRST_M = 0.06f, STEP_M = 0.04f;
    constexpr int RINGS = 16, POINTS = 16;
    const Thing* item = selected();
    CrowAround* bird = crow();
    const Feet* feet = bird && item && footprints_on() ? feet_of(*item) : nullptr;
    if (!feet || candidate->hanging || bird->on_its_way())
        return;
    const Footprint there = footprints::placed(feet->polygons, *candidate->transform, feet->height);
    const auto free_at = [&](Vec3 point) {
        return footprints::min_gap(there, footprints::of_box(bird->body_at(point))) > 0.0f;
    };
    const Vec3 here = bird->place();
    const Box body = bird->body_at(here), &taken = candidate->occupied;
    if (taken.min.y >= body.max.y - TOUCH_M || body.min.y >= taken.max.y - TOUCH_M || free_at(here))
        return;
    for (int ring = 0; ring < RINGS; ++ring) {
        const float radius = FIRST_M + STEP_M * static_cast<float>(ring);
        for (int k = 0; k < POINTS; ++k) {
            const float turn = TAU * static_cast<float>(k) / POINTS;
            const Vec3 point = here + Vec3{std::cos(turn), 0.0f, std::sin(turn)} * radius;
            if (free_at(point) && bird->may_stand(point)) {
                bird->step_aside(point);
                return;
            }
        }
    }
}
