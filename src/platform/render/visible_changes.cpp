/*
 * Finds which parts of the picture and of the shadow maps must be drawn anew, by comparing what
 * was last drawn with what is there now. `begin` empties the lists, `find_who_goes` decides which
 * things may move on in this picture, and `hold_poses` picks the joints that follow, using that
 * decision. `pose` turns moved joints into moved limbs, and `collect` turns all marks into boxes
 * in `places_` and `shadows_`, then wipes the marks. Each figure holds two poses, one for the
 * picture and one for its shadow, which may lag behind the real joints by different amounts.
 */
#include "platform/render/visible_changes.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/render/redraw_area.h"

namespace {

// In boxes as close as they are known.
void add_covered(const Thing& thing, std::vector<Box>& to) {
    // Limbs come first, as they are already in the world; parts are in the visual's own space and
    // have to be placed. With neither, the whole bounds must do.
    const std::vector<Box>& parts = thing.visual->parts();
    if (!thing.limbs.empty())
        to.insert(to.end(), thing.limbs.begin(), thing.limbs.end());
    else if (parts.empty())
        to.push_back(thing.bounds);
    else
        std::ranges::transform(parts, std::back_inserter(to),
                               [&](const Box& part) { return thing.place * part; });
}

// The thing in the room that it is a part of, or stands on.
const Node* carrier_of(const Visual& visual) {
    const Node* at = &visual;
    const auto above = [](const Node* node) { return node ? node->parent() : nullptr; };
    // Climbs until just two nodes are left above. From five levels below the root it goes up
    // three, to the second level; what lies no deeper than that is its own carrier.
    while (above(above(above(at))))
        at = at->parent();
    return at;
}

}  // namespace

void VisibleChanges::begin(const Sight& sight) {
    sight_ = sight;
    places_.clear();
    shadows_.clear();
    for (auto& [palette, figure] : figures_) {
        figure.shown.rest();
        figure.thrown.rest();
    }
}

bool VisibleChanges::shows(const Visual& visual) const {
    return goes(visual) && !barely_moved(visual, sight_.step);
}

void VisibleChanges::left(Thing& thing, bool far) {
    // Boxes on the screen are noted as they are; boxes in the world grow by what may be laid over
    // a thing. Emptying the list afterwards keeps a second call from noting them again.
    for (const Box& box : thing.seen.drawn)
        places_.push_back(thing.seen.on_screen ? Place{.box = box, .on_screen = true}
                                               : Place{.box = box.grown(OVERLAY_M), .far = far});
    thing.seen.drawn.clear();
}

void VisibleChanges::left_with_shadow(Thing& thing) {
    left(thing, thing.far);
    for (const Caster& caster : thing.seen.thrown.casters)
        shadows_.push_back({caster});
}

void VisibleChanges::add_figure(const std::shared_ptr<const BonePalette>& palette) {
    figures_[palette.get()].palette = palette;
}

// While no pose is held, the palette's own joints are the ones shown.
const std::vector<Transform>& VisibleChanges::joints(const BonePalette& palette) {
    const std::vector<Transform>& held = figures_[&palette].shown.joints();
    return held.empty() ? palette.joints : held;
}

const JointSet& VisibleChanges::moved(const BonePalette& palette) {
    return figures_[&palette].shown.moved();
}

bool VisibleChanges::pose(Thing& thing, const MeshNode& node) {
    const Figure& figure = figures_[node.bones().get()];
    const std::vector<GpuMesh::Limb>& limbs = meshes_.get(node.mesh()).limbs;
    // A limb counts as moved when one of the joints that move it has. Picture and shadow are
    // marked apart, but only the picture's marks decide the answer.
    for (std::size_t i = 0; i < limbs.size(); ++i) {
        thing.seen.moved_limbs[i] = (limbs[i].moved_by & figure.shown.moved()).any();
        thing.seen.thrown.moved_limbs[i] = (limbs[i].moved_by & figure.thrown.moved()).any();
    }
    return thing.seen.moved_limbs.any();
}

