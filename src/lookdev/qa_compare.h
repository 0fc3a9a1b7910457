#pragma once

#include <cmath>

#include "platform/space/space_node.h"
#include "room/camera_rig.h"

// What the checks of the room call the same.
namespace qa_checks {

inline constexpr double CUT_S = 0.65;  // a close-up has opened or closed by then
inline constexpr float SAME = 1e-4f;   // metres, radians

inline bool near(float a, float b, float by = SAME) {
    return std::abs(a - b) <= by;
}
inline bool near(Vec2 a, Vec2 b, float by = SAME) {
    return near(a.x, b.x, by) && near(a.y, b.y, by);
}
inline bool near(Vec3 a, Vec3 b, float by = SAME) {
    return distance(a, b) <= by;
}
inline bool near(const Transform& a, const Transform& b) {
    return near(a.origin, b.origin) && near(a.basis.x, b.basis.x) && near(a.basis.z, b.basis.z);
}
inline bool same(const CameraRig::Pose& a, const CameraRig::Pose& b) {
    return near(a.eye, b.eye) && near(a.look, b.look);
}

}  // namespace qa_checks
