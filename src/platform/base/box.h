#pragma once

#include <array>
#include <optional>

#include "platform/base/transform.h"

// Boxes square to the axes. A fresh box is empty and takes the shape of whatever is added.
struct Box {
    Vec3 min = Vec3::all(std::numeric_limits<float>::infinity());
    Vec3 max = Vec3::all(-std::numeric_limits<float>::infinity());

    static constexpr Box at(Vec3 corner, Vec3 size) { return {corner, corner + size}; }
    static constexpr Box around(Vec3 center, Vec3 size) {
        return {center - size * 0.5f, center + size * 0.5f};
    }

    [[nodiscard]] constexpr bool empty() const {
        return max.x < min.x || max.y < min.y || max.z < min.z;
    }
    [[nodiscard]] constexpr Vec3 size() const { return empty() ? Vec3{} : max - min; }
    [[nodiscard]] constexpr Vec3 center() const { return (min + max) * 0.5f; }
    [[nodiscard]] constexpr Vec3 corner(int index) const {
        return {index & 1 ? max.x : min.x, index & 2 ? max.y : min.y, index & 4 ? max.z : min.z};
    }
    [[nodiscard]] constexpr Box grown(float by) const {
        return {min - Vec3::all(by), max + Vec3::all(by)};
    }
    [[nodiscard]] constexpr bool contains(Vec3 p) const {
        return p.x >= min.x && p.y >= min.y && p.z >= min.z && p.x <= max.x && p.y <= max.y &&
               p.z <= max.z;
    }
    // True only when they share more than `slack` on every axis: touching is not overlapping.
    [[nodiscard]] constexpr bool overlaps(const Box& b, float slack = 0.0f) const {
        return std::min(max.x, b.max.x) - std::max(min.x, b.min.x) > slack &&
               std::min(max.y, b.max.y) - std::max(min.y, b.min.y) > slack &&
               std::min(max.z, b.max.z) - std::max(min.z, b.min.z) > slack;
    }
    constexpr Box& add(Vec3 p) { return min = ::min(min, p), max = ::max(max, p), *this; }
    constexpr Box& add(const Box& b) {
        return min = ::min(min, b.min), max = ::max(max, b.max), *this;
    }
    // Share of the segment at which it enters, 0 when it begins inside; nothing when it misses.
    [[nodiscard]] std::optional<float> enter(Vec3 from, Vec3 to) const;
    constexpr bool operator==(const Box&) const = default;
};
// The box around a turned box.
Box operator*(const Transform& t, const Box& box);

struct Rect {
    Vec2 position, size;

    static constexpr Rect around(Vec2 center, Vec2 size) { return {center - size * 0.5f, size}; }

    [[nodiscard]] constexpr Vec2 end() const { return position + size; }
    [[nodiscard]] constexpr Vec2 center() const { return position + size * 0.5f; }
    // The near edges belong to it, the far ones do not.
    [[nodiscard]] constexpr bool contains(Vec2 p) const {
        return p.x >= position.x && p.y >= position.y && p.x < position.x + size.x &&
               p.y < position.y + size.y;
    }
    // Touching is not overlapping.
    [[nodiscard]] constexpr bool overlaps(const Rect& b) const {
        return position.x < b.end().x && b.position.x < end().x && position.y < b.end().y &&
               b.position.y < end().y;
    }
    [[nodiscard]] constexpr Rect grown(float by) const {
        return {position - Vec2{by, by}, size + Vec2{2 * by, 2 * by}};
    }
    [[nodiscard]] constexpr Rect merged(const Rect& b) const {
        const Vec2 from = min(position, b.position);
        return {from, max(end(), b.end()) - from};
    }
    // What both cover; of no size when they are apart.
    [[nodiscard]] constexpr Rect shared(const Rect& b) const {
        const Vec2 from = max(position, b.position);
        return {from, max(min(end(), b.end()) - from, Vec2{})};
    }
    constexpr bool operator==(const Rect&) const = default;
};