// Whether it fills so much of the picture that a closer look is worth the work.
bool VisibleChanges::near(const Thing& thing) const {
    constexpr float WORTH = 0.04f;  // of the picture's height and width, where each is 2
    // Patches pay only if there are several and the mesh's own form still tells where they are, so
    // bent or unsteady things are left out.
    if (!rules_.outline || view.width == 0 || thing.patches.size() < 2 || thing.bent || thing.far ||
        thing.visual->outdoors() || !thing.steady)
        return false;
    const Box seen = seen_in(view.matrix, thing.bounds);
    // Cut to the visible square from -1 to 1, so what sticks out does not count. A piece of 0.2 by
    // 0.2 just reaches the limit, a hundredth of the whole picture.
    const Vec3 size = min(seen.max, Vec3::all(1.0f)) - max(seen.min, Vec3::all(-1.0f));
    return !seen.empty() && size.x > 0.0f && size.y > 0.0f && size.x * size.y >= WORTH;
}

void VisibleChanges::collect() {
    // Ahead of the loop, so that each thing has its bone buffers and figures whose palette is gone
    // are dropped.
    find_figures();
    fell_ = false;
    for (const auto& thing : things_) {
        collect(*thing);
        collect_shadows(*thing);
        Seen& seen = thing->seen;
        // Only now, since both calls above read these marks. `thrown.late` is not wiped here: a
        // shadow that waits must remember that it does.
        seen.changed = seen.reshaped = false;
        seen.moved_limbs.reset();
        seen.thrown.moved_limbs.reset();
    }
}

void VisibleChanges::collect(Thing& thing) {
    Seen& seen = thing.seen;
    seen.moved_patches.clear();
    if (view.width == 0) {  // the eye has moved
        // Boxes on the screen mean nothing to another eye, so the list goes back to boxes in the
        // world.
        if (seen.on_screen) {
            seen.drawn.clear();
            if (thing.shown)
                add_covered(thing, seen.drawn);
            seen.on_screen = seen.closely = false;
        }
        thing.seen_patches.clear();
    }
    // The exchange stands first so that it runs even when `changed` is set; otherwise the swaying
    // mark would last into the next picture.
    seen.redrawn = std::exchange(seen.sways_on, false) || seen.changed;
    if (!seen.redrawn && seen.moved_limbs.none())
        return;
    // What falls is told by one flag instead of places. The flag is also raised when it has just
    // been hidden, since its last traces must go.
    if (thing.falls) {
        fell_ |= thing.shown || !seen.drawn.empty();
        seen.drawn.assign(thing.shown ? 1 : 0, thing.bounds);
        return;
    }
    const bool outdoors = thing.far || thing.visual->outdoors(), closely = near(thing);
    // Outlines and pictures laid over things stand off so far.
    const bool on_screen = closely && !thing.seen_patches.empty();
    // Reads `seen.on_screen` at each call, so old boxes must be added before that flag changes and
    // new ones after.
    const auto add = [&](const Box& box) {
        if (seen.on_screen)
            places_.push_back({.box = box, .on_screen = true, .what = thing.visual});
        else
            places_.push_back({box.grown(std::max(OVERLAY_M, thing.reach_m())), false, thing.far,
                               outdoors, thing.visual});
    };
    // Patches, limbs and boxes on the screen do not match one by one, so a change between them
    // notes everything old and everything new.
    const bool other_way = seen.closely != closely || seen.on_screen != on_screen;
    if (!seen.changed && !other_way && seen.moved_limbs.none()) {  // it only sways on
        std::ranges::for_each(seen.drawn, add);
        return;
    }
    const bool all = other_way || seen.redrawn;
    covered_.clear();
    if (thing.shown && !closely)
        add_covered(thing, covered_);
    // For a hidden thing `covered_` is empty, so its old boxes are noted and none take their
    // place.
    const std::vector<Box>& now = !thing.shown ? covered_
                                  : on_screen  ? thing.seen_patches
                                  : closely    ? thing.patches
                                               : covered_;
    // With equal sizes, box i then and box i now belong to the same limb or patch, which the loop
    // further down relies on.
    if (all || now.size() != seen.drawn.size()) {
        std::ranges::for_each(seen.drawn, add);
        seen.closely = closely;
        seen.on_screen = on_screen;
        std::ranges::for_each(now, add);
        seen.drawn = now;
        return;
    }
    const auto patches = closely ? meshes_.get(thing.mesh->mesh()).patches_of(thing.form)
                                 : std::span<const GpuMesh::Patch>();
    const JointSet& joints = figures_[thing.bones].shown.moved();
    constexpr float BARELY = 1.25f;  // what has moved so little is noted once
    const auto area = [](const Box& box) { return box.size().x * box.size().y; };
    seen.moved_patches.resize(patches.size());
    for (std::size_t i = 0; i < now.size(); ++i) {
        const bool moved = closely ? (patches[i].moved_by & joints).any() : seen.moved_limbs[i];
        if (closely)
            seen.moved_patches[i] = moved;
        if (moved) {
            const Box then = std::exchange(seen.drawn[i], now[i]), both = Box(then).add(now[i]);
            // On the screen, 10 by 10 shifted by 2 spans 120, within 125, and is noted once;
            // shifted by 3 it spans 130 and is noted as two. In the world x and y alone would say
            // little.
            if (seen.on_screen && area(both) <= BARELY * area(now[i])) {
                add(both);
            } else {
                add(then);
                add(now[i]);
            }
        }
    }
}

