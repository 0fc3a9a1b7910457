/*
 * Follows the triangles of a mesh on the processor, to tell which parts of the picture a moved
 * thing or a new shadow touches. follow comes first: it stores the points in the world, now and
 * before, and marks those that moved. cover and receive then project these points through Sighted
 * and add a box for each triangle that matters to the RedrawArea.
 */
#include "platform/render/outline.h"

#include <algorithm>
#include <array>

namespace {

using Rows = std::array<float, 12>;

// Blends the 3x4 matrices of up to four joints by their weights, then moves the point by the
// blend. Weights are bytes that should add up to 255: 128 and 127 give shares of 0.502 and 0.498.
// A smaller sum would pull the point towards the origin of the world.
Vec3 moved_by(const std::vector<Rows>& joints, const GpuJoints& by, Vec3 p) {
    constexpr float WHOLE = 1.0f / 255.0f;
    Rows r{};
    for (std::size_t k = 0; k < 4; ++k) {
        if (!by.weights[k])
            continue;
        const Rows& joint = joints[by.joints[k]];
        const float share = static_cast<float>(by.weights[k]) * WHOLE;
        for (std::size_t i = 0; i < r.size(); ++i)
            r[i] += share * joint[i];
    }
    return {r[0] * p.x + r[1] * p.y + r[2] * p.z + r[3],
            r[4] * p.x + r[5] * p.y + r[6] * p.z + r[7],
            r[8] * p.x + r[9] * p.y + r[10] * p.z + r[11]};
}

// Points as an eye or a lamp sees them.
class Sighted {
public:
    // Meant for one call on each object: behind_ and nearest_ are gathered, not reset. The view
    // and the points are kept as pointers and must outlive it.
    void look(const Mat4& view, const std::vector<Vec3>& points) {
        view_ = &view;
        points_ = &points;
        seen_.resize(points.size());
        for (std::size_t i = 0; i < points.size(); ++i) {
            const Vec3 at = points[i];
            const Vec4 p = view * Vec4{at.x, at.y, at.z, 1.0f};
            // For a point at or behind the eye this is infinite or mirrored, so once behind_ is
            // set triangle() no longer reads seen_.
            const float to = 1.0f / p.w;
            seen_[i] = {p.x * to, p.y * to, p.z * to};
            behind_ |= p.w < NEAR;
            nearest_ = std::min(nearest_, p.w);
        }
    }
    [[nodiscard]] Box triangle(const std::uint32_t* at) const {
        if (behind_)
            return seen_in(
                *view_, Box{}.add((*points_)[at[0]]).add((*points_)[at[1]]).add((*points_)[at[2]]));
        const Vec3 a = seen_[at[0]], b = seen_[at[1]], c = seen_[at[2]];
        return {min(min(a, b), c), max(max(a, b), c)};
    }
    // How far a way in the world may lead there.
    [[nodiscard]] Vec3 reach(float way_m) const {
        // The lengths of the matrix's first two rows tell how far a metre can shift x and y before
        // the division by w. With a row length of 1.5, a way of 0.1 and the nearest point at 2,
        // the reach is 1.5 * 0.1 / 2 = 0.075. Taking the nearest point makes it the largest for
        // the whole thing.
        const Mat4& m = *view_;
        const float to = way_m / std::max(nearest_, NEAR);
        return Vec3{Vec3{m.x.x, m.y.x, m.z.x}.length(), Vec3{m.x.y, m.y.y, m.z.y}.length(), 0.0f} *
               to;
    }

private:
    static constexpr float NEAR = 0.01f;
    const Mat4* view_ = nullptr;
    const std::vector<Vec3>* points_ = nullptr;
    std::vector<Vec3> seen_;
    float nearest_ = 1e9f;
    bool behind_ = false;
};

}  // namespace

void Outline::follow(const Pose& pose, const JointSet& moved) {
    knew_ = knows(pose.mesh);
    if (!knew_) {
        mesh_ = pose.mesh.id();
        revision_ = pose.mesh.revision();
        triangles_.clear();
        std::uint32_t count = 0;
        for (const Surface& s : pose.mesh.surfaces) {
            // Surfaces number their points from 0, but share one list here: after a surface of 100
            // points, index 0 of the next becomes 100.
            for (const std::uint32_t index : s.indices)
                triangles_.push_back(count + index);
            count += static_cast<std::uint32_t>(s.positions.size());
        }
        // Drops an unfinished last triangle, since cover and receive read three indices at a time.
        triangles_.resize(triangles_.size() / 3 * 3);
        points_.assign(count, {});
        moved_.resize(count);
    }
    // Must happen before the points move. For a mesh that was not known these are zeros, which
    // cover skips by knew_.
    before_ = points_;
    reach_m_ = pose.reach_m;
    static thread_local std::vector<Rows> joints;
    joints.assign(256, {});
    for (std::size_t i = 0; pose.joints && i < std::min(pose.joints->size(), joints.size()); ++i)
        rows_of(pose.place * (*pose.joints)[i], joints[i].data());
    std::size_t i = 0;
    for (const Surface& s : pose.mesh.surfaces) {
        for (const Vec3 p : s.positions) {
            if (pose.joints) {
                // shares runs through the points of all surfaces in order, just as i does.
                const GpuJoints& by = pose.shares[i];
                // On a new mesh each point has to be worked out once, whatever `moved` says. Later
                // a point that hangs on no moved joint keeps its old place.
                moved_[i] = !knew_;
                for (std::size_t k = 0; k < 4; ++k)
                    moved_[i] |= by.weights[k] && moved[by.joints[k]];
                if (moved_[i])
                    points_[i] = moved_by(joints, by, p);
            } else {
                moved_[i] = 1;
                points_[i] = pose.place * p;
            }
            ++i;
        }
    }
}

void Outline::cover(const Mat4& eye, RedrawArea& area) const {
    for (const std::vector<Vec3>* points : {&points_, &before_}) {
        if (points == &before_ && !knew_)
            break;
        Sighted seen;
        seen.look(eye, *points);
        const Vec3 reach = seen.reach(reach_m_);
        for (std::size_t i = 0; i < triangles_.size(); i += 3) {
            const std::uint32_t* at = &triangles_[i];
            // One moved corner is enough to change the triangle. The same marks serve for both
            // places, so that what it uncovers is redrawn too.
            if (!(moved_[at[0]] | moved_[at[1]] | moved_[at[2]]))
                continue;
            const Box box = seen.triangle(at);
            area.add({box.min - reach, box.max + reach});
        }
    }
}

void Outline::receive(const Mat4& lamp, const LightReach& reach, const Mat4& eye,
                      RedrawArea& area) const {
    // Goes through all triangles, moved or not: a shadow can change on a thing that stands still.
    // The lamp's view decides whether a triangle counts, the eye's view where it lies in the
    // picture.
    Sighted lit, seen;
    lit.look(lamp, points_);
    seen.look(eye, points_);
    const Vec3 aside = seen.reach(reach_m_);
    for (std::size_t i = 0; i < triangles_.size(); i += 3) {
        const std::uint32_t* at = &triangles_[i];
        if (!reach.falls_on(lit.triangle(at)))
            continue;
        const Box box = seen.triangle(at);
        area.add({box.min - aside, box.max + aside});
    }
}
