#include "platform/render/scene_list.h"

#include <algorithm>
#include <cstring>
#include <tuple>
#include <utility>

#include "platform/base/log.h"
#include "platform/device/clock.h"
#include "platform/render/redraw_area.h"

namespace {

constexpr float OUTDOORS_M = 18.0f;  // things that reach farther than this belong to the far range
// What never rests for long, like a garland in the wind, is believed less and less: each time it
// comes to rest, or leaves, the shadows of the whole still room are drawn.
constexpr int MOST_STILL_FRAMES = 2400, LESS_BELIEVED = 4;
constexpr float WIDE_M = 3.0f, SKY_M = 3000.0f;

bool reaches_outdoors(const Box& box) {
    return !box.empty() && max(max(box.max, -box.min), Vec3{}).length() > OUTDOORS_M;
}

unsigned use_of(const DrawState& state) {
    unsigned use = state.unshaded ? USE_UNSHADED : 0u;
    switch (state.blend) {
        case Blend::SOLID:
            break;
        case Blend::CUT_OUT:
            use |= USE_CUT_OUT;
            break;
        case Blend::ALPHA:
            use |= USE_ALPHA;
            break;
        case Blend::ADD:
            use |= USE_ADD;
            break;
        case Blend::MULTIPLY:
            use |= USE_MULTIPLY;
            break;
    }
    return use;
}

// In boxes as close as they are known.
std::vector<Box> covered_by(const Thing& thing) {
    if (!thing.limbs.empty())
        return thing.limbs;
    std::vector<Box> parts = thing.visual->parts();
    if (parts.empty())
        return {thing.bounds};
    for (Box& part : parts)
        part = thing.place * part;
    return parts;
}

// A program that bends points or cuts holes has its say in the shadow; others share one.
bool has_own_shadow(const Draw& draw) {
    const ProgramSource& source = *draw.material->source;
    return draw.state.blend == Blend::CUT_OUT || source.has_vertex || source.has_place;
}

// The thing in the room that it is a part of, or stands on.
const Node* carrier_of(const Visual& visual) {
    const Node* at = &visual;
    const auto above = [](const Node* node) { return node ? node->parent() : nullptr; };
    while (above(above(above(at))))
        at = at->parent();
    return at;
}

bool knows(const Thing& thing, const Outline& outline) {
    const auto* node = as<const MeshNode>(thing.visual);
    return node && node->mesh() && outline.knows(*node->mesh());
}

bool blends(const DrawState& state) {
    return state.blend != Blend::SOLID && state.blend != Blend::CUT_OUT;
}

}  // namespace

void SceneList::take_changes(SpaceWorld& world) {
    if (list_revision_ != world.list_revision()) {
        list_revision_ = world.list_revision();
        sweep(world);
    }
    for (Visual* visual : world.take_changes()) {
        if (std::ranges::find(waiting_, visual, &Ref<Visual>::get) == waiting_.end())
            waiting_.emplace_back(visual);
    }
}

Thing& SceneList::take(Visual& visual) {
    Thing*& thing = by_visual_[&visual];
    if (!thing) {
        things_.push_back(std::make_unique<Thing>());
        thing = things_.back().get();
        thing->visual = &visual;
    }
    thing->reshaped |= thing->touch_revision != visual.touch_revision() ||
                       thing->look_revision != visual.look_revision();
    thing->touch_revision = visual.touch_revision();
    place(*thing);
    if (thing->bones)
        figures_[thing->bones].placed = true;
    thing->changed = true;
    wake(*thing);
    stale_ |= thing->look_revision != visual.look_revision();
    return *thing;
}

// It no longer stands still, wherever that was relied on.
void SceneList::wake(Thing& thing) {
    still_.drop(thing);
    thing.still_frames = 0;
    if (thing.moving)
        return;
    thing.moving = true;
    thing.rests_after = std::min(thing.rests_after * LESS_BELIEVED, MOST_STILL_FRAMES);
    still_revision_ += thing.throws;  // its shadow must leave the still ones
}

