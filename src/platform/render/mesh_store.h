#pragma once

#include <array>
#include <bitset>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "platform/render/four.h"
#include "platform/render/gl.h"
#include "platform/space/visual.h"

struct GpuVertex {
    float position[3];
    std::uint32_t normal;  // ten bits an axis
    float uv[2];
    std::uint16_t paint[4];
};
struct GpuJoints {
    std::uint8_t joints[4], weights[4];  // 255 is all of it
};
std::uint32_t pack_normal(Vec3 normal);
void rows_of(const Transform& t, float* to);  // three of four numbers each
// Attributes 0 to 3 of the array that is bound now.
void describe_vertices();
void describe_copies();  // 6 to 9: sixteen floats for each

// In sixteen bits where so many points allow it. Binds the buffer, and answers the kind.
GLenum fill_indices(GlBuffer& buffer, const std::vector<std::uint32_t>& indices, std::size_t points,
                    bool often);
constexpr std::size_t index_size(GLenum type) {
    return type == GL_UNSIGNED_SHORT ? 2 : 4;
}

// Joints of a figure, by number.
using JointSet = std::bitset<128>;

// Which triangles of a patch an eye may see, a bit for each: from their front, or from behind once
// a program has blown them up to a hull.
struct PatchSides {
    std::uint32_t front = ~0u, hull = ~0u;
};

struct GpuMesh {
    // Neighbouring triangles, one after another in the list. What lies beside a part of the picture
    // need not be drawn for it, and nearby they tell closely what has moved.
    struct Patch {
        int first = 0, count = 0;             // indices
        std::uint32_t begin = 0, end = 0;     // of its boxes
        std::uint32_t point = 0, points = 0;  // of a figure: the first one, and how many
        std::uint32_t lined = 0;  // a bit for each triangle along which an ink line runs
        JointSet moved_by;
    };
    struct PatchBox {
        std::uint32_t joint;
        Box box;  // of all points in which it has a share, before it moves them
    };
    struct Part {
        int first = 0, count = 0;        // indices
        std::size_t begin = 0, end = 0;  // of its patches
    };
    GlVertexArray array;
    GlBuffer vertices, indices, joints;
    GLenum index_type = GL_UNSIGNED_INT;
    // The whole shape, then its coarser ones.
    struct Form {
        std::vector<Part> parts;         // one for each surface
        std::size_t begin = 0, end = 0;  // of its patches
        float off_m = 0.0f;              // at most, from the whole shape
    };
    std::vector<Form> forms;
    std::vector<Patch> patches;
    std::vector<PatchBox> patch_boxes;
    struct PatchPoint {
        Vec3 at;
        std::uint32_t vertex;
    };
    std::vector<PatchPoint> patch_points;
    std::vector<std::uint8_t> patch_corners;  // for each index: which of its patch's points
    std::vector<std::uint8_t> inked;  // for each triangle of a figure: how an ink line bends it,
    static constexpr float INKED_M = 0.00005f;  // in such steps
    bool skinned = false;
    bool all_round = false;  // as the mesh says
    std::uint64_t revision = 0;
    std::weak_ptr<Mesh> mesh;
    std::size_t bytes = 0;
    std::size_t vertex_count = 0;
    std::uint64_t picture = 0;         // the last whole one when it was drawn
    bool lent = false;                 // others' arrays read its buffers
    bool emptied = false;              // its vertices have left, until it is drawn again
    std::vector<GpuVertex> points;     // kept only where blend shapes bend them,
    std::vector<std::uint32_t> order;  // and with them the indices
    std::vector<GpuJoints> shares;     // of the joints in each point of a figure
    // Of a figure. Its limbs are what a joint moves most.
    static constexpr std::size_t SIDES = 14;
    struct Corner {
        Vec3 at;
        std::array<std::uint16_t, 4> joints;
        Vec4 weights;
    };
    struct Limb {
        std::array<Corner, SIDES> corners;  // what sticks out of it on each side
        JointSet moved_by;                  // all that have a part in it
    };
    std::vector<Limb> limbs;
    // How far that reaches which a joint has a share in.
    struct Reach {
        std::size_t joint;
        std::array<Vec3, SIDES> corners;
    };
    std::vector<Reach> reaches;

    // Which form nobody can tell from the whole shape, where a metre of it takes so many pixels.
    [[nodiscard]] std::size_t form_for(float pixels, std::size_t now) const;
    [[nodiscard]] std::span<const Patch> patches_of(std::size_t form) const;

    // `joints`: null when it is stiff.
    [[nodiscard]] Box box_of(const Patch& patch, const std::vector<Transform>* pose,
                             const Transform& place) const;
    [[nodiscard]] bool bends() const { return !points.empty(); }
    void follow_points();  // with the patches' boxes, where it bends
    // Closer, for a figure: by each of its points, as these joints move them.
    struct Place {
        Box in_world, on_screen;
        PatchSides sides;
    };
    struct Look {  // an eye's
        Mat4 view;
        Vec3 from;
        bool mirrored = false;  // it sees the figure so
        float scale = 1.0f;     // of the figure
    };
    // `seen_points`: where each of its points is seen, and one divided by how far ahead.
    [[nodiscard]] Place place_of(const Patch& patch, const std::vector<FourColumns>& pose,
                                 const Look& look, float reach_m,
                                 std::span<Four> seen_points) const;
    static constexpr float HULL_M = 0.0022f;            // as thick as one may be
    static constexpr std::size_t PATCH_TRIANGLES = 32;  // with sides, at most
    // Adds the indices of its triangles for which a bit is set.
    void choose(const Patch& patch, std::uint32_t triangles, std::vector<std::uint32_t>& to) const;
    // Where a limb's corners are in a pose.
    using Corners = std::array<Vec3, SIDES>;
    static Corners posed(const Limb& limb, const std::vector<Transform>& joints,
                         const Transform& place);
    static Box box_of(const Corners& limb);

private:
    [[nodiscard]] PatchSides sides_of(const Patch& patch, std::span<const Four> posed,
                                      const Look& look) const;
};

// The GPU's copies of meshes, shared by all that show them. A mesh that blend shapes bend gets a
// copy of its own for each node.
class MeshStore {
public:
    const GpuMesh& get(const MeshRef& mesh);
    const GpuMesh& lend(const MeshRef& mesh);  // to somebody who makes an array of its buffers
    [[nodiscard]] const GpuMesh* known(const Mesh& mesh) const;  // null: it would be uploaded
    void bend(std::unique_ptr<GpuMesh>& own, const MeshNode& node);

    // Before each draw: gives the array its vertices back.
    void draws(GLuint array);
    void begin_whole_picture() { ++pictures_; }
    // Takes the vertices of what had no part in the last whole picture nor since: it is hidden, or
    // the still batch draws it. They are made again from the mesh, in far less than a frame.
    void empty_idle();
    void drop_unused();
    [[nodiscard]] std::size_t bytes() const;

private:
    std::unordered_map<std::uint64_t, std::unique_ptr<GpuMesh>> meshes_;
    std::unordered_map<GLuint, GpuMesh*> by_array_;
    std::uint64_t pictures_ = 0;
};
