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
constexpr float WIDE_M = 3.0f;
constexpr std::size_t MAX_BONES = 128;

void rows_of(const Transform& t, float* to) {
    const Basis& b = t.basis;
    const float rows[12] = {b.x.x, b.y.x,      b.z.x, t.origin.x, b.x.y, b.y.y,
                            b.z.y, t.origin.y, b.x.z, b.y.z,      b.z.z, t.origin.z};
    std::memcpy(to, rows, sizeof rows);
}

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
        bones_[thing->bones].placed = true;
    still_.drop(*thing);
    thing->changed = true;
    thing->still_frames = 0;
    if (!thing->moving) {
        thing->moving = true;
        thing->rests_after = std::min(thing->rests_after * LESS_BELIEVED, MOST_STILL_FRAMES);
        ++still_revision_;  // its shadow must leave the still ones
    }
    stale_ |= thing->look_revision != visual.look_revision();
    return *thing;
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
        for (const std::vector<Draw>* draws : {&solid_, &blended_}) {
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

void SceneList::update(SpaceWorld& world, float time_s) {
    const Sight& sight = world.sight;
    changes_.clear();
    shadow_changes_.clear();
    ++updates_;
    take_changes(world);
    std::erase_if(waiting_, [&](const Ref<Visual>& visual) {
        if (visual && visual->inside_tree()) {
            if (barely_moved(*visual, sight))
                return false;  // and is asked again
            take(*visual);
        }
        return true;
    });
    hold_poses(sight);
    for (const auto& thing : things_)
        update_thing(*thing);
    for (const auto& [id, material] : materials_)
        stale_ |= refresh(*material);
    if (stale_)
        list_draws();
    for (std::vector<Draw>* draws : {&solid_, &blended_}) {
        for (Draw& draw : *draws) {
            if (draw.thing->moving || draw.material->touched)
                write_object(draw);
            draw.thing->changed |= draw.material->touched;
            draw.thing->reshaped |= draw.material->touched;
            const ProgramSource& source = *draw.material->source;
            draw.thing->sways_on |= source.pace.moves(time_s_, time_s);
            draw.thing->shadow_sways_on |= draw.shadow && source.shadow_pace.moves(time_s_, time_s);
        }
    }
    time_s_ = time_s;
    still_.update(solid_);
    for (StillBatch::Group& group : still_.groups()) {
        if (!group.ready)
            prepare(group);
    }
    upload_bones();
    collect_changes();
}

void SceneList::collect_changes() {
    // What is drawn into a map of shadows is drawn as it is now, with all that moves there.
    bool anew = std::exchange(thrown_revision_, still_revision()) != still_revision() ||
                !shadow_changes_.empty();
    for (const auto& thing : things_)
        anew |=
            thing->shadow_sways_on || (thing->throws && thing->reshaped) || shadow_moved(*thing);
    const auto add_shadows = [this](const Thing& thing) {
        for (const Caster& caster : thing.thrown.casters)
            shadow_changes_.push_back({caster, thing.visual});
    };
    for (const auto& each : things_) {
        Thing& thing = *each;
        const bool changed = std::exchange(thing.changed, false);
        thing.reshaped = false;
        thing.redrawn = std::exchange(thing.sways_on, false) || changed;
        if (thing.redrawn) {
            const bool outdoors = thing.far || thing.visual->outdoors();
            const auto add = [&] {
                for (const Box& box : thing.drawn)
                    changes_.push_back({box, outdoors, thing.visual});
            };
            add();
            thing.drawn.clear();
            if (thing.shown)
                thing.drawn = thing.limbs.empty() ? std::vector{thing.bounds} : thing.limbs;
            add();
        }
        thing.thrown.late |= changed || std::exchange(thing.shadow_sways_on, false);
        if (anew && std::exchange(thing.thrown.late, false)) {
            add_shadows(thing);
            throw_shadow(thing);
            add_shadows(thing);
        }
    }
}

// Notes what throws it from now on.
void SceneList::throw_shadow(Thing& thing) {
    Thing::Thrown& now = thing.thrown;
    now.points = thing.points;
    now.place = thing.place;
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
    for (std::size_t limb = 0; limb < thing.limbs.size(); ++limb) {
        Caster& caster = now.casters.emplace_back();
        caster.box = thing.limbs[limb];
        caster.count = GpuMesh::SIDES;
        std::copy_n(&thing.points[limb * GpuMesh::SIDES], GpuMesh::SIDES, caster.corners.begin());
    }
}

Box Caster::seen_from(const Mat4& lamp) const {
    constexpr float ROUND = 0.05f;  // of its size may bulge out between the corners
    Box seen;
    for (std::size_t i = 0; i < count; ++i) {
        const Vec3 at = corners[i];
        const Vec4 p = lamp * Vec4{at.x, at.y, at.z, 1.0f};
        if (p.w < 0.01f)
            return seen_in(lamp, box);
        seen.add(Vec3{p.x, p.y, p.z} / p.w);
    }
    return count ? seen.grown(seen.size().length() * ROUND) : seen_in(lamp, box);
}

// Far enough to be seen, since its shadow was drawn.
bool SceneList::shadow_moved(const Thing& thing) const {
    if (!thing.changed || !thing.throws || !thing.shown)
        return false;
    const Thing::Thrown& then = thing.thrown;
    if (!thing.points.empty() && thing.points.size() == then.points.size()) {
        for (std::size_t i = 0; i < thing.points.size(); ++i)
            if (distance(thing.points[i], then.points[i]) >= shadow_step_m)
                return true;
        return false;
    }
    const Transform way = thing.place * then.place.inverse();
    for (int i = 0; i < 8; ++i) {
        const Vec3 at = thing.bounds.corner(i);
        if (distance(way * at, at) >= shadow_step_m)
            return true;
    }
    return false;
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
            changes_.push_back({box});
        for (const Caster& caster : thing->thrown.casters)
            shadow_changes_.push_back({caster});
        by_visual_.erase(thing->visual);
        still_revision_ += !thing->moving;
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
        meshes_.get(node->mesh()).posed(*node->bones(), thing.place, thing.points);
        GpuMesh::box_limbs(thing.points, thing.limbs);
    }
    if (!thing.limbs.empty()) {
        thing.bounds = {};
        for (const Box& limb : thing.limbs)
            thing.bounds.add(limb);
    }
    thing.mirrored = thing.place.basis.determinant() < 0.0f;
    const bool far = reaches_outdoors(thing.bounds);
    stale_ |= far != thing.far;
    thing.far = far;
}

