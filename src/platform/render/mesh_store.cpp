/*
 * Turns meshes into GL buffers, keeps them by mesh id, and works out from them what of a shape can
 * be seen. When a mesh's revision differs from that of its copy, upload joins the surfaces into
 * one vertex list, cuts the triangles of each form into patches and, for a figure, finds its
 * limbs. The patches, limbs and points kept beside the buffers then serve the questions about
 * boxes, sides and places on the screen, without reading anything back from the GPU. Vertices of
 * idle meshes may be taken away by empty_idle, so draws has to run before an array is drawn. The
 * second map, by_array_, only points into what meshes_ owns, and both must be pruned together.
 */
#include "platform/render/mesh_store.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>
#include <cstring>
#include <limits>
#include <map>
#include <span>
#include <utility>

#include "platform/render/pieces.h"
#include "platform/render/redraw_area.h"
#include "platform/space/material.h"

namespace {

const void* offset(std::size_t bytes) {
    return reinterpret_cast<const void*>(bytes);
}

// Needs a normal for each position. Texture places and colours may be missing altogether, and then
// count as zero and white; if there are any, there must be one for each position.
void add_vertices(const Surface& s, std::vector<GpuVertex>& to) {
    static const PointPaint white(1.0f, 1.0f, 1.0f, 1.0f);
    for (std::size_t i = 0; i < s.positions.size(); ++i) {
        GpuVertex v;
        std::memcpy(v.position, &s.positions[i], sizeof v.position);
        v.normal = pack_normal(s.normals[i]);
        const Vec2 uv = s.uvs.empty() ? Vec2{} : s.uvs[i];
        v.uv[0] = uv.x, v.uv[1] = uv.y;
        std::ranges::copy((s.colors.empty() ? white : s.colors[i]).parts, v.paint);
        to.push_back(v);
    }
}

// Joins the surfaces in their order, without gaps. The vertex numbers in upload and the running
// count in bend rest on this order.
std::vector<GpuVertex> vertices_of(const std::vector<Surface>& surfaces) {
    std::vector<GpuVertex> vertices;
    std::size_t count = 0;
    for (const Surface& s : surfaces)
        count += s.positions.size();
    vertices.reserve(count);
    for (const Surface& s : surfaces)
        add_vertices(s, vertices);
    return vertices;
}

// A surface without joints still gets an entry for each point, wholly of joint 0, because in a
// skinned mesh this list must run in step with the vertices.
void add_joints(const Surface& s, std::vector<GpuJoints>& to) {
    for (std::size_t i = 0; i < s.positions.size(); ++i) {
        GpuJoints j{};
        j.weights[0] = 255;
        if (!s.joints.empty()) {
            const Vec4 w = s.weights[i];
            const float weights[4] = {w.x, w.y, w.z, w.w};
            int rest = 255;  // they must add up, or the figure shrinks
            // The first weight is not rounded but takes what the others leave. Of 0.5, 0.3, 0.2
            // and 0, the last three become 77, 51 and 0, and the first gets 255 - 128 = 127.
            // Rounded by itself it would be 128, and the sum 256.
            for (std::size_t k = 3; k > 0; --k) {
                j.weights[k] = static_cast<std::uint8_t>(std::lround(weights[k] * 255.0f));
                rest -= j.weights[k];
            }
            j.weights[0] = static_cast<std::uint8_t>(rest);
            for (std::size_t k = 0; k < 4; ++k)
                j.joints[k] = static_cast<std::uint8_t>(s.joints[i][k]);
        }
        to.push_back(j);
    }
}

template <typename T>
void fill(GLenum target, GlBuffer& buffer, const std::vector<T>& data, bool often) {
    // The buffer's name is made once and kept; later calls only replace what it holds. Arrays that
    // already point to it therefore stay right, even after it was filled with nothing.
    if (!buffer)
        buffer = GlBuffer::make();
    glBindBuffer(target, buffer);
    glBufferData(target, static_cast<GLsizeiptr>(data.size() * sizeof(T)), data.data(),
                 often ? GL_STREAM_DRAW : GL_STATIC_DRAW);
}

// Of many points, what sticks out on each side.
template <typename Point>
class Outermost {
public:
    // Measures a point along 14 directions and keeps the farthest for each. Numbers 0 to 5 are the
    // axes, minus before plus, so 3 is +y; 6 to 13 are the diagonals, so 9 has the bits of 3 and
    // is (1, 1, -1). The diagonals are longer than the axes, which does no harm, since a reach is
    // compared only with others of its own direction.
    void look(Vec3 at, const Point& point) {
        for (std::size_t i = 0; i < points.size(); ++i) {
            // Six sides, eight corners.
            const auto sign = [&](std::size_t bit) { return (i - 6) & bit ? 1.0f : -1.0f; };
            Vec3 side{sign(1), sign(2), sign(4)};
            if (i < 6)
                side = Vec3{i / 2 == 0 ? 1.0f : 0.0f, i / 2 == 1 ? 1.0f : 0.0f,
                            i / 2 == 2 ? 1.0f : 0.0f} *
                       (i % 2 ? 1.0f : -1.0f);
            if (const float far = dot(side, at); fresh_ || far > reach_[i])
                reach_[i] = far, points[i] = point;
        }
        fresh_ = false;
    }
    std::array<Point, GpuMesh::SIDES> points;

private:
    std::array<float, GpuMesh::SIDES> reach_{};
    // The first point must take every side, whatever its reach: compared with the zeros in reach_,
    // points that lie wholly on the far side of the origin would never be taken.
    bool fresh_ = true;
};

// Each point belongs to the limb of its heaviest joint, the first one if two are equal, but it
// enters the reach of every joint with more than a faint share in it. A limb keeps its outermost
// points together with their weights, so that GpuMesh::posed can move them as the skin moves.
void find_limbs(const std::vector<Surface>& surfaces, GpuMesh& gpu) {
    constexpr float FAINT = 0.05f;  // a share that moves nothing by as much as can be seen
    struct Limb {
        Outermost<GpuMesh::Corner> corners;
        JointSet moved_by;
    };
    std::map<std::size_t, Limb> limbs;
    std::map<std::size_t, Outermost<Vec3>> reaches;
    for (const Surface& s : surfaces) {
        for (std::size_t i = 0; i < s.positions.size(); ++i) {
            // A point of a surface without joints counts as wholly moved by joint 0, as it does in
            // add_joints.
            GpuMesh::Corner corner{s.positions[i], {}, {1.0f, 0.0f, 0.0f, 0.0f}};
            if (!s.joints.empty())
                corner.joints = s.joints[i], corner.weights = s.weights[i];
            const Vec4 w = corner.weights;
            const float weights[4] = {w.x, w.y, w.z, w.w};
            Limb& limb = limbs[corner.joints[static_cast<std::size_t>(
                std::max_element(weights, weights + 4) - weights)]];
            limb.corners.look(corner.at, corner);
            for (std::size_t k = 0; k < 4; ++k) {
                // The set has room for 128 joints, and setting a bit beyond that would throw. Such
                // joints can still have a limb, but are neither noted in moved_by nor given a
                // reach.
                if (weights[k] <= 0.0f || corner.joints[k] >= limb.moved_by.size())
                    continue;
                limb.moved_by.set(corner.joints[k]);
                if (weights[k] > FAINT)
                    reaches[corner.joints[k]].look(corner.at, corner.at);
            }
        }
    }
    gpu.limbs.clear();
    for (const auto& [joint, limb] : limbs)
        gpu.limbs.push_back({limb.corners.points, limb.moved_by});
    gpu.reaches.clear();
    for (const auto& [joint, reach] : reaches)
        gpu.reaches.push_back({joint, reach.points});
}

// By how much other joints move one point than another; 2 is all of it.
float pulled_apart(const Surface& s, std::uint32_t a, std::uint32_t b) {
    if (s.joints.empty() || (s.joints[a] == s.joints[b] && s.weights[a] == s.weights[b]))
        return 0.0f;
    struct Pull {
        std::uint16_t joint = 0;
        float more = 0.0f;
    };
    // Two points with four joints each can name eight at most. Slots that stay unused add zero to
    // the sum.
    std::array<Pull, 8> pulls;
    auto end = pulls.begin();
    for (const auto& [point, sign] : {std::pair(a, 1.0f), std::pair(b, -1.0f)}) {
        const Vec4 w = s.weights[point];
        const float weights[4] = {w.x, w.y, w.z, w.w};
        for (std::size_t k = 0; k < 4; ++k) {
            const std::uint16_t joint = s.joints[point][k];
            const auto known = std::ranges::find(pulls.begin(), end, joint, &Pull::joint);
            // When the joint is new, the search stops at the very slot that is filled next, so the
            // iterator is good in both cases.
            if (known == end)
                *end++ = {joint, 0.0f};
            known->more += sign * weights[k];
        }
    }
    float apart = 0.0f;
    for (const Pull& pull : pulls)
        apart += std::abs(pull.more);
    return apart;
}

// How far an ink line reaches out at a point, as data/materials/crow_ink.glsl has it: 1 is all of
// its width, and below 0 there is none.
float line_at(const Surface& s, std::uint32_t point) {
    const float ink =
        std::clamp(s.colors.empty() ? 1.0f : Vec4(s.colors[point]).w * 4.0f, 0.0f, 1.0f);
    return lerp(-0.3f, 1.0f, ink * ink * (3.0f - 2.0f * ink));
}

// Whether a line of at least half its width runs along all of a triangle.
bool has_line(const Surface& s, std::span<const std::uint32_t, 3> corners) {
    return std::ranges::all_of(corners,
                               [&](std::uint32_t point) { return line_at(s, point) > 0.5f; });
}

// How far the points of an ink line's hull, moved as in data/materials/crow_ink.glsl, can bend a
// triangle out of its own plane: in steps of `INKED_M`, in any pose.
std::uint8_t bent_in_hull(const Surface& s, std::span<const std::uint32_t, 3> corners) {
    constexpr float SURE = 0.02f;      // of its size
    constexpr float STRETCHED = 1.5f;  // joints also do that,
    constexpr float TURNED = 1.25f;    // and where they pull its corners apart, so do the normals
    std::array<Vec3, 3> own, hull;
    for (std::size_t i = 0; i < 3; ++i) {
        const std::uint32_t point = corners[i];
        own[i] = s.positions[point];
        hull[i] = own[i] + s.normals[point].normalized() * (GpuMesh::HULL_M * line_at(s, point));
    }
    // The cross product is left at its full length, twice the triangle's area, because the change
    // below is measured on the same scale.
    const Vec3 right = own[1] - own[0], left = own[2] - own[0], normal = cross(right, left),
               up = normal.normalized();
    Vec3 change = cross(hull[1] - hull[0], hull[2] - hull[0]) - normal;
    change = change - up * std::max(dot(change, up), 0.0f);  // that it grows does not turn it
    // The floor keeps a triangle whose corners coincide from dividing by zero.
    const float edges = std::max(std::hypot(right.length(), left.length()), 1e-9f);
    const float pulled = std::hypot(pulled_apart(s, corners[0], corners[1]),
                                    pulled_apart(s, corners[0], corners[2]));
    // A flat triangle with equal normals and equal ink has no change, and only the margin is left:
    // with two sides of 1 cm at a right angle that is 0.00014 m, or 3 steps. Corners pulled apart
    // by 1.5 along one edge would add 82.5 steps more.
    const float bent_m = (STRETCHED * change.length() + SURE * normal.length()) / edges +
                         TURNED * GpuMesh::HULL_M * pulled;
    return static_cast<std::uint8_t>(std::min(std::ceil(bent_m / GpuMesh::INKED_M), 255.0f));
}

// An eye inside of what lies all round sees a sector of it: side by side, that is one stretch.
void sort_by_bearing(std::vector<std::span<const Triangle>>& pieces) {
    const auto bearing = [](std::span<const Triangle> piece) {
        Vec3 sum;
        for (const Triangle& triangle : piece)
            sum += triangle.middle;
        return std::atan2(sum.x, -sum.z);
    };
    std::ranges::stable_sort(pieces, {}, bearing);
}

// Puts neighbours together and notes where they are. What blends keeps its order.
void find_patches(const Surface& s, const std::vector<std::uint32_t>& corners, GpuMesh::Part& part,
                  std::vector<std::uint32_t>& indices, std::uint32_t first_vertex,
                  const std::vector<GpuJoints>& joints, GpuMesh& gpu) {
    constexpr std::size_t PATCHES = 1024;  // about so many at most
    const std::size_t count = corners.size() / 3;
    // A stiff mesh of 100000 triangles gets up to 97 in each, and a small one up to 32. Figures
    // take 16, well within the 32 for which sides can be told.
    const std::size_t most =  // triangles in each
        joints.empty() ? std::max<std::size_t>(32, count / PATCHES) : 16;
    const Blend blend = s.material ? s.material->state.blend : Blend::SOLID;
    // What blends is asked for as a single piece of all its triangles. A surface without material
    // counts as solid.
    const bool splits = blend == Blend::SOLID || blend == Blend::CUT_OUT;
    std::vector<Triangle> triangles(count);
    for (std::size_t i = 0; i < count; ++i)
        triangles[i] = {3 * i, (s.positions[corners[3 * i]] + s.positions[corners[3 * i + 1]] +
                                s.positions[corners[3 * i + 2]]) /
                                   3.0f};
    part.begin = gpu.patches.size();
    if (!joints.empty()) {
        gpu.patch_corners.resize(indices.size());
        gpu.inked.resize(indices.size() / 3);
    }
    // Holds the number of the patch that last took each point in. The patch being built has the
    // number gpu.patches.size(), since it is appended only at the end, so nothing has to be
    // cleared between patches.
    std::vector<std::size_t> last_patch(s.positions.size(), SIZE_MAX);          // of each point
    std::vector<std::uint8_t> number(joints.empty() ? 0 : s.positions.size());  // there
    int at = part.first;
    const auto add = [&](std::span<const Triangle> piece) {
        GpuMesh::Patch patch{.first = at,
                             .count = static_cast<int>(3 * piece.size()),
                             .begin = static_cast<std::uint32_t>(gpu.patch_boxes.size()),
                             .point = static_cast<std::uint32_t>(gpu.patch_points.size())};
        for (const Triangle& triangle : piece) {
            if (!joints.empty()) {
                const auto own = std::span(corners).subspan(triangle.first).first<3>();
                // Here `at` still stands at the triangle's first index, as the loop below has not
                // moved it yet. Both the slot in inked and the bit in lined depend on that.
                gpu.inked[static_cast<std::size_t>(at) / 3] = bent_in_hull(s, own);
                if (piece.size() <= GpuMesh::PATCH_TRIANGLES && has_line(s, own))
                    patch.lined |= 1u << (at - patch.first) / 3;
            }
            for (std::size_t i = triangle.first; i < triangle.first + 3; ++i) {
                const std::uint32_t point = corners[i];
                indices[static_cast<std::size_t>(at++)] = first_vertex + point;
                const bool known =
                    std::exchange(last_patch[point], gpu.patches.size()) == gpu.patches.size();
                if (!joints.empty()) {
                    // The number is taken before the point is appended, so the first point of a
                    // patch is 0. Eight bits suffice for a patch of 32 triangles, which has 96
                    // points at most.
                    if (!known)
                        number[point] =
                            static_cast<std::uint8_t>(gpu.patch_points.size() - patch.point);
                    gpu.patch_corners[static_cast<std::size_t>(at) - 1] = number[point];
                }
                if (known)
                    continue;
                // A stiff mesh puts all its points under joint 0, and each of its patches so has
                // exactly one box. follow_points relies on this.
                const GpuJoints by =
                    joints.empty() ? GpuJoints{{0}, {255}} : joints[first_vertex + point];
                if (!joints.empty())
                    gpu.patch_points.push_back({s.positions[point], first_vertex + point});
                for (std::size_t k = 0; k < 4; ++k) {
                    if (by.weights[k] == 0)
                        continue;
                    // The view is made anew for each weight, because appending a box below can
                    // move the whole list in memory.
                    const auto boxes = std::span(gpu.patch_boxes).subspan(patch.begin);
                    auto box = std::ranges::find(boxes, std::uint32_t{by.joints[k]},
                                                 &GpuMesh::PatchBox::joint);
                    if (box != boxes.end()) {
                        box->box.add(s.positions[point]);
                        continue;
                    }
                    gpu.patch_boxes.push_back({by.joints[k], Box{}.add(s.positions[point])});
                    // The remainder keeps the number within the set; joints 128 apart share a bit.
                    patch.moved_by.set(by.joints[k] % patch.moved_by.size());
                }
            }
        }
        patch.end = static_cast<std::uint32_t>(gpu.patch_boxes.size());
        patch.points = static_cast<std::uint32_t>(gpu.patch_points.size()) - patch.point;
        gpu.patches.push_back(patch);
    };
    // The pieces are views into `triangles`, which must stay as it is until they have been added.
    std::vector<std::span<const Triangle>> pieces;
    if (count > 0)
        each_piece(std::span(triangles), splits ? most : count,
                   [&](std::span<const Triangle> piece) { pieces.push_back(piece); });
    if (gpu.all_round)
        sort_by_bearing(pieces);
    std::ranges::for_each(pieces, add);
    part.end = gpu.patches.size();
}

// Builds everything anew from the surfaces and may run again for the same mesh. For a copy that
// blend shapes bend, gpu.points must be filled beforehand, because bends() decides here whether
// patches are made and the indices kept.
void upload(GpuMesh& gpu, const std::vector<Surface>& surfaces, bool often,
            const std::vector<CoarserForm>& coarser = {}) {
    const std::vector<GpuVertex> vertices = vertices_of(surfaces);
    std::vector<GpuJoints> joints;
    std::vector<std::uint32_t> indices;
    gpu.forms.clear();
    gpu.patches.clear();
    gpu.patch_boxes.clear();
    gpu.patch_points.clear();
    gpu.patch_corners.clear();
    gpu.inked.clear();
    gpu.skinned = false;
    // One surface with joints makes the whole mesh skinned, and the others then get entries for
    // joint 0.
    for (const Surface& s : surfaces)
        gpu.skinned |= !s.joints.empty();
    std::vector<std::uint32_t> first_vertex;
    std::uint32_t next_vertex = 0;
    for (const Surface& s : surfaces) {
        first_vertex.push_back(next_vertex);
        next_vertex += static_cast<std::uint32_t>(s.positions.size());
        if (gpu.skinned)
            add_joints(s, joints);
    }
    // Number 0 is the whole shape, and number n is coarser[n - 1]. The forms differ only in their
    // indices and share one vertex list.
    for (std::size_t number = 0; number <= coarser.size(); ++number) {
        GpuMesh::Form& form = gpu.forms.emplace_back();
        form.begin = gpu.patches.size();
        form.off_m = number == 0 ? 0.0f : coarser[number - 1].off_m;
        for (std::size_t i = 0; i < surfaces.size(); ++i) {
            const Surface& s = surfaces[i];
            const std::vector<std::uint32_t>& corners =
                number == 0 ? s.indices : coarser[number - 1].indices[i];
            form.parts.push_back(
                {static_cast<int>(indices.size()), static_cast<int>(corners.size())});
            for (const std::uint32_t corner : corners)
                indices.push_back(first_vertex[i] + corner);
            // A mesh that is rebuilt often goes without patches, which would cost too much each
            // time, unless it is a bent copy without joints. Its forms then have an empty range of
            // them.
            if (!often || (gpu.bends() && !gpu.skinned))
                find_patches(s, corners, form.parts.back(), indices, first_vertex[i], joints, gpu);
        }
        form.end = gpu.patches.size();
    }
    gpu.patches.shrink_to_fit();
    gpu.patch_boxes.shrink_to_fit();
    gpu.patch_points.shrink_to_fit();
    const bool fresh = !gpu.array;
    if (fresh)
        gpu.array = GlVertexArray::make();
    // The array must be bound before the indices are filled, because it records which element
    // buffer is bound.
    glBindVertexArray(gpu.array);
    gpu.index_type = fill_indices(gpu.indices, indices, vertices.size(), often);
    fill(GL_ARRAY_BUFFER, gpu.vertices, vertices, often);
    // Once is enough: the attributes remember the buffer's name, which later uploads keep. The
    // fill before it has left the vertices bound, and they are what gets described.
    if (fresh)
        describe_vertices();
    if (gpu.skinned) {
        fill(GL_ARRAY_BUFFER, gpu.joints, joints, often);
        // Joint numbers arrive in the shader as whole numbers, while the weights after them are
        // scaled so that 255 becomes 1.
        glVertexAttribIPointer(4, 4, GL_UNSIGNED_BYTE, sizeof(GpuJoints), offset(0));
        glVertexAttribPointer(5, 4, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(GpuJoints), offset(4));
        glEnableVertexAttribArray(4);
        glEnableVertexAttribArray(5);
    }
    // Unbound, so that index buffers bound later do not end up in this array.
    glBindVertexArray(0);
    if (gpu.skinned)
        find_limbs(surfaces, gpu);
    gpu.vertex_count = vertices.size();
    gpu.emptied = false;
    gpu.bytes = vertices.size() * sizeof(GpuVertex) + indices.size() * index_size(gpu.index_type) +
                joints.size() * sizeof(GpuJoints);
    // Moved only now, after the patches, the upload and the count of bytes have used them.
    // place_of reads these shares.
    gpu.shares = std::move(joints);
    if (gpu.bends())
        gpu.order = std::move(indices);
}

}  // namespace

