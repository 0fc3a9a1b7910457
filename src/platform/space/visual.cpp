/*
 * Tells the world when something drawn has changed, and how much. A move only lists the visual,
 * touched() also counts a light change, and look_changed() gives it a new look number. listed_
 * keeps it from being listed twice before the world hands its changes over. MeshNode adds the
 * mesh, materials per surface and shape weights, and reports through the same calls.
 */
#include "platform/space/visual.h"

#include "platform/space/draw_words.h"
#include "platform/space/space_world.h"

void Visual::entered() {
    world()->add(*this);
    // add() does not list it among the changes; this does, so a newcomer is reported.
    look_changed();
}

void Visual::leaving() {
    world()->remove(*this);
}

void Visual::placed() {
    if (!listed_ && inside_tree())
        world()->mark(*this);
}

void Visual::look_changed() {
    static std::uint64_t last = 1;
    // The counter is shared by all visuals, so an equal number means the same visual with the same
    // look.
    look_revision_ = ++last;  // of all visuals: nobody is taken for another
    if (!listed_ && inside_tree())
        world()->mark(*this);
}

void Visual::set_transparency(float transparency) {
    const auto between = [](float t) { return t > 0.0f && t < 1.0f; };
    // From 0.3 to 0.6 it stays half seen, and a touch is enough. From 0 to 0.5 it stops being
    // solid, which counts as a new look, as does reaching 0 or 1 from between.
    if (between(transparency_) && between(transparency)) {
        transparency_ = transparency;
        touched();
    } else {
        change(transparency_, transparency);
    }
}

void Visual::set_instance(std::string_view parameter, Parameter value) {
    instance_.set(parameter, std::move(value));
}

void MeshNode::set_mesh(MeshRef mesh) {
    if (mesh_ == mesh)
        return;
    mesh_ = std::move(mesh);
    // Overrides and weights go by index into the old mesh, so they start afresh: no overrides, and
    // one weight of 0 for each shape name.
    overrides_.clear();
    shapes_.assign(mesh_ ? mesh_->shape_names.size() : 0, 0.0f);
    look_changed();
}

void MeshNode::set_surface_material(std::size_t surface, MaterialRef material) {
    // Grows as far as the surface asked for; the gaps stay null, which means no override.
    if (surface >= overrides_.size())
        overrides_.resize(surface + 1);
    change(overrides_[surface], std::move(material));
}

MaterialRef MeshNode::surface_override(std::size_t surface) const {
    return surface < overrides_.size() ? overrides_[surface] : nullptr;
}

MaterialRef MeshNode::active_material(std::size_t surface) const {
    if (material())
        return material();
    if (MaterialRef own = surface_override(surface))
        return own;
    // Null without a mesh or for a surface it does not have, so callers must check.
    return mesh_ && surface < mesh_->surfaces.size() ? mesh_->surfaces[surface].material : nullptr;
}

bool MeshNode::only_light() const {
    // The first surface speaks for the whole mesh.
    const MaterialRef look = active_material(0);
    return look && drawn_state(*look).blend == Blend::ADD;
}

void MeshNode::set_shape(const std::string& name, float weight) {
    const int index = mesh_ ? mesh_->shape(name) : -1;
    if (index < 0 || shapes_[static_cast<std::size_t>(index)] == weight)
        return;
    shapes_[static_cast<std::size_t>(index)] = weight;
    // The weights have a revision of their own, and the surfaces stay the same, so a touch is
    // enough.
    ++shapes_revision_;
    touched();
}

float MeshNode::shape(const std::string& name) const {
    const int index = mesh_ ? mesh_->shape(name) : -1;
    return index < 0 ? 0.0f : shapes_[static_cast<std::size_t>(index)];
}

// Needs a mesh and a valid index. Starts from the unbent points and replaces what the two lists
// held, so repeated calls do not add up.
void MeshNode::bend(std::size_t index, std::vector<Vec3>& positions,
                    std::vector<Vec3>& normals) const {
    const Surface& surface = mesh_->surfaces[index];
    positions = surface.positions;
    normals = surface.normals;
    for (std::size_t shape = 0; shape < surface.shapes.size(); ++shape) {
        // Weights go by position, so a surface's shapes must follow the order of the mesh's shape
        // names. Shapes add up: offsets of 0.2 at weight 0.5 and 0.1 at weight 1 move a point by
        // 0.2.
        const float weight = shapes_[shape];
        if (weight == 0.0f)
            continue;
        const ShapeOffsets& offsets = surface.shapes[shape];
        for (std::size_t i = 0; i < offsets.positions.size(); ++i)
            positions[i] += offsets.positions[i] * weight;
        for (std::size_t i = 0; i < offsets.normals.size(); ++i)
            normals[i] += offsets.normals[i] * weight;
    }
}

Surface MeshNode::shaped_surface(std::size_t index) const {
    const Surface& from = mesh_->surfaces[index];
    // Its shapes stay empty, since their effect is already in the points; with them it could be
    // bent a second time.
    Surface bent;
    bend(index, bent.positions, bent.normals);
    bent.uvs = from.uvs;
    bent.colors = from.colors;
    bent.indices = from.indices;
    bent.material = from.material;
    bent.material_name = from.material_name;
    return bent;
}
