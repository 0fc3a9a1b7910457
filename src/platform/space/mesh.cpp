/*
 * Keeps the points and triangles of meshes, and lets scenery drop them once the GPU has its own.
 * `changed` measures the bounds and cuts the tie to the file; `uploaded` empties the lists only
 * while that tie exists, and `read_again` fills them from the file. Bounds and materials stay in
 * memory meanwhile.
 */
#include "platform/space/mesh.h"

#include <algorithm>
#include <atomic>
#include <cassert>

#include "platform/base/log.h"
#include "platform/space/model_data.h"

std::uint16_t pack_share(float value) {
    // The half makes the cut to an integer round: 0.5 gives 32767.5 + 0.5 = 32768, and 1 gives
    // 65535.
    return static_cast<std::uint16_t>(std::clamp(value, 0.0f, 1.0f) * 65535.0f + 0.5f);
}

Box Surface::bounds() const {
    Box box;
    for (const Vec3& p : positions)
        box.add(p);
    return box;
}

void Surface::make_normals() {
    normals.assign(positions.size(), Vec3{});
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
        const auto a = indices[i], b = indices[i + 1], c = indices[i + 2];
        // Its length is twice the triangle's area, so larger triangles weigh more in a shared
        // point's normal.
        const Vec3 face = cross(positions[b] - positions[a], positions[c] - positions[a]);
        normals[a] += face, normals[b] += face, normals[c] += face;
    }
    for (Vec3& n : normals)
        n = n.normalized();
}

Mesh::Mesh() {
    static std::atomic<std::uint64_t> last_id = 0;
    id_ = ++last_id;
}

void Mesh::changed() {
    ++revision_;
    // With the lists empty, measuring again would lose the bounds, and clearing `file` would lose
    // the way back.
    if (left_) {  // only its look
        assert((surfaces.empty() || surfaces[0].positions.empty()) && "scenery keeps its points");
        return;
    }
    file = nullptr;
    bounds_ = {};
    for (const Surface& s : surfaces)
        bounds_.add(s.bounds());
}

void Mesh::uploaded() {
    if (!only_drawn || !file || left_)
        return;
    left_ = true;
    for (Surface& s : surfaces) {
        // A new surface, because clearing the old lists would keep their memory.
        Surface bare;
        bare.material = std::move(s.material);
        bare.material_name = std::move(s.material_name);
        s = std::move(bare);
    }
}

void Mesh::read_again() {
    if (!left_)
        return;
    // What has left from the same file comes back with it: reading takes longer than all else.
    const ModelRef again = read_model(file->path);
    for (std::size_t i = 0; again && i < file->meshes.size() && i < again->meshes.size(); ++i) {
        const MeshRef mesh = file->meshes[i].lock();
        if (mesh && mesh->left_ && mesh->surfaces.size() == again->meshes[i]->surfaces.size())
            mesh->take_lists(*again->meshes[i]);
    }
    if (left_)
        log_error("Gone while the app runs: " + file->path);
}

void Mesh::take_lists(Mesh& from) {
    // The materials worn now move into the new surfaces before those replace the old ones, so a
    // change of look survives the reading. Both meshes must have equally many surfaces.
    for (std::size_t i = 0; i < surfaces.size(); ++i) {
        from.surfaces[i].material = std::move(surfaces[i].material);
        from.surfaces[i].material_name = std::move(surfaces[i].material_name);
    }
    surfaces = std::move(from.surfaces);
    left_ = false;
}

int Mesh::shape(const std::string& shape_name) const {
    const auto found = std::ranges::find(shape_names, shape_name);
    return found == shape_names.end() ? -1 : static_cast<int>(found - shape_names.begin());
}
