/*
 * Builds simple meshes by bending flat grids. Each maker hands `add_sheet` a function from u and v
 * to a point and its normal, and may add several sheets to one surface; `finish` then wraps the
 * surface in a mesh. The function must be laid out so that u x v points outwards, because the
 * triangles' winding follows from it and not from the normals.
 */
#include "platform/space/mesh_shapes.h"

#include "platform/base/numbers.h"

namespace {

// Normals are made only where there are none, so those that a maker gave are kept. `changed` must
// come after the surface is in, as it measures the bounds.
MeshRef finish(Surface surface, MaterialRef material) {
    auto mesh = std::make_shared<Mesh>();
    surface.material = std::move(material);
    if (surface.normals.empty())
        surface.make_normals();
    mesh->surfaces.push_back(std::move(surface));
    mesh->changed();
    return mesh;
}

struct Point {
    Vec3 at, normal;
};

// A sheet of points over u and v, both 0 to 1; it faces where u x v points.
void add_sheet(Surface& to, int across, int up,
               const std::function<Point(float u, float v)>& point) {
    // Indices count from here, so that a second sheet in the same surface refers to its own
    // points.
    const auto first = static_cast<std::uint32_t>(to.positions.size());
    const auto row = static_cast<std::uint32_t>(across + 1);
    for (int j = 0; j <= up; ++j) {
        for (int i = 0; i <= across; ++i) {
            // `across` and `up` must be at least 1, or this divides zero by zero.
            const float u = static_cast<float>(i) / static_cast<float>(across);
            const float v = static_cast<float>(j) / static_cast<float>(up);
            const Point p = point(u, v);
            to.positions.push_back(p.at);
            to.normals.push_back(p.normal.normalized());
            // v rises but texture rows count downwards, so the sheet's last row gets 0.
            to.uvs.push_back({u, 1.0f - v});
        }
    }
    for (std::uint32_t j = 0; j < static_cast<std::uint32_t>(up); ++j) {
        for (std::uint32_t i = 0; i < static_cast<std::uint32_t>(across); ++i) {
            // Two triangles for each cell. With `across` 2 a row has 3 points, and the first cell
            // gives 0, 1, 3 and 3, 1, 4.
            const std::uint32_t a = first + j * row + i;
            to.indices.insert(to.indices.end(), {a, a + 1, a + row, a + row, a + 1, a + row + 1});
        }
    }
}

// Starts at +z and turns towards +x, which u = 0.25 reaches. With v going up, u x v then points
// away from the axis. A full turn ends where it began, but with points of its own, so the texture
// can run from 0 to 1.
Vec3 around_y(float u) {
    return {std::sin(u * TAU), 0.0f, std::cos(u * TAU)};
}

void add_disc(Surface& to, float radius, float y, float facing, int around) {
    add_sheet(to, around, 1, [&](float u, float v) {
        // An upper disc runs from rim to middle and a lower one from middle to rim; that turns the
        // winding over to match `facing`. At the middle one triangle of each cell has no area.
        const float r = facing > 0.0f ? radius * (1.0f - v) : radius * v;
        return Point{around_y(u) * r + Vec3{0.0f, y, 0.0f}, {0.0f, facing, 0.0f}};
    });
}

}  // namespace

MeshRef make_box(Vec3 size, MaterialRef material) {
    Surface s;
    for (int face = 0; face < 6; ++face) {
        // Faces come in pairs, + before -: face 3 is axis 1 with side -1, so -y. There u is -z and
        // v is +x, and u x v is -y again. Each face has its own four points, which keeps the edges
        // sharp.
        const int axis = face / 2;
        const float side = face % 2 ? -1.0f : 1.0f;
        Vec3 normal, u, v;
        normal[axis] = side;
        u[(axis + 1) % 3] = side;
        v[(axis + 2) % 3] = 1.0f;
        // Swapping alone would turn the face inside out; negating u sets u x v right again.
        if (axis == 0)  // keep textures upright on the walls
            std::swap(u, v), u = -u;
        add_sheet(s, 1, 1, [&](float a, float b) {
            return Point{(normal + u * (2.0f * a - 1.0f) + v * (2.0f * b - 1.0f)) * size * 0.5f,
                         normal};
        });
    }
    return finish(std::move(s), std::move(material));
}

MeshRef make_sphere(float radius, MaterialRef material, int around, int up) {
    Surface s;
    add_sheet(s, around, up, [&](float u, float v) {
        // v climbs from the bottom pole (0) over the equator (0.5) to the top. A pole is a whole
        // row of points in one place, each with its own u.
        const Vec3 n = around_y(u) * std::sin(v * PI) + Vec3{0.0f, -std::cos(v * PI), 0.0f};
        return Point{n * radius, n};
    });
    return finish(std::move(s), std::move(material));
}

