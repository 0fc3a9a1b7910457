#pragma once

#include "platform/base/vec.h"

// Where what grows outdoors, as pure functions of a point on the ground: its x and z in metres.
// All but `warp` answer from 0 to 1.
namespace meadow {

[[nodiscard]] float hash_value(Vec2 lattice_point);
[[nodiscard]] float noise_value(Vec2 p);
[[nodiscard]] Vec2 warp(Vec2 p);

[[nodiscard]] float region_colour(Vec2 p);
[[nodiscard]] float grass_density(Vec2 p);   // patches, longer across the view than deep
[[nodiscard]] float flower_density(Vec2 p);  // thin winding drifts

// The ground's surface. `ground_height` is that of its mesh, so that everything stands on it.
[[nodiscard]] float raw_height(float x, float z);
[[nodiscard]] float ground_height(float x, float z);

// From the house's walls; 0 inside.
[[nodiscard]] float house_gap(Vec2 p);

}  // namespace meadow