GLenum fill_indices(GlBuffer& buffer, const std::vector<std::uint32_t>& indices, std::size_t points,
                    bool often) {
    // With 65536 points the highest index is 65535, which still fits in sixteen bits; one point
    // more needs the wide kind.
    constexpr std::size_t SHORT = 65536;
    if (points > SHORT) {
        fill(GL_ELEMENT_ARRAY_BUFFER, buffer, indices, often);
        return GL_UNSIGNED_INT;
    }
    std::vector<std::uint16_t> narrow(indices.size());
    std::ranges::transform(indices, narrow.begin(),
                           [](std::uint32_t i) { return static_cast<std::uint16_t>(i); });
    fill(GL_ELEMENT_ARRAY_BUFFER, buffer, narrow, often);
    return GL_UNSIGNED_SHORT;
}

// Makes each axis a signed ten-bit number, x in the lowest bits: 1 becomes 511, 0.5 becomes 256,
// and -1 becomes -511, stored as 513. What lies outside -1 to 1 is cut off first, and the top two
// bits stay zero.
std::uint32_t pack_normal(Vec3 n) {
    const auto part = [](float v) {
        const double steps = std::clamp(v, -1.0f, 1.0f) * 511.0f;  // std::lround takes its time
        return static_cast<std::uint32_t>(static_cast<int>(steps + std::copysign(0.5, steps))) &
               1023u;
    };
    return part(n.x) | part(n.y) << 10 | part(n.z) << 20;
}

