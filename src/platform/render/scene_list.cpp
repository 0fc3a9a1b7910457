/*
 * Keeps, for each visual of a world, a Thing with its bounds, patches and revisions, and turns
 * these into lists of draws: solid, blended and falling. In each frame `update` takes the changes,
 * refreshes things and materials, and lists all draws anew only if `stale_` was set on the way.
 * What stays unchanged for long enough counts as still, and a numbered log of changes among the
 * still lets cached shadows be renewed in part. `prepare` and `gather` do slow work ahead, against
 * a deadline. Draws hold plain pointers to things and materials, so whoever removes a thing has to
 * set `stale_`.
 */
#include "platform/render/scene_list.h"

#include <algorithm>
#include <cstring>
#include <set>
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

// Measures from the world's origin to the farthest corner, not the size of the box. A box from
// (-2, 0, -3) to (15, 4, 11) gives (15, 4, 11), a length of about 19.0, and so counts as far
// although its nearest side is close by.
bool reaches_outdoors(const Box& box) {
    return !box.empty() && max(max(box.max, -box.min), Vec3{}).length() > OUTDOORS_M;
}

// Null when the program may turn a triangle round.
std::uint32_t PatchSides::* side_of(const Draw& draw) {
    const ProgramSource& source = *draw.material->source;
    // Sorting triangles by the side they show only works for figures whose points stay where the
    // skeleton puts them, so a program with its own vertex code gets no side.
    if (!draw.figure || source.has_vertex || source.moves_points)
        return nullptr;
    if (draw.state.faces == Faces::FRONT && !source.has_place)
        return &PatchSides::front;
    // The hull holds only up to HULL_M. A material that reaches farther than that gets null here.
    return draw.state.faces == Faces::BACK && draw.material->reach <= GpuMesh::HULL_M
               ? &PatchSides::hull
               : nullptr;
}

// The answer is a set of bits that picks the variant of a program. Blending adds at most one bit,
// none for solid, and unshaded is added independently of it.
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

// A program that bends points or cuts holes has its say in the shadow; others share one.
bool has_own_shadow(const Draw& draw) {
    const ProgramSource& source = *draw.material->source;
    return draw.state.blend == Blend::CUT_OUT || source.has_vertex || source.has_place;
}

// Cut-out does not count as blending: its pixels are either there or not, so it may throw a shadow
// and stand among the solid draws.
bool blends(const DrawState& state) {
    return state.blend != Blend::SOLID && state.blend != Blend::CUT_OUT;
}

}  // namespace

void SceneList::take_changes(SpaceWorld& world) {
    // Sweeping comes before the changes are taken, so that things of visuals that left are gone
    // before `take` looks up an address that may have been used again.
    if (list_revision_ != world.list_revision()) {
        list_revision_ = world.list_revision();
        sweep(world);
    }
    for (Visual* visual : world.take_changes()) {
        // One visual may change several times before its turn comes; it waits only once.
        if (std::ranges::find(waiting_, visual, &Ref<Visual>::get) == waiting_.end())
            waiting_.emplace_back(visual);
    }
}

Thing& SceneList::take(Visual& visual) {
    // A reference into the map, so that setting `thing` below also fills the map's entry.
    Thing*& thing = by_visual_[&visual];
    if (!thing) {
        things_.push_back(std::make_unique<Thing>());
        thing = things_.back().get();
        thing->stand_for(visual);
    }
    // The touch revision is stored here, but the look revision only in `list_thing`. Until the
    // draws are listed again the two looks therefore differ, and that sets `stale_` below.
    thing->seen.reshaped |= thing->touch_revision != visual.touch_revision() ||
                            thing->look_revision != visual.look_revision();
    thing->touch_revision = visual.touch_revision();
    place(*thing);
    if (thing->bones)
        visible_.placed(thing->bones);
    thing->seen.changed = true;
    wake(*thing);
    stale_ |= thing->look_revision != visual.look_revision();
    return *thing;
}

