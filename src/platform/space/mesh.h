#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/base/box.h"
#include "platform/base/color.h"

class Material;

// What one blend shape adds to each point of a surface at full weight.
struct ShapeOffsets {
    std::vector<Vec3> positions, normals;
};

std::uint16_t pack_share(float value);  // 0 to 1 in sixteen bits

// The paint of a point, each part from 0 to 1: as models hold it, and as the GPU wants it.
struct PointPaint {
    PointPaint(float r, float g, float b, float a)
        : parts{pack_share(r), pack_share(g), pack_share(b), pack_share(a)} {}
    operator Vec4() const {
        return {parts[0] / 65535.0f, parts[1] / 65535.0f, parts[2] / 65535.0f, parts[3] / 65535.0f};
    }
    std::array<std::uint16_t, 4> parts;
};

// Triangles that share a material. Lists that a surface does not need stay empty.
struct Surface {
    std::vector<Vec3> positions, normals;
    std::vector<Vec2> uvs;
    std::vector<PointPaint> colors;  // paint, linear; alpha is data for some programs
    std::vector<std::uint32_t> indices;

    std::vector<std::array<std::uint16_t, 4>> joints;  // numbers in the skin's list
    std::vector<Vec4> weights;                         // add up to 1
    std::vector<ShapeOffsets> shapes;                  // as many as the mesh has shape names

    std::shared_ptr<Material> material;
    std::string material_name;  // as the model names it, whatever is worn now

    [[nodiscard]] Box bounds() const;
    // Smooth normals from the triangles, for surfaces made in code.
    void make_normals();
};

// The same points in fewer triangles, for when the mesh is seen small.
struct CoarserForm {
    std::vector<std::vector<std::uint32_t>> indices;  // for each surface
    float off_m = 0.0f;  // what is left out lies so close to what is drawn instead
};

struct ModelFile;

// A shape in its own space. The CPU keeps it whole: placement, taps and effects read triangles.
// Whoever changes surfaces after they were drawn calls `changed`.
class Mesh {
public:
    Mesh();
    Mesh(const Mesh&) = delete;
    Mesh& operator=(const Mesh&) = delete;

    std::string name;
    std::vector<Surface> surfaces;
    std::vector<std::string> shape_names;
    std::vector<CoarserForm> coarser;  // the finest first; few meshes have any

    void changed();  // new points, triangles or materials

    [[nodiscard]] const Box& bounds() const { return bounds_; }
    [[nodiscard]] int shape(const std::string& shape_name) const;  // -1: no such shape
    [[nodiscard]] std::uint64_t revision() const { return revision_; }
    [[nodiscard]] std::uint64_t id() const { return id_; }  // never used twice in one run

    // Set when its points and triangles are rewritten all the time, so that its buffers are made
    // for that. Its surfaces are as many as ever, and of the same materials.
    bool rebuilt_often = false;

    // Set for what lies round the eye and never before itself, like ground and sky: its triangles
    // may be drawn in any order, and then what shows of them lies together.
    bool all_round = false;

    // Set for scenery, which nobody touches and nothing is laid on: once the GPU has its points and
    // triangles, the surfaces' lists stay empty as long as they can be read from the file again.
    bool only_drawn = false;
    std::shared_ptr<const ModelFile> file;  // as it lies there; none once it was changed
    void uploaded();
    void read_again();  // whatever has left

private:
    void take_lists(Mesh& from);

    bool left_ = false;
    Box bounds_;
    std::uint64_t revision_ = 1;
    std::uint64_t id_;
};

using MeshRef = std::shared_ptr<Mesh>;