// Each row holds one coordinate of the three basis vectors and then of the origin. There must be
// room for twelve floats.
void rows_of(const Transform& t, float* to) {
    const Basis& b = t.basis;
    const float rows[12] = {b.x.x, b.y.x,      b.z.x, t.origin.x, b.x.y, b.y.y,
                            b.z.y, t.origin.y, b.x.z, b.y.z,      b.z.z, t.origin.z};
    std::memcpy(to, rows, sizeof rows);
}

// Works on the array and the vertex buffer bound at the moment, so both must be bound before.
void describe_vertices() {
    constexpr GLsizei size = sizeof(GpuVertex);
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, size, offset(offsetof(GpuVertex, position)));
    glVertexAttribPointer(1, 4, GL_INT_2_10_10_10_REV, GL_TRUE, size,
                          offset(offsetof(GpuVertex, normal)));
    glVertexAttribPointer(2, 2, GL_FLOAT, GL_FALSE, size, offset(offsetof(GpuVertex, uv)));
    glVertexAttribPointer(3, 4, GL_UNSIGNED_SHORT, GL_TRUE, size,
                          offset(offsetof(GpuVertex, paint)));
    for (GLuint i = 0; i < 4; ++i)
        glEnableVertexAttribArray(i);
}

void describe_copies() {
    constexpr GLsizei size = 16 * sizeof(float);
    for (GLuint i = 0; i < 4; ++i) {
        glVertexAttribPointer(6 + i, 4, GL_FLOAT, GL_FALSE, size, offset(std::size_t{i} * 16));
        // These advance once for each copy instead of each vertex.
        glVertexAttribDivisor(6 + i, 1);
        glEnableVertexAttribArray(6 + i);
    }
}