MeshRef make_cylinder(const Cylinder& shape, MaterialRef material) {
    Surface s;
    const float half = shape.height * 0.5f;
    add_sheet(s, shape.around, 1, [&](float u, float v) {
        const float r = lerp(shape.bottom_radius, shape.top_radius, v);
        const Vec3 out = around_y(u);
        // The normal is square to the sloping side. For a cone with bottom 0.5, top 0 and height 1
        // the side runs (-0.5, 1) and the normal (1, 0.5): their product is 0. `add_sheet` brings
        // it to length 1.
        return Point{out * r + Vec3{0.0f, lerp(-half, half, v), 0.0f},
                     out * shape.height + Vec3{0.0f, shape.bottom_radius - shape.top_radius, 0.0f}};
    });
    // A cone's tip has no radius and gets no lid. Lids bring their own points, so the rim stays
    // sharp.
    if (shape.lids && shape.top_radius > 0.0f)
        add_disc(s, shape.top_radius, half, 1.0f, shape.around);
    if (shape.lids && shape.bottom_radius > 0.0f)
        add_disc(s, shape.bottom_radius, -half, -1.0f, shape.around);
    return finish(std::move(s), std::move(material));
}

MeshRef make_torus(float radius, float thickness, MaterialRef material, int around, int across) {
    Surface s;
    add_sheet(s, around, across, [&](float u, float v) {
        // Starts on the side nearest the axis and goes round by way of the underside. `thickness`
        // is the whole width of the ring: radius 1 and thickness 0.2 reach from 0.9 to 1.1.
        const Vec3 n = around_y(u) * -std::cos(v * TAU) + Vec3{0.0f, -std::sin(v * TAU), 0.0f};
        return Point{around_y(u) * radius + n * thickness * 0.5f, n};
    });
    return finish(std::move(s), std::move(material));
}

MeshRef make_plane(Vec2 size, MaterialRef material, int steps) {
    Surface s;
    add_sheet(s, steps, steps, [&](float u, float v) {
        // v runs towards -z, so that u x v points up.
        return Point{{(u - 0.5f) * size.x, 0.0f, (0.5f - v) * size.y}, UP};
    });
    return finish(std::move(s), std::move(material));
}

MeshRef make_quad(Vec2 size, MaterialRef material) {
    Surface s;
    add_sheet(s, 1, 1, [&](float u, float v) {
        return Point{{(u - 0.5f) * size.x, (v - 0.5f) * size.y, 0.0f}, {0.0f, 0.0f, 1.0f}};
    });
    return finish(std::move(s), std::move(material));
}

MeshRef make_sheet(int across, int down, const std::function<Vec3(Vec2 uv)>& at,
                   MaterialRef material) {
    Surface s;
    add_sheet(s, across, down,
              [&](float u, float v) { return Point{at({u, 1.0f - v}), {0.0f, 0.0f, 1.0f}}; });
    // The normal given above only fills the place. The real ones need all points first, and
    // `finish` would leave the filled list alone.
    s.make_normals();
    return finish(std::move(s), std::move(material));
}

MeshRef make_disc(float radius, MaterialRef material, int around) {
    Surface s;
    add_disc(s, radius, 0.0f, 1.0f, around);
    return finish(std::move(s), std::move(material));
}

MeshRef make_turned(std::span<const Vec2> outline, MaterialRef material, int around) {
    Surface s;
    // The outline needs at least two points, as its steps become the rows of the sheet.
    const auto last = static_cast<float>(outline.size() - 1);
    const auto at = [&](int i) {
        return outline[static_cast<std::size_t>(
            std::clamp(i, 0, static_cast<int>(outline.size()) - 1))];
    };
    add_sheet(s, around, static_cast<int>(outline.size()) - 1, [&](float u, float v) {
        // Finds the outline's point from v; rounding is needed because v * last may fall just
        // short of a whole number.
        const int i = static_cast<int>(std::lround(v * last));
        const Vec2 along = at(i + 1) - at(i - 1);
        // The way from the previous point to the next, turned a quarter: straight up (0, 1) faces
        // outwards, and outwards (1, 0) faces down. At the ends `at` clamps, so the one neighbour
        // there is used.
        return Point{around_y(u) * at(i).x + Vec3{0.0f, at(i).y, 0.0f},
                     around_y(u) * along.y + Vec3{0.0f, -along.x, 0.0f}};
    });
    return finish(std::move(s), std::move(material));
}
