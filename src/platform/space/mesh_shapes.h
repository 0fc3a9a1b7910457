#pragma once

#include <functional>
#include <span>

#include "platform/space/material.h"
#include "platform/space/mesh.h"

// Meshes made in code, around their origin, with normals and texture coordinates.
MeshRef make_box(Vec3 size, MaterialRef material = nullptr);
MeshRef make_sphere(float radius, MaterialRef material = nullptr, int around = 24, int up = 12);
// Stands upright. Two radii make it a cone or a bar that grows thin; without lids it is a tube.
struct Cylinder {
    float bottom_radius = 0.5f, top_radius = 0.5f, height = 1.0f;
    int around = 24;
    bool lids = true;
};
MeshRef make_cylinder(const Cylinder& shape, MaterialRef material = nullptr);
MeshRef make_torus(float radius, float thickness, MaterialRef material = nullptr, int around = 32,
                   int across = 12);
MeshRef make_plane(Vec2 size, MaterialRef material = nullptr, int steps = 1);  // faces up
MeshRef make_quad(Vec2 size, MaterialRef material = nullptr);                  // faces +z
// Paper or cloth that faces +z; `at` tells where each point lies, from (0, 0) at the top left.
MeshRef make_sheet(int across, int down, const std::function<Vec3(Vec2 uv)>& at,
                   MaterialRef material = nullptr);
MeshRef make_disc(float radius, MaterialRef material = nullptr, int around = 32);  // faces up
// Turns an outline, given as {distance from the axis, height} from its foot up, about the y axis.
MeshRef make_turned(std::span<const Vec2> outline, MaterialRef material = nullptr, int around = 32);
