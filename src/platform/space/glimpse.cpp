/*
 * Finds, without drawing, which visual lies nearest to the eye at each sample of a small square
 * grid on the screen. The constructor drops nodes by their bounds, bends those with bones or
 * shapes, moves their points into grid space and hands the triangles to `cover`, which keeps the
 * nearest depth for each sample. Without a camera, or with an orthographic one, the grid stays as
 * it was made.
 */
#include "platform/space/glimpse.h"

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/space/draw_words.h"
#include "platform/space/space_world.h"

namespace {

constexpr float GONE = 0.95f;  // transparency from which nobody sees a thing

// Takes points of the world to {column * depth, row * depth, depth}. Divided by its depth a point
// lies on the grid; undivided, points behind the eye do no harm.
Transform onto_grid(const Camera& camera, Vec2 first, float step) {
    const Vec2 size = camera.view_size();
    const float half = std::tan(camera.vertical_fov(size.x / size.y) * 0.5f);
    // A view 1000 high with `half` at 0.5 and a step of 10 gives 100 grid steps to the metre at
    // depth 1.
    const float scale = size.y * 0.5f / half / step;  // grid steps at one metre's depth
    const Vec2 centre = (size * 0.5f - first) / step;
    // The last column turns z = -2 into depth 2 and adds the centre twice, which the division by
    // depth makes once again.
    const Basis basis{{scale, 0.0f, 0.0f}, {0.0f, -scale, 0.0f}, {-centre.x, -centre.y, -1.0f}};
    return Transform{basis, {}} * camera.global_transform().inverse();
}

struct Span {
    int from, to;  // both belong to it
    [[nodiscard]] bool empty() const { return from > to; }
};

// Keeps the whole numbers between the two: on a side of 5, 1.2 to 3.7 gives 2 to 3. The limits
// reach one past the grid, so 7 to 7.5 gives 5 to 4, which is empty. Clamping first also keeps
// huge values within an int.
Span span(float least, float most, int side) {
    const auto last = static_cast<float>(side - 1);
    return {static_cast<int>(std::ceil(std::clamp(least, 0.0f, last + 1.0f))),
            static_cast<int>(std::floor(std::clamp(most, -1.0f, last)))};
}

bool may_show(const Box& box, const Transform& onto, int side, float near) {
    Box flat;
    for (int i = 0; i < 8; ++i) {
        const Vec3 p = onto * box.corner(i);
        if (p.z < near)
            return true;  // around the eye, or behind it: its triangles will tell
        flat.add(p / p.z);
    }
    return !span(flat.min.x, flat.max.x, side).empty() &&
           !span(flat.min.y, flat.max.y, side).empty();
}

std::vector<Vec3> points_now(const MeshNode& node, std::size_t index) {
    std::vector<Vec3> points, normals;
    node.bend(index, points, normals);
    const Surface& surface = node.mesh()->surfaces[index];
    // Without joints for each point the surface is only bent by its shapes.
    if (!node.bones() || surface.joints.size() != points.size())
        return points;
    const std::vector<Transform>& joints = node.bones()->joints;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const auto& weight = surface.weights[i];
        const float shares[]{weight.x, weight.y, weight.z, weight.w};
        // Each point becomes the sum of where its joints take it, weighted by their shares. Joints
        // beyond the skeleton's list are left out.
        Vec3 moved;
        for (std::size_t k = 0; k < 4; ++k)
            if (shares[k] > 0.0f && surface.joints[i][k] < joints.size())
                moved += joints[surface.joints[i][k]] * points[i] * shares[k];
        points[i] = moved;
    }
    return points;
}

}  // namespace

struct Glimpse::Triangle {
    Vec3 a, b, c;
    float near;
};