// It no longer stands still, wherever that was relied on.
void SceneList::wake(Thing& thing) {
    // This comes before the early return, as a thing has to leave the batches even if it already
    // counts as moving.
    still_.drop(thing);
    thing.still_frames = 0;
    if (thing.moving)
        return;
    thing.moving = true;
    // With 100 frames to wait, the first waking makes it 400, the next 1600, and the one after
    // that would be 6400 but is held at 2400. Only a thing that had come to rest gets here, so
    // constant movement does not raise it further.
    thing.rests_after = std::min(thing.rests_after * LESS_BELIEVED, MOST_STILL_FRAMES);
    note_still(thing);
}

// Its shadow joins those that stand still, or leaves them, or shows or hides there.
void SceneList::note_still(const Thing& thing) {
    constexpr std::ptrdiff_t MOST = 64;
    if (!thing.throws)
        return;
    // One call gets one number, shared by all casters it pushes, so a reader takes either all of
    // them or none.
    ++still_revision_;
    if (thing.seen.thrown.casters.empty())  // it was hidden
        still_changes_.push_back({still_revision_, {.box = thing.bounds, .corners = {}}});
    for (const Caster& caster : thing.seen.thrown.casters)
        still_changes_.push_back({still_revision_, caster});
    // The older half of the limit goes at once, not one entry at a time. With 65 entries the first
    // 32 are erased and 33 stay; `still_known_` becomes the number of the last one erased, read
    // before the erasing makes it invalid.
    if (std::ssize(still_changes_) > MOST) {
        const auto kept = still_changes_.begin() + MOST / 2;
        still_known_ = std::prev(kept)->revision;
        still_changes_.erase(still_changes_.begin(), kept);
    }
}

// For changes that can't be told box by box. With `still_known_` at the new number, whoever asks
// with an older one gets no list at all.
void SceneList::note_all_still() {
    still_known_ = ++still_revision_;
    still_changes_.clear();
}

std::optional<std::span<const SceneList::StillChange>> SceneList::still_changes(
    std::uint64_t since) const {
    // No value and an empty span differ: the first says the log no longer reaches back that far,
    // the second that nothing has changed. With `still_known_` at 40, asking since 38 gives no
    // value, and asking since 40 gives the entries from 41 on.
    if (since < still_known_)
        return std::nullopt;
    // The numbers only rise along the log, which is what the binary search needs.
    const auto first = std::ranges::upper_bound(still_changes_, since, {}, &StillChange::revision);
    return std::span(first, still_changes_.end());
}