bool SceneList::prepare(SpaceWorld& world, std::int64_t until_us) {
    take_changes(world);
    bool worked = false;
    while (!waiting_.empty()) {
        const Ref<Visual> visual = waiting_.back();
        waiting_.pop_back();
        if (!visual || !visual->inside_tree())
            continue;
        list_thing(take(*visual));
        worked |= programs_.made_one();
        bool whole = !programs_.missed();
        for (const std::vector<Draw>* draws : {&solid_, &blended_, &falling_}) {
            for (const Draw& draw : *draws) {
                for (const TextureRef& texture : draw.material->textures) {
                    if (textures_.has(texture))
                        continue;
                    whole = whole && (!std::exchange(worked, true) || Clock::real_us() < until_us);
                    if (whole)
                        textures_.get(texture);
                }
            }
        }
        solid_.clear();
        blended_.clear();
        falling_.clear();
        stale_ = true;
        if (!whole)
            waiting_.push_back(visual);  // the rest of it in the next frame
        if (!whole || Clock::real_us() >= until_us)
            return false;
    }
    return true;
}

bool SceneList::gather(std::int64_t until_us) {
    for (const auto& thing : things_) {
        if (thing->moving && !thing->sways && !thing->bones && as<const MeshNode>(thing->visual)) {
            thing->moving = false;
            ++still_revision_;
        }
    }
    return still_.gather(solid_, until_us);
}

void SceneList::update(SpaceWorld& world, float time_s, const InView& in_view) {
    const Sight& sight = world.sight;
    changes_.clear();
    shadow_changes_.clear();
    ++updates_;
    take_changes(world);
    for (auto& [palette, figure] : figures_) {
        figure.shown.rest();
        figure.thrown.rest();
    }
    find_who_goes(sight, in_view);
    std::erase_if(waiting_, [&](const Ref<Visual>& visual) {
        if (visual && visual->inside_tree()) {
            if (!goes(*visual) || barely_moved(*visual, sight, sight.step))
                return false;  // and is asked again
            take(*visual);
        }
        return true;
    });
    constexpr float BETWEEN = 3.0f;
    patience_ = all_go_ ? 1.0f : BETWEEN;
    hold_poses(sight);
    for (auto& [palette, figure] : figures_)
        figure.follow();
    for (const auto& thing : things_)
        update_thing(*thing);
    for (const auto& [id, material] : materials_)
        stale_ |= refresh(*material);
    if (stale_)
        list_draws();
    for (std::vector<Draw>* draws : {&solid_, &blended_, &falling_}) {
        for (Draw& draw : *draws) {
            if (draw.thing->moving || draw.material->touched)
                write_object(draw);
            draw.thing->changed |= draw.material->touched;
            draw.thing->reach = std::max(draw.thing->reach, draw.material->reach);
            const ProgramSource& source = *draw.material->source;
            draw.thing->sways_on |= source.pace.moves(time_s_, time_s);
            if (draw.shadow && draw.shadow->source == &source &&
                (draw.material->touched || source.shadow_pace.moves(time_s_, time_s))) {
                draw.thing->reshaped = true;
                if (has_own_shadow(draw))
                    wake(*draw.thing);
            }
        }
    }
    time_s_ = time_s;
    still_.update(solid_);
    for (StillBatch::Group& group : still_.groups()) {
        if (!group.ready)
            prepare(group);
    }
    find_figures();
    collect_changes();
}

// Whether it fills so much of the picture that its outline is worth the work.
bool SceneList::near(const Thing& thing) const {
    constexpr float WORTH = 0.04f;  // of the picture's height and width, where each is 2
    constexpr std::size_t MOST_POINTS = 20'000;
    const auto* node = as<const MeshNode>(thing.visual);
    if (!rules_.outline || view.width == 0 || !node || !node->mesh() || thing.bent || thing.far ||
        !thing.shown || thing.falls || thing.visual->outdoors() || !thing.steady)
        return false;
    const Box seen = seen_in(view.matrix, thing.bounds);
    const Vec3 size = min(seen.max, Vec3::all(1.0f)) - max(seen.min, Vec3::all(-1.0f));
    if (seen.empty() || size.x <= 0.0f || size.y <= 0.0f || size.x * size.y < WORTH)
        return false;
    std::size_t points = 0;
    for (const Surface& s : node->mesh()->surfaces)
        points += s.positions.size();
    return points <= MOST_POINTS;
}

void SceneList::trace(Thing& thing) {
    const MeshRef& mesh = as<const MeshNode>(thing.visual)->mesh();
    const GpuMesh& gpu = meshes_.get(mesh);
    const HeldPose* pose = thing.bones && gpu.skinned ? &figures_[thing.bones].shown : nullptr;
    thing.outline->follow({.mesh = *mesh,
                           .shares = gpu.shares,
                           .joints = pose ? &pose->joints() : nullptr,
                           .place = thing.place,
                           .reach_m = thing.reach * std::abs(thing.place.basis.scale().y)},
                          thing.redrawn || !pose ? JointSet().set() : pose->moved());
}