// The odd side puts one sample right on `middle`: with 4 samples and a reach of 20 the side is 9,
// the step 5, and sample 4 lies in the centre.
Glimpse::Glimpse(const SpaceWorld& world, Vec2 middle, float reach, int samples, const Hides& hides)
    : side_(2 * samples + 1),
      step_(reach / static_cast<float>(samples)),
      grid_(static_cast<std::size_t>(side_ * side_)) {
    const Camera* camera = world.camera();
    if (!camera || camera->ortho_height > 0.0f)
        return;
    const Transform onto = onto_grid(*camera, middle - Vec2{reach, reach}, step_);
    std::vector<Vec3> points;
    for (const Visual* visual : world.visuals()) {
        const auto* node = as<const MeshNode>(visual);
        if (!node || !node->mesh() || !(node->layers() & camera->layers) ||
            node->transparency() > GONE || !node->visible_in_tree() ||
            !may_show(node->global_bounds(), onto, side_, camera->near_m))
            continue;
        const Transform place = onto * node->global_transform();
        // Mirroring turns the winding round, so front and back change places: a mirrored thing
        // that shows its front faces passes front = false and back = true.
        const bool mirrored = node->global_transform().basis.determinant() < 0.0f;
        for (std::size_t i = 0; i < node->mesh()->surfaces.size(); ++i) {
            const MaterialRef material = node->active_material(i);
            if (!hides(*node, material.get()))
                continue;
            const Faces faces = material ? drawn_state(*material).faces : Faces::FRONT;
            const bool front = faces != (mirrored ? Faces::FRONT : Faces::BACK);
            const bool back = faces != (mirrored ? Faces::BACK : Faces::FRONT);
            const Surface& surface = node->mesh()->surfaces[i];
            // A copy, since the points are moved into grid space in place.
            points =
                node->bones() || !surface.shapes.empty() ? points_now(*node, i) : surface.positions;
            for (Vec3& point : points)
                point = place * point;
            for (std::size_t k = 0; k + 2 < surface.indices.size(); k += 3)
                cover({points[surface.indices[k]], points[surface.indices[k + 1]],
                       points[surface.indices[k + 2]], camera->near_m},
                      *node, front, back);
        }
    }
}

void Glimpse::cover(const Triangle& t, const Visual& visual, bool front, bool back) {
    const auto& [a, b, c, near] = t;
    Span columns{0, side_ - 1}, rows = columns;
    if (a.z < near && b.z < near && c.z < near)
        return;
    // Only a triangle wholly beyond the near distance can be divided by depth to narrow the
    // search; one that crosses it is tried against the whole grid.
    if (a.z > near && b.z > near && c.z > near) {
        const Vec3 pa = a / a.z, pb = b / b.z, pc = c / c.z;
        columns = span(std::min({pa.x, pb.x, pc.x}), std::max({pa.x, pb.x, pc.x}), side_);
        rows = span(std::min({pa.y, pb.y, pc.y}), std::max({pa.y, pb.y, pc.y}), side_);
        if (columns.empty() || rows.empty())
            return;
    }
    // A sample is the ray {column, row, 1}; it meets the triangle when it passes all three of its
    // sides on the same hand. That holds also for triangles that reach behind the eye.
    const Vec3 across_a = cross(b, c), across_b = cross(c, a), across_c = cross(a, b);
    // The sign tells which face the eye sees, negative being the front. Zero means the triangle is
    // seen edge-on or has no area.
    const float volume = dot(a, across_a);
    if (volume == 0.0f || !(volume < 0.0f ? front : back))
        return;
    const float hand = volume > 0.0f ? 1.0f : -1.0f;
    for (int row = rows.from; row <= rows.to; ++row) {
        for (int column = columns.from; column <= columns.to; ++column) {
            const Vec3 ray{static_cast<float>(column), static_cast<float>(row), 1.0f};
            const float sa = hand * dot(ray, across_a), sb = hand * dot(ray, across_b),
                        sc = hand * dot(ray, across_c);
            // Zero counts as inside, so a sample on an edge shared by two triangles is not lost
            // between them.
            if (sa < 0.0f || sb < 0.0f || sc < 0.0f || sa + sb + sc <= 0.0f)
                continue;
            // The three crosses add up to the triangle's normal, so this is where the ray meets
            // its plane. As the ray's z is 1, the result is the depth: a volume of 8 over a sum of
            // 4 lies 2 metres away.
            const float depth = hand * volume / (sa + sb + sc);
            Sample& sample = grid_[static_cast<std::size_t>(row * side_ + column)];
            // At equal depth the visual that came first stays.
            if (depth > near && depth < sample.depth)
                sample = {&visual, depth};
        }
    }
}
