#pragma once

#include <optional>
#include <vector>

#include "platform/base/box.h"
#include "platform/space/material.h"
#include "platform/space/mesh.h"
#include "platform/space/space_node.h"

// Layers choose which lights reach a thing and which cameras see it: 20 bits.
inline constexpr std::uint32_t LAYER_MAIN = 1;
inline constexpr std::uint32_t LAYER_BARE = 1 << 10;  // like the main one, but no decal lies on it
inline constexpr std::uint32_t ALL_LAYERS = 0xFFFFF;

// Anything that draws triangles in the world.
class Visual : public SpaceNode {
public:
    using SpaceNode::SpaceNode;

    void set_layers(std::uint32_t layers) { change(layers_, layers); }
    [[nodiscard]] std::uint32_t layers() const { return layers_; }
    void set_casts_shadow(bool on) { change(casts_shadow_, on); }
    [[nodiscard]] bool casts_shadow() const { return casts_shadow_; }
    // 0 is solid, 1 is gone.
    void set_transparency(float transparency);
    [[nodiscard]] float transparency() const { return transparency_; }
    // Blended things are drawn far to near; this many metres nearer, to settle a quarrel.
    void set_sort_offset(float metres) { change(sort_offset_, metres); }
    [[nodiscard]] float sort_offset() const { return sort_offset_; }
    // For programs that move points outside the mesh; `strays_m`: none farther than this from where
    // the mesh has it. Who tells that is drawn in part where only a part of it shows.
    void set_bounds(const Box& bounds, float strays_m = 0.0f) {
        change(own_bounds_, std::optional(bounds));
        change(strays_m_, strays_m);
    }
    [[nodiscard]] float strays_m() const { return strays_m_; }  // 0: who knows
    // What it covers of its bounds when that is little, in its own space: only there it is drawn
    // again. Tell it before the change that it belongs to.
    void set_parts(std::vector<Box> parts) { parts_ = std::move(parts); }
    [[nodiscard]] const std::vector<Box>& parts() const { return parts_; }

    // It is only seen through the openings of the world's outlook, however near it stands.
    void set_outdoors(bool on) { outdoors_ = on; }
    [[nodiscard]] bool outdoors() const { return outdoors_; }

    // Drawn over the thing once more, after its own materials: a glow, a wet patch.
    void set_overlay(MaterialRef overlay) { change(overlay_, std::move(overlay)); }
    [[nodiscard]] const MaterialRef& overlay() const { return overlay_; }
    // Worn by every surface instead of its own.
    void set_material(MaterialRef material) { change(material_, std::move(material)); }
    [[nodiscard]] const MaterialRef& material() const { return material_; }
    // Values that a program asks of each object apart.
    void set_instance(std::string_view parameter, Parameter value);
    [[nodiscard]] const Parameters& instance() const { return instance_; }

    [[nodiscard]] Box local_bounds() const { return own_bounds_ ? *own_bounds_ : mesh_bounds(); }
    [[nodiscard]] Box global_bounds() const { return global_transform() * local_bounds(); }

    // Bookkeeping of the world and whoever draws it.
    [[nodiscard]] std::uint64_t look_revision() const { return look_revision_; }
    [[nodiscard]] std::uint64_t touch_revision() const { return touch_revision_; }

protected:
    void entered() final;
    void leaving() final;
    void placed() override;
    [[nodiscard]] virtual Box mesh_bounds() const = 0;
    void look_changed();
    // The same surfaces, drawn a little differently: costs far less than a new look.
    void touched() {
        ++touch_revision_;
        Visual::placed();
    }

    template <typename T>
    void change(T& field, std::type_identity_t<T> value) {
        if (field == value)
            return;
        field = std::move(value);
        look_changed();
    }

private:
    friend class SpaceWorld;

    std::uint32_t layers_ = LAYER_MAIN;
    bool casts_shadow_ = true, outdoors_ = false;
    float transparency_ = 0.0f;
    float sort_offset_ = 0.0f, strays_m_ = 0.0f;
    std::optional<Box> own_bounds_;
    std::vector<Box> parts_;
    MaterialRef material_, overlay_;
    Parameters instance_;
    std::uint64_t look_revision_ = 1, touch_revision_ = 1;
    bool listed_ = false;  // among the world's changes
};

// Joint matrices of a posed figure: each takes points of the mesh to where its bone is now, in
// the space of the nodes that wear them. Shared by all meshes of one skin.
struct BonePalette {
    std::vector<Transform> joints;
    std::uint64_t revision = 0;
};

// Shows a mesh, with a look of its own where asked.
class MeshNode : public Visual {
public:
    using Visual::Visual;

    void set_mesh(MeshRef mesh);
    [[nodiscard]] const MeshRef& mesh() const { return mesh_; }

    // One surface's override; null takes it back.
    void set_surface_material(std::size_t surface, MaterialRef material);
    [[nodiscard]] MaterialRef surface_override(std::size_t surface) const;
    // What the surface wears: the node's material, its override or the mesh's own.
    [[nodiscard]] MaterialRef active_material(std::size_t surface) const;
    // A halo or a beam: it brightens what lies behind it, and has no body.
    [[nodiscard]] bool only_light() const;

    void set_shape(const std::string& name, float weight);  // unknown names are ignored
    [[nodiscard]] float shape(const std::string& name) const;
    [[nodiscard]] const std::vector<float>& shapes() const { return shapes_; }
    [[nodiscard]] std::uint64_t shapes_revision() const { return shapes_revision_; }
    // Points and normals as the shapes bend them now, in the node's space.
    void bend(std::size_t surface, std::vector<Vec3>& positions, std::vector<Vec3>& normals) const;
    [[nodiscard]] Surface shaped_surface(std::size_t surface) const;  // without its shapes

    void set_bones(std::shared_ptr<const BonePalette> bones) { change(bones_, std::move(bones)); }
    [[nodiscard]] const std::shared_ptr<const BonePalette>& bones() const { return bones_; }

protected:
    [[nodiscard]] Box mesh_bounds() const override { return mesh_ ? mesh_->bounds() : Box{}; }

private:
    MeshRef mesh_;
    std::vector<MaterialRef> overrides_;
    std::vector<float> shapes_;
    std::uint64_t shapes_revision_ = 0;
    std::shared_ptr<const BonePalette> bones_;
};