void SceneList::collect_changes() {
    fell_ = false;
    for (const auto& each : things_) {
        Thing& thing = *each;
        thing.redrawn = std::exchange(thing.sways_on, false) || thing.changed;
        const bool outdoors = thing.far || thing.visual->outdoors();
        const bool moved = thing.redrawn || thing.moved_limbs.any();
        if ((moved || thing.outline) && !near(thing)) {
            thing.outline.reset();
        } else if (moved && !thing.outline) {
            thing.outline = std::make_unique<Outline>();
        }
        const bool traced = thing.outline && moved, knew = traced && knows(thing, *thing.outline);
        if (traced) {
            trace(thing);
            changes_.push_back({thing.bounds, false, false, thing.visual, thing.outline.get()});
        }
        const auto add = [&](const Box& box) {
            changes_.push_back({box, thing.far, outdoors, thing.visual});
        };
        const auto add_old = [&](const Box& box) {
            if (!knew)
                add(box);
        };
        const auto add_new = [&](const Box& box) {
            if (!traced)
                add(box);
        };
        if (thing.redrawn && thing.falls) {
            fell_ |= thing.shown || !thing.drawn.empty();
            thing.drawn.assign(thing.shown ? 1 : 0, thing.bounds);
        } else if (thing.redrawn) {
            std::ranges::for_each(thing.drawn, add_old);
            thing.drawn.clear();
            if (thing.shown)
                thing.drawn = covered_by(thing);
            std::ranges::for_each(thing.drawn, add_new);
        }
        for (std::size_t i = 0; i < thing.drawn.size() && thing.moved_limbs.any(); ++i) {
            if (!thing.redrawn && thing.moved_limbs[i]) {
                add_old(thing.drawn[i]);
                add_new(thing.drawn[i] = thing.limbs[i]);
            }
        }
        collect_shadows(thing);
        thing.changed = thing.reshaped = false;
        thing.moved_limbs.reset();
        thing.thrown_limbs.reset();
    }
}

void SceneList::collect_shadows(Thing& thing) {
    std::vector<Caster>& casters = thing.thrown.casters;
    thing.thrown.late |= thing.changed || thing.reshaped;
    const bool whole = thing.thrown.late && shadow_follows(thing);
    if (!whole && (casters.empty() || thing.thrown_limbs.none()))
        return;
    const auto add = [&](const Caster& caster) {
        shadow_changes_.push_back({caster, thing.visual});
    };
    if (whole) {
        thing.thrown.late = false;
        std::ranges::for_each(casters, add);
        throw_shadow(thing);
        std::ranges::for_each(casters, add);
    } else {
        for (std::size_t i = 0; i < casters.size(); ++i) {
            if (thing.thrown_limbs[i]) {
                add(casters[i]);
                add(casters[i] = limb_of(thing, i));
            }
        }
    }
}

// Notes what throws it from now on.
void SceneList::throw_shadow(Thing& thing) {
    Thing::Thrown& now = thing.thrown;
    now.place = thing.place;
    now.values = thing.visual->instance();
    now.casters.clear();
    if (!thing.throws || !thing.shown)
        return;
    if (thing.limbs.empty()) {
        Caster& caster = now.casters.emplace_back();
        caster.box = thing.bounds;
        const Box own = thing.visual->local_bounds();
        for (int i = 0; i < 8 && !own.empty(); ++i)
            caster.corners[caster.count++] = thing.place * own.corner(i);
    }
    for (std::size_t i = 0; i < thing.limbs.size(); ++i)
        now.casters.push_back(limb_of(thing, i));
}

Caster SceneList::limb_of(const Thing& thing, std::size_t limb) {
    const auto& node = *as<const MeshNode>(thing.visual);
    const GpuMesh::Corners corners =
        GpuMesh::posed(meshes_.get(node.mesh()).limbs[limb],
                       figures_[node.bones().get()].thrown.joints(), thing.place);
    return {GpuMesh::box_of(corners), corners, corners.size()};
}

Box Caster::seen_from(const Mat4& lamp) const {
    constexpr float ROUND = 0.05f;  // of its size a limb may bulge out between its corners
    Box seen;
    for (std::size_t i = 0; i < count; ++i) {
        const Vec3 at = corners[i];
        const Vec4 p = lamp * Vec4{at.x, at.y, at.z, 1.0f};
        if (p.w < 0.01f)
            return seen_in(lamp, box);
        seen.add(Vec3{p.x, p.y, p.z} / p.w);
    }
    if (count == 0)
        return seen_in(lamp, box);
    return count == GpuMesh::SIDES ? seen.grown(seen.size().length() * ROUND) : seen;
}

