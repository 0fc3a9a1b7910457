#include "platform/space/mesh.h"

#include <algorithm>
#include <atomic>

std::uint16_t pack_share(float value) {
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
    bounds_ = {};
    for (const Surface& s : surfaces)
        bounds_.add(s.bounds());
}

int Mesh::shape(const std::string& shape_name) const {
    const auto found = std::ranges::find(shape_names, shape_name);
    return found == shape_names.end() ? -1 : static_cast<int>(found - shape_names.begin());
}
