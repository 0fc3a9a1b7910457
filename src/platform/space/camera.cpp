/*
 * Maps points between the world and the screen. `project` and `at_depth` undo each other for
 * points in front of the camera: both measure against half the height seen at a depth, which grows
 * with distance in perspective and stays fixed without it. `ray` and `in_view` build on these two.
 * The camera belongs to its world's list from `entered` to `leaving`.
 */
#include "platform/space/camera.h"

#include "platform/base/numbers.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"

void Camera::entered() {
    world()->add(*this);
}

void Camera::leaving() {
    world()->remove(*this);
}

void Camera::make_current() {
    if (inside_tree())
        world()->set_camera(*this);
}

// The world's own size goes before the window's content. Where neither gives a usable size the
// answer is 1 by 1, because the callers divide by both sides.
Vec2 Camera::view_size() const {
    const Vec2 own = inside_tree() ? world()->view_size : Vec2{};
    const Vec2 size = own.x > 0.0f ? own : inside_tree() ? tree()->content_size() : Vec2{};
    return size.x > 0.0f && size.y > 0.0f ? size : Vec2{1.0f, 1.0f};
}

// With `keeps_width`, 90 degrees across at aspect 2 become 2 * atan(1 / 2), about 53 degrees
// upright.
float Camera::vertical_fov(float aspect) const {
    const float fov = radians(fov_deg);
    return keeps_width ? 2.0f * std::atan(std::tan(fov * 0.5f) / aspect) : fov;
}

Mat4 Camera::projection(float aspect, float near, float far) const {
    if (ortho_height > 0.0f)
        return Mat4::orthographic(ortho_height * aspect, ortho_height, near, far);
    return Mat4::perspective(vertical_fov(aspect), aspect, near, far);
}

Vec2 Camera::project(Vec3 point) const {
    const Vec2 size = view_size();
    const Vec3 p = to_local(point);
    const float aspect = size.x / size.y;
    const float half = ortho_height > 0.0f ? ortho_height * 0.5f
                                           : std::tan(vertical_fov(aspect) * 0.5f) * std::abs(p.z);
    // The lower limit keeps a point at the eye's own depth from dividing by zero.
    const float y = p.y / std::max(half, 1e-9f), x = p.x / std::max(half * aspect, 1e-9f);
    return {(x * 0.5f + 0.5f) * size.x, (0.5f - y * 0.5f) * size.y};
}

bool Camera::behind(Vec3 point) const {
    return to_local(point).z >= -near_m;
}

Vec3 Camera::at_depth(Vec2 screen, float depth) const {
    const Vec2 size = view_size();
    const float aspect = size.x / size.y;
    const float half =
        ortho_height > 0.0f ? ortho_height * 0.5f : std::tan(vertical_fov(aspect) * 0.5f) * depth;
    return to_global({(screen.x / size.x * 2.0f - 1.0f) * half * aspect,
                      (1.0f - screen.y / size.y * 2.0f) * half, -depth});
}

Ray Camera::ray(Vec2 screen) const {
    // Without perspective the rays run parallel, so each one starts at its own point beside the
    // camera.
    const Vec3 from = ortho_height > 0.0f ? at_depth(screen, 0.0f) : global_position();
    return {from, (at_depth(screen, 1.0f) - from).normalized()};
}

bool Camera::in_view(Vec3 point) const {
    const Vec2 size = view_size(), at = project(point);
    // `project` uses the absolute depth, so points behind the camera also land on the screen and
    // must be ruled out here.
    return !behind(point) && at.x >= 0.0f && at.y >= 0.0f && at.x <= size.x && at.y <= size.y;
}