// Does the work for waiting visuals one at a time, from the back, and answers true once none is
// left. The lists serve as scratch space here: they are cleared after each visual, and `stale_`
// has the next `update` fill them for all things.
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
        // With programs still missing no picture is loaded in this round, since `whole` is false
        // from the start and cuts the condition below short.
        bool whole = !programs_.missed();
        for (const std::vector<Draw>* draws : {&solid_, &blended_, &falling_}) {
            for (const Draw& draw : *draws) {
                for (const TextureRef& texture : draw.material->textures) {
                    if (textures_.has(texture))
                        continue;
                    // The first piece of work is done even if the time is up, so that each call
                    // gets on by at least one step. After that `worked` is true and the clock
                    // decides. The exchange sits behind `whole`, so pictures that are passed over
                    // don't count as work.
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
        // A visual that was put back is at the end of the list, so the next call goes on with that
        // one.
        if (!whole || Clock::real_us() >= until_us)
            return false;
    }
    return true;
}

// Declares meshes at rest without waiting for their frames to pass, so that they can join the
// batches at once. What sways or has a skeleton is left out, as its shape may differ in the next
// frame.
bool SceneList::gather(std::int64_t until_us) {
    for (const auto& thing : things_) {
        if (thing->moving && !thing->sways && !thing->bones && thing->mesh) {
            thing->moving = false;
            note_all_still();
        }
    }
    return still_.gather(solid_, until_us);
}

void SceneList::update(SpaceWorld& world, float time_s, const VisibleChanges::InView& in_view) {
    ++updates_;
    visible_.begin(world.sight);
    take_changes(world);
    // Poses, visibility and the waiting list are settled before any thing is updated, because
    // `update_thing` and `choose_form` read bounds and joints that depend on them.
    visible_.find_who_goes(waiting_, in_view);
    std::erase_if(waiting_, [&](const Ref<Visual>& visual) {
        // A visual that is gone or outside the tree falls through to true and leaves the waiting
        // list without being taken.
        if (visual && visual->inside_tree()) {
            if (!visible_.shows(*visual))
                return false;  // and is asked again
            take(*visual);
        }
        return true;
    });
    visible_.hold_poses();
    for (const auto& thing : things_) {
        update_thing(*thing);
        // Follows `update_thing`, since it measures the distance to bounds that may just have
        // moved, and precedes the listing, since another form sets `stale_`.
        choose_form(*thing, world.sight);
    }
    // `|=` does not cut short, so every material is refreshed even when the lists are already
    // stale. The loops below rely on its `touched` being of this frame.
    for (const auto& [id, material] : materials_)
        stale_ |= refresh(*material);
    if (stale_)
        list_draws();
    for (std::vector<Draw>* draws : {&solid_, &blended_, &falling_}) {
        for (Draw& draw : *draws) {
            // What stands still under an unchanged material keeps the numbers written earlier.
            // This relies on `take` and `wake` marking a thing as moving whenever its place
            // changes.
            if (draw.thing->moving || draw.material->touched)
                write_object(draw);
            draw.thing->seen.changed |= draw.material->touched;
            draw.thing->reach = std::max(draw.thing->reach, draw.material->reach);
            const ProgramSource& source = *draw.material->source;
            draw.thing->seen.sways_on |= source.pace.moves(time_s_, time_s);
            // Only a shadow drawn by the material's own source can change with its parameters or
            // with time. One borrowed from the plain program keeps its shape, so the thing needn't
            // wake.
            if (draw.shadow && draw.shadow->source == &source &&
                (draw.material->touched || source.shadow_pace.moves(time_s_, time_s))) {
                draw.thing->seen.reshaped = true;
                if (has_own_shadow(draw))
                    wake(*draw.thing);
            }
        }
    }
    // Stored only after the loop, which compares the last frame's time with this one's.
    time_s_ = time_s;
    still_.update(solid_);
    if (std::exchange(gathered_, still_.gathered()) != still_.gathered())
        note_all_still();  // gathered points are rounded
    // A group whose programs were missing stays unready and is tried again in each frame.
    for (StillBatch::Group& group : still_.groups()) {
        if (!group.ready)
            prepare(group);
    }
    visible_.collect();
}

// Draws keep pointers to programs. Dropping the batches and listing anew makes both ask the store
// again.
void SceneList::forget_programs() {
    still_.clear();
    stale_ = true;
}

void SceneList::let_go_of_hidden_pictures() {
    // One picture may be worn by a shown and by a hidden thing, so both sets are complete before
    // anything is let go; a single shown wearer keeps it.
    std::set<TextureRef> worn, hidden;
    for (const std::vector<Draw>* draws : {&solid_, &blended_, &falling_}) {
        for (const Draw& draw : *draws) {
            const std::vector<TextureRef>& pictures = draw.material->textures;
            (draw.thing->shown ? worn : hidden).insert(pictures.begin(), pictures.end());
        }
    }
    for (const TextureRef& picture : hidden)
        if (!worn.contains(picture))
            textures_.let_go(picture);
}

// A visual that left may have come back at the same address as another one.
void SceneList::sweep(const SpaceWorld& world) {
    // Sorted by address for the binary search below, which makes the sweep n log n instead of
    // comparing each thing with each visual.
    std::vector<const Visual*> there(world.visuals().begin(), world.visuals().end());
    std::ranges::sort(there);
    const auto gone = [&](const std::unique_ptr<Thing>& thing) {
        if (std::ranges::binary_search(there, thing->visual)) {
            // The address matches, but the object may be another one of another kind, so its mesh
            // and batch pointers are found anew.
            thing->stand_for(*thing->visual);
            return false;
        }
        still_.drop(*thing);
        visible_.left_with_shadow(*thing);
        by_visual_.erase(thing->visual);
        // Only a thing at rest has its shadow among the still ones, so only then does its leaving
        // have to be noted.
        if (!thing->moving)
            note_still(*thing);
        return true;
    };
    stale_ |= std::erase_if(things_, gone) > 0;
}

void SceneList::place(Thing& thing) {
    // A changed place makes every patch box wrong; with none left, `place_patches` makes them all.
    const Transform& place = thing.visual->global_transform();
    if (thing.place != place)
        thing.patches.clear();
    thing.place = place;
    thing.bounds = thing.visual->global_bounds();
    thing.limbs.clear();
    if (const MeshNode* node = thing.mesh; node && node->bones() && node->mesh()) {
        const std::vector<Transform>& joints = visible_.joints(*node->bones());
        for (const GpuMesh::Limb& limb : meshes_.get(node->mesh()).limbs)
            thing.limbs.push_back(GpuMesh::box_of(GpuMesh::posed(limb, joints, thing.place)));
    }
    // A figure's limbs follow its pose, so once there are any, their boxes replace the bounds the
    // visual told.
    if (!thing.limbs.empty()) {
        thing.bounds = {};
        for (const Box& limb : thing.limbs)
            thing.bounds.add(limb);
    }
    thing.mirrored = thing.place.basis.determinant() < 0.0f;
    place_patches(thing);
    const bool far = reaches_outdoors(thing.bounds);
    // `far` is part of the sort order and of the program's variant, hence the new listing. After
    // the exchange `!far` is the range the thing has just left.
    if (std::exchange(thing.far, far) != far) {
        stale_ = true;
        visible_.left(thing, !far);
    }
}

// What stands where it stood keeps them, but for those that hang on a joint that has moved. Without
// any they are all made.
void SceneList::place_patches(Thing& thing) {
    const MeshNode* node = thing.mesh;
    const GpuMesh* mesh = thing.bent             ? thing.bent.get()
                          : node && node->mesh() ? meshes_.known(*node->mesh())
                                                 : nullptr;
    const auto patches = mesh ? mesh->patches_of(thing.form) : std::span<const GpuMesh::Patch>();
    // A single patch would say no more than the bounds of the whole thing, so none are kept.
    if (patches.size() < 2) {
        thing.patches.clear();
        thing.seen_patches.clear();
        thing.rows.clear();
        return;
    }
    // Whoever moves points has told bounds that hold them.
    const Box still = thing.place * node->mesh()->bounds();
    // How far the told bounds stick out past the mesh at rest, per axis. A mesh from -1 to 1 with
    // bounds from -1.2 to 1.1 gives 0.2 and 0.1, so 0.2 on that axis. The widest axis grows every
    // patch, unless the visual tells how far it strays; with a skeleton the joints account for it
    // instead.
    const Vec3 aside = max(max(still.min - thing.bounds.min, thing.bounds.max - still.max), Vec3{});
    const float strays_m = thing.visual->strays_m() * thing.place.basis.scale().y;
    const float reach_m = node->bones()     ? 0.0f
                          : strays_m > 0.0f ? strays_m
                                            : std::max({aside.x, aside.y, aside.z});
    const auto* joints =
        node->bones() && mesh->skinned ? &visible_.joints(*node->bones()) : nullptr;
    const VisibleChanges::View& view = visible_.view;
    std::vector<FourColumns> pose;
    // Seeing patches from the eye takes work per point, so it is done only for figures seen
    // closely and with a view that has a width. Otherwise `pose` stays empty and boxes alone are
    // made.
    if (joints && thing.seen.closely && view.width > 0) {
        pose.resize(256);
        for (std::size_t i = 0; i < std::min(joints->size(), pose.size()); ++i)
            pose[i] = FourColumns(Mat4(thing.place * (*joints)[i]));
    }
    const std::size_t count = patches.size(), seen = pose.empty() ? 0 : count;
    const Thing::PatchesOf is{node->mesh()->id(), mesh->revision, thing.form,
                              joints ? thing.reach : reach_m};
    // The exchange comes first so that the key is stored whatever the sizes say. The sizes matter
    // too: they differ after the patches were cleared, or when a figure starts or stops being seen
    // closely.
    const bool known = std::exchange(thing.patches_of, is) == is && thing.patches.size() == count &&
                       thing.seen_patches.size() == seen;
    if (known && !joints)
        return;
    const JointSet* moved = known ? &visible_.moved(*node->bones()) : nullptr;
    thing.patches.resize(count);
    thing.seen_patches.resize(seen);
    thing.sides.resize(seen);
    thing.first_point = patches.front().point;
    // All patches share one array, counted from the first patch's point. With a first point of
    // 100, a patch at 164 with 64 points owns entries 64 to 127. This needs the patches in the
    // order of their points, without overlap.
    thing.seen_points.resize(seen ? patches.back().point + patches.back().points - thing.first_point
                                  : 0);
    const GpuMesh::Look look{view.matrix, view.from, thing.mirrored, thing.place.basis.scale().y};
    for (std::size_t i = 0; i < count; ++i) {
        const GpuMesh::Patch& patch = patches[i];
        // Skipped patches keep last time's results. That is allowed only because `moved` is null
        // unless the key and all sizes matched.
        if (moved && (patch.moved_by & *moved).none())
            continue;
        if (pose.empty()) {
            thing.patches[i] = mesh->box_of(patch, joints, thing.place).grown(reach_m);
            continue;
        }
        const GpuMesh::Place place = mesh->place_of(
            patch, pose, look, thing.reach_m(),
            std::span(thing.seen_points).subspan(patch.point - thing.first_point, patch.points));
        thing.patches[i] = place.in_world;
        thing.seen_patches[i] = place.on_screen;
        thing.sides[i] = place.sides;
    }
    thing.rows.clear();
    // Rows are boxes around ROW patches each, so that a whole run can be ruled out by one test.
    // Figures have none, as their patches change with the pose.
    for (std::size_t i = 0; i < count && !joints; ++i) {
        if (i % Thing::ROW == 0)
            thing.rows.emplace_back();
        thing.rows.back().add(thing.patches[i]);
    }
}

void Thing::stand_for(Visual& what) {
    visual = &what;
    mesh = as<const MeshNode>(visual);
    batch = as<const BatchNode>(visual);
}

bool can_be_seen(const Visual& visual, const BatchNode* batch) {
    return visual.visible_in_tree() && visual.transparency() < 1.0f &&
           (!batch || batch->count() > 0);
}

// A figure that is seen small gets fewer triangles. It only changes where it moves or the eye does.
void SceneList::choose_form(Thing& thing, const Sight& sight) {
    // A pixel size of zero means there is no view to measure by; it would also divide by zero
    // below.
    if (!thing.bones || !thing.mesh || !thing.mesh->mesh() || sight.pixel == 0.0f)
        return;
    const float away = distance(sight.eye, thing.bounds.center());
    // The height scale divided by what one pixel spans at that distance: scale 1, a pixel of 0.001
    // and 5 m give 200 pixels. The lower limit of 0.01 m keeps the division finite when the eye is
    // inside the figure.
    const float pixels = thing.place.basis.scale().y / (sight.pixel * std::max(away, 0.01f));
    const std::size_t form = meshes_.get(thing.mesh->mesh()).form_for(pixels, thing.form);
    if (std::exchange(thing.form, form) != form)
        thing.seen.changed = stale_ = true;
}

void SceneList::update_thing(Thing& thing) {
    const Visual& visual = *thing.visual;
    const bool shown = can_be_seen(visual, thing.batch);
    if (shown != thing.shown) {
        thing.shown = shown;
        thing.seen.changed = thing.seen.reshaped = true;
        still_.drop(thing);
        if (!thing.moving)
            note_still(thing);
    }
    if (visual.instance().revision() != thing.instance_revision) {
        thing.instance_revision = visual.instance().revision();
        thing.seen.changed = true;
        // The instance's values only matter to a shadow that the material's own program shapes;
        // others may stay at rest.
        if (thing.shaped_by)
            wake(thing);
    }
    if (const MeshNode* node = thing.mesh) {
        if (node->bones() && node->mesh() && visible_.pose(thing, *node))
            place(thing);
        if (node->mesh() && node->mesh()->revision() != thing.mesh_revision) {
            thing.mesh_revision = node->mesh()->revision();
            thing.patches.clear();
            thing.seen.changed = thing.seen.reshaped = true;
            place(thing);
            wake(thing);
            // The short way needs the look as it was listed, because it changes draws in place and
            // leaves their materials, programs and number alone.
            if (node->mesh()->rebuilt_often && thing.look_revision == visual.look_revision())
                take_triangles(thing);
            else
                stale_ = true;
        }
        if (node->shapes_revision() != thing.shapes_revision) {
            thing.shapes_revision = node->shapes_revision();
            thing.seen.changed = thing.seen.reshaped = true;
            wake(thing);
            if (thing.bent) {
                // Bending again writes into points the thing already owns, so its draws stay
                // valid. Without such points the listing has to make them and point the draws
                // there.
                meshes_.bend(thing.bent, *node);
                thing.patches.clear();
                place_patches(thing);
            } else {
                stale_ = true;  // it needs points of its own now
            }
        }
        // With a skeleton the count doesn't rise, so a moving figure never comes to rest by
        // waiting.
        thing.still_frames += node->bones() == nullptr;
    } else if (const BatchNode* batch = thing.batch) {
        // Copies of a hidden batch aren't uploaded. Its revision stays different, so that the
        // upload follows when it is shown.
        if (batch->copies_revision() != thing.copies_revision && shown) {
            upload_copies(thing, *batch);
            place(thing);
            thing.seen.changed = thing.seen.reshaped = true;
            wake(thing);
        }
        if (thing.copies_count != batch->count()) {
            thing.seen.changed = thing.seen.reshaped = true;
            wake(thing);
        }
        thing.copies_count = batch->count();
        ++thing.still_frames;
    }
    // `wake` sets the count to zero, so a thing has to get through more than `rests_after` updates
    // without a change before its shadow joins the still ones.
    if (thing.moving && !thing.sways && thing.still_frames > thing.rests_after) {
        thing.moving = false;
        note_still(thing);
    }
}

// Of what is rebuilt often: a crow on its way lays its soft shadow anew in each frame, and to list
// all draws for that took a third of the work for the picture.
void SceneList::take_triangles(const Thing& thing) {
    const Mesh& mesh = *thing.mesh->mesh();
    const GpuMesh& gpu = meshes_.get(thing.mesh->mesh());
    for (std::vector<Draw>* draws : {&solid_, &blended_, &falling_}) {
        for (Draw& draw : *draws) {
            if (draw.thing != &thing)
                continue;
            // Draws are matched by the surface number they were listed with, so a rebuild has to
            // keep those surfaces. `source` is set again because the rebuilt surfaces may lie
            // elsewhere in memory.
            const GpuMesh::Part& part = gpu.forms.front().parts[draw.surface];
            draw.first = draw.thrown_first = part.first;
            draw.count = draw.thrown_count = part.count;
            draw.index_type = gpu.index_type;
            draw.source = &mesh.surfaces[draw.surface];
        }
    }
}

GpuMaterial& SceneList::gpu(const MaterialRef& wanted) {
    // Everything without a material shares this one, and with it one entry and one number in the
    // sort order.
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

// Answers whether the draws must be listed anew, for another program, state or next pass.
// `touched` is the weaker sign: the lists hold, but numbers or pictures have changed.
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
    // Same parameters as last time: nothing to pack, but a batch made with the old look still has
    // to go.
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
    // A program that names no parameters here counts as moving. One that names some moves only
    // while at least one of them isn't zero; at rest its `stays_m` is zero.
    const bool moves = m.source->moved_by.empty() ||
                       std::ranges::any_of(m.source->moved_by, [&](const std::string& name) {
                           return parameters.number(name, 0.0f) != 0.0f;
                       });
    m.stays_m = moves ? m.source->stays_m : 0.0f;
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
    // Without its picture the program is used in a simpler variant, so gaining or losing the
    // picture asks for another program and a new listing.
    const bool bare = m.source->does_without && !parameters.texture("picture");
    other_look |= std::exchange(m.bare, bare) != bare;
    // `known` was copied before the packing overwrote the values. If nothing this program reads
    // has changed, the material stays untouched and its batches live on.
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
    // Users are counted from zero while listing, and `keep_materials` has its say before those
    // with none are erased. Erasing sooner would leave draws with pointers to materials that are
    // gone.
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
        // Gives 0 up to a diagonal of 3 m, 1 up to 3000 m and 2 beyond. A wall with a 5 m diagonal
        // gets 1 and follows the small things of its range. Near draws come before far ones, and
        // within a group equal programs and materials lie side by side, which saves switching.
        const int wide = (size > WIDE_M) + (size > SKY_M);
        // By number, not by address: equal runs draw in equal order.
        return std::tuple(d.thing->far, wide, d.program->number, d.material->number, d.array,
                          d.first);
    });
}