// Whether it has changed by enough to be seen since its shadow was drawn.
bool SceneList::shadow_follows(const Thing& thing) const {
    const Thing::Thrown& then = thing.thrown;
    const bool throws = thing.throws && thing.shown;
    if (!throws || then.casters.empty())
        return throws == then.casters.empty();
    if (thing.reshaped)
        return true;
    if (thing.bones)
        return thing.place != then.place && thing.thrown_limbs.any();
    const Transform way = thing.place * then.place.inverse();
    for (int i = 0; i < 8; ++i) {
        const Vec3 at = thing.bounds.corner(i);
        if (distance(way * at, at) >= shadow_step_m * patience_)
            return true;
    }
    return thing.shaped_by && std::ranges::any_of(thing.shaped_by->instance, [&](const auto& p) {
               const Parameter *old = then.values.find(p.name),
                               *now = thing.visual->instance().find(p.name);
               const auto *from = old ? std::get_if<float>(old) : nullptr,
                          *to = now ? std::get_if<float>(now) : nullptr;
               if (from && to)
                   return std::abs(*to - *from) > p.shadow_step * patience_;
               return old != now;  // one was never set, or they cannot be measured
           });
}

void SceneList::forget_programs() {
    still_.clear();
    stale_ = true;
}

// A visual that left may have come back at the same address as another one.
void SceneList::sweep(const SpaceWorld& world) {
    const auto& alive = world.visuals();
    std::unordered_map<const Visual*, bool> there;
    for (const Visual* visual : alive)
        there[visual] = true;
    const auto gone = [&](const std::unique_ptr<Thing>& thing) {
        if (there.contains(thing->visual))
            return false;
        still_.drop(*thing);
        for (const Box& box : thing->drawn)
            changes_.push_back({box, thing->far});
        for (const Caster& caster : thing->thrown.casters)
            shadow_changes_.push_back({caster});
        by_visual_.erase(thing->visual);
        still_revision_ += thing->throws && !thing->moving;
        return true;
    };
    stale_ |= std::erase_if(things_, gone) > 0;
}

void SceneList::place(Thing& thing) {
    thing.place = thing.visual->global_transform();
    thing.bounds = thing.visual->global_bounds();
    thing.limbs.clear();
    if (const auto* node = as<const MeshNode>(thing.visual);
        node && node->bones() && node->mesh()) {
        const std::vector<Transform>& held = figures_[node->bones().get()].shown.joints();
        for (const GpuMesh::Limb& limb : meshes_.get(node->mesh()).limbs)
            thing.limbs.push_back(GpuMesh::box_of(
                GpuMesh::posed(limb, held.empty() ? node->bones()->joints : held, thing.place)));
    }
    if (!thing.limbs.empty()) {
        thing.bounds = {};
        for (const Box& limb : thing.limbs)
            thing.bounds.add(limb);
    }
    thing.mirrored = thing.place.basis.determinant() < 0.0f;
    const bool far = reaches_outdoors(thing.bounds);
    if (std::exchange(thing.far, far) != far) {
        stale_ = true;
        for (const Box& box : thing.drawn)
            changes_.push_back({box, !far});
        thing.drawn.clear();
    }
}

bool SceneList::can_be_seen(const Visual& visual) {
    const auto* copies = as<const BatchNode>(&visual);
    return visual.visible_in_tree() && visual.transparency() < 1.0f &&
           (!copies || copies->count() > 0);
}

// Notes which limbs its figure has moved.
void SceneList::pose(Thing& thing, const MeshNode& node) {
    const Figure& figure = figures_[node.bones().get()];
    const std::vector<GpuMesh::Limb>& limbs = meshes_.get(node.mesh()).limbs;
    for (std::size_t i = 0; i < limbs.size(); ++i) {
        thing.moved_limbs[i] = (limbs[i].moved_by & figure.shown.moved()).any();
        thing.thrown_limbs[i] = (limbs[i].moved_by & figure.thrown.moved()).any();
    }
    if (thing.moved_limbs.any())
        place(thing);
}

