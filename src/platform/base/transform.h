#pragma once

#include "platform/base/vec.h"

// Rotations, places and projections. Right-handed, y up; cameras and lights look along their -z.
// Euler angles are {pitch, yaw, roll} about x, y, z; yaw is applied outermost, roll innermost.

struct Quat {
    float x = 0.0f, y = 0.0f, z = 0.0f, w = 1.0f;

    static Quat axis_angle(Vec3 axis, float angle);
    static Quat from_euler(Vec3 angles);
    // The shortest turn that brings one direction to another; opposite ones turn about any
    // axis square to them.
    static Quat between(Vec3 from, Vec3 to);

    [[nodiscard]] Quat inverse() const { return {-x, -y, -z, w}; }
    [[nodiscard]] Quat normalized() const;
    [[nodiscard]] float angle() const;  // how far it turns, 0 to half a turn
    constexpr bool operator==(const Quat&) const = default;
};
Quat operator*(Quat a, Quat b);
Vec3 operator*(Quat q, Vec3 v);
constexpr float dot(Quat a, Quat b) {
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}
// Takes the shorter way round.
Quat slerp(Quat from, Quat to, float t);

// Three columns: where the x, y and z axes point, with their scale.
struct Basis {
    Vec3 x{1.0f, 0.0f, 0.0f}, y{0.0f, 1.0f, 0.0f}, z{0.0f, 0.0f, 1.0f};

    Basis() = default;
    constexpr Basis(Vec3 x_axis, Vec3 y_axis, Vec3 z_axis) : x(x_axis), y(y_axis), z(z_axis) {}
    explicit Basis(Quat rotation, Vec3 scale = Vec3::all(1.0f));
    static Basis from_euler(Vec3 angles) { return Basis(Quat::from_euler(angles)); }
    // -z points along `direction`.
    static Basis looking(Vec3 direction, Vec3 up = UP);

    [[nodiscard]] float determinant() const { return dot(x, cross(y, z)); }
    [[nodiscard]] Basis inverse() const;  // of a flat basis: the identity
    [[nodiscard]] Basis transposed() const;
    [[nodiscard]] Basis orthonormalized() const;
    [[nodiscard]] Vec3 scale() const;  // a mirrored basis has a negative one
    [[nodiscard]] Quat rotation() const;
    [[nodiscard]] Vec3 euler() const;
    constexpr bool operator==(const Basis&) const = default;
};
constexpr Vec3 operator*(const Basis& b, Vec3 v) {
    return b.x * v.x + b.y * v.y + b.z * v.z;
}
constexpr Basis operator*(const Basis& a, const Basis& b) {
    return {a * b.x, a * b.y, a * b.z};
}

struct Transform {
    Basis basis;
    Vec3 origin;

    Transform() = default;
    constexpr Transform(const Basis& b, Vec3 o) : basis(b), origin(o) {}
    Transform(Quat rotation, Vec3 o, Vec3 scale = Vec3::all(1.0f))
        : basis(rotation, scale), origin(o) {}
    static constexpr Transform at(Vec3 o) { return {Basis{}, o}; }
    static Transform looking_at(Vec3 from, Vec3 target, Vec3 up = UP) {
        return {Basis::looking(target - from, up), from};
    }

    [[nodiscard]] Transform inverse() const;
    constexpr bool operator==(const Transform&) const = default;
};
constexpr Vec3 operator*(const Transform& t, Vec3 point) {
    return t.basis * point + t.origin;
}
constexpr Transform operator*(const Transform& a, const Transform& b) {
    return {a.basis * b.basis, a * b.origin};
}
// Origin and scale go straight, the rotation spherically.
Transform mix(const Transform& from, const Transform& to, float t);

struct Transform2D {
    Vec2 x{1.0f, 0.0f}, y{0.0f, 1.0f}, origin;

    static Transform2D at(Vec2 origin, float rotation = 0.0f, Vec2 scale = {1.0f, 1.0f});
    [[nodiscard]] Transform2D inverse() const;
    constexpr bool operator==(const Transform2D&) const = default;
};
constexpr Vec2 operator*(const Transform2D& t, Vec2 p) {
    return t.x * p.x + t.y * p.y + t.origin;
}
constexpr Transform2D operator*(const Transform2D& a, const Transform2D& b) {
    return {a.x * b.x.x + a.y * b.x.y, a.x * b.y.x + a.y * b.y.y, a * b.origin};
}

// Four columns, as the GPU takes them.
struct Mat4 {
    Vec4 x{1, 0, 0, 0}, y{0, 1, 0, 0}, z{0, 0, 1, 0}, w{0, 0, 0, 1};

    Mat4() = default;
    constexpr Mat4(Vec4 cx, Vec4 cy, Vec4 cz, Vec4 cw) : x(cx), y(cy), z(cz), w(cw) {}
    explicit Mat4(const Transform& t);
    // `fov` is the vertical field of view in radians.
    static Mat4 perspective(float fov, float aspect, float near, float far);
    static Mat4 orthographic(float width, float height, float near, float far);
    [[nodiscard]] Mat4 inverse() const;
    [[nodiscard]] const float* data() const { return &x.x; }
};
constexpr Vec4 operator*(const Mat4& m, Vec4 v) {
    return m.x * v.x + m.y * v.y + m.z * v.z + m.w * v.w;
}
constexpr Mat4 operator*(const Mat4& a, const Mat4& b) {
    return {a * b.x, a * b.y, a * b.z, a * b.w};
}