// Takes the last form whose error is small enough on the screen; a form coarser than the present
// one must pass a stricter limit, 0.855 pixels instead of 0.95. With an error of 0.01 m at 90
// pixels a metre, which is 0.9, form 1 is kept if it is in use but not newly chosen from form 0.
std::size_t GpuMesh::form_for(float pixels, std::size_t now) const {
    constexpr float SEEN = 0.95f;  // pixels
    constexpr float SURE = 0.9f;   // of that, so that it does not go to and fro
    std::size_t form = 0;
    for (std::size_t i = 1; i < forms.size(); ++i)
        if (forms[i].off_m * pixels <= (i > now ? SEEN * SURE : SEEN))
            form = i;
    return form;
}

std::span<const GpuMesh::Patch> GpuMesh::patches_of(std::size_t form) const {
    // A number past the end means the coarsest form. There must be one at least, which upload sees
    // to.
    const Form& known = forms[std::min(form, forms.size() - 1)];
    return std::span(patches).subspan(known.begin, known.end - known.begin);
}

GpuMesh::Corners GpuMesh::posed(const Limb& limb, const std::vector<Transform>& joints,
                                const Transform& place) {
    Corners corners;
    for (std::size_t i = 0; i < SIDES; ++i) {
        const Corner& corner = limb.corners[i];
        const float weights[4] = {corner.weights.x, corner.weights.y, corner.weights.z,
                                  corner.weights.w};
        Vec3 at;
        for (std::size_t k = 0; k < 4; ++k) {
            // A joint that the pose does not have adds nothing.
            if (weights[k] > 0.0f && corner.joints[k] < joints.size())
                at += (joints[corner.joints[k]] * corner.at) * weights[k];
        }
        corners[i] = place * at;
    }
    return corners;
}