void SceneList::update_thing(Thing& thing) {
    const Visual& visual = *thing.visual;
    const bool shown = can_be_seen(visual);
    if (shown != thing.shown) {
        thing.shown = shown;
        thing.changed = thing.reshaped = true;
        still_.drop(thing);
        still_revision_ += thing.throws && !thing.moving;
    }
    if (visual.instance().revision() != thing.instance_revision) {
        thing.instance_revision = visual.instance().revision();
        thing.changed = true;
        if (thing.shaped_by)
            wake(thing);
    }
    if (const auto* node = as<const MeshNode>(&visual)) {
        if (node->bones() && node->mesh())
            pose(thing, *node);
        if (node->mesh() && node->mesh()->revision() != thing.mesh_revision) {
            thing.mesh_revision = node->mesh()->revision();
            thing.changed = thing.reshaped = true;
            place(thing);
            wake(thing);
            stale_ = true;
        }
        if (node->shapes_revision() != thing.shapes_revision) {
            thing.shapes_revision = node->shapes_revision();
            thing.changed = thing.reshaped = true;
            wake(thing);
            if (thing.bent)
                meshes_.bend(thing.bent, *node);
            else
                stale_ = true;  // it needs points of its own now
        }
        thing.still_frames += node->bones() == nullptr;
    } else if (const auto* batch = as<const BatchNode>(&visual)) {
        if (batch->copies_revision() != thing.copies_revision && shown) {
            upload_copies(thing, *batch);
            place(thing);
            thing.changed = thing.reshaped = true;
            wake(thing);
        }
        if (thing.copies_count != batch->count()) {
            thing.changed = thing.reshaped = true;
            wake(thing);
        }
        thing.copies_count = batch->count();
        ++thing.still_frames;
    }
    if (thing.moving && !thing.sways && thing.still_frames > thing.rests_after) {
        thing.moving = false;
        still_revision_ += thing.throws;
    }
}

GpuMaterial& SceneList::gpu(const MaterialRef& wanted) {
    static const MaterialRef usual = std::make_shared<Material>();
    const MaterialRef& material = wanted ? wanted : usual;
    std::unique_ptr<GpuMaterial>& found = materials_[material->id()];
    if (!found) {
        found = std::make_unique<GpuMaterial>();
        found->material = material;
        found->number = ++last_material_;
        refresh(*found);
    }
    return *found;
}

bool SceneList::refresh(GpuMaterial& m) {
    const Material& from = *m.material;
    bool other_look = false;
    if (!m.source || m.source->path != from.program()) {
        m.source = &programs_.source(from.program());
        m.revision = 0;
        other_look = true;
    }
    const DrawState state = m.source->state_for(from);
    if (state != m.state || m.next != from.next_pass) {
        m.state = state;
        m.next = from.next_pass;
        other_look = true;
    }
    const Parameters& parameters = from.parameters();
    std::uint64_t pictures = 0;
    for (const TextureRef& texture : m.textures)
        pictures += textures_.revision(texture);
    m.touched = m.pictures != pictures || other_look;
    m.pictures = pictures;
    if (m.revision == parameters.revision()) {
        if (other_look)
            still_.drop(m);
        return other_look;
    }
    m.revision = parameters.revision();
    // Many are told what only some of them read: who does not stays as it was drawn.
    const auto known = std::tuple(m.values, m.textures, m.paint, m.gloss, m.back_light);
    m.source->pack(parameters, m.values);
    if (!m.values.empty()) {
        if (!m.block)
            m.block = GlBuffer::make();
        glBindBuffer(GL_UNIFORM_BUFFER, m.block);
        glBufferData(GL_UNIFORM_BUFFER, static_cast<GLsizeiptr>(m.values.size() * sizeof(float)),
                     m.values.data(), GL_DYNAMIC_DRAW);
    }
    m.textures.clear();
    m.paint = WHITE;
    m.gloss = m.back_light = m.reach = 0.0f;
    for (const ProgramParameter& p : m.source->parameters) {
        if (p.type == ParameterType::TEXTURE)
            m.textures.push_back(parameters.texture(p.name));
        const auto number = [&] {
            const float* usual = std::get_if<float>(&p.fallback);
            return parameters.number(p.name, usual ? *usual : 0.0f);
        };
        if (p.reach)
            m.reach = number();
        if (p.role == ProgramParameter::Role::PAINT) {
            const Color* usual = std::get_if<Color>(&p.fallback);
            m.paint = parameters.color(p.name, usual ? *usual : WHITE).to_linear();
        } else if (p.role == ProgramParameter::Role::GLOSS) {
            m.gloss = number();
        } else if (p.role == ProgramParameter::Role::BACK_LIGHT) {
            m.back_light = number();
        }
    }
    const bool bare = m.source->does_without && !parameters.texture("picture");
    other_look |= std::exchange(m.bare, bare) != bare;
    if (other_look || known != std::tie(m.values, m.textures, m.paint, m.gloss, m.back_light)) {
        m.touched = true;
        still_.drop(m);
    }
    return other_look;
}