void SceneList::list_thing(Thing& thing) {
    const Visual& visual = *thing.visual;
    thing.look_revision = visual.look_revision();
    // These sum up all draws of the thing: `add` only ever sets the first four and only ever
    // clears `steady`, so they have to start anew here.
    thing.sways = thing.throws = thing.lit = thing.falls = false;
    thing.steady = true;
    thing.shaped_by = nullptr;
    const GpuMesh* figure = nullptr;
    std::span<const GpuMesh::Patch> mesh_patches;
    std::size_t first_patch = 0;
    GLenum index_type = GL_UNSIGNED_INT;
    const auto add_all = [&](std::size_t surface, const MaterialRef& own, GLuint array,
                             const GpuMesh::Part& part, const GpuMesh::Part& thrown, unsigned use,
                             const Surface* source) {
        Draw draw;
        draw.thing = &thing;
        draw.array = array;
        draw.index_type = index_type;
        draw.first = part.first;
        draw.count = part.count;
        draw.thrown_first = thrown.first;
        draw.thrown_count = thrown.count;
        draw.surface = surface;
        draw.source = source;
        draw.figure = figure;
        // Patches of a mesh count across all forms, those of the thing only within its current
        // form. If the form begins at 40 and the part covers 44 to 52, the draw gets 8 patches and
        // a `first_patch` of 4.
        if (!thing.patches.empty() && part.end - part.begin > 1) {
            draw.patches = std::span(mesh_patches).subspan(part.begin, part.end - part.begin);
            draw.first_patch = part.begin - first_patch;
        }
        add(draw, own, use);
        for (MaterialRef pass = own ? own->next_pass : nullptr; pass; pass = pass->next_pass)
            add(draw, pass, use);
        if (visual.overlay())
            add(draw, visual.overlay(), use);
    };
    if (const MeshNode* node = thing.mesh; node && node->mesh()) {
        const GpuMesh* mesh = &meshes_.get(node->mesh());
        if (thing.bent)
            thing.patches.clear();
        if (std::ranges::any_of(node->shapes(), [](float weight) { return weight != 0.0f; })) {
            meshes_.bend(thing.bent, *node);
            mesh = thing.bent.get();
            thing.patches.clear();
        } else {
            thing.bent.reset();
        }
        thing.bones = node->bones().get();
        if (node->bones())
            visible_.add_figure(node->bones());
        // Another mesh, such as the bent one, may have fewer forms than the one chosen before.
        thing.form = std::min(thing.form, mesh->forms.size() - 1);
        place_patches(thing);
        // `place_patches` just above still needs the reach of the last listing, so it is set to
        // zero only now.
        thing.reach = 0.0f;  // until its draws have told it
        mesh_patches = mesh->patches;
        figure = mesh->skinned && thing.bones ? mesh : nullptr;
        index_type = mesh->index_type;
        const std::vector<GpuMesh::Part>& parts = mesh->forms[thing.form].parts;
        first_patch = mesh->forms[thing.form].begin;
        // Shadows always take the last form's triangles, so a figure's shadow doesn't change when
        // the eye moves and another form is drawn.
        for (std::size_t i = 0; i < parts.size(); ++i)
            add_all(i, node->active_material(i), mesh->array, parts[i], mesh->forms.back().parts[i],
                    figure ? USE_SKINNED : 0u,
                    thing.bones || node->mesh()->only_drawn ? nullptr : &node->mesh()->surfaces[i]);
    } else if (const BatchNode* batch = thing.batch; batch && batch->mesh()) {
        const GpuMesh& mesh = meshes_.get(batch->mesh());
        index_type = mesh.index_type;
        // Must come before the draws, which take over the name of the vertex array that the upload
        // may make anew.
        if (batch->copies_revision() != thing.copies_revision ||
            batch->mesh()->id() != thing.copies_mesh)
            upload_copies(thing, *batch);
        thing.reach = 0.0f;
        const std::vector<GpuMesh::Part>& parts = mesh.forms.front().parts;
        for (std::size_t i = 0; i < parts.size(); ++i)
            add_all(i, visual.material() ? visual.material() : batch->mesh()->surfaces[i].material,
                    thing.copies_array, parts[i], parts[i], USE_INSTANCED, nullptr);
    }
}

