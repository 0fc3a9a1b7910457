/*
 * Lays a flat quad under the foot of each shown thing that was added, all in one surface of one
 * mesh. process checks every frame which things are shown and where they stand, and only when
 * something changed does lay_out build the surface again. Once found, a foot is kept in the
 * thing's own space and carried along by its transform, so a later change of the thing's shape
 * does not alter it.
 */
#include "room/foot_shadows.h"

#include "platform/space/model_node.h"

namespace {

constexpr float FOOT_M = 0.05f;    // how much of a thing counts as its foot
constexpr float REACH_M = 0.035f;  // how far the dark reaches past it
constexpr float LIFT_M = 0.002f;   // off the surface, so that it does not flicker

// Points of a thing's meshes below a height, in the thing's own space.
void add_foot(const Node& node, const Transform& into, float below, Box& foot) {
    if (const auto* mesh = as<const MeshNode>(&node); mesh && mesh->mesh() && mesh->visible()) {
        const Transform place = into * mesh->global_transform();
        for (const Surface& surface : mesh->mesh()->surfaces) {
            for (const Vec3& p : surface.positions) {
                if (const Vec3 at = place * p; at.y < below)
                    foot.add(at);
            }
        }
    }
    for (const auto& child : node.children()) {
        if (child->visible())
            add_foot(*child, into, below, foot);
    }
}

void add_quad(Surface& to, const Transform& place, const Box& foot) {
    const auto first = static_cast<std::uint32_t>(to.positions.size());
    const Vec3 scale = place.basis.scale();
    const Vec2 half{foot.size().x * scale.x / 2, foot.size().z * scale.z / 2};
    for (const Vec2 side : {Vec2{-1, 1}, Vec2{1, 1}, Vec2{1, -1}, Vec2{-1, -1}}) {
        // In metres from the middle. Dividing by the scale below keeps the margin at 3.5 cm: at
        // scale 2 a foot 0.1 wide gives a half of 0.1, a uv of 0.135 and 0.0675 in own units.
        const Vec2 uv{side.x * (half.x + REACH_M), side.y * (half.y + REACH_M)};
        const Vec3 center = foot.center();
        const Vec3 at =
            place * Vec3{center.x + uv.x / scale.x, foot.min.y, center.z + uv.y / scale.z};
        to.positions.push_back(at + UP * LIFT_M);
        to.normals.push_back(UP);
        to.uvs.push_back(uv);
        // The same at all four corners, so the half size stays constant across the quad, in the
        // same metres as the uv.
        to.colors.push_back({half.x, half.y, 0.0f, 1.0f});
    }
    for (const std::uint32_t corner : {0u, 1u, 2u, 0u, 2u, 3u})
        to.indices.push_back(first + corner);
}

}  // namespace

FootShadows::FootShadows() {
    set_casts_shadow(false);
    set_layers(LAYER_BARE);
    // The quads are laid out in world coordinates, so a parent's transform must not be added to
    // them.
    set_top_level(true);
    auto mesh = std::make_shared<Mesh>();
    mesh->surfaces.resize(1);
    mesh->surfaces[0].material = std::make_shared<Material>("materials/shaders/foot_shadow");
    set_mesh(std::move(mesh));
}

void FootShadows::add_thing(const SpaceNode& thing) {
    feet_.push_back({&thing, {}, {}, false});
}

void FootShadows::process(double) {
    bool changed = false;
    for (Foot& foot : feet_) {
        const SpaceNode* thing = foot.thing.get();
        const Node* model = thing ? thing->find("Model") : nullptr;
        const bool shown = thing && thing->visible_in_tree() && (!model || model->visible());
        // A thing that is gone counts as not shown, so the quad it had goes with this change.
        changed |= shown != foot.shown;
        foot.shown = shown;
        if (!shown || (foot.place == thing->global_transform() && !foot.box.empty()))
            continue;
        foot.place = thing->global_transform();
        changed = true;
        // Stays empty until points are found, so a thing without meshes is tried again next frame.
        // At scale 2 the 5 cm are 0.025 own units.
        if (foot.box.empty()) {
            const float ground = bounds_of(*thing).min.y;
            add_foot(*thing, foot.place.inverse(), ground + FOOT_M / foot.place.basis.scale().y,
                     foot.box);
        }
    }
    if (changed)
        lay_out();
}

void FootShadows::lay_out() {
    std::erase_if(feet_, [](const Foot& foot) { return !foot.thing; });
    Surface& surface = mesh()->surfaces[0];
    // Kept aside, because clearing the surface drops its material too.
    const MaterialRef material = surface.material;
    surface = {};
    surface.material = material;
    for (const Foot& foot : feet_) {
        if (foot.shown && !foot.box.empty())
            add_quad(surface, foot.place, foot.box);
    }
    mesh()->changed();
}