void SceneList::list_draws() {
    stale_ = false;
    solid_.clear();
    blended_.clear();
    falling_.clear();
    for (const auto& [id, material] : materials_)
        material->users = 0;
    for (const auto& thing : things_)
        list_thing(*thing);
    still_.keep_materials();
    std::erase_if(materials_, [](const auto& item) { return item.second->users == 0; });
    std::ranges::stable_partition(falling_, [](const Draw& d) { return d.thing->far; });
    std::ranges::sort(solid_, {}, [](const Draw& d) {
        // Walls come last, and the sky after them: most of them is hidden by then.
        const float size = d.thing->bounds.size().length();
        const int wide = (size > WIDE_M) + (size > SKY_M);
        // By number, not by address: equal runs draw in equal order.
        return std::tuple(d.thing->far, wide, d.program->gl, d.material->number, d.array, d.first);
    });
}

void SceneList::list_thing(Thing& thing) {
    const Visual& visual = *thing.visual;
    thing.look_revision = visual.look_revision();
    thing.sways = thing.throws = thing.lit = thing.falls = false;
    thing.steady = true;
    thing.reach = 0.0f;
    thing.shaped_by = nullptr;
    const auto add_all = [&](const MaterialRef& own, GLuint array, const GpuMesh::Part& part,
                             unsigned use, const Surface* source) {
        Draw draw;
        draw.thing = &thing;
        draw.array = array;
        draw.first = part.first;
        draw.count = part.count;
        draw.source = source;
        add(draw, own, use);
        for (MaterialRef pass = own ? own->next_pass : nullptr; pass; pass = pass->next_pass)
            add(draw, pass, use);
        if (visual.overlay())
            add(draw, visual.overlay(), use);
    };
    if (const auto* node = as<const MeshNode>(&visual); node && node->mesh()) {
        const GpuMesh* mesh = &meshes_.get(node->mesh());
        if (std::ranges::any_of(node->shapes(), [](float weight) { return weight != 0.0f; })) {
            meshes_.bend(thing.bent, *node);
            mesh = thing.bent.get();
        } else {
            thing.bent.reset();
        }
        thing.bones = node->bones().get();
        if (node->bones())
            figures_[thing.bones].palette = node->bones();
        for (std::size_t i = 0; i < mesh->parts.size(); ++i)
            add_all(node->active_material(i), mesh->array, mesh->parts[i],
                    mesh->skinned && thing.bones ? USE_SKINNED : 0u,
                    thing.bones ? nullptr : &node->mesh()->surfaces[i]);
    } else if (const auto* batch = as<const BatchNode>(&visual); batch && batch->mesh()) {
        const GpuMesh& mesh = meshes_.get(batch->mesh());
        upload_copies(thing, *batch);
        for (std::size_t i = 0; i < mesh.parts.size(); ++i)
            add_all(visual.material() ? visual.material() : batch->mesh()->surfaces[i].material,
                    thing.copies_array, mesh.parts[i], USE_INSTANCED, nullptr);
    }
}

void SceneList::add(Draw draw, const MaterialRef& wanted, unsigned use) {
    const Thing& thing = *draw.thing;
    GpuMaterial& material = gpu(wanted);
    ++material.users;
    draw.material = &material;
    draw.state = material.state;
    if (thing.visual->transparency() > 0.0f && draw.state.blend == Blend::SOLID) {
        draw.state.blend = Blend::ALPHA;
        draw.state.depth_always = true;
    }
    const unsigned range = thing.far ? USE_FAR : 0u;
    const unsigned bare = material.bare ? USE_BARE : 0u;
    draw.program = &programs_.get(material.source->path, use | range | bare | use_of(draw.state));
    const bool first_pass = wanted == nullptr || wanted != thing.visual->overlay();
    if (thing.visual->casts_shadow() && !blends(draw.state) && !thing.far && first_pass &&
        !draw.state.unshaded && draw.state.faces != Faces::BACK) {
        const unsigned cut = draw.state.blend == Blend::CUT_OUT ? USE_CUT_OUT : 0u;
        const bool own = has_own_shadow(draw);
        draw.thing->sways |= material.source->has_vertex;
        if (own)
            draw.thing->shaped_by = material.source;
        draw.shadow = &programs_.get(own ? material.source->path : Material::PLAIN,
                                     use | USE_SHADOW | cut | (draw.state.sheer ? USE_SHEER : 0u));
    }
    draw.thing->throws |= draw.shadow != nullptr;
    draw.thing->lit |= !draw.state.unshaded;
    write_object(draw);
    draw.thing->falls |= material.source->falls;
    draw.thing->steady &= !material.source->moves_points;
    draw.thing->reach = std::max(draw.thing->reach, material.reach);
    const bool late =
        blends(draw.state) || material.source->reads_scene || material.source->reads_depth;
    (material.source->falls ? falling_ : late ? blended_ : solid_).push_back(draw);
}