// The draw comes by value: one prepared draw serves for each pass and the overlay, and what is set
// here for one of them must not carry over to the next.
void SceneList::add(Draw draw, const MaterialRef& wanted, unsigned use) {
    const Thing& thing = *draw.thing;
    GpuMaterial& material = gpu(wanted);
    ++material.users;
    draw.material = &material;
    draw.state = material.state;
    // A solid thing that fades has to blend. It is done before the program and the shadow are
    // chosen, so both follow the changed state: a half faded thing throws no shadow.
    if (thing.visual->transparency() > 0.0f && draw.state.blend == Blend::SOLID) {
        draw.state.blend = Blend::ALPHA;
        draw.state.depth_always = true;
    }
    const unsigned range = thing.far ? USE_FAR : 0u;
    const unsigned bare = material.bare ? USE_BARE : 0u;
    draw.program = &programs_.get(material.source->path, use | range | bare | use_of(draw.state));
    draw.side = side_of(draw);
    // Only a front that is solid all over can hide what is behind it. The program's text is
    // searched, so the word in a comment is enough to rule it out.
    draw.covers = draw.side == &PatchSides::front && draw.state.blend == Blend::SOLID &&
                  material.source->code.find("discard") == std::string::npos;
    const bool first_pass = wanted == nullptr || wanted != thing.visual->overlay();
    if (thing.visual->casts_shadow() && !blends(draw.state) && !thing.far && first_pass &&
        !draw.state.unshaded && draw.state.faces != Faces::BACK) {
        // Many materials share the plain shadow program, which keeps switches few. Later passes
        // may throw a shadow too; only the overlay is left out.
        const unsigned cut = draw.state.blend == Blend::CUT_OUT ? USE_CUT_OUT : 0u;
        const bool own = has_own_shadow(draw);
        draw.thing->sways |= material.source->has_vertex && material.source->shadow_pace.hz > 0.0f;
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
    // Falling comes first, even if it blends. Programs that read the scene or its depth go with
    // the blended ones even when they are solid themselves.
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
    // Draws of a group are marked as baked: their points already stand in the world. Until all
    // programs are there the group isn't ready, and `update` calls again.
    group.ready = !programs_.missed();
}

// Writes 20 numbers: the place in the first 12, then paint, gloss, back light, opacity and layers.
// A transparency of 0.25 is passed on as an opacity of 0.75. Layers travel as a float, which is
// exact for whole numbers up to 16,777,216.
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
    const GpuMesh& mesh = meshes_.lend(batch.mesh());
    // Each copy takes 16 numbers, 12 for its place and 4 of its own. 100 copies make 1600 floats,
    // or 6400 bytes.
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
    // New data goes into the same buffer, so the vertex array that refers to it stays valid. It is
    // only made anew for another mesh.
    if (thing.copies_mesh == batch.mesh()->id())
        return;
    thing.copies_mesh = batch.mesh()->id();
    thing.copies_array = GlVertexArray::make();
    glBindVertexArray(thing.copies_array);
    // OpenGL notes the buffer bound at the moment an attribute is described. The copies' buffer is
    // still bound from above, so they are described first, and the mesh's vertices after their own
    // buffer is bound.
    describe_copies();
    glBindBuffer(GL_ARRAY_BUFFER, mesh.vertices);
    describe_vertices();
    // The index buffer belongs to the vertex array that is bound, so it is bound before the array
    // is released. Releasing it keeps later bindings from changing it.
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, mesh.indices);
    glBindVertexArray(0);
}