void VisibleChanges::collect_shadows(Thing& thing) {
    std::vector<Caster>& casters = thing.seen.thrown.casters;
    // Gathers over pictures: a change too small for the shadow now is looked at again each time
    // until the shadow follows.
    thing.seen.thrown.late |= thing.seen.changed || thing.seen.reshaped;
    const bool whole = thing.seen.thrown.late && shadow_follows(thing);
    if (!whole && (casters.empty() || thing.seen.thrown.moved_limbs.none()))
        return;
    const auto add = [&](const Caster& caster) { shadows_.push_back({caster, thing.visual}); };
    if (whole) {
        thing.seen.thrown.late = false;
        // `casters` refers to the list that `throw_shadow` refills, so this notes where the shadow
        // was, and the same line after it where the shadow is now.
        std::ranges::for_each(casters, add);
        throw_shadow(thing);
        std::ranges::for_each(casters, add);
    } else {
        for (std::size_t i = 0; i < casters.size(); ++i) {
            if (thing.seen.thrown.moved_limbs[i]) {
                add(casters[i]);
                // The caster is replaced as it is noted, so the next comparison starts from here.
                add(casters[i] = limb_of(thing, i));
            }
        }
    }
}

// Notes what throws it from now on.
void VisibleChanges::throw_shadow(Thing& thing) {
    Seen::Thrown& now = thing.seen.thrown;
    // Place and values are kept even if no shadow is thrown; `shadow_follows` measures from them.
    now.place = thing.place;
    now.values = thing.visual->instance();
    now.casters.clear();
    if (!thing.throws || !thing.shown)
        return;
    if (thing.limbs.empty()) {
        Caster& caster = now.casters.emplace_back();
        caster.box = thing.bounds;
        // The corners of its own box, turned with it, lie closer than the upright box in the
        // world. Without such a box `count` stays 0 and `seen_from` falls back to `box`.
        const Box own = thing.visual->local_bounds();
        for (int i = 0; i < 8 && !own.empty(); ++i)
            caster.corners[caster.count++] = thing.place * own.corner(i);
    }
    for (std::size_t i = 0; i < thing.limbs.size(); ++i)
        now.casters.push_back(limb_of(thing, i));
}

Caster VisibleChanges::limb_of(const Thing& thing, std::size_t limb) {
    // Uses the joints held for the shadow, not the latest ones, so the box fits the pose that is
    // thrown.
    const GpuMesh::Corners corners =
        GpuMesh::posed(meshes_.get(thing.mesh->mesh()).limbs[limb],
                       figures_[thing.mesh->bones().get()].thrown.joints(), thing.place);
    return {GpuMesh::box_of(corners), corners, corners.size()};
}

Box Caster::seen_from(const Mat4& lamp) const {
    constexpr float ROUND = 0.05f;  // of its size a limb may bulge out between its corners
    Box seen;
    for (std::size_t i = 0; i < count; ++i) {
        const Vec3 at = corners[i];
        const Vec4 p = lamp * Vec4{at.x, at.y, at.z, 1.0f};
        // A corner beside or behind the lamp cannot be divided by its w without flipping over, so
        // the whole box is asked instead.
        if (p.w < 0.01f)
            return seen_in(lamp, box);
        seen.add(Vec3{p.x, p.y, p.z} / p.w);
    }
    if (count == 0)
        return seen_in(lamp, box);
    // A limb seen as 3 by 4 with no depth has a diagonal of 5 and grows by 0.25.
    return count == GpuMesh::SIDES ? seen.grown(seen.size().length() * ROUND) : seen;
}