void SceneList::prepare(StillBatch::Group& group) {
    Draw& look = *group.look;
    const unsigned range = group.far ? USE_FAR : 0u, bare = look.material->bare ? USE_BARE : 0u;
    look.program =
        &programs_.get(look.material->source->path, USE_BAKED | range | bare | use_of(look.state));
    if (look.shadow)
        look.shadow = &programs_.get(Material::PLAIN,
                                     USE_BAKED | USE_SHADOW | (look.state.sheer ? USE_SHEER : 0u));
    group.ready = !programs_.missed();
}

void SceneList::write_object(Draw& draw) {
    const GpuMaterial& m = *draw.material;
    rows_of(draw.thing->place, draw.object);
    const float rest[8] = {m.paint.r,
                           m.paint.g,
                           m.paint.b,
                           m.paint.a,
                           m.gloss,
                           m.back_light,
                           1.0f - draw.thing->visual->transparency(),
                           static_cast<float>(draw.thing->visual->layers())};
    std::memcpy(draw.object + 12, rest, sizeof rest);
}

void SceneList::upload_copies(Thing& thing, const BatchNode& batch) {
    thing.copies_revision = batch.copies_revision();
    if (!batch.mesh())
        return;
    const GpuMesh& mesh = meshes_.get(batch.mesh());
    std::vector<float> rows(batch.copies().size() * 16);
    for (std::size_t i = 0; i < batch.copies().size(); ++i) {
        rows_of(batch.copies()[i].place, &rows[i * 16]);
        std::memcpy(&rows[i * 16 + 12], &batch.copies()[i].custom, sizeof(Vec4));
    }
    if (!thing.copies)
        thing.copies = GlBuffer::make();
    glBindBuffer(GL_ARRAY_BUFFER, thing.copies);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(rows.size() * sizeof(float)), rows.data(),
                 GL_STREAM_DRAW);
    if (thing.copies_mesh == batch.mesh()->id())
        return;
    thing.copies_mesh = batch.mesh()->id();
    thing.copies_array = GlVertexArray::make();
    glBindVertexArray(thing.copies_array);
    describe_copies();
    glBindBuffer(GL_ARRAY_BUFFER, mesh.vertices);
    describe_vertices();
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, mesh.indices);
    glBindVertexArray(0);
}

bool SceneList::barely_moved(const Visual& visual, const Sight& sight, float pixels) const {
    const auto known = by_visual_.find(&visual);
    if (known == by_visual_.end() || sight.pixel == 0.0f)
        return false;
    const Thing& thing = *known->second;
    if (!thing.shown || thing.bones || thing.bounds.empty() ||
        thing.look_revision != visual.look_revision() ||
        thing.touch_revision != visual.touch_revision() || !visual.visible_in_tree())
        return false;
    const Transform way = visual.global_transform() * thing.place.inverse();
    for (int i = 0; i < 8; ++i) {
        const Vec3 at = thing.bounds.corner(i);
        if (sight.way(at, way * at) >= pixels)
            return false;
    }
    return true;
}

template <typename Use>
void SceneList::each_moved_figure(const Use& use) {
    for (const auto& thing : things_) {
        const auto* node = thing->bones ? as<const MeshNode>(thing->visual) : nullptr;
        if (!node || !node->mesh() || !node->bones() || !can_be_seen(*node))
            continue;
        Figure& figure = figures_[node->bones().get()];
        if (figure.revision != node->bones()->revision || figure.placed)
            use(figure, *thing, meshes_.get(node->mesh()), node->bones()->joints);
    }
}

