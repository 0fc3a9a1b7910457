#pragma once

#include "platform/base/vec.h"

// Columns and rows of the ground's mesh outdoors, in metres, finer near the house. Rows run from
// behind the house to the horizon before the window.
namespace meadow {

inline constexpr float FIELD_X[]{-260, -160, -90, -60, -42, -30, -24, -18, -12, -6, 0,
                                 6,    12,   18,  24,  30,  42,  60,  90,  160, 260};
inline constexpr float FIELD_ZS[]{230, 200, 170, 145,  122,  102,  85,   70,   58,  48,
                                  39,  31,  24,  18,   13,   9,    6,    4,    2,   0,
                                  -2,  -4,  -6,  -9,   -13,  -18,  -24,  -31,  -39, -48,
                                  -58, -70, -85, -102, -122, -145, -170, -200, -230};
inline constexpr int BACK_ROWS = 22;  // down to -4, where the model of the meadow begins

// The house's walls: x and z.
inline constexpr Vec2 HOUSE_FROM{-2.51f, -1.45f}, HOUSE_TO{2.51f, 2.66f};

}  // namespace meadow