Box GpuMesh::box_of(const Corners& limb) {
    constexpr float ROUND = 0.05f;  // of its size may bulge out between the corners
    Box box;
    for (const Vec3 corner : limb)
        box.add(corner);
    return box.grown(box.size().length() * ROUND);
}

// Each box holds the resting points in which its joint has a share. A posed point is a weighted
// mean of where its joints would take it, so it lies within the box around all the moved boxes.
// Without a pose, or for a joint the pose lacks, the box is only placed.
Box GpuMesh::box_of(const Patch& patch, const std::vector<Transform>* pose,
                    const Transform& place) const {
    Box all;
    for (std::size_t i = patch.begin; i < patch.end; ++i) {
        const auto& [joint, box] = patch_boxes[i];
        all.add(pose && joint < pose->size() ? place * (*pose)[joint] * box : place * box);
    }
    return all;
}

// Measures the boxes of a bent copy again from its present points. Each patch has one box there; a
// skinned copy has no patches, and then nothing happens.
void GpuMesh::follow_points() {
    for (const Patch& patch : patches) {
        Box& box = patch_boxes[patch.begin].box;
        box = {};
        for (const std::uint32_t corner : std::span(order).subspan(
                 static_cast<std::size_t>(patch.first), static_cast<std::size_t>(patch.count))) {
            const float* at = points[corner].position;
            box.add(Vec3{at[0], at[1], at[2]});
        }
    }
}

