#pragma once

#include <array>
#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/render/gl.h"
#include "platform/space/visual.h"

struct GpuVertex {
    float position[3];
    std::uint32_t normal;  // ten bits an axis
    float uv[2];
    std::uint16_t paint[4];
};
std::uint32_t pack_normal(Vec3 normal);
std::uint16_t pack_share(float value);  // 0 to 1 in sixteen bits
// Attributes 0 to 3 of the array that is bound now.
void describe_vertices();

struct GpuMesh {
    struct Part {
        int first = 0, count = 0;  // indices
    };
    GlVertexArray array;
    GlBuffer vertices, indices, joints;
    std::vector<Part> parts;  // one for each surface
    bool skinned = false;
    std::uint64_t revision = 0;
    std::weak_ptr<Mesh> mesh;
    std::size_t bytes = 0;
    std::vector<GpuVertex> points;  // kept only where blend shapes bend them
    // Of all that a joint moves most, what sticks out on each side; fourteen for each joint.
    static constexpr std::size_t SIDES = 14;
    struct Corner {
        Vec3 at;
        std::array<std::uint16_t, 4> joints;
        Vec4 weights;
    };
    std::vector<Corner> corners;

    // Where the corners are now, and boxes around those of each joint.
    void posed(const BonePalette& bones, const Transform& place, std::vector<Vec3>& to) const;
    static void box_limbs(const std::vector<Vec3>& points, std::vector<Box>& boxes);
};

// The GPU's copies of meshes, shared by all that show them. A mesh that blend shapes bend gets a
// copy of its own for each node.
class MeshStore {
public:
    const GpuMesh& get(const MeshRef& mesh);
    void bend(std::unique_ptr<GpuMesh>& own, const MeshNode& node);

    void drop_unused();
    [[nodiscard]] std::size_t bytes() const;

private:
    std::unordered_map<std::uint64_t, std::unique_ptr<GpuMesh>> meshes_;
};