// Whether it has changed by enough to be seen since its shadow was drawn.
bool VisibleChanges::shadow_follows(const Thing& thing) const {
    const Seen::Thrown& then = thing.seen.thrown;
    const bool throws = thing.throws && thing.shown;
    // True only when a shadow appears or vanishes: it throws now but had no casters, or had some
    // and throws no more. With neither there is nothing to do.
    if (!throws || then.casters.empty())
        return throws == then.casters.empty();
    if (thing.seen.reshaped)
        return true;
    // The bending of a figure goes limb by limb; all of it is thrown anew only if it also stands
    // elsewhere.
    if (thing.bones)
        return thing.place != then.place && thing.seen.thrown.moved_limbs.any();
    // The way from where the shadow was drawn to here. Measured at the corners, so a turn on the
    // spot counts as well as a step.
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
               // These are addresses in two separate sets, so only two nulls are equal; a value
               // set in both that is no float counts as changed.
               return old != now;  // one was never set, or they cannot be measured
           });
}

bool VisibleChanges::barely_moved(const Visual& visual, float pixels) const {
    const auto known = by_visual_.find(&visual);
    // What was never drawn, or cannot be measured in pixels, is not held back.
    if (known == by_visual_.end() || sight_.pixel == 0.0f)
        return false;
    const Thing& thing = *known->second;
    if (!thing.shown || thing.bones || thing.bounds.empty() ||
        thing.look_revision != visual.look_revision() ||
        thing.touch_revision != visual.touch_revision() || !visual.visible_in_tree())
        return false;
    // From the place as last drawn to the present one. One corner that goes far enough is enough
    // to say that it moved.
    const Transform way = visual.global_transform() * thing.place.inverse();
    for (int i = 0; i < 8; ++i) {
        const Vec3 at = thing.bounds.corner(i);
        if (sight_.way(at, way * at) >= pixels)
            return false;
    }
    return true;
}

// Goes by things, not figures: a palette shared by two things comes up twice, each time with that
// thing's place and mesh. `revision` changes only in `follow`, so several rounds before that meet
// the same figures.
template <typename Use>
void VisibleChanges::each_moved_figure(const Use& use) {
    for (const auto& thing : things_) {
        const MeshNode* node = thing->bones ? thing->mesh : nullptr;
        if (!node || !node->mesh() || !node->bones() || !can_be_seen(*node))
            continue;
        Figure& figure = figures_[node->bones().get()];
        if (figure.revision != node->bones()->revision || figure.placed)
            use(figure, *thing, meshes_.get(node->mesh()), node->bones()->joints);
    }
}

// What moves slowly waits. Parts that hang together must not part, and so whatever stands on the
// same thing in the room goes or waits as one; only a tail, a crest or a beak goes ahead alone.
void VisibleChanges::find_who_goes(const std::vector<Ref<Visual>>& waiting, const InView& in_view) {
    constexpr std::size_t FEW = 3;
    going_.clear();
    // If the limit for waiting is no higher than the one for being seen, nothing could wait, and
    // the list is not needed.
    all_go_ = sight_.due || sight_.soon <= sight_.step;
    if (all_go_)
        return;
    const auto out_of_view = [&](const Visual& visual) {
        const auto known = by_visual_.find(&visual);
        if (known == by_visual_.end())
            return false;
        const Thing& thing = *known->second;
        // Both the old and the new place must be out of view: something that comes in or leaves
        // still changes the picture.
        return (!thing.shown || !in_view(thing, thing.bounds)) &&
               (!can_be_seen(visual) || !in_view(thing, visual.global_bounds()));
    };
    for (const Ref<Visual>& visual : waiting) {
        // Asking `goes` first keeps a carrier already listed from being added again by its other
        // parts.
        if (visual && visual->inside_tree() && !goes(*visual) &&
            !barely_moved(*visual, sight_.soon) && !out_of_view(*visual))
            going_.push_back(carrier_of(*visual));
    }
    each_moved_figure([&](Figure& figure, const Thing& thing, const GpuMesh& mesh,
                          const std::vector<Transform>& now) {
        if (goes(*thing.visual))
            return;
        if (thing.shown && !figure.placed)
            figure.shown.compare(mesh, thing.place, thing.place, now, [&](Vec3 then, Vec3 is) {
                return sight_.way(then, is) >= sight_.soon;
            });
        // Four or more joints past the limit take the whole carrier along. With up to three the
        // marks stay in `shown`, and `hold_poses` hands them to `follow` at its end though the
        // figure itself does not go.
        if (!thing.shown || figure.placed || figure.shown.moved().count() > FEW)
            going_.push_back(carrier_of(*thing.visual));
    });
}

