#pragma once

#include <vector>

#include "platform/render/light_reach.h"
#include "platform/render/mesh_store.h"
#include "platform/render/redraw_area.h"

// A thing's own triangles as one kind of picture shows them. Near the eye they tell far closer than
// boxes what has changed.
class Outline {
public:
    struct Pose {
        const Mesh& mesh;
        const std::vector<GpuJoints>& shares;
        const std::vector<Transform>* joints = nullptr;  // null: it is stiff
        Transform place;
        float reach_m = 0.0f;  // how far its programs move points
    };

    [[nodiscard]] bool known() const { return !points_.empty(); }
    // Its shape as well, so that what it covered is told with what it covers.
    [[nodiscard]] bool knows(const Mesh& mesh) const {
        return known() && mesh_ == mesh.id() && revision_ == mesh.revision();
    }
    // What these joints move goes on, or all of a stiff thing.
    void follow(const Pose& pose, const JointSet& moved);

    // Where it has moved: what that covers now and, if it was known, covered before.
    void cover(const Mat4& eye, RedrawArea& area) const;
    // Where new shadows may fall on it.
    void receive(const Mat4& lamp, const LightReach& reach, const Mat4& eye,
                 RedrawArea& area) const;

private:
    std::vector<Vec3> points_, before_;  // in the world
    std::vector<std::uint32_t> triangles_;
    std::vector<char> moved_;  // each point
    std::uint64_t mesh_ = 0, revision_ = 0;
    float reach_m_ = 0.0f;
    bool knew_ = false;
};
