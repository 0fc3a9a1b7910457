#pragma once

#include <array>

#include "platform/base/box.h"
#include "platform/base/color.h"

// Lengths on the four sides of a box.
struct Sides {
    float left = 0.0f, top = 0.0f, right = 0.0f, bottom = 0.0f;

    static constexpr Sides all(float v) { return {v, v, v, v}; }
    static constexpr Sides wide_high(float x, float y) { return {x, y, x, y}; }
    [[nodiscard]] constexpr Vec2 size() const { return {left + right, top + bottom}; }
    [[nodiscard]] constexpr Rect inside(Rect r) const {
        return {r.position + Vec2{left, top}, max(r.size - size(), Vec2{})};
    }
    constexpr bool operator==(const Sides&) const = default;
};

// The background of a control: a plain value, to be copied and changed. A fresh one is empty.
struct StyleBox {
    Color fill = CLEAR;
    std::array<float, 4> radius{};  // top left, top right, bottom right, bottom left; 999: a pill
    Sides border;
    Color border_color = CLEAR;
    Sides margin;  // between the edge and the content
    Color shadow = CLEAR;
    float shadow_size = 0.0f;  // how far it fades
    Vec2 shadow_offset;
    float grow = 0.0f;  // drawn so much beyond the control; negative: inside

    StyleBox& set_radius(float r) { return radius = {r, r, r, r}, *this; }
    StyleBox& set_border(float width, Color color) {
        return border = Sides::all(width), border_color = color, *this;
    }
    bool operator==(const StyleBox&) const = default;
};

// Corners no rounder than the box allows.
[[nodiscard]] std::array<float, 4> fitting_radius(std::array<float, 4> radius, Vec2 size);