void SceneList::update_thing(Thing& thing) {
    const Visual& visual = *thing.visual;
    const auto* copies = as<const BatchNode>(&visual);
    const bool shown = visual.visible_in_tree() && visual.transparency() < 1.0f &&
                       (!copies || copies->count() > 0);
    if (shown != thing.shown) {
        thing.shown = shown;
        thing.changed = thing.reshaped = true;
        still_.drop(thing);
        still_revision_ += !thing.moving;
    }
    if (visual.instance().revision() != thing.instance_revision) {
        thing.instance_revision = visual.instance().revision();
        thing.changed = thing.reshaped = true;
    }
    if (const auto* node = as<const MeshNode>(&visual)) {
        if (node->bones() && node->bones()->revision != thing.bones_revision &&
            !bones_[node->bones().get()].held) {
            thing.bones_revision = node->bones()->revision;
            place(thing);
            thing.changed = true;
        }
        if (node->mesh() && node->mesh()->revision() != thing.mesh_revision) {
            thing.mesh_revision = node->mesh()->revision();
            thing.changed = thing.reshaped = true;
            place(thing);
            still_.drop(thing);
            thing.still_frames = 0;
            stale_ = true;
        }
        if (node->shapes_revision() != thing.shapes_revision) {
            thing.shapes_revision = node->shapes_revision();
            thing.changed = thing.reshaped = true;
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
            thing.still_frames = 0;
        }
        if (thing.copies_count != batch->count())
            thing.changed = thing.reshaped = true;
        thing.copies_count = batch->count();
        ++thing.still_frames;
    }
    if (thing.moving && !thing.sways && thing.still_frames > thing.rests_after) {
        thing.moving = false;
        ++still_revision_;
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
    m.touched = m.revision != parameters.revision() || m.pictures != pictures || other_look;
    m.pictures = pictures;
    if (m.revision != parameters.revision() || other_look)
        still_.drop(m);
    if (m.revision == parameters.revision())
        return other_look;
    m.revision = parameters.revision();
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
    m.gloss = m.back_light = 0.0f;
    for (const ProgramParameter& p : m.source->parameters) {
        if (p.type == ParameterType::TEXTURE)
            m.textures.push_back(parameters.texture(p.name));
        const auto number = [&] {
            const float* usual = std::get_if<float>(&p.fallback);
            return parameters.number(p.name, usual ? *usual : 0.0f);
        };
        if (p.role == ProgramParameter::Role::PAINT) {
            const Color* usual = std::get_if<Color>(&p.fallback);
            m.paint = parameters.color(p.name, usual ? *usual : WHITE).to_linear();
        } else if (p.role == ProgramParameter::Role::GLOSS) {
            m.gloss = number();
        } else if (p.role == ProgramParameter::Role::BACK_LIGHT) {
            m.back_light = number();
        }
    }
    return other_look;
}

void SceneList::list_draws() {
    stale_ = false;
    solid_.clear();
    blended_.clear();
    for (const auto& [id, material] : materials_)
        material->users = 0;
    for (const auto& thing : things_)
        list_thing(*thing);
    still_.keep_materials();
    std::erase_if(materials_, [](const auto& item) { return item.second->users == 0; });
    std::ranges::sort(solid_, {}, [](const Draw& d) {
        // Walls come last: most of them is hidden by then.
        const bool wide = d.thing->bounds.size().length() > WIDE_M;
        // By number, not by address: equal runs draw in equal order.
        return std::tuple(d.thing->far, wide, d.program->gl, d.material->number, d.array, d.first);
    });
}

void SceneList::list_thing(Thing& thing) {
    const Visual& visual = *thing.visual;
    thing.look_revision = visual.look_revision();
    thing.sways = thing.throws = thing.lit = false;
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
            bones_[thing.bones].palette = node->bones();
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
    draw.program = &programs_.get(material.source->path, use | range | use_of(draw.state));
    const bool first_pass = wanted == nullptr || wanted != thing.visual->overlay();
    if (thing.visual->casts_shadow() && !blends(draw.state) && !thing.far && first_pass &&
        !draw.state.unshaded && draw.state.faces != Faces::BACK) {
        const unsigned cut = draw.state.blend == Blend::CUT_OUT ? USE_CUT_OUT : 0u;
        // A program that bends points or cuts holes has its say in the shadow; others share one.
        const bool own = cut || material.source->has_vertex || material.source->has_place;
        draw.thing->sways |= material.source->has_vertex;
        draw.shadow = &programs_.get(own ? material.source->path : Material::PLAIN,
                                     use | USE_SHADOW | cut | (draw.state.sheer ? USE_SHEER : 0u));
    }
    draw.thing->throws |= draw.shadow != nullptr;
    draw.thing->lit |= !draw.state.unshaded;
    write_object(draw);
    const bool late =
        blends(draw.state) || material.source->reads_scene || material.source->reads_depth;
    (late ? blended_ : solid_).push_back(draw);
}

void SceneList::prepare(StillBatch::Group& group) {
    Draw& look = *group.look;
    const unsigned range = group.far ? USE_FAR : 0u;
    look.program =
        &programs_.get(look.material->source->path, USE_BAKED | range | use_of(look.state));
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
    for (GLuint i = 0; i < 4; ++i) {
        glVertexAttribPointer(6 + i, 4, GL_FLOAT, GL_FALSE, 64,
                              reinterpret_cast<const void*>(std::size_t{i} * 16));
        glVertexAttribDivisor(6 + i, 1);
        glEnableVertexAttribArray(6 + i);
    }
    glBindBuffer(GL_ARRAY_BUFFER, mesh.vertices);
    describe_vertices();
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, mesh.indices);
    glBindVertexArray(0);
}

