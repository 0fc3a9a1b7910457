/*
 * Makes a ghost copy of a thing's visible meshes, hides the originals, and keeps references to
 * them so that give_back can show them again. What is seen is the pose plus an offset: move_to
 * changes the pose, glide_from adds to the offset, and process shrinks it to nothing. The three
 * ghost materials form one chain, which show tints as a whole.
 */
#include "room/held_thing.h"

#include <utility>

#include "platform/base/easing.h"
#include "platform/space/visual.h"

namespace {

constexpr float GLIDES_PER_S = 12.0f;
constexpr float THERE_M = 0.001f;

// The meshes of a part and below it, all in one material.
std::unique_ptr<SpaceNode> shape_of(const SpaceNode& part, const MaterialRef& material) {
    std::unique_ptr<SpaceNode> copy;
    if (const auto* mesh = as<const MeshNode>(&part); mesh && mesh->mesh() && !mesh->only_light()) {
        auto shape = std::make_unique<MeshNode>();
        shape->set_mesh(mesh->mesh());
        for (std::size_t i = 0; i < mesh->mesh()->shape_names.size(); ++i)
            shape->set_shape(mesh->mesh()->shape_names[i], mesh->shapes()[i]);
        shape->set_material(material);
        shape->set_casts_shadow(false);
        copy = std::move(shape);
    } else {
        // A plain node, or a mesh that is only light, still gets an empty copy, so the parts below
        // it keep their place.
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

}  // namespace

// The water in its dish, or the tea in a cup, lies beside the model.
HeldThing::HeldThing(SpaceNode& thing, const Transform& pose)
    : SpaceNode("PlacementPreview"),
      material_(std::make_shared<Material>("materials/shaders/ghost")),
      pose_(pose) {
    material_->next_pass = std::make_shared<Material>("materials/shaders/ghost_behind");
    material_->next_pass->next_pass = std::make_shared<Material>("materials/shaders/ghost_edge");
    set_transform(pose);
    // Parts are rebased from world space into this node. A scale on the thing thus survives in the
    // parts, though the pose has none.
    const Transform into = pose.inverse();
    for (const auto& child : thing.children()) {
        auto* part = as<SpaceNode>(child.get());
        if (!part || !part->visible() || !(as<MeshNode>(part) || part->first_below<MeshNode>()))
            continue;
        // The cord is hidden with the rest but gets no copy.
        if (part->name() != CORD)
            add(shape_of(*part, material_)).set_transform(into * part->global_transform());
        part->set_visible(false);
        hidden_.emplace_back(part);
    }
}

void HeldThing::give_back() {
    // The list is emptied first, so a second call does nothing.
    for (const Ref<SpaceNode>& part : std::exchange(hidden_, {}))
        if (part)
            part->set_visible(true);
}

void HeldThing::show(Color color) {
    for (Material* pass = material_.get(); pass; pass = pass->next_pass.get())
        pass->set("tint", color);
}

void HeldThing::move_to(const Transform& pose) {
    pose_ = pose;
    set_transform(seen_pose());
}

void HeldThing::glide_from(Vec3 place) {
    // Adding keeps an unfinished glide smooth. With 0.5 still left and the pose moved from 1 to 3,
    // glide_from(1) gives 0.5 + 1 - 3 = -1.5, so it is still seen at 1.5.
    off_ += place - pose_.origin;
    set_transform(seen_pose());
}

void HeldThing::process(double dt) {
    if (!glides())
        return;
    off_ = lerp(off_, {}, smooth_weight(GLIDES_PER_S, dt));
    // The easing only comes near zero, while glides() asks for exactly zero; without this step it
    // would glide on long after it looks still.
    if (off_.length() < THERE_M)
        off_ = {};
    set_transform(seen_pose());
}
