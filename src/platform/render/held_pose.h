#pragma once

#include <vector>

#include "platform/render/gl.h"
#include "platform/render/mesh_store.h"

// A figure as one kind of picture shows it. A joint follows the figure's own only once that can be
// told there: a crow at rest mostly moves its head, and the rest of it need not be drawn again.
class HeldPose {
public:
    // What is asked before `follow`: all of them, or those that move something of this mesh too
    // far.
    void let_go() { moved_.set(); }
    template <typename Seen>  // bool(Vec3 then, Vec3 now)
    void compare(const GpuMesh& mesh, const Transform& place_then, const Transform& place_now,
                 const std::vector<Transform>& now, const Seen& seen);
    void follow(const std::vector<Transform>& now);
    void rest() { moved_.reset(); }

    [[nodiscard]] const JointSet& moved() const { return moved_; }  // since the last picture
    [[nodiscard]] const std::vector<Transform>& joints() const { return joints_; }
    [[nodiscard]] GLuint buffer() const { return buffer_; }

private:
    std::vector<Transform> joints_;
    JointSet moved_;
    GlBuffer buffer_;
};

template <typename Seen>
void HeldPose::compare(const GpuMesh& mesh, const Transform& place_then, const Transform& place_now,
                       const std::vector<Transform>& now, const Seen& seen) {
    if (joints_.size() != now.size())
        return let_go();
    for (const GpuMesh::Reach& reach : mesh.reaches) {
        if (reach.joint >= now.size() || moved_[reach.joint])
            continue;
        const Transform before = place_then * joints_[reach.joint],
                        after = place_now * now[reach.joint];
        for (const Vec3 corner : reach.corners) {
            if (seen(before * corner, after * corner)) {
                moved_.set(reach.joint);
                break;
            }
        }
    }
}