bool SceneList::barely_moved(const Visual& visual, const Sight& sight) const {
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
        if (distance(way * at, at) >= sight.seen_step(at))
            return false;
    }
    return true;
}

void SceneList::hold_poses(const Sight& sight) {
    for (auto& [palette, bones] : bones_)
        bones.held = !bones.placed && sight.pixel > 0.0f;
    static thread_local std::vector<Vec3> now;
    for (const auto& thing : things_) {
        const auto* node = thing->bones ? as<const MeshNode>(thing->visual) : nullptr;
        if (!node || !thing->shown || !node->mesh() || !node->bones())
            continue;
        Bones& bones = bones_[node->bones().get()];
        if (!bones.held || node->bones()->revision == thing->bones_revision)
            continue;
        meshes_.get(node->mesh()).posed(*node->bones(), thing->place, now);
        bones.held = now.size() == thing->points.size() && !now.empty();
        for (std::size_t i = 0; i < now.size() && bones.held; ++i)
            bones.held = distance(now[i], thing->points[i]) < sight.seen_step(now[i]);
    }
}

void SceneList::upload_bones() {
    std::erase_if(bones_, [](const auto& item) { return item.second.palette.expired(); });
    std::vector<float> rows;
    for (auto& [palette, bones] : bones_) {
        if (bones.buffer && (bones.revision == palette->revision || bones.held))
            continue;
        bones.placed = false;
        bones.revision = palette->revision;
        const std::size_t count = std::min(palette->joints.size(), MAX_BONES);
        rows.assign(MAX_BONES * 12, 0.0f);
        for (std::size_t i = 0; i < count; ++i)
            rows_of(palette->joints[i], &rows[i * 12]);
        if (!bones.buffer)
            bones.buffer = GlBuffer::make();
        glBindBuffer(GL_UNIFORM_BUFFER, bones.buffer);
        glBufferData(GL_UNIFORM_BUFFER, static_cast<GLsizeiptr>(rows.size() * sizeof(float)),
                     rows.data(), GL_DYNAMIC_DRAW);
    }
    for (const auto& thing : things_)
        thing->bone_buffer = thing->bones ? static_cast<GLuint>(bones_[thing->bones].buffer) : 0;
}