// Moves the points on the CPU with the same eight-bit weights that the GPU has, and gathers their
// bounds in the world and on the screen. The size of `seen_points` decides how many of the patch's
// points are looked at, and `pose` must hold every joint that has a weight in them.
GpuMesh::Place GpuMesh::place_of(const Patch& patch, const std::vector<FourColumns>& pose,
                                 const Look& look, float reach_m,
                                 std::span<Four> seen_points) const {
    constexpr float NEAR = 0.01f;  // metres before the eye
    constexpr float WHOLE = 1.0f / 255.0f;
    constexpr float FAR = std::numeric_limits<float>::infinity();
    constexpr Four NONE{FAR, FAR, FAR, FAR};
    const Mat4& view = look.view;
    const FourColumns eye(view);
    std::array<Four, 3 * PATCH_TRIANGLES> posed;
    Four low = NONE, high = -NONE, seen_low = NONE, seen_high = -NONE, nearest = NONE;
    const std::span<const PatchPoint> own = std::span(patch_points).subspan(patch.point);
    const std::span<const GpuJoints> shared(shares);
    const std::span<const FourColumns> moves(pose);
    for (std::size_t i = 0; i < seen_points.size(); ++i) {
        const auto& [point, vertex] = own[i];
        const GpuJoints& by = shared[vertex];
        Four at{};
        for (std::size_t k = 0; k < 4; ++k)
            if (by.weights[k] > 0)
                at += moves[by.joints[k]] * point * (static_cast<float>(by.weights[k]) * WHOLE);
        // Only patches small enough for sides_of need their posed points; for larger ones the rest
        // is left out.
        if (i < posed.size())
            posed[i] = at;
        const Four before_eye = eye * Vec3{at[0], at[1], at[2]};
        const float nearness = 1.0f / before_eye[3];
        const Four seen = before_eye * nearness;
        seen_points[i] = {seen[0], seen[1], nearness, 0.0f};
        low = least(low, at), high = most(high, at);
        seen_low = least(seen_low, seen), seen_high = most(seen_high, seen);
        nearest = least(nearest, before_eye);
    }
    Place place{box_between(low, high).grown(reach_m), box_between(seen_low, seen_high),
                sides_of(patch, posed, look)};
    // With a point this close to the eye or behind it, the division by depth says nothing useful.
    // The box in the world is then projected instead, and the zeros in `seen_points` show that no
    // point was placed.
    if (nearest[3] - reach_m < NEAR) {
        place.on_screen = seen_in(view, place.in_world);
        std::ranges::fill(seen_points, Four{});
        return place;
    }
    // Toward the eye is outward on the screen, the more so near its edges.
    Box& seen = place.on_screen;
    // A step of reach_m shifts a point sideways by at most the length of the view's row, and
    // changes its depth too, which counts more the farther out it is. With a row of 1.5, an edge
    // at 1, a reach of 0.002 and the nearest depth at 1.002, the margin is 2.5 * 0.002 / 1 =
    // 0.005. The check above keeps the divisor positive.
    const Vec3 aside = (Vec3{Vec3{view.x.x, view.y.x, view.z.x}.length(),
                             Vec3{view.x.y, view.y.y, view.z.y}.length(), 0.0f} +
                        max(seen.max, -seen.min)) *
                       (reach_m / (nearest[3] - reach_m));
    seen = {seen.min - aside, seen.max + aside};
    return place;
}

