/*
 * Builds the signs' meshes in code. The Z is a height field around a bent line: a grid is laid
 * over it, each point is lifted to the surface of a round stroke, and the front and back sheets
 * meet at the edge. The exclamation mark is an outline turned about its upright axis. Each mesh is
 * built at the first call and shared from then on, while material() makes a new one for every
 * caller.
 */
#include "features/crow_anim/round_glyphs.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/base/numbers.h"
#include "platform/space/mesh_shapes.h"

namespace round_glyphs {

namespace {

// Half a circle's outline, from straight down (-90°) to straight up.
void add_arc(std::vector<Vec2>& outline, float radius, float middle, float from_deg, float to_deg) {
    constexpr int STEPS = 8;
    // Both ends are included, so an arc adds nine points, from the lower to the upper.
    for (int i = 0; i <= STEPS; ++i) {
        const float angle = radians(lerp(from_deg, to_deg, static_cast<float>(i) / STEPS));
        outline.push_back({radius * std::cos(angle), middle + radius * std::sin(angle)});
    }
}

// How thick the stroke is at a point of the sign, and where its middle line runs nearest.
struct Stroke {
    static constexpr float RADIUS = 0.15f;
    std::vector<Vec2> line;

    [[nodiscard]] Vec2 nearest(Vec2 point) const {
        Vec2 best = line.front();
        for (std::size_t i = 1; i < line.size(); ++i) {
            const Vec2 way = line[i] - line[i - 1];
            // The clamp keeps the nearest point between the two ends, which also rounds the ends
            // of the stroke. Two equal points in a row would divide by zero here.
            const float share =
                std::clamp(dot(point - line[i - 1], way) / dot(way, way), 0.0f, 1.0f);
            const Vec2 here = line[i - 1] + way * share;
            if ((point - here).length() < (point - best).length())
                best = here;
        }
        return best;
    }
};

// One skin over the whole stroke. Rods put together would show through each other while they fade.
MeshRef rounded(const Stroke& stroke, float half_size) {
    constexpr int CELLS = 24;
    constexpr float RADIUS = Stroke::RADIUS;
    const float step = 2.0f * half_size / CELLS;
    Surface skin;
    std::vector<bool> inside;
    for (const float front : {1.0f, -1.0f})
        for (int y = 0; y <= CELLS; ++y)
            for (int x = 0; x <= CELLS; ++x) {
                Vec2 point{static_cast<float>(x) * step - half_size,
                           static_cast<float>(y) * step - half_size};
                const Vec2 middle = stroke.nearest(point);
                const Vec2 out = point - middle;
                const float away = out.length();
                inside.push_back(away < RADIUS);
                // Points outside are pulled back onto the edge of the stroke. Their depth below
                // becomes 0, the same on both sheets, so the skin closes there without a wall and
                // the edge is smoother than the grid.
                if (away > RADIUS)
                    point = middle + out * (RADIUS / away);
                const float rest = std::sqrt(std::max(RADIUS * RADIUS - away * away, 0.0f)) * front;
                skin.positions.push_back({point.x, point.y, rest});
                skin.normals.push_back(
                    Vec3{point.x - middle.x, point.y - middle.y, rest}.normalized());
                skin.uvs.push_back({});
            }
    constexpr std::uint32_t ROW = CELLS + 1;
    for (std::uint32_t side = 0; side < 2; ++side)
        for (std::uint32_t y = 0; y < CELLS; ++y)
            for (std::uint32_t x = 0; x < CELLS; ++x) {
                // The front sheet's 25 x 25 points come first, then the back's: the back's first
                // point is number 625.
                const std::uint32_t a = side * ROW * ROW + y * ROW + x, b = a + 1, c = b + ROW,
                                    d = a + ROW;
                // One corner inside is enough to keep a cell; its other corners already lie on the
                // edge.
                if (!inside[a] && !inside[b] && !inside[c] && !inside[d])
                    continue;
                // The back is wound the other way round, so that its faces look outward as well.
                if (side == 0)
                    skin.indices.insert(skin.indices.end(), {a, b, c, a, c, d});
                else
                    skin.indices.insert(skin.indices.end(), {a, c, b, a, d, c});
            }
    auto mesh = std::make_shared<Mesh>();
    mesh->surfaces.push_back(std::move(skin));
    mesh->changed();
    return mesh;
}

}  // namespace

const MeshRef& z_mesh() {
    // The grid must reach past the line's end plus the stroke's radius: 0.36 + 0.15 = 0.51, within
    // 0.54.
    static const MeshRef mesh =
        rounded({{{-0.36f, 0.35f}, {0.36f, 0.35f}, {-0.36f, -0.35f}, {0.36f, -0.35f}}}, 0.54f);
    return mesh;
}

namespace {

MeshRef bang(float wider) {
    std::vector<Vec2> outline;
    // The outline runs from the lowest point up and touches the axis between dot and bar. The dot
    // ends at -0.23 and the bar begins at -0.06; the rim's extra 0.052 on both sides still leaves
    // a gap of 0.066.
    add_arc(outline, 0.135f + wider, -0.365f, -90.0f, 90.0f);  // the dot
    add_arc(outline, 0.1f + wider, 0.04f, -90.0f, 0.0f);       // the bar, wider at its top
    add_arc(outline, 0.15f + wider, 0.35f, 0.0f, 90.0f);
    return make_turned(outline, nullptr, 20);
}

}  // namespace

const MeshRef& bang_mesh() {
    static const MeshRef mesh = bang(0.0f);
    return mesh;
}

const MeshRef& bang_rim() {
    static const MeshRef mesh = bang(0.052f);
    return mesh;
}

std::shared_ptr<Material> material(float alpha) {
    return Material::plain(WHITE.with_alpha(alpha), {.blend = Blend::ALPHA, .unshaded = true});
}

}  // namespace round_glyphs
