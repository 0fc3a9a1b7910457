/*
 * Small value types of two, three and four floats with arithmetic that works component by
 * component. The compound operators change their left side and return it, while the free ones
 * build a new value. Division follows plain float rules and does not test its divisor; only
 * normalized() checks for a zero length first.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

// Points, directions and sizes. A place that does not exist is `none()`: all infinite.

struct Vec2 {
    float x = 0.0f, y = 0.0f;

    // Infinity equals itself, unlike NaN, so comparing with `none()` works as well as asking
    // finite().
    static constexpr Vec2 none() {
        return {std::numeric_limits<float>::infinity(), std::numeric_limits<float>::infinity()};
    }
    // One infinite or NaN component is enough to fail.
    [[nodiscard]] bool finite() const { return std::isfinite(x) && std::isfinite(y); }
    // hypot keeps the squares from overflowing or vanishing for very large or small components.
    [[nodiscard]] float length() const { return std::hypot(x, y); }
    // Saves the root where lengths are only compared: the order of the squares is the same.
    [[nodiscard]] constexpr float length_squared() const { return x * x + y * y; }
    // Zero stays zero.
    [[nodiscard]] Vec2 normalized() const {
        // A NaN length also fails the test below and gives zero. An infinite one passes it, and
        // infinity over infinity is NaN, so ask finite() first where `none()` can arrive.
        const float l = length();
        return l > 0.0f ? Vec2{x / l, y / l} : Vec2{};
    }
    // Positive angles turn clockwise on a screen, where y points down.
    [[nodiscard]] Vec2 rotated(float angle) const {
        // A quarter turn takes {1, 0} to {0, 1}: from right to down on a screen.
        const float c = std::cos(angle), s = std::sin(angle);
        return {x * c - y * s, x * s + y * c};
    }

    constexpr Vec2& operator+=(Vec2 b) { return x += b.x, y += b.y, *this; }
    constexpr Vec2& operator-=(Vec2 b) { return x -= b.x, y -= b.y, *this; }
    constexpr Vec2& operator*=(float s) { return x *= s, y *= s, *this; }
    constexpr Vec2& operator/=(float s) { return x /= s, y /= s, *this; }
    constexpr bool operator==(const Vec2&) const = default;
};
constexpr Vec2 operator+(Vec2 a, Vec2 b) {
    return {a.x + b.x, a.y + b.y};
}
constexpr Vec2 operator-(Vec2 a, Vec2 b) {
    return {a.x - b.x, a.y - b.y};
}
constexpr Vec2 operator-(Vec2 a) {
    return {-a.x, -a.y};
}
// Scales each axis by its own factor; for a single number out of two vectors there are dot() and
// cross().
constexpr Vec2 operator*(Vec2 a, Vec2 b) {
    return {a.x * b.x, a.y * b.y};
}
constexpr Vec2 operator/(Vec2 a, Vec2 b) {
    return {a.x / b.x, a.y / b.y};
}
constexpr Vec2 operator*(Vec2 a, float s) {
    return {a.x * s, a.y * s};
}
constexpr Vec2 operator*(float s, Vec2 a) {
    return a * s;
}
constexpr Vec2 operator/(Vec2 a, float s) {
    return {a.x / s, a.y / s};
}
constexpr float dot(Vec2 a, Vec2 b) {
    return a.x * b.x + a.y * b.y;
}
// The signed area of the parallelogram between the two: {1, 0} with {0, 1} gives 1, swapped it
// gives -1, and parallel vectors give 0. For the two axes of a Transform2D it is the determinant.
constexpr float cross(Vec2 a, Vec2 b) {
    return a.x * b.y - a.y * b.x;
}
inline float distance(Vec2 a, Vec2 b) {
    return (a - b).length();
}

struct Vec3 {
    float x = 0.0f, y = 0.0f, z = 0.0f;

    static constexpr Vec3 none() {
        constexpr float far = std::numeric_limits<float>::infinity();
        return {far, far, far};
    }
    static constexpr Vec3 all(float v) { return {v, v, v}; }
    [[nodiscard]] bool finite() const {
        return std::isfinite(x) && std::isfinite(y) && std::isfinite(z);
    }
    // Squares the components directly, so the sum overflows to infinity for lengths beyond about
    // 1.8e19.
    [[nodiscard]] float length() const { return std::sqrt(length_squared()); }
    [[nodiscard]] constexpr float length_squared() const { return x * x + y * y + z * z; }
    // Zero stays zero.
    [[nodiscard]] Vec3 normalized() const {
        const float l = length();
        return l > 0.0f ? Vec3{x / l, y / l, z / l} : Vec3{};
    }
    [[nodiscard]] constexpr Vec2 xy() const { return {x, y}; }
    // The ground plane as a Vec2: here its y holds the z of the point.
    [[nodiscard]] constexpr Vec2 xz() const { return {x, z}; }
    // Drops the height but stays in three dimensions, so {3, 7, 4} becomes {3, 0, 4} with length
    // 5.
    [[nodiscard]] constexpr Vec3 flat() const { return {x, 0.0f, z}; }
    // Axes run from 0 to 2; whatever is neither 0 nor 1 reads z.
    [[nodiscard]] float operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
    [[nodiscard]] float& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }

    constexpr Vec3& operator+=(Vec3 b) { return x += b.x, y += b.y, z += b.z, *this; }
    constexpr Vec3& operator-=(Vec3 b) { return x -= b.x, y -= b.y, z -= b.z, *this; }
    constexpr Vec3& operator*=(float s) { return x *= s, y *= s, z *= s, *this; }
    constexpr Vec3& operator/=(float s) { return x /= s, y /= s, z /= s, *this; }
    constexpr bool operator==(const Vec3&) const = default;
};
constexpr Vec3 operator+(Vec3 a, Vec3 b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr Vec3 operator-(Vec3 a, Vec3 b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr Vec3 operator-(Vec3 a) {
    return {-a.x, -a.y, -a.z};
}
constexpr Vec3 operator*(Vec3 a, Vec3 b) {
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}
constexpr Vec3 operator/(Vec3 a, Vec3 b) {
    return {a.x / b.x, a.y / b.y, a.z / b.z};
}
constexpr Vec3 operator*(Vec3 a, float s) {
    return {a.x * s, a.y * s, a.z * s};
}
constexpr Vec3 operator*(float s, Vec3 a) {
    return a * s;
}
constexpr Vec3 operator/(Vec3 a, float s) {
    return {a.x / s, a.y / s, a.z / s};
}
constexpr float dot(Vec3 a, Vec3 b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
// Square to both, by the right-hand rule: x with y gives z. Swapping the arguments flips the
// result, and parallel vectors give zero.
constexpr Vec3 cross(Vec3 a, Vec3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float distance(Vec3 a, Vec3 b) {
    return (a - b).length();
}
// Each component is picked on its own, so the result may be neither argument: {1, 5, 0} and {3, 2,
// 0} give {1, 2, 0}. Folded over a set of points, min and max give the corners of its bounding
// box.
constexpr Vec3 min(Vec3 a, Vec3 b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
}
constexpr Vec3 max(Vec3 a, Vec3 b) {
    return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
}
constexpr Vec2 min(Vec2 a, Vec2 b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y)};
}
constexpr Vec2 max(Vec2 a, Vec2 b) {
    return {std::max(a.x, b.x), std::max(a.y, b.y)};
}

struct Vec4 {
    float x = 0.0f, y = 0.0f, z = 0.0f, w = 0.0f;

    // Leaves w out without dividing by it; a projected point needs that division done separately.
    [[nodiscard]] constexpr Vec3 xyz() const { return {x, y, z}; }
    constexpr bool operator==(const Vec4&) const = default;
};
constexpr Vec4 operator+(Vec4 a, Vec4 b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}
constexpr Vec4 operator-(Vec4 a, Vec4 b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w};
}
constexpr Vec4 operator*(Vec4 a, float s) {
    return {a.x * s, a.y * s, a.z * s, a.w * s};
}
constexpr float dot(Vec4 a, Vec4 b) {
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

inline constexpr Vec3 UP{0.0f, 1.0f, 0.0f};