// Four triangles at once: it is asked of thousands whenever a figure near the eye moves.
PatchSides GpuMesh::sides_of(const Patch& patch, std::span<const Four> posed,
                             const Look& look) const {
    constexpr float EDGE_ON = 0.005f;  // the GPU counts a little differently
    const auto count = static_cast<std::size_t>(patch.count) / 3;
    // Larger patches do not fit in the bits, and the default answer says that every triangle may
    // be seen.
    if (count > PATCH_TRIANGLES)
        return {};
    const float inked_m = INKED_M * look.scale, sign = look.mirrored ? -1.0f : 1.0f;
    const std::uint8_t* corners = &patch_corners[static_cast<std::size_t>(patch.first)];
    const std::uint8_t* bent = &inked[static_cast<std::size_t>(patch.first) / 3];
    FourFlags front{}, hull{}, bits{1, 2, 4, 8};
    // Lane k of a round stands for triangle i + k, and the bits move up by four each time: in the
    // second round lane 2 has 4 << 4, which is bit 6.
    for (std::size_t i = 0; i < count; i += 4, bits <<= 4) {
        std::array<std::size_t, 4> each;  // the last one again where there are no more
        Four bent_m{};
        for (std::size_t k = 0; k < each.size(); ++k) {
            each[k] = std::min(i + k, count - 1);
            bent_m[k] = static_cast<float>(bent[each[k]]) * inked_m;
        }
        const auto corner = [&](std::size_t k) {
            return FourPoints(posed[corners[3 * each[0] + k]], posed[corners[3 * each[1] + k]],
                              posed[corners[3 * each[2] + k]], posed[corners[3 * each[3] + k]]);
        };
        const FourPoints a = corner(0), to_eye = FourPoints(look.from) - a;
        const FourPoints right = corner(1) - a, left = corner(2) - a;
        const Four toward = dot(cross(right, left), to_eye) * sign;
        // The sign survives the squaring, as one factor is made positive. No square roots are
        // needed that way.
        const Four facing = toward * most(toward, -toward);  // squared, as all it is held against
        const Four edges = dot(right, right) + dot(left, left), reach = edges * dot(to_eye, to_eye);
        // The front counts until the triangle is turned slightly past edge-on. The hull may show
        // its back as long as the normal leans toward the eye by no more than the bend can undo,
        // so a triangle can have both bits.
        front |= (facing >= -EDGE_ON * EDGE_ON * edges * reach) & bits;
        hull |= (facing <= bent_m * bent_m * reach) & bits;
    }
    // Clears the bits of the repeated last triangle: for 5 triangles the mask is 31. There must be
    // at least one.
    const std::uint32_t all = ~0u >> (PATCH_TRIANGLES - count);
    const auto joined = [all](const FourFlags& flags) {
        return static_cast<std::uint32_t>(flags[0] | flags[1] | flags[2] | flags[3]) & all;
    };
    return {joined(front), joined(hull)};
}

// Works for figures only, as others have no patch_corners. A set of binary 101 adds six indices,
// those of triangles 0 and 2; no bit may lie beyond the patch's last triangle.
void GpuMesh::choose(const Patch& patch, std::uint32_t triangles,
                     std::vector<std::uint32_t>& to) const {
    const std::uint8_t* corners = &patch_corners[static_cast<std::size_t>(patch.first)];
    const PatchPoint* own = &patch_points[patch.point];
    std::size_t at = to.size();
    to.resize(at + 3 * static_cast<std::size_t>(std::popcount(triangles)));
    for (; triangles != 0; triangles &= triangles - 1) {
        const std::uint8_t* corner = corners + 3 * std::countr_zero(triangles);
        for (std::size_t i = 0; i < 3; ++i)
            to[at++] = own[corner[i]].vertex;
    }
}