// What moves slowly waits. Parts that hang together must not part, and so whatever stands on the
// same thing in the room goes or waits as one; only a tail, a crest or a beak goes ahead alone.
void SceneList::find_who_goes(const Sight& sight, const InView& in_view) {
    constexpr std::size_t FEW = 3;
    going_.clear();
    all_go_ = sight.due || sight.soon <= sight.step;
    if (all_go_)
        return;
    const auto out_of_view = [&](const Visual& visual) {
        const auto known = by_visual_.find(&visual);
        if (known == by_visual_.end())
            return false;
        const Thing& thing = *known->second;
        return (!thing.shown || !in_view(thing, thing.bounds)) &&
               (!can_be_seen(visual) || !in_view(thing, visual.global_bounds()));
    };
    for (const Ref<Visual>& visual : waiting_) {
        if (visual && visual->inside_tree() && !goes(*visual) &&
            !barely_moved(*visual, sight, sight.soon) && !out_of_view(*visual))
            going_.push_back(carrier_of(*visual));
    }
    each_moved_figure([&](Figure& figure, const Thing& thing, const GpuMesh& mesh,
                          const std::vector<Transform>& now) {
        if (goes(*thing.visual))
            return;
        if (thing.shown && !figure.placed)
            figure.shown.compare(mesh, thing.place, thing.place, now, [&](Vec3 then, Vec3 is) {
                return sight.way(then, is) >= sight.soon;
            });
        if (!thing.shown || figure.placed || figure.shown.moved().count() > FEW)
            going_.push_back(carrier_of(*thing.visual));
    });
}

bool SceneList::goes(const Visual& visual) const {
    return all_go_ || std::ranges::find(going_, carrier_of(visual)) != going_.end();
}

void SceneList::hold_poses(const Sight& sight) {
    const auto seen = [&](Vec3 then, Vec3 now) { return sight.way(then, now) >= sight.step; };
    each_moved_figure(
        [&](Figure& figure, const Thing& thing, const GpuMesh& mesh, const auto& now) {
            if (!goes(*thing.visual))
                return;
            figure.went = true;
            const bool fresh = sight.pixel == 0.0f || !thing.shown;
            if (fresh || figure.placed)
                figure.shown.let_go();
            else
                figure.shown.compare(mesh, thing.place, thing.place, now, seen);
            if (fresh)
                figure.thrown.let_go();
            else
                figure.thrown.compare(mesh, thing.thrown.place, thing.place, now,
                                      [&](Vec3 then, Vec3 is) {
                                          return distance(then, is) >= shadow_step_m * patience_;
                                      });
        });
    // When much of it moves, the rest comes along that would soon have to: one picture for a
    // breath.
    constexpr std::size_t MUCH = 4;
    constexpr float SOON = 0.5f, SHADOW_SOON = 0.3f;
    each_moved_figure([&](Figure& figure, const Thing& thing, const GpuMesh& mesh,
                          const auto& now) {
        if (!goes(*thing.visual))
            return;
        if (!rules_.joints && figure.shown.moved().any())
            figure.shown.let_go();
        if (figure.thrown.moved().any() && (!rules_.joints || thing.thrown.place != thing.place))
            figure.thrown.let_go();
        if (figure.shown.moved().count() > MUCH)
            figure.shown.compare(mesh, thing.place, thing.place, now, [&](Vec3 then, Vec3 is) {
                return sight.way(then, is) >= sight.step * SOON;
            });
        if (figure.thrown.moved().count() > MUCH)
            figure.thrown.compare(mesh, thing.place, thing.place, now, [&](Vec3 then, Vec3 is) {
                return distance(then, is) >= shadow_step_m * SHADOW_SOON;
            });
    });
}

void SceneList::Figure::follow() {
    const auto now = palette.lock();
    if (!now)
        return;
    shown.follow(now->joints);
    thrown.follow(now->joints);
    if (std::exchange(went, false))
        revision = now->revision;
    placed = false;
}

void SceneList::find_figures() {
    std::erase_if(figures_, [](const auto& item) { return item.second.palette.expired(); });
    for (auto& [palette, figure] : figures_)
        if (!figure.shown.buffer())
            figure.follow();
    for (const auto& thing : things_) {
        const Figure* figure = thing->bones ? &figures_[thing->bones] : nullptr;
        thing->shown_bones = figure ? figure->shown.buffer() : 0;
        thing->thrown_bones = figure ? figure->thrown.buffer() : 0;
    }
}