bool VisibleChanges::goes(const Visual& visual) const {
    return all_go_ || std::ranges::find(going_, carrier_of(visual)) != going_.end();
}

void VisibleChanges::hold_poses() {
    constexpr float BETWEEN = 3.0f;
    // While only some go, shadows wait three times as long: a step of 2 cm becomes 6 cm.
    patience_ = all_go_ ? 1.0f : BETWEEN;
    const auto seen = [&](Vec3 then, Vec3 now) { return sight_.way(then, now) >= sight_.step; };
    each_moved_figure(
        [&](Figure& figure, const Thing& thing, const GpuMesh& mesh, const auto& now) {
            if (!goes(*thing.visual))
                return;
            figure.went = true;
            // Without a measure in pixels, or with nothing shown before, there is no earlier pose
            // worth holding on to.
            const bool fresh = sight_.pixel == 0.0f || !thing.shown;
            if (fresh || figure.placed)
                figure.shown.let_go();
            else
                figure.shown.compare(mesh, thing.place, thing.place, now, seen);
            if (fresh)
                figure.thrown.let_go();
            else
                figure.thrown.compare(mesh, thing.seen.thrown.place, thing.place, now,
                                      [&](Vec3 then, Vec3 is) {
                                          return distance(then, is) >= shadow_step_m * patience_;
                                      });
        });
    // When much of it moves, the rest comes along that would soon have to: one picture for a
    // breath.
    constexpr std::size_t MUCH = 4;
    constexpr float SOON = 0.5f, SHADOW_SOON = 0.3f;
    constexpr float LAYER_M = 0.0003f;  // less than lies between an eye and its pupil
    each_moved_figure([&](Figure& figure, const Thing& thing, const GpuMesh& mesh,
                          const auto& now) {
        if (!goes(*thing.visual))
            return;
        // Unless single joints may be drawn anew, one that moves takes the whole pose along.
        if (!rules_.joints && figure.shown.moved().any())
            figure.shown.let_go();
        // Limbs left behind would still throw their shadow from the old place, so a new place
        // takes them all.
        if (figure.thrown.moved().any() &&
            (!rules_.joints || thing.seen.thrown.place != thing.place))
            figure.thrown.let_go();
        // What has only come nearer seems to stand still, but lies on others: a pupil that stays
        // behind vanishes in its eye.
        if (figure.shown.moved().any())
            figure.shown.compare(mesh, thing.place, thing.place, now, [&](Vec3 then, Vec3 is) {
                return std::abs(distance(is, sight_.eye) - distance(then, sight_.eye)) >= LAYER_M;
            });
        // From five joints on the limit is halved: with a step of 1 pixel, joints that moved by
        // half a pixel come too.
        if (figure.shown.moved().count() > MUCH)
            figure.shown.compare(mesh, thing.place, thing.place, now, [&](Vec3 then, Vec3 is) {
                return sight_.way(then, is) >= sight_.step * SOON;
            });
        if (figure.thrown.moved().count() > MUCH)
            figure.thrown.compare(mesh, thing.place, thing.place, now, [&](Vec3 then, Vec3 is) {
                return distance(then, is) >= shadow_step_m * SHADOW_SOON;
            });
    });
    // All figures, even those that did not go, since `find_who_goes` may have marked a few of
    // their joints.
    for (auto& [palette, figure] : figures_)
        figure.follow();
}

void VisibleChanges::Figure::follow() {
    const auto now = palette.lock();
    if (!now)
        return;
    shown.follow(now->joints);
    thrown.follow(now->joints);
    // Only a figure that went counts as up to date. Others keep the old revision, so
    // `each_moved_figure` finds them again in the next picture.
    if (std::exchange(went, false))
        revision = now->revision;
    placed = false;
}

void VisibleChanges::find_figures() {
    std::erase_if(figures_, [](const auto& item) { return item.second.palette.expired(); });
    // A figure without a buffer has not followed its joints yet and must do so before the loop
    // below hands the buffers out.
    for (auto& [palette, figure] : figures_)
        if (!figure.shown.buffer())
            figure.follow();
    for (const auto& thing : things_) {
        const Figure* figure = thing->bones ? &figures_[thing->bones] : nullptr;
        thing->shown_bones = figure ? figure->shown.buffer() : 0;
        thing->thrown_bones = figure ? figure->thrown.buffer() : 0;
    }
}
