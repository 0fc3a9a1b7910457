/*
 * Builds a decal's mesh out of the triangles its box meets. Changed settings or a new place make a
 * laying due, and `process` also asks for one when a thing underneath has moved, hidden or gone.
 * `lay` chooses the things, and `add_from` cuts their triangles to the box and fades them. Only
 * things that gave triangles last time are watched; one that newly comes into the box waits for
 * the next laying.
 */
#include "platform/space/decal.h"

#include <algorithm>
#include <array>

#include "platform/base/numbers.h"
#include "platform/space/space_world.h"

namespace {

struct Corner {
    Vec3 at, normal;  // in the decal's box, -1 to 1 on each axis
    bool operator==(const Corner&) const = default;
};
using Polygon = std::vector<Corner>;

// Keeps what lies on the inner side of one face of the box.
void clip(Polygon& polygon, int axis, float side) {
    static thread_local Polygon kept;
    kept.clear();
    // How far inside the face a corner lies, negative when outside. For side -1, a coordinate of
    // 0.4 gives 1.4 and one of -1.2 gives -0.2.
    const auto inside = [&](const Corner& c) { return 1.0f - c.at[axis] * side; };
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const Corner &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        const float da = inside(a), db = inside(b);
        if (da >= 0.0f)
            kept.push_back(a);
        if ((da >= 0.0f) != (db >= 0.0f)) {
            // The edge crosses the face, so da and db differ and the division holds: 0.5 and -1.5
            // give t = 0.25.
            const float t = da / (da - db);
            kept.push_back({lerp(a.at, b.at, t), lerp(a.normal, b.normal, t)});
        }
    }
    polygon.swap(kept);
}

}  // namespace

// `lay` passes over things that have no layer besides LAYER_BARE. The layers are set once, so what
// is added below later needs its own call.
void keep_bare(Node& thing) {
    thing.visit([](Node& node) {
        if (auto* visual = as<Visual>(&node))
            visual->set_layers(LAYER_BARE);
    });
}

Decal::Decal(Vec3 size, Blend blend) : size_(size) {
    set_casts_shadow(false);
    DrawState state;
    state.blend = blend;
    state.priority = -10;  // under everything else that is blended
    look_ = std::make_shared<Material>("materials/shaders/decal", state);
    auto mesh = std::make_shared<Mesh>();
    mesh->rebuilt_often = true;
    mesh->surfaces.resize(1);
    mesh->surfaces[0].material = look_;
    set_mesh(std::move(mesh));
}

void Decal::set_size(Vec3 size) {
    change_shape(size_, size);
}

void Decal::set_fades(float upper, float lower) {
    change_shape(upper_fade_, upper);
    change_shape(lower_fade_, lower);
}

// The triangles are kept in the decal's own space, cut where its box stood, so a new place needs a
// new cut.
void Decal::placed() {
    MeshNode::placed();
    due_ = true;
}

void Decal::process(double) {
    // A hidden decal stays due and is laid once it can be seen again.
    if (visible_in_tree() && (due_ || !lies_as_laid()))
        lay();
}

// Holds for an empty list too, so a decal over nothing is not laid anew with each frame.
bool Decal::lies_as_laid() const {
    return std::ranges::all_of(under_, [](const Under& under) {
        return under.thing && under.thing->visible_in_tree() &&
               under.thing->global_transform() == under.place;
    });
}

void Decal::lay() {
    due_ = false;
    Surface& to = mesh()->surfaces[0];
    to.positions.clear();
    to.normals.clear();
    to.uvs.clear();
    to.colors.clear();
    to.indices.clear();
    under_.clear();
    // This is the upright world box around the turned decal, a coarse test; `add_from` cuts to the
    // exact one.
    const Box box = global_transform() * Box::around({}, size_);
    for (const Visual* visual : world()->visuals()) {
        const auto* thing = as<const MeshNode>(visual);
        // What bends is not where its mesh says.
        if (!thing || !thing->mesh() || thing->bones() ||
            std::ranges::any_of(thing->shapes(), [](float weight) { return weight != 0.0f; }) ||
            as<const Decal>(thing) || !thing->visible_in_tree() ||
            !(thing->layers() & ALL_LAYERS & ~LAYER_BARE) ||
            !thing->global_bounds().overlaps(box, -1e-6f))  // a table top is flat
            continue;
        const std::size_t before = to.indices.size();
        add_from(*thing, to);
        if (to.indices.size() > before)
            under_.push_back({thing, thing->global_transform()});
    }
    // Told even when nothing was found, so that the former triangles go away.
    mesh()->changed();
}