// A copy of an older revision counts as unknown, because get would upload it again.
const GpuMesh* MeshStore::known(const Mesh& mesh) const {
    const auto gpu = meshes_.find(mesh.id());
    return gpu == meshes_.end() || gpu->second->revision != mesh.revision() ? nullptr
                                                                            : gpu->second.get();
}

// The store holds the mesh weakly and does not keep it alive. The answer stays in place when the
// maps grow, since each copy is allocated by itself, but not beyond the drop_unused that follows
// the mesh's end.
const GpuMesh& MeshStore::get(const MeshRef& mesh) {
    std::unique_ptr<GpuMesh>& gpu = meshes_[mesh->id()];
    if (!gpu) {
        gpu = std::make_unique<GpuMesh>();
        gpu->mesh = mesh;
    }
    if (gpu->revision != mesh->revision()) {
        mesh->read_again();
        gpu->all_round = mesh->all_round;
        upload(*gpu, mesh->surfaces, mesh->rebuilt_often, mesh->coarser);
        gpu->revision = mesh->revision();
        // A new upload counts as drawn, so empty_idle does not take it back within the same
        // picture.
        gpu->picture = pictures_;
        by_array_[gpu->array] = gpu.get();
        mesh->uploaded();
    }
    return *gpu;
}

const GpuMesh& MeshStore::lend(const MeshRef& mesh) {
    const GpuMesh& gpu = get(mesh);
    // The vertices must be there before others read them, and the mark then keeps empty_idle from
    // taking them.
    draws(gpu.array);
    by_array_[gpu.array]->lent = true;
    return gpu;
}

void MeshStore::draws(GLuint array) {
    const auto found = by_array_.find(array);
    if (found == by_array_.end())
        return;  // a thing's own, or that of many
    GpuMesh& gpu = *found->second;
    gpu.picture = pictures_;
    if (!std::exchange(gpu.emptied, false))
        return;
    const MeshRef mesh = gpu.mesh.lock();
    std::vector<GpuVertex> vertices = mesh ? vertices_of(mesh->surfaces) : std::vector<GpuVertex>();
    // The indices on the GPU still count on the old number of vertices, so the buffer must be that
    // long. Missing ones are filled with zeros, also when the mesh itself is gone.
    vertices.resize(gpu.vertex_count);  // should its points have changed since
    fill(GL_ARRAY_BUFFER, gpu.vertices, vertices, false);
}

void MeshStore::empty_idle() {
    for (const auto& [id, gpu] : meshes_) {
        const MeshRef mesh = gpu->mesh.lock();
        // Without its mesh a copy could not be filled again. An equal picture number means that it
        // was drawn since the present picture began, so this belongs after the draws and not right
        // after begin_whole_picture.
        if (!mesh || mesh->only_drawn || gpu->lent || gpu->emptied || gpu->picture == pictures_)
            continue;
        gpu->emptied = true;
        fill(GL_ARRAY_BUFFER, gpu->vertices, std::vector<GpuVertex>(), false);
    }
}

void MeshStore::bend(std::unique_ptr<GpuMesh>& own, const MeshNode& node) {
    const Mesh& mesh = *node.mesh();
    // A new copy is made when the mesh has changed or the node shows another one; otherwise only
    // points and normals are replaced.
    if (!own || own->revision != mesh.revision() || own->mesh.lock() != node.mesh()) {
        own = std::make_unique<GpuMesh>();
        own->mesh = node.mesh();
        own->revision = mesh.revision();
        // Must come before upload, which tells by these points that the copy bends.
        own->points = vertices_of(mesh.surfaces);
        upload(*own, mesh.surfaces, true);
    }
    // Runs on through the surfaces, in the order in which vertices_of joined them. The node must
    // give as many positions for each as the mesh has.
    std::size_t at = 0;
    std::vector<Vec3> positions, normals;
    for (std::size_t i = 0; i < mesh.surfaces.size(); ++i) {
        node.bend(i, positions, normals);
        for (std::size_t k = 0; k < positions.size(); ++k, ++at) {
            std::memcpy(own->points[at].position, &positions[k], sizeof positions[k]);
            own->points[at].normal = pack_normal(normals[k].normalized());
        }
    }
    fill(GL_ARRAY_BUFFER, own->vertices, own->points, true);
    // Only after the new points are written, as the boxes are measured from them.
    own->follow_points();
}

void MeshStore::drop_unused() {
    // This map goes first: its pointers lead to what the next line frees.
    std::erase_if(by_array_, [](const auto& item) { return item.second->mesh.expired(); });
    std::erase_if(meshes_, [](const auto& item) { return item.second->mesh.expired(); });
}

// Counts the shared copies only, not those that bend makes for single nodes. Emptied ones keep
// their indices and joints, so just their vertices are taken off.
std::size_t MeshStore::bytes() const {
    std::size_t sum = 0;
    for (const auto& [id, mesh] : meshes_)
        sum += mesh->bytes - (mesh->emptied ? mesh->vertex_count * sizeof(GpuVertex) : 0);
    return sum;
}
