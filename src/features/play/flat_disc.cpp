/*
 * Builds a level disc as a fan of 40 triangles round a middle vertex and gives it the material.
 */
#include "features/play/flat_disc.h"

#include <cmath>

#include "platform/base/numbers.h"

MeshRef make_flat_disc(float radius, MaterialRef look) {
    constexpr std::uint32_t AROUND = 40;
    auto mesh = std::make_shared<Mesh>();
    Surface& disc = mesh->surfaces.emplace_back();
    const auto add = [&](float x, float z) {
        disc.positions.push_back({x * radius, 0.0f, z * radius});
        disc.normals.push_back(UP);
        // Maps -1 to 1 onto 0 to 1, so the rim touches the picture's edges.
        disc.uvs.push_back({0.5f + 0.5f * x, 0.5f + 0.5f * z});
    };
    add(0.0f, 0.0f);
    for (std::uint32_t i = 0; i < AROUND; ++i) {
        const float angle = TAU * static_cast<float>(i) / static_cast<float>(AROUND);
        add(std::cos(angle), std::sin(angle));
        // This order turns the triangles upwards. The modulo closes the ring: the last one is 0,
        // 1, 40.
        for (const std::uint32_t corner : {0u, 1 + (i + 1) % AROUND, 1 + i})
            disc.indices.push_back(corner);
    }
    disc.material = std::move(look);
    mesh->changed();
    return mesh;
}