void Decal::add_from(const MeshNode& thing, Surface& to) const {
    const Vec3 half = size_ * 0.5f;
    const Transform into = global_transform().inverse() * thing.global_transform();
    // The inverse transposed keeps normals square to their surfaces under uneven scale.
    const Basis turn = into.basis.inverse().transposed();
    Polygon polygon;
    // Neighbours share their points; those are mostly among the last ones.
    constexpr std::ptrdiff_t REMEMBERED = 32;
    static thread_local Polygon laid;
    static thread_local std::vector<std::uint32_t> corners;
    // Holds the corners taken from this thing, in step with `to.positions` from `begin` on, so a
    // place in it gives an index.
    laid.clear();
    const auto begin = static_cast<std::uint32_t>(to.positions.size());
    // Nearly all triangles lie elsewhere: told apart where they are, before any is brought here.
    const Box reach = into.inverse() * Box::around({}, size_);
    for (std::size_t i = 0; i < thing.mesh()->surfaces.size(); ++i) {
        const MaterialRef material = thing.active_material(i);
        // A surface without a material counts as solid.
        if (material && material->state.blend != Blend::SOLID &&
            material->state.blend != Blend::CUT_OUT)
            continue;
        const Surface& from = thing.mesh()->surfaces[i];
        for (std::size_t t = 0; t + 2 < from.indices.size(); t += 3) {
            const Vec3 &a = from.positions[from.indices[t]],
                       &b = from.positions[from.indices[t + 1]],
                       &c = from.positions[from.indices[t + 2]];
            const auto apart = [&](float Vec3::* axis) {
                const float low = reach.min.*axis, high = reach.max.*axis;
                return (a.*axis < low && b.*axis < low && c.*axis < low) ||
                       (a.*axis > high && b.*axis > high && c.*axis > high);
            };
            if (apart(&Vec3::x) || apart(&Vec3::z) || apart(&Vec3::y))
                continue;
            std::array<Vec3, 3> p;
            Box around;
            // Dividing by half the size makes the box run from -1 to 1: with a size of 0.1, a
            // point 0.025 from the middle comes to 0.5.
            for (std::size_t k = 0; k < 3; ++k)
                around.add(p[k] = into * from.positions[from.indices[t + k]] / half);
            if (!around.overlaps({Vec3::all(-1.0f), Vec3::all(1.0f)}, -1e-6f) ||
                cross(p[1] - p[0], p[2] - p[0]).y <= 0.0f)  // seen from below
                continue;
            polygon.clear();
            for (std::size_t k = 0; k < 3; ++k)
                polygon.push_back({p[k], (turn * from.normals[from.indices[t + k]]).normalized()});
            // A triangle wholly inside needs no clipping.
            const bool whole = std::max({around.max.x, around.max.y, around.max.z, -around.min.x,
                                         -around.min.y, -around.min.z}) <= 1.0f;
            for (int axis = 0; axis < 3 && !whole; ++axis)
                for (const float side : {1.0f, -1.0f})
                    clip(polygon, axis, side);
            // Strength is 1 at the middle height and falls to 0 at the top and bottom. With a fade
            // of 0.5, a height of 0.5 gives 1 - 0.5^2 = 0.75. A fade of 0 leaves full strength all
            // the way.
            const auto strength_at = [&](const Corner& point) {
                const float height = point.at.y > 0.0f ? upper_fade_ : lower_fade_;
                const float strength =
                    1.0f - std::pow(std::abs(point.at.y), 1.0f / std::max(height, 0.01f)) *
                               (height > 0.0f ? 1.0f : 0.0f);
                // With the usual 0.5, normals whose y is below 0.3 fade out wholly and those above
                // 0.7 stay whole.
                return normal_fade_ > 0.0f
                           ? strength * smoothstep(normal_fade_ - 0.2f, normal_fade_ + 0.2f,
                                                   point.normal.y)
                           : strength;
            };
            const auto shows = [&](const Corner& point) { return strength_at(point) > 0.0f; };
            // A polygon that clipping has emptied ends here too, as `none_of` holds for no
            // corners.
            if (std::ranges::none_of(polygon, shows))
                continue;
            corners.clear();
            for (const Corner& point : polygon) {
                const auto from_here = laid.end() - std::min(std::ssize(laid), REMEMBERED);
                const auto known = std::find(from_here, laid.end(), point);
                // For a new corner `known` is the end of `laid`, which is just the index it gets
                // when pushed below.
                corners.push_back(begin + static_cast<std::uint32_t>(known - laid.begin()));
                if (known != laid.end())
                    continue;
                laid.push_back(point);
                to.positions.push_back(point.at * half);
                to.normals.push_back(point.normal);
                to.uvs.push_back({point.at.x * 0.5f + 0.5f, point.at.z * 0.5f + 0.5f});
                to.colors.push_back({1.0f, 1.0f, 1.0f, strength_at(point)});
            }
            // A clipped triangle stays convex, so a fan from its first corner fills it: five
            // corners give 0 1 2, 0 2 3 and 0 3 4.
            for (std::size_t k = 2; k < corners.size(); ++k)
                to.indices.insert(to.indices.end(), {corners[0], corners[k - 1], corners[k]});
        }
    }
}
